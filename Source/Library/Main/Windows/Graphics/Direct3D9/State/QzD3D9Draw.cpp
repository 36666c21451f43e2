/*
 * Brings the device into the state that a draw needs and draws vertices from memory.
 * D3D9_PrepareDraw sets the general state and, unless told otherwise, the blend stages; after it a
 * vertex type is selected and the primitives are drawn. Draws with a caller's shaders, and copies,
 * use the same preparation but bring their own stage record. Batched vertices are written into a
 * fixed block of memory, which D3D9_FlushVertices draws from its start.
 */
#include "QzD3D9Draw.h"

#include "QzD3D9BackEnd.h"
#include "QzD3D9Constants.h"

namespace qz {

using namespace win;

namespace {

// How many samplers get an address mode: the first number for ordinary draws, the second for those
// with `addressing`.
constexpr int clampedSamplers = 4, addressedSamplers = 8;
constexpr int subtractRow = 16;

// Aligned for floats, since vertices are written straight into it.
alignas(float) uint8_t batchMemory[64 * 1024];

// Takes vertices, or indices in an indexed draw. Left-over ones are dropped: 7 make 2 triangles in
// a list and 5 in a strip.
UINT CountPrimitives(PrimitiveType primitive, int vertices) {
    switch (primitive) {
        case PrimitiveType::PointList:
            return vertices;
        case PrimitiveType::LineList:
            return vertices / 2;
        case PrimitiveType::LineStrip:
            // Without the lower limit, an empty strip would give -1, which is a huge number as a
            // UINT.
            return std::max(vertices - 1, 0);
        case PrimitiveType::TriangleList:
            return vertices / 3;
        case PrimitiveType::TriangleStrip:
        case PrimitiveType::TriangleFan:
            return std::max(vertices - 2, 0);
    }
    return 0;
}

// A draw from memory takes the buffers off the device.
void BeginDrawFromMemory() {
    // Direct3D draws only between the beginning and the end of a scene.
    D3D9_EnsureBeginScene();
    D3D9State_SetVertexBuffer(nullptr, 0);
    D3D9State_SetIndexBuffer(nullptr);
    ++presentState.drawCalls;
}

void SetDepth(const DepthSettings& depth) {
    D3D9State_SetDepthEnable(depth.enabled);
    D3D9State_SetDepthWrite(depth.write);
    // Comparison and bias mean nothing without the depth test, so they keep their values.
    if (!depth.enabled) return;
    D3D9State_SetDepthFunc(depth.function);
    D3D9State_SetDepthBias(depth.bias);
}

void SetSampling(const DrawSetup& setup) {
    D3D9State_SetDrawMode(setup.filter);
    D3D9State_SetMaxAnisotropy(setup.maximumAnisotropy);
    for (int sampler = 0; sampler < (setup.addressing ? addressedSamplers : clampedSamplers); ++sampler) {
        // Without `addressing` the first four samplers return to the default, so modes from an
        // earlier draw don't linger there; the higher ones aren't touched.
        D3D9State_SetTextureAddressUVW(setup.addressing ? drawState.textureAddress[sampler] : TextureAddressUV{},
                                       sampler);
    }
}

// Empty when the blend mode has no row. It reads only the draw state, so it can fail before the
// device is touched.
std::optional<D3D9BlendStageInfo> MakeUserShaderInfo() {
    // Subtraction needs a blend operation. Without that capability the mode's ordinary row is
    // used.
    const bool subtracts = drawState.blendMode == BlendMode::Subtract && D3D9_Can(D3DPMISCCAPS_BLENDOP);
    const auto blend =
        MakeBlendRow(subtracts ? subtractRow : static_cast<int>(drawState.blendMode), drawState.customBlend, false);
    if (!blend) return std::nullopt;
    D3D9BlendStageInfo info{.alphaTest = drawState.alphaTest, .blend = *blend};
    // With the test off, pixels of alpha 0 are still dropped: 0 fails "greater than 0", while 1
    // passes.
    if (info.alphaTest.mode == -1) info.alphaTest = {comparison::greater, 0};
    for (int stage = 0; stage < d3d9SamplerCount; ++stage) {
        if (drawState.shaderTextures[stage] <= 0) continue;
        info.stages[stage].texture = D3D9_ObjectOf(FindSurface({.graph = drawState.shaderTextures[stage]}).texture);
        // One past the last texture, with gaps counted: textures in 0 and 3 give 4, and stages 1
        // and 2 are set to none.
        info.stageCount = stage + 1;
    }
    return info;
}

}  // namespace

// Sets the state but draws nothing. With keepDrawSettings the alpha test, blending and textures
// are left to the caller, who must set them before drawing.
int D3D9_PrepareDraw(const DrawSetup& setup) {
    if (!setup.keepShaders) {
        D3D9State_ClearVertexShader(true);
        D3D9State_ClearPixelShader(true);
    }
    D3D9State_SetLighting(setup.lighting);
    // Where the material's colours come from matters to the lighting alone.
    if (setup.lighting) {
        D3D9State_SetDiffuseFromVertex(setup.vertexDiffuse);
        D3D9State_SetSpecularFromVertex(setup.vertexSpecular);
    }
    D3D9State_SetSpecular(setup.specular);
    D3D9State_SetFogEnable(setup.fog);
    if (setup.fog) D3D9_SetFog(drawState.fog);
    SetDepth(setup.depth);
    D3D9State_SetFillMode(setup.fill);
    D3D9State_SetCull(setup.cull);
    D3D9State_SetShadeMode(setup.gouraud);
    SetSampling(setup);
    // Only the fixed pipeline adds the specular colour.
    return setup.keepDrawSettings ? 0 : D3D9_ApplyBlendStages(setup.settings, !(setup.depth3D && setup.specular));
}

int D3D9_SetAddColor() {
    // Vertices in the batch still need the old colour.
    d3d9BackEnd.FlushDrawBatch();
    const auto [red, green, blue] = drawState.addColor;
    // The colour stands in y, z and w, behind a zero in x; 255 becomes 1.
    D3D9_SetOwnConstants(D3D9ConstantBank::PixelFloat, d3d9Register::addColor,
                         std::array{0.0f, red / 255.0f, green / 255.0f, blue / 255.0f});
    return 0;
}

int D3D9_PrepareDrawForUserShader(PrepareDrawFlags flags, D3D9VertexCode vertices, unsigned constantsMask) {
    using namespace drawFlag;
    // Made first, so that a blend mode without a row returns -1 with the device unchanged.
    const auto info = MakeUserShaderInfo();
    if (!D3D9Dev_Exists() || !info) return -1;
    d3d9BackEnd.FlushDrawBatch();
    // Shaders and draw settings are kept because the steps below set both themselves.
    if (d3d9BackEnd.PrepareDraw(flags | cull | keepShaders | addressing | specular | keepDrawSettings) != 0) return -1;
    // Puts the areas of constants that the caller's shaders read in force before the draw.
    D3D9_SetShaderConstantUseMask(d3d9Constants, constantsMask);
    D3D9State_SetBlendStageInfo(*info, true);
    D3D9State_ResetTexCoordIndices();
    // A vertex with a fixed format goes through the fixed pipeline without a vertex shader. The
    // two codes without one need the declaration and the caller's vertex shader together.
    if (const DWORD format = D3D9_GetVertexFormat(vertices)) {
        D3D9State_ClearVertexShader(false);
        D3D9State_SetFVF(format);
    } else {
        D3D9State_SetVertexDeclaration(D3D9_GetVertexDeclaration(vertices));
        D3D9State_SetUserVertexShader(drawState.vertexShader);
    }
    return D3D9State_SetUserPixelShader(drawState.pixelShader);
}

int D3D9_SelectVertexType(VertexType type) {
    using enum D3D9VertexCode;
    // In the order of VertexType. A type added without a code here would silently get the first
    // one, ScreenList.
    constexpr std::array<D3D9VertexCode, vertexTypeCount> codes = {
        ScreenPlain, ScreenTextured, ScreenBlended, SpacePlain, SpaceTextured, SpaceLit, SpaceShader};
    return D3D9State_SetFVF(D3D9_GetVertexFormat(codes[static_cast<int>(type)]));
}

// The state and the vertex type must be set already. The values of PrimitiveType go to Direct3D as
// they are, so they have to equal its own.
int D3D9_DrawPrimitives(PrimitiveType primitive, const void* vertices, int count, int stride) {
    BeginDrawFromMemory();
    return D3D9_ResultOf(d3d9.device->DrawPrimitiveUP(static_cast<DWORD>(primitive), CountPrimitives(primitive, count),
                                                      vertices, stride));
}

int D3D9_DrawIndexedPrimitives(PrimitiveType primitive, const void* vertices, int count, int stride,
                               std::span<const uint16_t> indices) {
    BeginDrawFromMemory();
    // `count` is the number of vertices, from which Direct3D takes the range of the indices; each
    // index must lie below it.
    return D3D9_ResultOf(d3d9.device->DrawIndexedPrimitiveUP(
        static_cast<DWORD>(primitive), 0, count, CountPrimitives(primitive, static_cast<int>(indices.size())),
        indices.data(), D3DFMT_INDEX16, vertices, stride));
}

std::span<uint8_t> D3D9_GetBatchMemory() { return batchMemory; }

// The batch memory must begin with `count` vertices of this type, since the type gives the stride.
int D3D9_FlushVertices(VertexType type, PrimitiveType primitive, int count) {
    D3D9_SelectVertexType(type);
    return D3D9_DrawPrimitives(primitive, batchMemory, count, StrideOf(type));
}

int D3D9_DrawCopy(const D3D9Copy& copy) {
    DrawSetup plain;
    plain.filter = copy.filter;
    // The copy brings its own stages, which are set right after this.
    plain.keepDrawSettings = true;
    D3D9_PrepareDraw(plain);
    D3D9State_SetBlendStageInfo(copy.info, copy.pixelShader);
    // Needed because the stage record leaves the pixel shader alone when there is one; without one
    // it has already cleared it.
    if (copy.pixelShader) D3D9State_SetPixelShader(copy.pixelShader);

    // Builds one corner from a horizontal and a vertical edge. Both textures are read at the same
    // source pixel, each divided by its own size: x 160 is 0.25 in a texture 640 wide and 0.5 in
    // one 320 wide.
    const auto corner = [&](int RECT::*x, int RECT::*y) {
        const auto [first, second] = copy.textureSizes;
        const float u = copy.source.*x, v = copy.source.*y;
        // A pixel's borders lie half a unit from its coordinates.
        return BlendedGraphVertex{copy.destination.*x - 0.5f,
                                  copy.destination.*y - 0.5f,
                                  0,
                                  1,
                                  0xFFFFFFFF,
                                  0,
                                  u / first.cx,
                                  v / first.cy,
                                  u / second.cx,
                                  v / second.cy};
    };
    // In the order of a strip: the first three corners make one triangle, the last three the
    // other.
    const std::array corners = {corner(&RECT::left, &RECT::top), corner(&RECT::right, &RECT::top),
                                corner(&RECT::left, &RECT::bottom), corner(&RECT::right, &RECT::bottom)};
    D3D9_SelectVertexType(BlendedGraphVertex::type);
    return D3D9_DrawPrimitives(PrimitiveType::TriangleStrip, corners.data(), corners.size(), sizeof corners[0]);
}

}  // namespace qz
