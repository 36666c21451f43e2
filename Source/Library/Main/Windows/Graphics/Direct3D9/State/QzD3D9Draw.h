#pragma once

#include <span>

#include "QzD3D9BlendStages.h"
#include "QzD3D9Declarations.h"

// Getting a Direct3D 9 device ready for a draw, and the draw itself. Each function that returns an int returns 0, or -1
// on failure.
namespace qz {

int D3D9_PrepareDraw(const DrawSetup& setup);
int D3D9_SetAddColor();  // that of the draw state; only pixel shaders add it

// For a draw with the draw state's own shaders and textures, in its blend mode. Vertices of UserShader and
// UserShaderTangents go through its vertex shader; any others through the fixed pipeline. `constantsMask` puts areas
// of the constants in force. -1 also when the draw state holds no pixel shader.
int D3D9_PrepareDrawForUserShader(PrepareDrawFlags flags, D3D9VertexCode vertices, unsigned constantsMask);

int D3D9_SelectVertexType(VertexType type);

// These draw at once, with the state as it stands. Vertices that make no whole primitive are left over.
int D3D9_DrawPrimitives(PrimitiveType primitive, const void* vertices, int count, int stride);
int D3D9_DrawIndexedPrimitives(PrimitiveType primitive, const void* vertices, int count, int stride,
                               std::span<const uint16_t> indices);

std::span<uint8_t> D3D9_GetBatchMemory();
int D3D9_FlushVertices(VertexType type, PrimitiveType primitive, int count);  // the first of that memory

// A rectangle of one or two textures onto the bound target, whatever the draw state says.
struct D3D9Copy {
    const D3D9BlendStageInfo& info;
    win::IDirect3DPixelShader9* pixelShader = nullptr;  // null: the stages of `info` draw
    RECT source;                                        // in texels
    std::array<SIZE, 2> textureSizes;                   // for the two sets of coordinates
    RECT destination;
    SamplingFilter filter = SamplingFilter::Nearest;
};
int D3D9_DrawCopy(const D3D9Copy& copy);

}  // namespace qz
