#pragma once

// Notices a setting that a script makes anew in every frame. What the setting starts must go on then, or it would never
// come about. One that is made again now and then starts anew.
class EveryFrame {
public:
    EveryFrame() = default;
    // Every second frame counts too, with a `period` of 2: a script with a short wait at its end takes so long.
    explicit EveryFrame(int period) : period_(period) {}

    // Notes that the setting is made now. True if it was made in both periods before as well.
    bool Note() {
        if (age_ > 0) inARow_ = age_ <= period_ ? inARow_ + (inARow_ < enough) : 0;
        age_ = 0;
        return inARow_ == enough;
    }
    bool GoesOn() const { return inARow_ == enough && age_ <= period_; }
    void Advance() { age_ += age_ <= period_; }  // to the next frame
    void Restart() { *this = EveryFrame(period_); }

private:
    static constexpr int enough = 2;
    int period_ = 1;
    int age_ = period_ + 1;  // frames since the last time, as far as it matters
    int inARow_ = 0;         // how often it was made again without a longer pause
};
