/*
 * Turns a table of I3DL2 rooms into parameters for the XAudio2 reverb. GetReverbPreset uses the
 * preset number as the row and converts that row at each call, so the table itself keeps the units
 * of I3DL2.
 */
#include "QzReverbPresets.h"

#include <algorithm>
#include <cmath>

#include "QzXAudio2Output.h"

namespace qz {

namespace {

// A room as I3DL2 describes it. Levels are hundredths of a decibel, times seconds.
struct Room {
    int highLevel;
    // The ratio compares the decay time of the high frequencies with decayTime. Below 1 the highs
    // die away sooner, above 1 they last longer.
    float decayTime, highDecayRatio;
    int reflections;
    float reflectionsDelay;
    int reverb;
    float reverbDelay;
    float diffusion = 100, density = 100;  // percent
    // Being last, it can be left out of a row. Only the default room gives its own, -10000, which
    // is -100 dB; the others get -10 dB.
    int level = -1000;
};

// The order of the rows is the numbering of the presets: 0 is the forest, 1 the default, 2 the
// generic room. The assertion below checks the count but not the order, so a row that moves
// changes what callers get.
constexpr Room rooms[] = {
    {-3300, 1.49f, 0.54f, -2560, 0.162f, -613, 0.088f, 79},               // forest
    {0, 1.00f, 0.50f, -10000, 0.020f, -10000, 0.040f, 100, 100, -10000},  // default
    {-100, 1.49f, 0.83f, -2602, 0.007f, 200, 0.011f},                     // generic
    {-6000, 0.17f, 0.10f, -1204, 0.001f, 207, 0.002f},                    // padded cell
    {-454, 0.40f, 0.83f, -1646, 0.002f, 53, 0.003f},                      // room
    {-1200, 1.49f, 0.54f, -370, 0.007f, 1030, 0.011f, 100, 60},           // bathroom
    {-6000, 0.50f, 0.10f, -1376, 0.003f, -1104, 0.004f},                  // living room
    {-300, 2.31f, 0.64f, -711, 0.012f, 83, 0.017f},                       // stone room
    {-476, 4.32f, 0.59f, -789, 0.020f, -289, 0.030f},                     // auditorium
    {-500, 3.92f, 0.70f, -1230, 0.020f, -2, 0.029f},                      // concert hall
    {0, 2.91f, 1.30f, -602, 0.015f, -302, 0.022f},                        // cave
    {-698, 7.24f, 0.33f, -1166, 0.020f, 16, 0.030f},                      // arena
    {-1000, 10.05f, 0.23f, -602, 0.020f, 198, 0.030f},                    // hangar
    {-4000, 0.30f, 0.10f, -1831, 0.002f, -1630, 0.030f},                  // carpeted hallway
    {-300, 1.49f, 0.59f, -1219, 0.007f, 441, 0.011f},                     // hallway
    {-237, 2.70f, 0.79f, -1214, 0.013f, 395, 0.020f},                     // stone corridor
    {-270, 1.49f, 0.86f, -1204, 0.007f, -4, 0.011f},                      // alley
    {-800, 1.49f, 0.67f, -2273, 0.007f, -2217, 0.011f, 50},               // city
    {-2500, 1.49f, 0.21f, -2780, 0.300f, -2014, 0.100f, 27},              // mountains
    {-1000, 1.49f, 0.83f, -10000, 0.061f, 500, 0.025f},                   // quarry
    {-2000, 1.49f, 0.50f, -2466, 0.179f, -2514, 0.100f, 21},              // plain
    {0, 1.65f, 1.50f, -1363, 0.008f, -1153, 0.012f},                      // parking lot
    {-1000, 2.81f, 0.14f, 429, 0.014f, 648, 0.021f, 80, 60},              // sewer pipe
    {-4000, 1.49f, 0.10f, -449, 0.007f, 1700, 0.011f},                    // underwater
    {-600, 1.10f, 0.83f, -400, 0.005f, 500, 0.010f},                      // small room
    {-600, 1.30f, 0.83f, -1000, 0.010f, -200, 0.020f},                    // medium room
    {-600, 1.50f, 0.83f, -1600, 0.020f, -1000, 0.040f},                   // large room
    {-600, 1.80f, 0.70f, -1300, 0.015f, -800, 0.030f},                    // medium hall
    {-600, 1.80f, 0.70f, -2000, 0.030f, -1400, 0.060f},                   // large hall
    {-200, 1.30f, 0.90f, 0, 0.002f, 0, 0.010f, 100, 75},                  // plate
};
static_assert(std::ssize(rooms) == reverbPresetCount);

win::XAUDIO2FX_REVERB_PARAMETERS ConvertRoom(const Room& room) {
    // The equalizer's gains run in steps of 1 dB, and 8 stands for 0 dB.
    constexpr win::BYTE flatGain = 8;
    const auto decibels = [](int level) { return static_cast<float>(level) / 100; };
    // Percent become steps from 0 to 15, cut off and not rounded: 79 gives 11.85 and so 11.
    const auto diffusion = static_cast<win::BYTE>(room.diffusion * 15 / 100);
    // The end of the spectrum that dies away sooner is turned down.
    const bool highLastsLonger = room.highDecayRatio >= 1;
    // A ratio of 0.14 gives 4 * log10 = -3.4, so the gain falls by 3 to 5; 0.54 gives 1.07 and a
    // gain of 7. The min keeps the gain from going below 0. The logarithm needs a ratio above 0,
    // which each row has.
    const int lowering = std::min<int>(static_cast<int>(std::abs(4 * std::log10(room.highDecayRatio))), flatGain);
    const auto lowered = static_cast<win::BYTE>(flatGain - lowering);
    // Delays go from seconds to whole milliseconds within the effect's limits: the mountains'
    // 0.300 s is cut to 299, the forest's reverb delay of 0.088 s to 84. Where the highs last
    // longer, the decay time is theirs: the cave gets 2.91 * 1.30 = 3.783 s.
    return {.WetDryMix = 100,
            .ReflectionsDelay = static_cast<win::UINT>(std::clamp(room.reflectionsDelay * 1000, 1.0f, 299.0f)),
            .ReverbDelay = static_cast<win::BYTE>(std::min(room.reverbDelay * 1000, 84.0f)),
            .RearDelay = 5,
            .PositionLeft = 6,
            .PositionRight = 6,
            .PositionMatrixLeft = 27,
            .PositionMatrixRight = 27,
            .EarlyDiffusion = diffusion,
            .LateDiffusion = diffusion,
            .LowEQGain = highLastsLonger ? lowered : flatGain,
            .LowEQCutoff = 4,
            .HighEQGain = highLastsLonger ? flatGain : lowered,
            .HighEQCutoff = 6,
            .RoomFilterFreq = 5000,
            .RoomFilterMain = decibels(room.level),
            .RoomFilterHF = decibels(room.highLevel),
            .ReflectionsGain = decibels(room.reflections),
            .ReverbGain = decibels(room.reverb),
            .DecayTime = highLastsLonger ? room.decayTime * room.highDecayRatio : room.decayTime,
            .Density = room.density,
            .RoomSize = 100};
}

}  // namespace

int GetReverbPreset(win::XAUDIO2FX_REVERB_PARAMETERS* parameters, int preset) {
    // Anything but a valid preset while XAudio2 is in use gives -1 and leaves the parameters
    // untouched. With a null pointer the call only tells whether the preset can be had.
    if (!IsXAudio2InUse() || preset < 0 || preset >= reverbPresetCount) return -1;
    if (parameters) *parameters = ConvertRoom(rooms[preset]);
    return 0;
}

}  // namespace qz
