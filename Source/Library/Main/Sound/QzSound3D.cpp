/*
 * Works out how loud and how far to one side a listener hears an emitter. Distance fades the sound
 * linearly to nothing at the radius, and the cones weaken it further by direction.
 */
#include "QzSound3D.h"

#include <algorithm>
#include <cmath>

namespace qz {

static float Dot(const SoundVector& a, const SoundVector& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }

SpatialVolume HearEmitter(const SoundListener& listener, const SoundEmitter& emitter) {
    constexpr float nearestSquare = 1e-7f;
    constexpr float widestPan = 0.8f;
    const SoundVector way{emitter.position.x - listener.position.x, emitter.position.y - listener.position.y,
                          emitter.position.z - listener.position.z};
    // So close there is no usable direction, and the divisions by distance below would fail.
    if (Dot(way, way) < nearestSquare) return {.factor = listener.innerVolume};
    const float distance = std::sqrt(Dot(way, way));
    // Written as a negation so that a NaN also ends in silence.
    if (!(distance < emitter.radius)) return {.factor = 0};

    // The angles of the listener's cones reach from side to side.
    const float angle = 2 * std::acos(std::clamp(Dot(way, listener.front) / distance, -1.0f, 1.0f));
    // With the default listener, an emitter straight to the right has the angle 180 degrees: (180
    // - 150) / (330 - 150) = 1/6, so the cone gives about 0.96. At half the radius the factor is
    // about 0.48, and the pan of 1 is cut to 0.8.
    const float outward = (angle - listener.innerAngle) / (listener.outerAngle - listener.innerAngle);
    const float cone = std::lerp(listener.innerVolume, listener.outerVolume, std::clamp(outward, 0.0f, 1.0f));
    return {.factor = cone * (1 - distance / emitter.radius),
            .pan = std::clamp(Dot(way, listener.right) / distance, -widestPan, widestPan)};
}

}  // namespace qz
