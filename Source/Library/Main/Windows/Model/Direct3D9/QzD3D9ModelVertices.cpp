/*
 * Lays out the vertices of models for Direct3D 9 and draws lists whose vertices the processor has
 * moved. D3D9_DrawListFromMemory brings the list's work vertices up to date, then either derives
 * outline vertices from them or, for toons, writes light into them, and draws from that memory.
 * The work vertices live in the list and are kept between draws.
 */
#include "QzD3D9ModelVertices.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "QzD3D9Draw.h"
#include "QzD3D9ToonLight.h"
#include "QzGraphicsCamera.h"
#include "QzModelVertices.h"

namespace qz {

using namespace win;

namespace {

// A set of weights or coordinates is four floats.
constexpr int setBytes = 16, rigidSpareBytes = 32;

struct OutlineVertex {
    Vector position;
    uint32_t color;
};

// In the order of D3D9ModelVertexLayout, without gaps.
ModelVertexLayout LayOut(const ModelVertexLayoutKey& key) {
    // The stride doubles as the next free offset: `take` returns it and moves it on. One set of
    // weights and one of coordinates give indices at 12, weights at 16, normal at 32, colours at
    // 44 and 48, coordinates at 52, and a stride of 68.
    ModelVertexLayout layout{.stride = sizeof(Vector), .coordinateCount = key.coordinates};
    const auto take = [&](int bytes) { return std::exchange(layout.stride, layout.stride + bytes); };
    for (int set = 0; set < key.weightSets; ++set) layout.boneIndices[set] = take(4);
    for (int set = 0; set < key.weightSets; ++set) layout.boneWeights[set] = take(setBytes);
    if (key.bump) {
        layout.tangent = take(sizeof(Vector));
        layout.binormal = take(sizeof(Vector));
    }
    layout.normal = take(sizeof(Vector));
    layout.diffuse = take(4);
    layout.specular = take(4);
    layout.coordinates = take(key.coordinates * setBytes);
    return layout;
}

// There is always room for the sets of the toon light.
ModelVertexLayoutKey ChooseWorkLayout(const ModelBaseMesh& mesh) {
    // Without weights and bump the vertex starts as D3D9WorkVertex does, and at least 1 + 2 sets
    // cover its three. A stride is then at least 32 + 48 = 80 bytes, its whole size.
    return {.coordinates = std::clamp(mesh.coordinateSets, 1, maximumCoordinateSets) + 2};
}

void CreateListWorkVerticesD3D9(ModelTriangleList& list, const ModelVertexLayout& layout) {
    list.workVertices.resize(list.vertices.size() * layout.stride);
    WriteListVertices(list, layout, list.workVertices.data());
}

// All models of a base share its work vertices, so what depends on the model is written anew in each draw of the mesh.
void UpdateWorkVertices(const ListDraw& draw, const ModelVertexLayout& layout) {
    ModelTriangleList& list = draw.list;
    const bool isNew = list.workVertices.empty();
    if (isNew) CreateListWorkVerticesD3D9(list, layout);
    // A rigid list without shapes is written once; the others again whenever `skinned` has been
    // cleared.
    const bool moves = list.kind != VertexKind::Rigid || list.mesh->hasShapes;
    if (isNew || (moves && !list.skinned)) SkinListVertices(draw.mesh, list, list.workVertices.data(), layout.stride);
    list.skinned = true;
}

// Needs work vertices that are up to date, with the normal right behind the position. A point at z
// = 2 with normal (0, 0, 1) and width 0.5 goes to z = 2.5.
void UpdateOutlineVertices(ModelTriangleList& list, int workStride, float width, uint32_t color) {
    list.outlineVertices.resize(list.vertices.size() * sizeof(OutlineVertex));
    for (size_t index = 0; index < list.vertices.size(); ++index) {
        PointWithNormal point;
        std::memcpy(&point, &list.workVertices[index * workStride], sizeof point);
        const auto& [at, normal] = point;
        const OutlineVertex vertex{{at.x + normal.x * width, at.y + normal.y * width, at.z + normal.z * width}, color};
        std::memcpy(&list.outlineVertices[index * sizeof vertex], &vertex, sizeof vertex);
    }
}

}  // namespace

ModelVertexLayout D3D9_DescribeModelLayout(const ModelVertexLayoutKey& key) {
    ModelVertexLayout layout = LayOut(key);
    // Only layouts described here have the spare bytes. Work vertices use LayOut directly, so the
    // two strides differ for the same key and mustn't be mixed.
    if (key.weightSets == 0 && !key.bump) layout.stride += rigidSpareBytes;
    return layout;
}

uint32_t D3D9_GetModelVertexFormat(const ModelVertexLayoutKey& key) {
    if (key.weightSets > 0 || key.bump) return 0;
    DWORD format = D3DFVF_XYZ | D3DFVF_NORMAL | D3DFVF_DIFFUSE | D3DFVF_SPECULAR;
    // Without its size bits a set would count as two floats, and the device would read the later
    // sets from wrong offsets.
    for (int set = 0; set < key.coordinates; ++set) format |= D3DFVF_TEXCOORDSIZE4(set);
    return format | key.coordinates << D3DFVF_TEXCOUNT_SHIFT;
}

void D3D9_DrawListFromMemory(const ListDraw& draw, const MeshLook& look, float outlineWidth) {
    ModelTriangleList& list = draw.list;
    // Lists that aren't rigid get the identity, since skinning has already put their vertices in
    // the world; another matrix would move them twice.
    const Matrix world =
        list.kind == VertexKind::Rigid ? ConvertCompactMatrixToMatrix(draw.Frame().world) : identityMatrix;
    ApplyWorldMatrixOnce(world);
    const ModelVertexLayoutKey key = ChooseWorkLayout(*list.mesh);
    const ModelVertexLayout layout = LayOut(key);
    UpdateWorkVertices(draw, layout);

    const auto drawFrom = [&](const std::vector<uint8_t>& vertices, int stride, DWORD format) {
        D3D9State_SetFVF(format);
        D3D9_DrawIndexedPrimitives(PrimitiveType::TriangleList, vertices.data(), static_cast<int>(list.vertices.size()),
                                   stride, draw.Indices());
    };
    if (draw.outline) {
        UpdateOutlineVertices(list, layout.stride, outlineWidth, D3D9_PackColor(look.material.parameters.diffuse));
        drawFrom(list.outlineVertices, sizeof(OutlineVertex), D3DFVF_XYZ | D3DFVF_DIFFUSE);
    } else {
        // Comes after the update, since it reads the positions and normals, and runs in each draw,
        // since look and lights may differ between models that share the vertices.
        if (list.mesh->material->IsToon()) LightToonVerticesD3D9(list, layout.stride, look, world);
        drawFrom(list.workVertices, layout.stride, D3D9_GetModelVertexFormat(key));
    }
}

}  // namespace qz
