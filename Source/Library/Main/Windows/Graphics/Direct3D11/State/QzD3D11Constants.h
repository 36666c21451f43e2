#pragma once

#include <array>

#include "QzColorRecords.h"
#include "QzD3D11Ptr.h"
#include "QzGraphicsTypes.h"
#include "QzMath.h"

// The constants that shaders read, in rows of four numbers. Source/Library/Shaders/Common declares the same rows.
namespace qz {

// A buffer on the device with a copy in memory, which is changed there and uploaded whole before the next draw.
struct D3D11ConstantBuffer : DeviceObject {
    ~D3D11ConstantBuffer() override;

    LibBuffer<uint8_t> data;
    D3D11Ptr<win::ID3D11Buffer> buffer;
    bool dirty = false;
};

// Makes the buffer, and a copy of zeros if there is none yet. 0, or -1 with the reason in the log, also for a size that
// is no multiple of 16.
int D3D11_CreateConstantBuffer(D3D11ConstantBuffer& constants, size_t size);
int D3D11_ReleaseConstantBuffer(D3D11ConstantBuffer& constants);  // the copy stays, for the next device; 0
int D3D11_FlushConstantBuffer(D3D11ConstantBuffer& constants);    // if it is dirty; 0

struct ConstantRow {
    float x = 0, y = 0, z = 0, w = 0;
    bool operator==(const ConstantRow&) const = default;
};

// Shaders take a matrix by its columns: the first `count` of them.
template <size_t count>
struct MatrixColumns {
    std::array<ConstantRow, count> columns;

    MatrixColumns& operator=(const Matrix& matrix) {
        for (size_t i = 0; i < count; ++i) columns[i] = {matrix[0][i], matrix[1][i], matrix[2][i], matrix[3][i]};
        return *this;
    }
};

inline constexpr int d3d11LightCount = 6;

// Slot 0 of both stages. Lights stand in the space of the view.
struct D3D11CommonConstants {
    struct Light {
        int32_t type, unused[3];
        Vector position;
        float rangeSquared;
        Vector direction;
        float falloff;
        Vector diffuse;
        float outerCosine;  // of half a spot's cone
        Vector specular;
        float spotFactor;  // 1 / (the inner cone's cosine - the outer one's)
        ColorF ambient;    // times the material's
        ConstantRow attenuation;
    } lights[d3d11LightCount];
    ColorF materialDiffuse, materialSpecular;
    ColorF ambientAndEmissive;  // the global ambient times the material's, plus its emissive colour
    float power;
    int32_t materialExtension[3];
    std::array<float, 4> fog;  // end / (end - start), -1 / (end - start), density, e
    ColorF fogColor;
};

// Slots 1 to 3 of the vertex shader.
struct D3D11VertexBaseConstants {
    MatrixColumns<4> drawArea, projection;  // both lead into the clip space of the draw area's viewport
    MatrixColumns<3> view, world;
    ConstantRow modelScalar;
    float usesVertexDiffuse, usesVertexSpecular, hasSpecular, unused;  // 1 or 0
};
struct D3D11VertexShadowConstants {
    MatrixColumns<4> shadowMaps[3];
    MatrixColumns<2> textureTransform;
    ConstantRow unused[4];
};
struct D3D11LocalMatrixConstants {
    MatrixColumns<3> matrices[54];
};

// Slots 1 to 3 of the pixel shader.
struct D3D11PixelBaseConstants {
    ColorF factor;
    float multipliesAlpha, alphaReference, unused1[2];
    int32_t alphaFunction, flag, unused2[2];
    std::array<float, 3> ignoresColor;  // 1 for each channel of the texture that counts as full
    float ignoresAlpha;
    ColorF addColor;
};
struct D3D11PixelShadowConstants {
    struct ShadowMap {
        float depthAdjustment, gradation;
        float shadowsLight[3];  // 1 or 0
        float unused[3];
    } maps[3];
};
struct D3D11FilterConstants {
    ConstantRow rows[80];
};

// One of the back end's own buffers, for use while there is a device.
template <class Layout>
struct D3D11Constants : D3D11ConstantBuffer {
    Layout& Values() { return *reinterpret_cast<Layout*>(data.get()); }  // a caller that changes them sets `dirty`
    Layout& Write() {
        dirty = true;
        return Values();
    }
};

struct D3D11ShaderConstants {
    D3D11Constants<D3D11CommonConstants> common;
    D3D11Constants<D3D11VertexBaseConstants> vertexBase;
    D3D11Constants<D3D11VertexShadowConstants> vertexShadow;
    D3D11Constants<D3D11LocalMatrixConstants> localMatrices;
    D3D11Constants<D3D11PixelBaseConstants> pixelBase;
    D3D11Constants<D3D11PixelShadowConstants> pixelShadow;
    D3D11Constants<D3D11FilterConstants> filter;

    std::array<D3D11ConstantBuffer*, 7> All() {
        return {&common, &vertexBase, &vertexShadow, &localMatrices, &pixelBase, &pixelShadow, &filter};
    }
};
extern D3D11ShaderConstants d3d11Constants;

int D3D11_CreateShaderConstantBuffers();  // 0, or -1 with none of them made
int D3D11_ReleaseShaderConstantBuffers();
void D3D11_FreeShaderConstants();  // the copies too

}  // namespace qz
