#include "x3daudio.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <span>

#include "modules.h"

namespace win {

namespace {

using Vector = X3DAUDIO_VECTOR;

float Dot(const Vector& a, const Vector& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }

Vector Cross(const Vector& a, const Vector& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

// The way from the listener to the emitter. Its direction is 0 where the distance is 0 or isn't finite.
struct Way {
    Way(const Vector& from, const Vector& to) {
        const Vector way{to.x - from.x, to.y - from.y, to.z - from.z};
        distance = std::sqrt(Dot(way, way));
        if (std::isnormal(distance)) direction = {way.x / distance, way.y / distance, way.z / distance};
    }

    float distance;
    Vector direction;
};

float ValueAt(const X3DAUDIO_DISTANCE_CURVE* curve, float distance) {
    if (!curve || curve->PointCount == 0) return 1;
    const std::span points(curve->pPoints, curve->PointCount);
    const auto next = std::ranges::find_if(points, [&](auto& point) { return point.Distance > distance; });
    if (next == points.begin()) return next->DSPSetting;
    if (next == points.end()) return points.back().DSPSetting;
    const auto& before = next[-1];
    return std::lerp(before.DSPSetting, next->DSPSetting,
                     (distance - before.Distance) / (next->Distance - before.Distance));
}

struct ConeValues {
    float volume = 1, lowPass = 0, reverb = 1;
};

ConeValues HearInCone(const X3DAUDIO_LISTENER& listener, const Way& way) {
    if (!listener.pCone) return {};
    const X3DAUDIO_CONE& cone = *listener.pCone;
    const float ahead = way.distance > 0 ? Dot(way.direction, listener.OrientFront) : 1;
    const float angle = 2 * std::acos(std::clamp(ahead, -1.0f, 1.0f));
    const float outward = angle <= cone.InnerAngle   ? 0
                          : angle >= cone.OuterAngle ? 1
                                                     : (angle - cone.InnerAngle) / (cone.OuterAngle - cone.InnerAngle);
    return {.volume = std::lerp(cone.InnerVolume, cone.OuterVolume, outward),
            .lowPass = std::lerp(cone.InnerLPF, cone.OuterLPF, outward),
            .reverb = std::lerp(cone.InnerReverb, cone.OuterReverb, outward)};
}

// The first two rows are left and right, which together have the same power wherever the sound is.
void FillMatrix(const X3DAUDIO_DSP_SETTINGS& settings, float volume, float side) {
    const float angle = (side + 1) * std::numbers::pi_v<float> / 4;
    const float gains[] = {settings.DstChannelCount == 1 ? 1 : std::cos(angle), std::sin(angle)};
    const UINT columns = settings.SrcChannelCount;
    for (UINT row = 0; row < settings.DstChannelCount; ++row) {
        const float gain = row < std::size(gains) ? gains[row] * volume / static_cast<float>(columns) : 0;
        std::fill_n(settings.pMatrixCoefficients + row * columns, columns, gain);
    }
}

}  // namespace

void X3DAudioInitialize(DWORD channelMask, float speedOfSound, X3DAUDIO_HANDLE* instance) {
    *instance = {channelMask, speedOfSound};
}

void X3DAudioCalculate(const X3DAUDIO_HANDLE* instance, const X3DAUDIO_LISTENER* listener,
                       const X3DAUDIO_EMITTER* emitter, UINT flags, X3DAUDIO_DSP_SETTINGS* settings) {
    const Way way(listener->Position, emitter->Position);
    const ConeValues cone = HearInCone(*listener, way);
    const auto follow = [&](auto* curve) { return ValueAt(curve, way.distance / emitter->CurveDistanceScaler); };

    if (flags & X3DAUDIO_CALCULATE_MATRIX) {
        const float side = Dot(way.direction, Cross(listener->OrientTop, listener->OrientFront));
        const float width = way.distance < emitter->InnerRadius ? way.distance / emitter->InnerRadius : 1;
        FillMatrix(*settings, follow(emitter->pVolumeCurve) * cone.volume, side * width);
    }
    if (flags & X3DAUDIO_CALCULATE_LPF_DIRECT) {
        settings->LPFDirectCoefficient = std::max(follow(emitter->pLPFDirectCurve) - cone.lowPass, 0.0f);
    }
    if (flags & X3DAUDIO_CALCULATE_LPF_REVERB) {
        settings->LPFReverbCoefficient = std::max(follow(emitter->pLPFReverbCurve) - cone.lowPass, 0.0f);
    }
    if (flags & X3DAUDIO_CALCULATE_REVERB) settings->ReverbLevel = follow(emitter->pReverbCurve) * cone.reverb;
    if (flags & X3DAUDIO_CALCULATE_DOPPLER) {
        // The speed of the sound as seen from each of them. Limited, so that nobody overtakes it.
        const auto passes = [&](const Vector& velocity) {
            const float speed = instance->speedOfSound;
            return std::fmax(speed + Dot(velocity, way.direction) * emitter->DopplerScaler, speed / 100);
        };
        settings->DopplerFactor = passes(listener->Velocity) / passes(emitter->Velocity);
    }
}

static const Export exports[] = {{"X3DAudioCalculate", X3DAudioCalculate}, {"X3DAudioInitialize", X3DAudioInitialize}};
extern const ExportTable x3dAudioExports{"x3daudio1_7.dll", exports};
extern const ExportTable x3dAudioInXAudio2Exports{"xaudio2_8.dll", exports};

}  // namespace win
