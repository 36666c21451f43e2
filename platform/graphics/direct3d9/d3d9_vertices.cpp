#include "d3d9_vertices.h"

#include <string>
#include <vector>

namespace win::d3d9 {

namespace {

// By D3DDECLTYPE_.
constexpr struct {
    gpu::ElementType type;
    uint8_t values, bytes;
} elementTypes[] = {{gpu::ElementType::Float1, 1, 4},    {gpu::ElementType::Float2, 2, 8},
                    {gpu::ElementType::Float3, 3, 12},   {gpu::ElementType::Float4, 4, 16},
                    {gpu::ElementType::ColorBgra, 4, 4}, {gpu::ElementType::Bytes4, 4, 4}};

// By D3DDECLUSAGE_.
constexpr const char* semantics[] = {"POSITION", "BLENDWEIGHT", "BLENDINDICES", "NORMAL", nullptr, "TEXCOORD",
                                     "TANGENT",  "BINORMAL",    nullptr,        nullptr,  "COLOR"};

// By the two bits that an FVF has for each set of coordinates.
constexpr BYTE coordinateTypes[] = {D3DDECLTYPE_FLOAT2, D3DDECLTYPE_FLOAT3, D3DDECLTYPE_FLOAT4, D3DDECLTYPE_FLOAT1};
constexpr DWORD positionBits = 0xE, coordinateSizeShift = 16;

}  // namespace

std::optional<VertexFormat> VertexFormat::OfElements(const D3DVERTEXELEMENT9* elements) {
    VertexFormat format;
    gpu::VertexLayout layout;
    for (; elements->Stream != D3DDECL_END().Stream; ++elements) {
        const auto [stream, offset, type, method, usage, index] = *elements;
        if (stream != 0 || type >= std::size(elementTypes) || usage >= std::size(semantics) || !semantics[usage])
            return {};
        layout.push_back({semantics[usage] + std::to_string(index), elementTypes[type].type, offset});
        if (usage == D3DDECLUSAGE_NORMAL && index == 0) format.hasNormal = true;
        if (usage == D3DDECLUSAGE_COLOR && index < format.hasColor.size()) format.hasColor[index] = true;
        if (usage == D3DDECLUSAGE_TEXCOORD && index < stageCount)
            format.coordinateSizes[index] = elementTypes[type].values;
    }
    format.layout = std::make_shared<gpu::VertexLayout>(std::move(layout));
    return format;
}

std::optional<VertexFormat> VertexFormat::OfFvf(DWORD fvf) {
    const DWORD position = fvf & positionBits, sets = fvf >> D3DFVF_TEXCOUNT_SHIFT & 0xF;
    if ((position != D3DFVF_XYZ && position != D3DFVF_XYZRHW) || sets > stageCount) return {};
    std::vector<D3DVERTEXELEMENT9> elements;
    WORD offset = 0;
    const auto add = [&](BYTE type, BYTE usage, BYTE index = 0) {
        elements.push_back({.Offset = offset, .Type = type, .Usage = usage, .UsageIndex = index});
        offset += elementTypes[type].bytes;
    };
    add(position == D3DFVF_XYZ ? D3DDECLTYPE_FLOAT3 : D3DDECLTYPE_FLOAT4, D3DDECLUSAGE_POSITION);
    if (fvf & D3DFVF_NORMAL) add(D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_NORMAL);
    if (fvf & D3DFVF_DIFFUSE) add(D3DDECLTYPE_D3DCOLOR, D3DDECLUSAGE_COLOR, 0);
    if (fvf & D3DFVF_SPECULAR) add(D3DDECLTYPE_D3DCOLOR, D3DDECLUSAGE_COLOR, 1);
    for (BYTE set = 0; set < sets; ++set) {
        add(coordinateTypes[fvf >> (coordinateSizeShift + 2 * set) & 3], D3DDECLUSAGE_TEXCOORD, set);
    }
    elements.push_back(D3DDECL_END());
    auto format = OfElements(elements.data());
    format->isInPixels = position == D3DFVF_XYZRHW;
    return format;
}

}  // namespace win::d3d9
