/*
 * Describes the vertex layouts as short lists of elements and builds Direct3D declarations from
 * them. One table gives the library's vertices both their fixed format and their declaration,
 * while those of models are made for each combination of tangents, bone groups and coordinate
 * sets. Both kinds go through Declare, which works out offsets and usage indices.
 * D3D9_CreateVertexDeclarations has to run with a device before the lookups find anything; the
 * formats are there from the start.
 */
#include "QzD3D9Declarations.h"

#include <array>
#include <initializer_list>
#include <vector>

#include "QzD3D9Device.h"
#include "QzD3D9State.h"

namespace qz {

using namespace win;

namespace {

constexpr int codeCount = static_cast<int>(D3D9VertexCode::Count);
// Both are the highest permitted values, not sizes: the table of models has one entry more for
// zero.
constexpr int mostBoneGroups = 2, mostSets = 8;

// `count` elements of one kind, one after the other.
struct Elements {
    BYTE usage, type;
    // 0 leaves the kind out, as for the bones of a model without any.
    int count = 1;
};
constexpr Elements position{D3DDECLUSAGE_POSITION, D3DDECLTYPE_FLOAT3};
// On screen the fourth number is rhw; in the layouts in space this is the second position.
constexpr Elements position4{D3DDECLUSAGE_POSITION, D3DDECLTYPE_FLOAT4};
constexpr Elements normal{D3DDECLUSAGE_NORMAL, D3DDECLTYPE_FLOAT3};
constexpr Elements tangent{D3DDECLUSAGE_TANGENT, D3DDECLTYPE_FLOAT3};
constexpr Elements binormal{D3DDECLUSAGE_BINORMAL, D3DDECLTYPE_FLOAT3};
constexpr Elements Colors(int count) { return {D3DDECLUSAGE_COLOR, D3DDECLTYPE_D3DCOLOR, count}; }
constexpr Elements Sets(int count) { return {D3DDECLUSAGE_TEXCOORD, D3DDECLTYPE_FLOAT2, count}; }

struct Layout {
    // 0 when only a declaration can describe the vertex.
    DWORD format;
    std::initializer_list<Elements> elements;
};
constexpr DWORD onScreen = D3DFVF_XYZRHW | D3DFVF_DIFFUSE, inSpace = D3DFVF_XYZ | D3DFVF_DIFFUSE;
constexpr DWORD twoOfEach = D3DFVF_SPECULAR | D3DFVF_TEX2;
// The rows stand in the order of D3D9VertexCode, which indexes them. The assertion below notices a
// missing row, but not two that changed places. Each row's format and elements must describe the
// same bytes.
const Layout layouts[] = {
    {onScreen | D3DFVF_TEX1, {position4, Colors(1), Sets(1)}},
    {onScreen, {position4, Colors(1)}},
    {onScreen | D3DFVF_TEX1, {position4, Colors(1), Sets(1)}},
    {onScreen | twoOfEach, {position4, Colors(2), Sets(2)}},
    {onScreen | twoOfEach, {position4, Colors(2), Sets(2)}},
    {inSpace, {position, Colors(1)}},
    {inSpace | D3DFVF_TEX1, {position, Colors(1), Sets(1)}},
    {inSpace | D3DFVF_NORMAL | twoOfEach, {position, normal, Colors(2), Sets(2)}},
    {inSpace | D3DFVF_NORMAL | twoOfEach, {position, position4, normal, tangent, binormal, Colors(2), Sets(2)}},
    {onScreen | D3DFVF_TEX8, {position4, Colors(1), Sets(8)}},
    {0, {position, normal, Colors(2), Sets(2)}},
    {0, {position, position4, normal, tangent, binormal, Colors(2), Sets(2)}},
};
static_assert(std::size(layouts) == codeCount);

using Declaration = ComPtr<IDirect3DVertexDeclaration9>;
struct Declarations {
    std::array<Declaration, codeCount> library;
    // By tangents, bone groups and sets: 2 * 3 * 9 = 54 declarations.
    Declaration models[2][mostBoneGroups + 1][mostSets + 1];
} declarations;

// The types that fall through to 4 are the colour and the four byte indices. A type of another
// size needs a case here, or the elements after it get wrong offsets.
constexpr WORD BytesOf(BYTE type) {
    return type == D3DDECLTYPE_FLOAT4 ? 16 : type == D3DDECLTYPE_FLOAT3 ? 12 : type == D3DDECLTYPE_FLOAT2 ? 8 : 4;
}

// The elements lie without gaps, and those of one usage are numbered in their order.
Declaration Declare(std::initializer_list<Elements> layout) {
    // Needs a device. `nextIndex` reaches up to the colour, the highest usage in these layouts; a
    // higher one would need a longer array.
    std::vector<D3DVERTEXELEMENT9> list;
    std::array<BYTE, D3DDECLUSAGE_COLOR + 1> nextIndex{};
    WORD offset = 0;
    for (const auto& [usage, type, count] : layout) {
        // With two positions first, the float3 gets offset 0 and index 0, the float4 offset 12 and
        // index 1, and the normal follows at 28.
        for (int i = 0; i < count; ++i, offset += BytesOf(type)) {
            list.push_back({.Offset = offset, .Type = type, .Usage = usage, .UsageIndex = nextIndex[usage]++});
        }
    }
    // Direct3D finds the end of the list by this element, as it gets no count.
    list.push_back(D3DDECL_END());
    Declaration declaration;
    // On failure the result stays null, which the lookups pass on.
    d3d9.device->CreateVertexDeclaration(list.data(), declaration.Receive());
    return declaration;
}

// With two bone groups both sets of indices come before the weights: indices at 12 and 16, weights
// at 20 and 36. With one group and no tangents the normal is at 32, the colours at 44 and 48, and
// the sets begin at 52. The model's vertex data must match this byte for byte.
Declaration DeclareModelVertex(int tangents, int boneGroups, int sets) {
    return Declare({position,
                    {D3DDECLUSAGE_BLENDINDICES, D3DDECLTYPE_UBYTE4, boneGroups},
                    {D3DDECLUSAGE_BLENDWEIGHT, D3DDECLTYPE_FLOAT4, boneGroups},
                    {tangent.usage, tangent.type, tangents},
                    {binormal.usage, binormal.type, tangents},
                    normal,
                    Colors(2),
                    {D3DDECLUSAGE_TEXCOORD, D3DDECLTYPE_FLOAT4, sets}});
}

}  // namespace

// The code isn't checked; Count itself would read past the table.
DWORD D3D9_GetVertexFormat(D3D9VertexCode code) { return layouts[static_cast<int>(code)].format; }

IDirect3DVertexDeclaration9* D3D9_GetVertexDeclaration(D3D9VertexCode code) {
    return declarations.library[static_cast<int>(code)].Get();
}

int D3D9State_SetModelVertexDeclaration(const D3D9ModelVertexLayout& layout) {
    const auto& [hasTangents, boneGroups, sets] = layout;
    // These numbers index the table directly, so they are checked before the lookup.
    if (boneGroups < 0 || boneGroups > mostBoneGroups || sets < 0 || sets > mostSets) return -1;
    IDirect3DVertexDeclaration9* declaration = declarations.models[hasTangents][boneGroups][sets];
    return declaration ? D3D9State_SetVertexDeclaration(declaration) : -1;
}

int D3D9_CreateVertexDeclarations() {
    // Old declarations go first, so without a device the tables end up empty rather than holding
    // some of an earlier one.
    D3D9_ReleaseVertexDeclarations();
    if (!D3D9Dev_Exists()) return 0;
    for (const int tangents : {0, 1}) {
        for (int boneGroups = 0; boneGroups <= mostBoneGroups; ++boneGroups) {
            for (int sets = 0; sets <= mostSets; ++sets) {
                declarations.models[tangents][boneGroups][sets] = DeclareModelVertex(tangents, boneGroups, sets);
            }
        }
    }
    for (int code = 0; code < codeCount; ++code) declarations.library[code] = Declare(layouts[code].elements);
    return 0;
}

int D3D9_ReleaseVertexDeclarations() {
    D3D9State_ClearVertexShader(false);
    D3D9State_ClearPixelShader(false);
    // Puts null in each entry, so later lookups fail instead of finding a released object.
    declarations = {};
    return 0;
}

}  // namespace qz
