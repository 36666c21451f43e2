#pragma once

#include <numbers>

#include "QzSoundVoice.h"

// 3D sounds, which have a position in space.
namespace qz {

struct SoundVector {
    float x = 0, y = 0, z = 0;
};

struct SoundEmitter {
    SoundVector position;
    SoundVector velocity;
    float radius = 14;  // beyond it nothing is heard
};

// A sound inside the inner cone in front of the listener has `innerVolume`; one outside the outer cone has
// `outerVolume`.
struct SoundListener {
    SoundVector position;
    SoundVector front{0, 0, 1};
    SoundVector right{1, 0, 0};
    float innerAngle = std::numbers::pi_v<float> * 5 / 6;
    float outerAngle = std::numbers::pi_v<float> * 11 / 6;
    float innerVolume = 1;
    float outerVolume = 0.75f;
};

SpatialVolume HearEmitter(const SoundListener& listener, const SoundEmitter& emitter);

}  // namespace qz
