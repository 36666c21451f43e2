#include <algorithm>

#include "QzGraphics.h"
#include "QzMemImg.h"

// The settings that every draw of the software renderer obeys.
namespace qz {

namespace {
MemImgDrawState state;
std::array<uint8_t, 256> blendGraph{};
}  // namespace

const MemImgDrawState& MemImgGetDrawState() { return state; }

void MemImgSetDefaultColorType(MemImgColorType colorType) { state.defaultColorType = colorType; }

void MemImgSetDrawArea(const RECT& area) { state.drawArea = area; }

void MemImgSetBlendMode(BlendMode mode, int parameter) {
    state.blendMode = mode;
    state.blendParameter = std::clamp(parameter, 0, 255);
}

void MemImgSetBright(uint32_t color) { state.bright = color; }

void MemImgBuildBlendGraphTable(int borderPosition, int borderRange) {
    const int ramp = std::clamp(borderRange, 0, 255) + 1;
    const int start = std::clamp(borderPosition, 0, 255) * (65536 / ramp + 256) / 256;
    for (int i = 0; i < 256; ++i) {
        blendGraph[i] = static_cast<uint8_t>(std::clamp(i * 256 / ramp + 256 - start, 0, 255));
    }
}

const std::array<uint8_t, 256>& MemImgGetBlendGraphTable() { return blendGraph; }

}  // namespace qz
