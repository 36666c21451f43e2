#include "QzSoundVoice.h"

#include <algorithm>
#include <cmath>

namespace qz {

namespace {

int ScaleLevel(int level, float factor) {
    if (!(factor > 0)) return silentLevel;
    const double scaled = level + 2000 * std::log10(double{factor});
    return static_cast<int>(std::clamp<double>(scaled, silentLevel, 0));
}

}  // namespace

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
    if (left == right) return {.level = louder + silentLevel, .pan = 0};
    const int lowering = maxPan - maxPan * softer / louder;
    return {.level = louder + silentLevel, .pan = left > right ? -lowering : lowering};
}

}  // namespace qz
