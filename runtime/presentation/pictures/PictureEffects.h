#pragma once

#include "Oscillation.h"
#include "PictureValues.h"

// What the effect command lays over a picture's own position, zoom, angle, opacity, colour and pattern.

// docs/pictures.md tells what the numbers of each kind mean.
enum class PictureEffectKind : int {
    Flash = 0,
    Tint = 1,
    Shift = 2,
    Shake = 3,
    PivotScale = 4,
    Blink = 5,
    SawBlink = 6,
    Breathing = 7,
    AnimateOnce = 8,
    AnimateLoop = 9,
    AnimateBackAndForth = 10,
    Orbit = 11,
    Zoom = 12,
    AngleOffset = 13,
    OpacityOffset = 14,
    Copy = 15,
    Move = 16,
    Pulse = 17,
    MovieSpeed = 18,
    MovieSeek = 19,
    MovieVolume = 20,
    TurnHue = 21,
    SetHue = 22,
    Blur = 23,
    Invert = 24,
    Reset = 25,
    Level = 26,
    ResetFilters = 27,
    MaskOn = 1001,
    MaskOff = 1002,
};

struct PictureEffect {
    PictureEffectKind kind = PictureEffectKind::Reset;
    int p1 = 0, p2 = 0, p3 = 0;
    int length = 0;
};

// What all effects of a picture come to in this frame.
struct PictureEffectValues {
    PictureColor color{};  // added to the picture's own
    PicturePoint<int> shift, pivot, orbit;
    int pivotScale = 100;
    PicturePoint<int> zoom{100, 100};  // multiplies the picture's own, in percent
    PicturePoint<int> breath;          // and this is added
    int angle = 0, opacity = 0;
};

// The running effects of one picture. They count updates, whatever the frame unit.
struct PictureEffects {
    struct Glow {
        PictureColor color{};
        Countdown frames;
        bool operator==(const Glow&) const = default;
    };

    struct Breath {
        int x = 0, y = 0;
        int counter = 0, period = 0, pause = 0;
        bool operator==(const Breath&) const = default;
    };
    struct Animation {
        enum Mode { once = 0, loop = 1, forward = 2, backward = -2 };
        int from = 0, to = 0;
        int wait = 0, step = 0;  // it runs while a step has frames
        int mode = once, pattern = 0;
        bool operator==(const Animation&) const = default;
    };

    Glow flash, pulse;
    TimedValues<3, neutralChannel> tint;
    TimedValues<2> shift, pivot, orbit;
    TimedValues<1, 100> pivotScale;  // takes the same frames as the pivot
    TimedValues<2, 100> zoom;
    TimedValues<1> angleOffset, opacityOffset;
    ShakeMotion shake;
    PictureColor blinkColor{};
    BlinkCycle blink;
    Breath breath;
    Animation animation;

    // Starts the effect. Filters, movie effects and copies need more than this record, and do nothing here.
    void Start(const PictureEffect& effect);
    // One update. An animation that runs once leaves its pattern to the picture.
    void Advance(int& patternNo);
    PictureEffectValues Evaluate() const;

    bool operator==(const PictureEffects&) const = default;
};
