#pragma once

#include <array>

#include "midi_file.h"
#include "rate_converter.h"

struct _fluid_hashtable_t;
struct _fluid_synth_t;

namespace win {

// The instruments of General MIDI: FluidSynth with the machine's sound font. It is used by one thread at a time.
class Synthesizer {
public:
    static bool HasSoundFont();

    // Slow: it loads the library, which brings many others, and the sound font. Null when either fails.
    static std::unique_ptr<Synthesizer> Load(int rate);
    ~Synthesizer();

    void Reset();        // silent at once, and as it was loaded
    void ReleaseKeys();  // the pedals and wheels too; what sounds dies away

    void Send(const MidiEvent& event, int keyShift);  // drums aren't shifted
    void Render(std::span<StereoFrame> block);

private:
    static constexpr int channelCount = 16, keyCount = 128;

    Synthesizer() = default;
    void Strike(int channel, int key, int velocity, int keyShift);

    _fluid_hashtable_t* settings_ = nullptr;
    _fluid_synth_t* synth_ = nullptr;
    std::array<std::array<int, keyCount>, channelCount> struckKeys_{};  // the key that sounds for each one of the song
    int64_t step_ = oneFrame;                                           // shorter where the card is too fast for it
    RateConverter<StereoFrame> converter_;
};

}  // namespace win
