/*
 * Fixes the numeric values and record layouts that callers and the Direct3D 9 interfaces exchange.
 * Most options are plain DWORD constants, so the compiler won't notice one passed where another
 * group belongs; formats, render states, sampler states and stage states are enums of their own.
 * Some groups are bits to be combined and others are single choices. Every record field has a
 * default or default-initialised members, so a fresh record holds no garbage, though its zeros
 * aren't always a usable request.
 */
#pragma once

#include "com.h"

// The numbers and records of Direct3D 9. Its interfaces stand in d3d9.h.
namespace win {

inline constexpr HRESULT D3D_OK = S_OK;
// The top bit marks failure. The literal is too big for a signed 32-bit number, so the cast makes
// the change to a negative value explicit. By Direct3D's contract a lost device can't be reset
// yet, while D3DERR_DEVICENOTRESET says that a reset may now be tried.
inline constexpr HRESULT D3DERR_DEVICELOST = static_cast<HRESULT>(0x88760868);
inline constexpr HRESULT D3DERR_DEVICENOTRESET = static_cast<HRESULT>(0x88760869);
inline constexpr HRESULT D3DERR_NOTFOUND = static_cast<HRESULT>(0x88760866);
inline constexpr HRESULT D3DERR_NOTAVAILABLE = static_cast<HRESULT>(0x8876086A);
inline constexpr HRESULT D3DERR_INVALIDCALL = static_cast<HRESULT>(0x8876086C);
inline constexpr HRESULT D3DERR_OUTOFVIDEOMEMORY = static_cast<HRESULT>(0x8876017C);

using D3DCOLOR = DWORD;  // 0xAARRGGBB

// A name lists the channels from the highest bit down.
enum D3DFORMAT : DWORD {
    D3DFMT_UNKNOWN = 0,
    D3DFMT_R8G8B8 = 20,
    // DXGI names run the other way, from the lowest bits up: D3DFMT_A8R8G8B8 has the layout of
    // DXGI_FORMAT_B8G8R8A8_UNORM.
    D3DFMT_A8R8G8B8 = 21,
    D3DFMT_X8R8G8B8 = 22,
    D3DFMT_R5G6B5 = 23,
    D3DFMT_X1R5G5B5 = 24,
    D3DFMT_A1R5G5B5 = 25,
    D3DFMT_A4R4G4B4 = 26,
    D3DFMT_R3G3B2 = 27,
    D3DFMT_A8R3G3B2 = 29,
    D3DFMT_X4R4G4B4 = 30,
    D3DFMT_A2B10G10R10 = 31,
    D3DFMT_A8B8G8R8 = 32,
    D3DFMT_X8B8G8R8 = 33,
    D3DFMT_G16R16 = 34,
    D3DFMT_A2R10G10B10 = 35,
    D3DFMT_A16B16G16R16 = 36,
    D3DFMT_L8 = 50,
    D3DFMT_A8L8 = 51,
    D3DFMT_V8U8 = 60,
    D3DFMT_D32 = 71,
    D3DFMT_D24X8 = 77,
    D3DFMT_D16 = 80,
    D3DFMT_L16 = 81,
    D3DFMT_INDEX16 = 101,
    D3DFMT_INDEX32 = 102,
    D3DFMT_R16F = 111,
    D3DFMT_G16R16F = 112,
    D3DFMT_A16B16G16R16F = 113,
    D3DFMT_R32F = 114,
    D3DFMT_G32R32F = 115,
    D3DFMT_A32B32G32R32F = 116,
    // The first letter is in the lowest byte: 0x44 is D, 0x58 X, 0x54 T and 0x31 the digit 1. The
    // five values differ only in their top byte.
    D3DFMT_DXT1 = 0x31545844,  // the four letters of the name
    D3DFMT_DXT2 = 0x32545844,
    D3DFMT_DXT3 = 0x33545844,
    D3DFMT_DXT4 = 0x34545844,
    D3DFMT_DXT5 = 0x35545844,
};

// Adapters and devices.

inline constexpr UINT D3D_SDK_VERSION = 32;
inline constexpr DWORD D3DDEVTYPE_HAL = 1;
inline constexpr DWORD D3DCREATE_SOFTWARE_VERTEXPROCESSING = 0x20, D3DCREATE_MIXED_VERTEXPROCESSING = 0x80;
inline constexpr DWORD D3DSWAPEFFECT_DISCARD = 1, D3DSWAPEFFECT_COPY = 3;
inline constexpr DWORD D3DPRESENTFLAG_LOCKABLE_BACKBUFFER = 1;
inline constexpr UINT D3DPRESENT_INTERVAL_ONE = 1, D3DPRESENT_INTERVAL_IMMEDIATE = 0x80000000;
inline constexpr DWORD D3DMULTISAMPLE_NONE = 0;  // any other value is a number of samples
inline constexpr DWORD D3DSCANLINEORDERING_PROGRESSIVE = 1;
inline constexpr DWORD D3DBACKBUFFER_TYPE_MONO = 0;

struct D3DADAPTER_IDENTIFIER9 {
    char Driver[512] = {};
    char Description[512] = {};
};

struct D3DDISPLAYMODE {
    UINT Width = 0, Height = 0, RefreshRate = 0;
    D3DFORMAT Format = D3DFMT_UNKNOWN;
};

struct D3DDISPLAYMODEEX {
    // Filled in here so that a caller can't forget it. A member's default may use sizeof of its
    // own struct, because the struct counts as complete there.
    UINT Size = sizeof(D3DDISPLAYMODEEX);
    UINT Width = 0, Height = 0, RefreshRate = 0;
    D3DFORMAT Format = D3DFMT_UNKNOWN;
    DWORD ScanLineOrdering = 0;
};

// A default record asks for full screen, with Windowed at 0, and its SwapEffect of 0 is none of
// the effects named above, so both need a deliberate choice.
struct D3DPRESENT_PARAMETERS {
    UINT BackBufferWidth = 0, BackBufferHeight = 0;
    D3DFORMAT BackBufferFormat = D3DFMT_UNKNOWN;
    UINT BackBufferCount = 0;
    DWORD MultiSampleType = D3DMULTISAMPLE_NONE, MultiSampleQuality = 0;
    DWORD SwapEffect = 0;
    HWND hDeviceWindow = nullptr;  // null: the focus window
    BOOL Windowed = 0;
    BOOL EnableAutoDepthStencil = 0;  // must stay off
    DWORD Flags = 0;
    UINT FullScreen_RefreshRateInHz = 0;
    UINT PresentationInterval = 0;
};

inline constexpr DWORD D3DPMISCCAPS_TSSARGTEMP = 0x400, D3DPMISCCAPS_BLENDOP = 0x800;
inline constexpr DWORD D3DPMISCCAPS_SEPARATEALPHABLEND = 0x20000;
inline constexpr DWORD D3DPTEXTURECAPS_POW2 = 2, D3DPTEXTURECAPS_SQUAREONLY = 0x20;
// Qualifies D3DPTEXTURECAPS_POW2: with both bits set, sizes that aren't powers of two are allowed
// under restrictions, such as clamped addressing and no mip levels.
inline constexpr DWORD D3DPTEXTURECAPS_NONPOW2CONDITIONAL = 0x100;
inline constexpr DWORD D3DPTFILTERCAPS_MAGFLINEAR = 0x2000000;

struct D3DCAPS9 {
    DWORD PrimitiveMiscCaps = 0, TextureCaps = 0, StretchRectFilterCaps = 0;
    DWORD MaxTextureWidth = 0, MaxTextureHeight = 0, MaxAnisotropy = 0;
    DWORD MaxTextureBlendStages = 0;
    DWORD MaxPrimitiveCount = 0, MaxVertexIndex = 0;
    // Direct3D keeps a tag for the shader's kind in the high 16 bits, so mask it off before
    // comparing: (version & 0xFFFF) >= 0x300.
    DWORD VertexShaderVersion = 0, PixelShaderVersion = 0;  // the low 16 bits are 0x300 for version 3.0
    DWORD NumSimultaneousRTs = 0;
};

// Textures, surfaces and buffers.

inline constexpr DWORD D3DRTYPE_SURFACE = 1, D3DRTYPE_TEXTURE = 3;
// Under Direct3D's rules, what lies in the default pool must be released before a device reset;
// managed and system memory resources survive it.
inline constexpr DWORD D3DPOOL_DEFAULT = 0, D3DPOOL_MANAGED = 1, D3DPOOL_SYSTEMMEM = 2;
inline constexpr DWORD D3DUSAGE_RENDERTARGET = 1, D3DUSAGE_DEPTHSTENCIL = 2, D3DUSAGE_WRITEONLY = 8;
inline constexpr DWORD D3DUSAGE_DYNAMIC = 0x200, D3DUSAGE_QUERY_VERTEXTEXTURE = 0x100000;
inline constexpr DWORD D3DLOCK_READONLY = 0x10, D3DLOCK_DISCARD = 0x2000;

struct D3DSURFACE_DESC {
    D3DFORMAT Format = D3DFMT_UNKNOWN;
    DWORD Usage = 0, Pool = 0;
    DWORD MultiSampleType = D3DMULTISAMPLE_NONE;
    UINT Width = 0, Height = 0;
};

struct D3DLOCKED_RECT {
    // Step by this, not by width times pixel size, since rows may be padded. A DXT1 picture 128
    // pixels wide has 32 blocks of 8 bytes in a row, so the pitch is at least 256, and each step
    // goes down four pixel rows.
    int Pitch = 0;  // bytes from a row to the next; in a DXT format, from a row of blocks to the next
    void* pBits = nullptr;
};

struct D3DLOCKED_BOX {
    int RowPitch = 0, SlicePitch = 0;
    void* pBits = nullptr;
};

// Vertices.

inline constexpr DWORD D3DPT_POINTLIST = 1, D3DPT_LINELIST = 2, D3DPT_LINESTRIP = 3;
inline constexpr DWORD D3DPT_TRIANGLELIST = 4, D3DPT_TRIANGLESTRIP = 5, D3DPT_TRIANGLEFAN = 6;

// The parts of a vertex, in the order of their bits. Bits 8 to 11 count its sets of texture coordinates.
inline constexpr DWORD D3DFVF_XYZ = 2, D3DFVF_XYZRHW = 4, D3DFVF_NORMAL = 0x10;
inline constexpr DWORD D3DFVF_DIFFUSE = 0x40, D3DFVF_SPECULAR = 0x80;
// The count is a number, not a set of flags: TEX1 | TEX2 gives 0x300, which means three sets.
inline constexpr DWORD D3DFVF_TEXCOUNT_SHIFT = 8, D3DFVF_TEX1 = 0x100, D3DFVF_TEX2 = 0x200, D3DFVF_TEX8 = 0x800;
// Gives a set four floats in place of two.
constexpr DWORD D3DFVF_TEXCOORDSIZE4(DWORD set) { return 2u << (16 + 2 * set); }

inline constexpr BYTE D3DDECLTYPE_FLOAT1 = 0, D3DDECLTYPE_FLOAT2 = 1, D3DDECLTYPE_FLOAT3 = 2, D3DDECLTYPE_FLOAT4 = 3;
inline constexpr BYTE D3DDECLTYPE_D3DCOLOR = 4, D3DDECLTYPE_UBYTE4 = 5, D3DDECLTYPE_UNUSED = 17;
inline constexpr BYTE D3DDECLMETHOD_DEFAULT = 0;
inline constexpr BYTE D3DDECLUSAGE_POSITION = 0, D3DDECLUSAGE_BLENDWEIGHT = 1, D3DDECLUSAGE_BLENDINDICES = 2;
inline constexpr BYTE D3DDECLUSAGE_NORMAL = 3, D3DDECLUSAGE_TEXCOORD = 5, D3DDECLUSAGE_TANGENT = 6;
inline constexpr BYTE D3DDECLUSAGE_BINORMAL = 7, D3DDECLUSAGE_COLOR = 10;

struct D3DVERTEXELEMENT9 {
    WORD Stream = 0, Offset = 0;
    BYTE Type = D3DDECLTYPE_UNUSED, Method = D3DDECLMETHOD_DEFAULT, Usage = 0, UsageIndex = 0;
};
// Declarations are passed as arrays without a length, so this must be the last element. Type keeps
// its default, D3DDECLTYPE_UNUSED, which belongs to the end mark too.
constexpr D3DVERTEXELEMENT9 D3DDECL_END() { return {.Stream = 0xFF}; }

// Render states. A float is passed as its bits.

enum D3DRENDERSTATETYPE : DWORD {
    D3DRS_ZENABLE = 7,
    D3DRS_FILLMODE = 8,
    D3DRS_SHADEMODE = 9,
    D3DRS_ZWRITEENABLE = 14,
    D3DRS_ALPHATESTENABLE = 15,
    D3DRS_SRCBLEND = 19,
    D3DRS_DESTBLEND = 20,
    D3DRS_CULLMODE = 22,
    D3DRS_ZFUNC = 23,
    D3DRS_ALPHAREF = 24,
    D3DRS_ALPHAFUNC = 25,
    D3DRS_DITHERENABLE = 26,  // nothing is ever dithered
    D3DRS_ALPHABLENDENABLE = 27,
    D3DRS_FOGENABLE = 28,
    D3DRS_SPECULARENABLE = 29,
    D3DRS_FOGCOLOR = 34,
    // This, the end and the density are floats. 1.0f goes in as 0x3F800000; converting it to the
    // integer 1 would give a number close to zero.
    D3DRS_FOGSTART = 36,
    D3DRS_FOGEND = 37,
    D3DRS_FOGDENSITY = 38,
    D3DRS_TEXTUREFACTOR = 60,
    D3DRS_LIGHTING = 137,
    D3DRS_AMBIENT = 139,
    D3DRS_FOGVERTEXMODE = 140,
    D3DRS_NORMALIZENORMALS = 143,
    D3DRS_DIFFUSEMATERIALSOURCE = 145,
    D3DRS_SPECULARMATERIALSOURCE = 146,
    D3DRS_AMBIENTMATERIALSOURCE = 147,
    D3DRS_BLENDOP = 171,
    D3DRS_DEPTHBIAS = 195,  // a float that is added to the depth of 0 to 1
    // While this is off, alpha is blended with the same factors and operation as colour, and the
    // three states below have no effect.
    D3DRS_SEPARATEALPHABLENDENABLE = 206,
    D3DRS_SRCBLENDALPHA = 207,
    D3DRS_DESTBLENDALPHA = 208,
    D3DRS_BLENDOPALPHA = 209,
};

inline constexpr DWORD D3DZB_FALSE = 0, D3DZB_TRUE = 1;
inline constexpr DWORD D3DFILL_POINT = 1, D3DFILL_WIREFRAME = 2, D3DFILL_SOLID = 3;
inline constexpr DWORD D3DSHADE_FLAT = 1, D3DSHADE_GOURAUD = 2;
// Names the winding that is thrown away, not the one that is kept.
inline constexpr DWORD D3DCULL_NONE = 1, D3DCULL_CW = 2, D3DCULL_CCW = 3;
// Each value is 1 plus a sum of less = 1, equal = 2 and greater = 4. LESSEQUAL is 1 + 1 + 2 = 4,
// and ALWAYS is 1 + 7 = 8.
inline constexpr DWORD D3DCMP_NEVER = 1, D3DCMP_LESS = 2, D3DCMP_EQUAL = 3, D3DCMP_LESSEQUAL = 4;
inline constexpr DWORD D3DCMP_GREATER = 5, D3DCMP_NOTEQUAL = 6, D3DCMP_GREATEREQUAL = 7, D3DCMP_ALWAYS = 8;
inline constexpr DWORD D3DBLEND_ZERO = 1, D3DBLEND_ONE = 2, D3DBLEND_SRCCOLOR = 3, D3DBLEND_INVSRCCOLOR = 4;
inline constexpr DWORD D3DBLEND_SRCALPHA = 5, D3DBLEND_INVSRCALPHA = 6, D3DBLEND_DESTALPHA = 7;
inline constexpr DWORD D3DBLEND_INVDESTALPHA = 8, D3DBLEND_DESTCOLOR = 9, D3DBLEND_INVDESTCOLOR = 10;
inline constexpr DWORD D3DBLEND_SRCALPHASAT = 11;
// SUBTRACT is source minus destination, and REVSUBTRACT the reverse. MIN and MAX ignore the blend
// factors.
inline constexpr DWORD D3DBLENDOP_ADD = 1, D3DBLENDOP_SUBTRACT = 2, D3DBLENDOP_REVSUBTRACT = 3;
inline constexpr DWORD D3DBLENDOP_MIN = 4, D3DBLENDOP_MAX = 5;
inline constexpr DWORD D3DFOG_NONE = 0, D3DFOG_EXP = 1, D3DFOG_EXP2 = 2, D3DFOG_LINEAR = 3;
inline constexpr DWORD D3DMCS_MATERIAL = 0, D3DMCS_COLOR1 = 1, D3DMCS_COLOR2 = 2;
inline constexpr DWORD D3DCLEAR_TARGET = 1, D3DCLEAR_ZBUFFER = 2;

// Samplers and texture stages.

enum D3DSAMPLERSTATETYPE : DWORD {
    D3DSAMP_ADDRESSU = 1,
    D3DSAMP_ADDRESSV = 2,
    D3DSAMP_ADDRESSW = 3,
    D3DSAMP_MAGFILTER = 5,
    D3DSAMP_MINFILTER = 6,
    D3DSAMP_MIPFILTER = 7,
    D3DSAMP_MAXANISOTROPY = 10,
};

// Vertex samplers are numbered apart from those of the pixel stages: the four are 257 to 260.
inline constexpr DWORD D3DVERTEXTEXTURESAMPLER0 = 257;  // the first of four
inline constexpr DWORD D3DTADDRESS_WRAP = 1, D3DTADDRESS_MIRROR = 2, D3DTADDRESS_CLAMP = 3, D3DTADDRESS_BORDER = 4;
inline constexpr DWORD D3DTADDRESS_MIRRORONCE = 5;
inline constexpr DWORD D3DTEXF_NONE = 0, D3DTEXF_POINT = 1, D3DTEXF_LINEAR = 2, D3DTEXF_ANISOTROPIC = 3;

enum D3DTEXTURESTAGESTATETYPE : DWORD {
    D3DTSS_COLOROP = 1,
    D3DTSS_COLORARG1 = 2,
    D3DTSS_COLORARG2 = 3,
    D3DTSS_ALPHAOP = 4,
    D3DTSS_ALPHAARG1 = 5,
    D3DTSS_ALPHAARG2 = 6,
    D3DTSS_TEXCOORDINDEX = 11,
    D3DTSS_TEXTURETRANSFORMFLAGS = 24,
    D3DTSS_RESULTARG = 28,
};

// DISABLE as a colour operation ends the chain: that stage and those after it do nothing.
inline constexpr DWORD D3DTOP_DISABLE = 1, D3DTOP_SELECTARG1 = 2, D3DTOP_SELECTARG2 = 3;
inline constexpr DWORD D3DTOP_MODULATE = 4, D3DTOP_MODULATE2X = 5, D3DTOP_MODULATE4X = 6;
inline constexpr DWORD D3DTOP_ADD = 7, D3DTOP_SUBTRACT = 10;
// Argument 1 times an alpha, plus argument 2 times the rest.
inline constexpr DWORD D3DTOP_BLENDDIFFUSEALPHA = 12, D3DTOP_BLENDTEXTUREALPHA = 13;
inline constexpr DWORD D3DTOP_BLENDFACTORALPHA = 14, D3DTOP_BLENDCURRENTALPHA = 16;

inline constexpr DWORD D3DTA_DIFFUSE = 0, D3DTA_CURRENT = 1, D3DTA_TEXTURE = 2, D3DTA_TFACTOR = 3;
inline constexpr DWORD D3DTA_SPECULAR = 4, D3DTA_TEMP = 5;
// The low four bits pick the source and the others modify it: 0x12 is one minus the texture's
// value, and 0x22 is its alpha copied to all channels.
inline constexpr DWORD D3DTA_SELECTMASK = 0xF, D3DTA_COMPLEMENT = 0x10, D3DTA_ALPHAREPLICATE = 0x20;
inline constexpr DWORD D3DTTFF_DISABLE = 0, D3DTTFF_COUNT3 = 3;

// Transformation and light.

inline constexpr DWORD D3DTS_VIEW = 2, D3DTS_PROJECTION = 3, D3DTS_WORLD = 256;
inline constexpr DWORD D3DTS_TEXTURE0 = 16;  // the first of eight

// A vector is a row that stands left of the matrix: m[3] is the translation.
struct D3DMATRIX {
    // A point's new x is x*m[0][0] + y*m[1][0] + z*m[2][0] + m[3][0], and combined matrices
    // multiply as world, view, projection. The default is all zeros, not the identity.
    float m[4][4] = {};
};

struct D3DVIEWPORT9 {
    DWORD X = 0, Y = 0, Width = 0, Height = 0;
    float MinZ = 0, MaxZ = 1;
};

struct D3DVECTOR {
    float x = 0, y = 0, z = 0;
};

struct D3DCOLORVALUE {
    float r = 0, g = 0, b = 0, a = 0;
};

struct D3DMATERIAL9 {
    D3DCOLORVALUE Diffuse, Ambient, Specular, Emissive;
    float Power = 0;
};

inline constexpr DWORD D3DLIGHT_POINT = 1, D3DLIGHT_SPOT = 2, D3DLIGHT_DIRECTIONAL = 3;

struct D3DLIGHT9 {
    DWORD Type = 0;
    D3DCOLORVALUE Diffuse, Specular, Ambient;
    D3DVECTOR Position, Direction;  // in the world
    float Range = 0, Falloff = 0;
    // The light is divided by A0 + A1*d + A2*d*d at distance d, so at least one must be above 0
    // for a point or spot light. With 1, 0 and 0.01, half is left at distance 10.
    float Attenuation0 = 0, Attenuation1 = 0, Attenuation2 = 0;
    // In radians. Halve them before comparing with the angle from the spot's axis.
    float Theta = 0, Phi = 0;  // the whole angles of a spot's inner and outer cone
};

}  // namespace win
