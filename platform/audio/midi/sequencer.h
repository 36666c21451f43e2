#pragma once

#include <condition_variable>
#include <functional>
#include <future>

#include "midi_player.h"
#include "synthesizer.h"

namespace win {

// Plays one song at a time to the speaker. It is controlled by one thread at a time.
class Sequencer final : public SoundSource {
public:
    struct Request {
        std::shared_ptr<const MidiSong> song;
        int key = 0;
        bool loop = false;
        double start = 0, fade = 0;  // seconds
        int keyShift = 0;
        std::function<void()> onEnd;  // when it ends by itself, on any thread; it must not call the sequencer
    };

    Sequencer();
    ~Sequencer();

    // Begins to load the instruments in the background.
    void LoadInstruments();
    // A song that is played while the instruments load begins when they are there, or stops if they fail. False once
    // they are known to be missing.
    bool Play(const Request& request);
    void Stop(double fade);
    void SetPaused(bool paused);
    void SetGain(float gain);
    void SetTempo(double factor);
    GGS_PLAYERSTATUS Status();

    bool MixInto(std::span<StereoFrame> block) override;

private:
    bool TakeInstruments();
    void CatchUp();
    void SendDueEvents();
    void Advance(double seconds);
    void Silence();
    void FadeOut();

    const std::shared_ptr<Speaker> speaker_ = Speaker::Get();

    std::mutex lock_;
    std::future<std::unique_ptr<Synthesizer>> loading_;
    std::unique_ptr<Synthesizer> synthesizer_;
    Request playing_;
    GGS_STATE state_ = GGS_STATE::Stopped;
    double position_ = 0;  // seconds of the song
    size_t nextEvent_ = 0;
    double ringsFor_ = 0;  // seconds for which the last notes of a song that has ended are still heard
    double tempo_ = 1;
    double fade_ = 1, fadePerSecond_ = 0;
    float gain_ = 1, heardGain_ = 1;
    std::array<StereoFrame, 256> ending_;  // of a song that was stopped or paused
    size_t endingHeard_ = ending_.size();
    std::condition_variable faded_;
};

}  // namespace win
