#pragma once

#include <array>
#include <cstdint>

// What Direct3D 9's fixed texture stages do for each kind of draw.
namespace qz {

// In the records of a blend state: the device keeps what it has.
inline constexpr int d3d9Leave = -1;

struct D3D9StageOperation {
    int16_t operation = d3d9Leave;  // a D3DTOP
    int16_t first = d3d9Leave;      // each a D3DTA
    int16_t second = d3d9Leave;
    bool operator==(const D3D9StageOperation&) const = default;
};

// One stage, without its texture.
struct D3D9StageStep {
    D3D9StageOperation color = {}, alpha = {};
    int coordinateSet = d3d9Leave;
};

struct D3D9StageProgram {
    static constexpr int mostStages = 6;
    std::array<D3D9StageStep, mostStages> stages;
    int count = 0;
};

// Which alpha of the texture counts.
enum class D3D9AlphaSource { None, Blended, Tested };

struct D3D9StageChoice {
    int colorKind = 0;       // 0 to 6, as the blend mode's row says
    int blendGraphSlot = 0;  // 0: there is no blend graph; else its kind + 1
    bool modulatesColor = false, modulatesAlpha = false;
    D3D9AlphaSource alphaSource = D3D9AlphaSource::None;
};

// For a draw with a texture. Colour kind 1 has no stage at all for a blend graph.
const D3D9StageProgram& D3D9_GetStageProgram(const D3D9StageChoice& choice);

// For a draw without a texture. The factor must be white.
const D3D9StageProgram& D3D9_GetUntexturedStageProgram(int colorKind);

}  // namespace qz
