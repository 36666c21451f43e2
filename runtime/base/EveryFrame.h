#pragma once

// Notices a setting that a script makes anew in every frame. What the setting starts must go on then, or it would never
// come about. One that is made again now and then starts anew.
class EveryFrame {
public:
    // Notes that the setting is made now. True if it was made in both frames before as well.
    bool Note() {
        if (age_ > 0) inARow_ = age_ == 1 ? inARow_ + (inARow_ < enough) : 0;
        age_ = 0;
        return inARow_ == enough;
    }
    void Advance() { age_ += age_ < 2; }  // to the next frame

private:
    static constexpr int enough = 2;
    int age_ = 2;     // frames since the last time, as far as it matters
    int inARow_ = 0;  // the frames directly before in which it was made
};
