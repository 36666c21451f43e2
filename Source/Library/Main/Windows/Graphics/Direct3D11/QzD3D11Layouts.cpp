/*
 * Describes each form of vertex to the device as a list of elements, from which CreateLayout
 * derives offsets, semantic numbers and the stride. The base forms are made together and looked up
 * by index, while a model's layouts are made one by one on demand and kept. Each layout is created
 * against the code of a vertex shader, so its pack has to be available first.
 */
#include "QzD3D11Layouts.h"

#include <algorithm>
#include <array>
#include <string_view>
#include <vector>

#include "QzD3D11Formats.h"
#include "QzLog.h"

namespace qz {

using namespace win;

namespace {

struct Element {
    const char* semantic;
    DXGI_FORMAT format;
    UINT size;
};
constexpr Element Floats(const char* semantic, UINT count) {
    constexpr DXGI_FORMAT formats[] = {DXGI_FORMAT_R32G32_FLOAT, DXGI_FORMAT_R32G32B32_FLOAT,
                                       DXGI_FORMAT_R32G32B32A32_FLOAT};
    // Takes 2 to 4 floats: a count of 3 picks the second format and gives 12 bytes.
    return {semantic, formats[count - 2], count * 4};
}
constexpr Element position2 = Floats("POSITION", 2), position3 = Floats("POSITION", 3),
                  position4 = Floats("POSITION", 4);
constexpr Element normal = Floats("NORMAL", 3), tangent = Floats("TANGENT", 3), binormal = Floats("BINORMAL", 3);
constexpr Element uv = Floats("TEXCOORD", 2), uvWide = Floats("TEXCOORD", 4);
constexpr Element rgba{"COLOR", DXGI_FORMAT_R8G8B8A8_UNORM, 4}, bgra{"COLOR", DXGI_FORMAT_B8G8R8A8_UNORM, 4};
constexpr Element bones{"BLENDINDICES", DXGI_FORMAT_R8G8B8A8_UINT, 4}, weights = Floats("BLENDWEIGHT", 4);

// Indexed by VertexType, with the two forms of the stretch copy at the end.
std::array<D3D11VertexForm, vertexTypeCount + 2> forms;
D3D11Ptr<ID3D11InputLayout> modelLayouts[2][3];

// The elements follow one another, and those of one semantic are numbered in their order. Gives the size of a vertex.
UINT CreateLayout(D3D11Ptr<ID3D11InputLayout>& layout, const std::vector<Element>& elements, ShaderCode shader) {
    std::vector<D3D11_INPUT_ELEMENT_DESC> descriptions;
    UINT offset = 0;
    for (const Element& element : elements) {
        // The index is the number of earlier elements with the same semantic. In position4, color,
        // color, uv, uv the second color gets index 1 at offset 20, and the stride comes to 40.
        const auto index = std::ranges::count(descriptions, std::string_view(element.semantic),
                                              &D3D11_INPUT_ELEMENT_DESC::SemanticName);
        descriptions.push_back({element.semantic, static_cast<UINT>(index), element.format, 0, offset});
        offset += element.size;
    }
    // A failure shows only as a null layout, which the callers test; the size is returned either
    // way.
    layout.Create(descriptions.data(), static_cast<UINT>(descriptions.size()), shader.data(), shader.size());
    return offset;
}

}  // namespace

const D3D11VertexForm& D3D11_GetVertexForm(VertexType type) { return forms[static_cast<size_t>(type)]; }
const D3D11VertexForm& D3D11_GetCopyVertexForm(bool eightSets) { return forms[vertexTypeCount + eightSets]; }

int D3D11_CreateBaseInputLayouts() {
    D3D11_ReleaseBaseInputLayouts();
    AddLogTextUtf16(u"各種 ID3D11InputLayout の作成.... ");
    using namespace d3d11BaseSlot;
    const Element color = D3D11_HasBgraVertexColors() ? bgra : rgba;
    // The rows must stay in the order of VertexType, then the copy forms, since row i fills
    // forms[i].
    const struct {
        size_t shader;
        std::vector<Element> elements;
        const char16_t* use = u"標準描画";
    } rows[forms.size()] = {
        {draw + 0, {position4, color}},
        {draw + 1, {position4, color, uv}},
        {draw + 2, {position4, color, color, uv, uv}},
        {draw + 3, {position3, color}},
        {draw + 4, {position3, color, uv}},
        {draw + 5, {position3, normal, color, color, uv, uv}},
        {draw + 6, {position3, position4, normal, tangent, binormal, color, color, uv, uv}},
        {copyVertices, {position2, uv, uv}, u"単純転送"},
        {copyEightCoordinates, {position2, uv, uv, uv, uv, uv, uv, uv, uv}, u"テクスチャ座標8個の単純転送"},
    };
    for (size_t i = 0; i < forms.size(); ++i) {
        forms[i].shader = d3d11BaseShaders.VertexShader(rows[i].shader);
        forms[i].stride = CreateLayout(forms[i].layout, rows[i].elements, d3d11BaseShaders.Code(rows[i].shader));
        if (!forms[i].layout) return AddErrorLogFormatUtf16(u"%s用の ID3D11InputLayout の作成に失敗", rows[i].use);
    }
    D3D11_LogOutcome(true);
    return 0;
}

int D3D11_ReleaseBaseInputLayouts() {
    if (!D3D11Dev_Exists()) return -1;
    // Releases the layouts and also clears strides and shader pointers, so no form keeps pointing
    // into the base pack.
    forms = {};
    return 0;
}

ID3D11InputLayout* D3D11_CreateModelInputLayout(bool hasBump, int weightSets, D3D11ShaderPack& pack, size_t slot) {
    D3D11Ptr<ID3D11InputLayout>& layout = modelLayouts[hasBump][weightSets];
    // A layout that exists is returned without a look at the pack. So all shaders used with the
    // same bump and weight sets must take the same inputs.
    if (layout || !D3D11Dev_Exists()) return layout;
    if (!pack.VertexShader(slot)) {
        AddErrorLogTextUtf16(u"D3D11_CreateModelInputLayout で頂点シェーダーの作成に失敗しました\n");
        return nullptr;
    }
    // The order here is the order in memory, so it must match the model's vertices. These take 64
    // bytes; bump adds 24 and each weight set 20, which makes 128 with bump and two sets.
    std::vector elements{position3, normal, rgba, rgba, uvWide, uvWide};
    if (hasBump) elements.insert(elements.end(), {tangent, binormal});
    for (int set = 0; set < weightSets; ++set) elements.insert(elements.end(), {bones, weights});
    CreateLayout(layout, elements, pack.Code(slot));
    return layout;
}

void D3D11_ReleaseModelInputLayouts() {
    for (auto& layouts : modelLayouts) {
        for (auto& layout : layouts) layout = {};
    }
}

}  // namespace qz
