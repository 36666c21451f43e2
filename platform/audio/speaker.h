#pragma once

#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <thread>
#include <vector>

#include "waits.h"

// The one way out for all sound of the process. It sums its sources and hands them to the default sound card. While
// there is no card it asks them for samples all the same, in real time, and takes a card as soon as one works. It never
// looks at the clock that tests can set.
namespace win {

struct StereoFrame {
    float left = 0, right = 0;
};

class SoundSource {
public:
    // Adds its next frames to the block, on any thread. After it has given false it isn't called again.
    virtual bool MixInto(std::span<StereoFrame> block) = 0;

protected:
    ~SoundSource() = default;
};

// A card as the interfaces above the speaker describe it.
struct SoundCard {
    std::u16string name = u"No sound card";
    int rate = 48000;
    int channels = 2;
    int bits = 32;  // floating-point samples have 32, integers fewer
};

class Speaker {
public:
    // The speaker is open for as long as somebody holds it.
    static std::shared_ptr<Speaker> Get();
    ~Speaker();

    int Rate() const { return card_.rate; }  // it stays when the card changes
    SoundCard Card();
    bool IsPlayedByHand() const { return playedByHand_; }

    void Add(SoundSource& source);     // unless it is there already
    void Remove(SoundSource& source);  // it is not running when this returns
    bool Has(const SoundSource& source);

    // No source is asked for samples while this lock is held.
    std::unique_lock<std::recursive_mutex> Hold() { return std::unique_lock(lock_); }

    void Mix(std::span<StereoFrame> block);  // never beyond full scale

private:
    Speaker();
    void LimitPeaks(std::span<StereoFrame> block);
    bool OpenCard(bool atItsOwnRate);
    void Watch();
    bool KeepCard();
    bool PlayWithoutCard();

    std::recursive_mutex lock_;
    std::vector<SoundSource*> sources_;
    SoundCard card_;
    double gain_ = 1;  // below 1 for a while after a peak
    bool playedByHand_ = false;
    bool mayHaveCards_ = false;
    uint32_t device_ = 0;  // SDL's; once the watcher runs, only it touches this
    Signal closing_;
    std::thread watcher_;
};

}  // namespace win
