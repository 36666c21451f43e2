#pragma once

#include <array>
#include <iterator>
#include <string>

// Finds the Live2D Cubism core and its entry points. Windows/Model has the bodies.
namespace qz {

struct CubismEntryPoint {
    const char* name;
    int argumentBytes, tabs;  // for the log's line when it is missing
};

inline constexpr CubismEntryPoint cubismEntryPoints[] = {
    {"csmGetVersion", 0, 5},
    {"csmGetLatestMocVersion", 0, 3},
    {"csmGetMocVersion", 8, 4},
    {"csmGetLogFunction", 0, 4},
    {"csmSetLogFunction", 4, 4},
    {"csmReviveMocInPlace", 8, 4},
    {"csmGetSizeofModel", 4, 4},
    {"csmInitializeModelInPlace", 12, 2},
    {"csmUpdateModel", 4, 5},
    {"csmReadCanvasInfo", 16, 4},
    {"csmGetParameterCount", 4, 3},
    {"csmGetParameterIds", 4, 4},
    {"csmGetParameterMinimumValues", 4, 1},
    {"csmGetParameterMaximumValues", 4, 1},
    {"csmGetParameterDefaultValues", 4, 1},
    {"csmGetParameterValues", 4, 3},
    {"csmGetPartCount", 4, 5},
    {"csmGetPartIds", 4, 5},
    {"csmGetPartOpacities", 4, 4},
    {"csmGetPartParentPartIndices", 4, 2},
    {"csmGetDrawableCount", 4, 4},
    {"csmGetDrawableIds", 4, 4},
    {"csmGetDrawableConstantFlags", 4, 2},
    {"csmGetDrawableDynamicFlags", 4, 2},
    {"csmGetDrawableTextureIndices", 4, 1},
    {"csmGetDrawableDrawOrders", 4, 2},
    {"csmGetDrawableRenderOrders", 4, 2},
    {"csmGetDrawableOpacities", 4, 3},
    {"csmGetDrawableMaskCounts", 4, 2},
    {"csmGetDrawableMasks", 4, 4},
    {"csmGetDrawableVertexCounts", 4, 2},
    {"csmGetDrawableVertexPositions", 4, 1},
    {"csmGetDrawableVertexUvs", 4, 3},
    {"csmGetDrawableIndexCounts", 4, 2},
    {"csmGetDrawableIndices", 4, 3},
    {"csmResetDrawableDynamicFlags", 4, 1},
};

struct CubismCore {
    std::u16string path;  // empty: its usual name, and then its absence isn't logged
    void* module = nullptr;
    std::array<void (*)(), std::size(cubismEntryPoints)> entryPoints{};  // in the order of the table
};
extern CubismCore cubismCore;

// 0 when the core is loaded with all of its entry points. One that lacks any stays loaded, and gives -1.
int LoadCubismCoreLibrary();
int UnloadCubismCoreLibrary();  // 0

}  // namespace qz
