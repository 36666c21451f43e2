/*
 * Turns levels, a pan and the place of a 3D sound into a gain, a level for each side, or one level
 * with a pan. GetSideLevels applies the 3D part and leaves out the ordinary pan, which
 * CombineSideLevels takes in. Nothing here keeps state.
 */
#include "QzSoundVoice.h"

#include <algorithm>
#include <cmath>

#include "QzSound3D.h"

namespace qz {

namespace {

int ScaleLevel(int level, float factor) {
    // A factor that is no number is silent too. A factor of 0.5 lowers the level by 602.
    if (!(factor > 0)) return silentLevel;
    const double scaled = level + 2000 * std::log10(double{factor});
    return static_cast<int>(std::clamp<double>(scaled, silentLevel, 0));
}

}  // namespace

float GainOfLevel(int level) {
    constexpr int loudestLevel = 20000;  // far beyond what a limiter lets through; sums stay finite
    return level <= silentLevel ? 0 : std::pow(10.0f, static_cast<float>(std::min(level, loudestLevel)) / 2000);
}

SideLevels GetSideLevels(const VoiceVolume& volume) {
    if (!volume.spatial) return {volume.levels[0], volume.levels[0]};
    const auto [factor, pan] = *volume.spatial;
    return {.left = ScaleLevel(volume.levels[0], factor * std::min(1 - pan, 1.0f)),
            .right = ScaleLevel(volume.levels[1], factor * std::min(1 + pan, 1.0f))};
}

LevelAndPan CombineSideLevels(SideLevels levels, int pan) {
    const auto aboveSilence = [](int level, int lowering) {
        return (std::clamp(level, silentLevel, 0) - silentLevel) * (maxPan - std::max(lowering, 0)) / maxPan;
    };
    const int left = aboveSilence(levels.left, pan), right = aboveSilence(levels.right, -pan);
    const int louder = std::max(left, right), softer = std::min(left, right);
    // Two silent sides leave here too, so the division below never meets a zero.
    if (left == right) return {.level = louder + silentLevel, .pan = 0};
    // Left 0 and right -1000 stand 10000 and 9000 above silence, which gives a pan of -1000.
    const int lowering = maxPan - maxPan * softer / louder;
    return {.level = louder + silentLevel, .pan = left > right ? -lowering : lowering};
}

LockedSpans GetBlockSpans(const WaveDataBlock& block, int64_t offset, int64_t size) {
    // Of 50 bytes from offset 80 in a block of 100, 20 go to the first span and 30 wrap to the
    // start.
    const int64_t first = std::min(size, block.size - offset);
    return {block.Bytes().subspan(offset, first), block.Bytes().first(size - first)};
}

int SoundVoice::Place(const SoundEmitter& emitter, VoiceVolume& volume) {
    volume.spatial = HearEmitter(SoundListener{}, emitter);
    return SetVolume(volume);
}

}  // namespace qz
