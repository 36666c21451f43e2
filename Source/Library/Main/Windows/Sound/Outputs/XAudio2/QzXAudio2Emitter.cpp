/*
 * Works out how a sound with a place in the room is to be heard. PlaceEmitter describes the sound
 * to X3DAudio together with one constant listener, the room handle and speaker layout of the open
 * output. It turns the answer into matrices, filters and a Doppler factor that a voice can apply
 * as they are. Nothing is kept between calls, so a sound that moves has to be placed again.
 */
#include "QzXAudio2Emitter.h"

#include <cmath>

namespace qz {

namespace {

using Point = win::X3DAUDIO_DISTANCE_CURVE_POINT;
using Curve = win::X3DAUDIO_DISTANCE_CURVE;

constexpr float pi = std::numbers::pi_v<float>;
constexpr win::X3DAUDIO_VECTOR front{0, 0, 1}, top{0, 1, 0};

constexpr SoundListener ears;
constexpr win::X3DAUDIO_CONE listenerCone{.InnerAngle = ears.innerAngle,
                                          .OuterAngle = ears.outerAngle,
                                          .InnerVolume = ears.innerVolume,
                                          .OuterVolume = ears.outerVolume,
                                          .OuterLPF = 0.25f,
                                          .InnerReverb = 0.708f,
                                          .OuterReverb = 1};
// Position and velocity stay zero, so the listener sits at the origin looking along +z, and an
// emitter's position and velocity count as relative to it.
constexpr win::X3DAUDIO_LISTENER listener{.OrientFront = front, .OrientTop = top, .pCone = &listenerCone};

constexpr win::X3DAUDIO_CONE emitterCone{.OuterVolume = 1, .OuterLPF = 1, .OuterReverb = 1};
// Distances on these curves are fractions of the emitter's radius. With a radius of 1000 the
// volume is 0.5 at 500 and 0 at 1000, while the reverb is strongest at 750.
constexpr Point volumePoints[] = {{0, 1}, {1, 0}};
constexpr Point lowFrequencyPoints[] = {{0, 1}, {0.25f, 0}, {1, 0}};
constexpr Point reverbPoints[] = {{0, 0.5f}, {0.75f, 1}, {1, 0}};
constexpr Curve volumeCurve{volumePoints, std::size(volumePoints)};
constexpr Curve lowFrequencyCurve{lowFrequencyPoints, std::size(lowFrequencyPoints)};
constexpr Curve reverbCurve{reverbPoints, std::size(reverbPoints)};

win::X3DAUDIO_VECTOR VectorOf(const SoundVector& vector) { return {vector.x, vector.y, vector.z}; }

// X3DAudio's coefficient becomes the filter frequency XAudio2 expects: 1 gives 2 * sin(30°) = 1,
// the highest it takes, 0.5 gives about 0.52 and 0 gives 0.
win::XAUDIO2_FILTER_PARAMETERS LowPassOf(float coefficient) {
    return {.Type = win::LowPassFilter, .Frequency = 2 * std::sin(pi / 6 * coefficient), .OneOverQ = 1};
}

}  // namespace

VoicePlacement PlaceEmitter(const XAudio2System& system, const SoundEmitter& emitter, int channels) {
    // The source keeps only a pointer to these, so they must live until the calculation is done.
    const std::vector<float> azimuths(channels);
    const win::X3DAUDIO_EMITTER source{.pCone = &emitterCone,
                                       .OrientFront = front,
                                       .OrientTop = top,
                                       .Position = VectorOf(emitter.position),
                                       .Velocity = VectorOf(emitter.velocity),
                                       .InnerRadius = 2,
                                       .InnerRadiusAngle = pi / 4,
                                       .ChannelCount = static_cast<win::UINT>(channels),
                                       .ChannelRadius = 0.1f,
                                       .pChannelAzimuths = azimuths.data(),
                                       .pVolumeCurve = &volumeCurve,
                                       .pLFECurve = &lowFrequencyCurve,
                                       .pReverbCurve = &reverbCurve,
                                       .CurveDistanceScaler = emitter.radius,
                                       .DopplerScaler = 1};
    // Bass is redirected only where the speaker mask has a low-frequency channel to receive it.
    const win::UINT flags =
        win::X3DAUDIO_CALCULATE_MATRIX | win::X3DAUDIO_CALCULATE_LPF_DIRECT | win::X3DAUDIO_CALCULATE_LPF_REVERB |
        win::X3DAUDIO_CALCULATE_REVERB | win::X3DAUDIO_CALCULATE_DOPPLER |
        (system.speakers & win::SPEAKER_LOW_FREQUENCY ? win::X3DAUDIO_CALCULATE_REDIRECT_TO_LFE : 0);

    // X3DAudio writes one coefficient for each pair of source channel and speaker: a stereo sound
    // on six speakers needs 12.
    std::vector<float> matrix(channels * system.channels);
    win::X3DAUDIO_DSP_SETTINGS settings{.pMatrixCoefficients = matrix.data(),
                                        .SrcChannelCount = source.ChannelCount,
                                        .DstChannelCount = static_cast<win::UINT>(system.channels)};
    system.calculate(&system.room, &listener, &source, flags, &settings);
    return {.directMatrix = std::move(matrix),
            .reverbMatrix = std::vector<float>(channels * channels, settings.ReverbLevel),
            .directFilter = LowPassOf(settings.LPFDirectCoefficient),
            .reverbFilter = LowPassOf(settings.LPFReverbCoefficient),
            .dopplerFactor = settings.DopplerFactor};
}

}  // namespace qz
