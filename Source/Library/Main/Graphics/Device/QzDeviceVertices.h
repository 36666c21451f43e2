#pragma once

#include <array>
#include <cstdint>

#include "QzMath.h"

// The vertices that devices draw. A colour is 0xAARRGGBB, or 0xAABBGGRR on a device that takes red first.
namespace qz {

enum class VertexType : int { Shape, Graph, BlendedGraph, Shape3D, Graph3D, Lit3D, Shader3D };
inline constexpr int vertexTypeCount = 7;

// Positions of the first three types are pixels of the draw target.
struct ShapeVertex {
    static constexpr VertexType type = VertexType::Shape;
    float x, y, z, rhw;
    uint32_t color;
};
struct GraphVertex {  // laid out as a ScreenVertex
    static constexpr VertexType type = VertexType::Graph;
    float x, y, z, rhw;
    uint32_t color;
    float u, v;
};
struct BlendedGraphVertex {
    static constexpr VertexType type = VertexType::BlendedGraph;
    float x, y, z, rhw;
    uint32_t color, specular;
    float blendU, blendV;
    float u, v;
};

struct LitVertex {
    static constexpr VertexType type = VertexType::Lit3D;
    Vector position, normal;
    uint32_t diffuse = 0xFFFFFFFF, specular = 0;
    float u = 0, v = 0, secondU = 0, secondV = 0;
};

constexpr int StrideOf(VertexType type) {
    constexpr std::array<int, vertexTypeCount> strides = {
        sizeof(ShapeVertex), sizeof(GraphVertex), sizeof(BlendedGraphVertex), 16, 24, sizeof(LitVertex), 88};
    return strides[static_cast<int>(type)];
}

constexpr uint32_t SwapRedAndBlue(uint32_t color) {
    return (color & 0xFF00FF00) | (color >> 16 & 0xFF) | (color & 0xFF) << 16;
}

}  // namespace qz
