#pragma once

#include "types.h"

// Computes how a 3D sound is heard from its position. In "XAudio2_8.dll" and in "X3DAudio1_7.dll". Looking along z with
// y upward, x is to the right.
namespace win {

struct X3DAUDIO_VECTOR {
    float x = 0, y = 0, z = 0;
};

// The angles go from one side to the other. Between them the values go from the inner to the outer ones.
struct X3DAUDIO_CONE {
    float InnerAngle = 0, OuterAngle = 0;
    float InnerVolume = 0, OuterVolume = 0;
    float InnerLPF = 0, OuterLPF = 0;  // taken off the coefficients
    float InnerReverb = 0, OuterReverb = 0;
};

struct X3DAUDIO_DISTANCE_CURVE_POINT {
    float Distance = 0;  // from 0 to 1, which is the emitter's CurveDistanceScaler
    float DSPSetting = 0;
};

struct X3DAUDIO_DISTANCE_CURVE {
    const X3DAUDIO_DISTANCE_CURVE_POINT* pPoints = nullptr;
    UINT PointCount = 0;
};

struct X3DAUDIO_LISTENER {
    X3DAUDIO_VECTOR OrientFront, OrientTop, Position, Velocity;
    const X3DAUDIO_CONE* pCone = nullptr;
};

// Here every emitter is a point that sounds alike in all directions, and there is no speaker for low frequencies.
// A curve that is missing is 1 everywhere.
struct X3DAUDIO_EMITTER {
    const X3DAUDIO_CONE* pCone = nullptr;
    X3DAUDIO_VECTOR OrientFront, OrientTop, Position, Velocity;
    float InnerRadius = 0;  // inside it, the sound moves to the middle
    float InnerRadiusAngle = 0;
    UINT ChannelCount = 1;
    float ChannelRadius = 0;
    const float* pChannelAzimuths = nullptr;
    const X3DAUDIO_DISTANCE_CURVE *pVolumeCurve = nullptr, *pLFECurve = nullptr;
    const X3DAUDIO_DISTANCE_CURVE *pLPFDirectCurve = nullptr, *pLPFReverbCurve = nullptr, *pReverbCurve = nullptr;
    float CurveDistanceScaler = 1;
    float DopplerScaler = 1;
};

struct X3DAUDIO_DSP_SETTINGS {
    float* pMatrixCoefficients = nullptr;  // the caller's, with a row for each channel of the destination
    UINT SrcChannelCount = 0, DstChannelCount = 0;
    float LPFDirectCoefficient = 1, LPFReverbCoefficient = 1;
    float ReverbLevel = 0;
    float DopplerFactor = 1;
};

struct X3DAUDIO_HANDLE {
    DWORD channelMask = 0;
    float speedOfSound = 0;
};

inline constexpr UINT X3DAUDIO_CALCULATE_MATRIX = 1, X3DAUDIO_CALCULATE_LPF_DIRECT = 4;
inline constexpr UINT X3DAUDIO_CALCULATE_LPF_REVERB = 8, X3DAUDIO_CALCULATE_REVERB = 0x10;
inline constexpr UINT X3DAUDIO_CALCULATE_DOPPLER = 0x20, X3DAUDIO_CALCULATE_REDIRECT_TO_LFE = 0x20000;

void X3DAudioInitialize(DWORD channelMask, float speedOfSound, X3DAUDIO_HANDLE* instance);

// Fills in the settings that the flags name.
void X3DAudioCalculate(const X3DAUDIO_HANDLE* instance, const X3DAUDIO_LISTENER* listener,
                       const X3DAUDIO_EMITTER* emitter, UINT flags, X3DAUDIO_DSP_SETTINGS* settings);

}  // namespace win
