#pragma once

#include <cstddef>

#include "dxgi.h"

// The numbers and descriptions that the interfaces of d3d11.h take.
namespace win {

enum D3D_FEATURE_LEVEL : UINT {
    D3D_FEATURE_LEVEL_9_1 = 0x9100,
    D3D_FEATURE_LEVEL_9_2 = 0x9200,
    D3D_FEATURE_LEVEL_9_3 = 0x9300,
    D3D_FEATURE_LEVEL_10_0 = 0xA000,
    D3D_FEATURE_LEVEL_10_1 = 0xA100,
    D3D_FEATURE_LEVEL_11_0 = 0xB000,
    D3D_FEATURE_LEVEL_11_1 = 0xB100,
};

enum D3D_DRIVER_TYPE : UINT { D3D_DRIVER_TYPE_UNKNOWN = 0, D3D_DRIVER_TYPE_WARP = 5 };
inline constexpr UINT D3D11_CREATE_DEVICE_SINGLETHREADED = 1, D3D11_CREATE_DEVICE_BGRA_SUPPORT = 0x20;
inline constexpr UINT D3D11_SDK_VERSION = 7;

// Resources

enum D3D11_USAGE : UINT { D3D11_USAGE_DEFAULT = 0, D3D11_USAGE_DYNAMIC = 2, D3D11_USAGE_STAGING = 3 };
inline constexpr UINT D3D11_BIND_VERTEX_BUFFER = 1, D3D11_BIND_INDEX_BUFFER = 2, D3D11_BIND_CONSTANT_BUFFER = 4,
                      D3D11_BIND_SHADER_RESOURCE = 8, D3D11_BIND_RENDER_TARGET = 0x20, D3D11_BIND_DEPTH_STENCIL = 0x40;
inline constexpr UINT D3D11_CPU_ACCESS_WRITE = 0x10000, D3D11_CPU_ACCESS_READ = 0x20000;
inline constexpr UINT D3D11_RESOURCE_MISC_TEXTURECUBE = 4;
inline constexpr UINT D3D11_FORMAT_SUPPORT_TEXTURE2D = 0x20, D3D11_FORMAT_SUPPORT_RENDER_TARGET = 0x4000,
                      D3D11_FORMAT_SUPPORT_DEPTH_STENCIL = 0x10000;

struct D3D11_BUFFER_DESC {
    UINT ByteWidth = 0;
    D3D11_USAGE Usage = D3D11_USAGE_DEFAULT;
    UINT BindFlags = 0, CPUAccessFlags = 0, MiscFlags = 0, StructureByteStride = 0;
};

// A texture's subresource is numbered face x MipLevels + level.
struct D3D11_TEXTURE2D_DESC {
    UINT Width = 0, Height = 0;
    UINT MipLevels = 1;  // 0: all, down to one texel
    UINT ArraySize = 1;  // 1, or 6 for a cube
    DXGI_FORMAT Format = DXGI_FORMAT_UNKNOWN;
    DXGI_SAMPLE_DESC SampleDesc;
    D3D11_USAGE Usage = D3D11_USAGE_DEFAULT;
    UINT BindFlags = 0, CPUAccessFlags = 0, MiscFlags = 0;
};

struct D3D11_TEXTURE3D_DESC {
    UINT Width = 0, Height = 0, Depth = 0, MipLevels = 1;
    DXGI_FORMAT Format = DXGI_FORMAT_UNKNOWN;
    D3D11_USAGE Usage = D3D11_USAGE_DEFAULT;
    UINT BindFlags = 0, CPUAccessFlags = 0, MiscFlags = 0;
};

// What a resource holds at first: one for each subresource.
struct D3D11_SUBRESOURCE_DATA {
    const void* pSysMem = nullptr;
    UINT SysMemPitch = 0, SysMemSlicePitch = 0;
};

// Texels of a texture, or bytes of a buffer from left to right.
struct D3D11_BOX {
    UINT left = 0, top = 0, front = 0, right = 0, bottom = 1, back = 1;
};

enum D3D11_MAP : UINT { D3D11_MAP_READ = 1, D3D11_MAP_WRITE = 2, D3D11_MAP_WRITE_DISCARD = 4 };

struct D3D11_MAPPED_SUBRESOURCE {
    void* pData = nullptr;
    UINT RowPitch = 0, DepthPitch = 0;
};

// Views. Each has its texture's format, or one that stands for the same depth.

enum D3D11_SRV_DIMENSION : UINT {
    D3D11_SRV_DIMENSION_TEXTURE2D = 4,
    D3D11_SRV_DIMENSION_TEXTURE3D = 8,
    D3D11_SRV_DIMENSION_TEXTURECUBE = 9,
};

// Shaders always see all levels of a texture.
struct D3D11_SHADER_RESOURCE_VIEW_DESC {
    DXGI_FORMAT Format = DXGI_FORMAT_UNKNOWN;
    D3D11_SRV_DIMENSION ViewDimension = D3D11_SRV_DIMENSION_TEXTURE2D;
    UINT MostDetailedMip = 0, MipLevels = 1;
};

enum D3D11_RTV_DIMENSION : UINT {
    D3D11_RTV_DIMENSION_TEXTURE2D = 4,
    D3D11_RTV_DIMENSION_TEXTURE2DARRAY = 5,
    D3D11_RTV_DIMENSION_TEXTURE2DMS = 6,
};

struct D3D11_RENDER_TARGET_VIEW_DESC {
    DXGI_FORMAT Format = DXGI_FORMAT_UNKNOWN;
    D3D11_RTV_DIMENSION ViewDimension = D3D11_RTV_DIMENSION_TEXTURE2D;
    UINT MipSlice = 0, FirstArraySlice = 0, ArraySize = 1;
};

enum D3D11_DSV_DIMENSION : UINT { D3D11_DSV_DIMENSION_TEXTURE2D = 3, D3D11_DSV_DIMENSION_TEXTURE2DMS = 5 };

struct D3D11_DEPTH_STENCIL_VIEW_DESC {
    DXGI_FORMAT Format = DXGI_FORMAT_UNKNOWN;
    D3D11_DSV_DIMENSION ViewDimension = D3D11_DSV_DIMENSION_TEXTURE2D;
    UINT MipSlice = 0;
};

inline constexpr UINT D3D11_CLEAR_DEPTH = 1;

// Vertices

enum D3D11_INPUT_CLASSIFICATION : UINT { D3D11_INPUT_PER_VERTEX_DATA = 0 };

// A shader reads it under its semantic's name and index, as "TEXCOORD1". There is one input slot.
struct D3D11_INPUT_ELEMENT_DESC {
    const char* SemanticName = nullptr;
    UINT SemanticIndex = 0;
    DXGI_FORMAT Format = DXGI_FORMAT_UNKNOWN;
    UINT InputSlot = 0, AlignedByteOffset = 0;
    D3D11_INPUT_CLASSIFICATION InputSlotClass = D3D11_INPUT_PER_VERTEX_DATA;
    UINT InstanceDataStepRate = 0;
};

enum D3D11_PRIMITIVE_TOPOLOGY : UINT {
    D3D11_PRIMITIVE_TOPOLOGY_UNDEFINED = 0,
    D3D11_PRIMITIVE_TOPOLOGY_POINTLIST = 1,
    D3D11_PRIMITIVE_TOPOLOGY_LINELIST = 2,
    D3D11_PRIMITIVE_TOPOLOGY_LINESTRIP = 3,
    D3D11_PRIMITIVE_TOPOLOGY_TRIANGLELIST = 4,
    D3D11_PRIMITIVE_TOPOLOGY_TRIANGLESTRIP = 5,
};

// States. A description begins as the state that holds while no object is bound.

struct D3D11_VIEWPORT {
    float TopLeftX = 0, TopLeftY = 0, Width = 0, Height = 0, MinDepth = 0, MaxDepth = 1;
    bool operator==(const D3D11_VIEWPORT&) const = default;
};

enum D3D11_BLEND : UINT {
    D3D11_BLEND_ZERO = 1,
    D3D11_BLEND_ONE,
    D3D11_BLEND_SRC_COLOR,
    D3D11_BLEND_INV_SRC_COLOR,
    D3D11_BLEND_SRC_ALPHA,
    D3D11_BLEND_INV_SRC_ALPHA,
    D3D11_BLEND_DEST_ALPHA,
    D3D11_BLEND_INV_DEST_ALPHA,
    D3D11_BLEND_DEST_COLOR,
    D3D11_BLEND_INV_DEST_COLOR,
    D3D11_BLEND_SRC_ALPHA_SAT,
};

enum D3D11_BLEND_OP : UINT {
    D3D11_BLEND_OP_ADD = 1,
    D3D11_BLEND_OP_SUBTRACT,
    D3D11_BLEND_OP_REV_SUBTRACT,
    D3D11_BLEND_OP_MIN,
    D3D11_BLEND_OP_MAX,
};

inline constexpr BYTE D3D11_COLOR_WRITE_ENABLE_ALL = 0x0F;
inline constexpr UINT D3D11_SIMULTANEOUS_RENDER_TARGET_COUNT = 8;

// A factor of colours is refused for alpha.
struct D3D11_RENDER_TARGET_BLEND_DESC {
    BOOL BlendEnable = false;
    D3D11_BLEND SrcBlend = D3D11_BLEND_ONE, DestBlend = D3D11_BLEND_ZERO;
    D3D11_BLEND_OP BlendOp = D3D11_BLEND_OP_ADD;
    D3D11_BLEND SrcBlendAlpha = D3D11_BLEND_ONE, DestBlendAlpha = D3D11_BLEND_ZERO;
    D3D11_BLEND_OP BlendOpAlpha = D3D11_BLEND_OP_ADD;
    BYTE RenderTargetWriteMask = D3D11_COLOR_WRITE_ENABLE_ALL;
    bool operator==(const D3D11_RENDER_TARGET_BLEND_DESC&) const = default;
};

// All targets blend as the first.
struct D3D11_BLEND_DESC {
    BOOL AlphaToCoverageEnable = false, IndependentBlendEnable = false;
    D3D11_RENDER_TARGET_BLEND_DESC RenderTarget[D3D11_SIMULTANEOUS_RENDER_TARGET_COUNT];
    bool operator==(const D3D11_BLEND_DESC&) const = default;
};

enum D3D11_COMPARISON_FUNC : UINT {
    D3D11_COMPARISON_NEVER = 1,
    D3D11_COMPARISON_LESS,
    D3D11_COMPARISON_EQUAL,
    D3D11_COMPARISON_LESS_EQUAL,
    D3D11_COMPARISON_GREATER,
    D3D11_COMPARISON_NOT_EQUAL,
    D3D11_COMPARISON_GREATER_EQUAL,
    D3D11_COMPARISON_ALWAYS,
};

enum D3D11_DEPTH_WRITE_MASK : UINT { D3D11_DEPTH_WRITE_MASK_ZERO = 0, D3D11_DEPTH_WRITE_MASK_ALL = 1 };
enum D3D11_STENCIL_OP : UINT { D3D11_STENCIL_OP_KEEP = 1 };

struct D3D11_DEPTH_STENCILOP_DESC {
    D3D11_STENCIL_OP StencilFailOp = D3D11_STENCIL_OP_KEEP, StencilDepthFailOp = D3D11_STENCIL_OP_KEEP,
                     StencilPassOp = D3D11_STENCIL_OP_KEEP;
    D3D11_COMPARISON_FUNC StencilFunc = D3D11_COMPARISON_ALWAYS;
    bool operator==(const D3D11_DEPTH_STENCILOP_DESC&) const = default;
};

// Depth buffers have no stencil, so every pixel passes that test.
struct D3D11_DEPTH_STENCIL_DESC {
    BOOL DepthEnable = true;
    D3D11_DEPTH_WRITE_MASK DepthWriteMask = D3D11_DEPTH_WRITE_MASK_ALL;
    D3D11_COMPARISON_FUNC DepthFunc = D3D11_COMPARISON_LESS;
    BOOL StencilEnable = false;
    BYTE StencilReadMask = 0xFF, StencilWriteMask = 0xFF;
    D3D11_DEPTH_STENCILOP_DESC FrontFace, BackFace;
    bool operator==(const D3D11_DEPTH_STENCIL_DESC&) const = default;
};

enum D3D11_FILL_MODE : UINT { D3D11_FILL_WIREFRAME = 2, D3D11_FILL_SOLID = 3 };
enum D3D11_CULL_MODE : UINT { D3D11_CULL_NONE = 1, D3D11_CULL_FRONT = 2, D3D11_CULL_BACK = 3 };

// DepthBiasClamp and the last three switches change nothing: the viewport is the scissor, and lines are a pixel wide.
struct D3D11_RASTERIZER_DESC {
    D3D11_FILL_MODE FillMode = D3D11_FILL_SOLID;
    D3D11_CULL_MODE CullMode = D3D11_CULL_BACK;
    BOOL FrontCounterClockwise = false;
    int32_t DepthBias = 0;
    float DepthBiasClamp = 0, SlopeScaledDepthBias = 0;
    BOOL DepthClipEnable = true;
    BOOL ScissorEnable = false, MultisampleEnable = false, AntialiasedLineEnable = false;
    bool operator==(const D3D11_RASTERIZER_DESC&) const = default;
};

// The bits 0x01, 0x04 and 0x10 choose linear between levels, for enlarging and for shrinking; 0x40 is anisotropic.
// The filters with 0x80, which would compare, sample as those without.
enum D3D11_FILTER : UINT {
    D3D11_FILTER_MIN_MAG_MIP_POINT = 0,
    D3D11_FILTER_MIN_MAG_MIP_LINEAR = 0x15,
    D3D11_FILTER_ANISOTROPIC = 0x55,
};

enum D3D11_TEXTURE_ADDRESS_MODE : UINT {
    D3D11_TEXTURE_ADDRESS_WRAP = 1,
    D3D11_TEXTURE_ADDRESS_MIRROR,
    D3D11_TEXTURE_ADDRESS_CLAMP,
    D3D11_TEXTURE_ADDRESS_BORDER,
    D3D11_TEXTURE_ADDRESS_MIRROR_ONCE,
};

inline constexpr float D3D11_FLOAT32_MAX = 3.402823466e+38F;

struct D3D11_SAMPLER_DESC {
    D3D11_FILTER Filter = D3D11_FILTER_MIN_MAG_MIP_LINEAR;
    D3D11_TEXTURE_ADDRESS_MODE AddressU = D3D11_TEXTURE_ADDRESS_CLAMP, AddressV = D3D11_TEXTURE_ADDRESS_CLAMP,
                               AddressW = D3D11_TEXTURE_ADDRESS_CLAMP;
    float MipLODBias = 0;
    UINT MaxAnisotropy = 1;
    D3D11_COMPARISON_FUNC ComparisonFunc = D3D11_COMPARISON_ALWAYS;
    float BorderColor[4] = {};
    float MinLOD = -D3D11_FLOAT32_MAX, MaxLOD = D3D11_FLOAT32_MAX;
    bool operator==(const D3D11_SAMPLER_DESC&) const = default;
};

inline constexpr UINT D3D11_COMMONSHADER_SAMPLER_SLOT_COUNT = 16, D3D11_COMMONSHADER_INPUT_RESOURCE_SLOT_COUNT = 128;

}  // namespace win
