/*
 * Carries out the drawing of models on Direct3D 11, behind the interface ModelBackEnd. Lists with
 * the same layout key share the vertex and index buffers of a group, whose bytes follow
 * MakeLayout. For a draw, SetupModelDeviceState sets what holds for the whole model, BeginMesh or
 * BeginOutline the material and textures, and DrawList then binds the buffers and issues the
 * draws. Most settings go through the D3D11State functions, which gather them until DrawCopies
 * applies them; EndModelDraw takes back the alpha multiplication.
 */
#include "QzD3D11Model.h"

#include <cstring>
#include <utility>

#include "QzD3D11Handles.h"
#include "QzD3D11ModelShaders.h"
#include "QzD3D11Textures.h"
#include "QzModelTextures.h"
#include "QzModelVertices.h"

namespace qz {

using namespace win;

namespace {

constexpr int coordinatesPerVertex = 2;
constexpr int anisotropicSamplers = 3;  // of the diffuse texture, the normal map and the specular map

// What a group owns on the device. DrawList casts the group's buffers to this type unchecked, so
// CreateGroupBuffers must go on returning it.
struct GroupBuffers : DeviceObject {
    D3D11BufferObject vertices, indices;
};

// The cast isn't checked: the object must be a D3D11BufferObject, as CreateShapeBuffer makes it.
ID3D11Buffer* BufferOf(const DeviceObject& object) { return static_cast<const D3D11BufferObject&>(object).buffer; }

bool CreateBuffer(D3D11BufferObject& object, size_t size, UINT use) {
    const D3D11_BUFFER_DESC description{static_cast<UINT>(size), D3D11_USAGE_DEFAULT, use};
    // The size is tested before the buffer is made, so a description with a cut size is never
    // used. The contents are undefined until WriteBuffer fills them.
    return size <= INT32_MAX && object.buffer.Create(&description, nullptr);
}

template <class Element>
void WriteBuffer(ID3D11Buffer* buffer, size_t offset, std::span<const Element> elements) {
    // For a buffer the box counts in bytes, and its right end is exclusive.
    const D3D11_BOX box{.left = static_cast<UINT>(offset), .right = static_cast<UINT>(offset + elements.size_bytes())};
    d3d11.context->UpdateSubresource(buffer, 0, &box, elements.data(), 0, 0);
}

// The position comes first, at 0, and each `add` returns the offset of its part and moves the
// stride past it. If a Vector takes 12 bytes, the normal is at 12, the colors at 24 and 28, the
// coordinates at 32, and the stride is 64. Bump mapping adds 24 and each weight set 20. The input
// layouts of the shaders must agree with this order.
ModelVertexLayout MakeLayout(bool bump, int weightSets) {
    ModelVertexLayout layout{.stride = sizeof(Vector), .redFirst = true, .coordinateCount = coordinatesPerVertex};
    const auto add = [&](int size) { return std::exchange(layout.stride, layout.stride + size); };
    layout.normal = add(sizeof(Vector));
    layout.diffuse = add(4);
    layout.specular = add(4);
    layout.coordinates = add(coordinatesPerVertex * 4 * sizeof(float));
    if (bump) {
        layout.tangent = add(sizeof(Vector));
        layout.binormal = add(sizeof(Vector));
    }
    for (int set = 0; set < weightSets; ++set) {
        layout.boneIndices[set] = add(4);
        layout.boneWeights[set] = add(4 * sizeof(float));
    }
    return layout;
}

// The row of the blend table. Nothing for a mode that models don't have.
std::optional<int> FindBlendRow(BlendMode mode, bool multipliesAlpha) {
    constexpr int subtractRow = 16, premultipliedAlphaRow = 17, premultipliedAddRow = 18;
    // Most modes use their own number as the row, so the order of BlendMode and that of the table
    // belong together.
    const int row = static_cast<int>(mode);
    switch (mode) {
        case BlendMode::Alpha:
            return multipliesAlpha ? premultipliedAlphaRow : row;
        case BlendMode::Add:
            return multipliesAlpha ? premultipliedAddRow : row;
        case BlendMode::Subtract:
            return subtractRow;
        case BlendMode::None:
        case BlendMode::Multiply:
        case BlendMode::InvertedAlpha:
        case BlendMode::MultiplyByParameter:
        case BlendMode::Replace:
            return row;
        default:
            return std::nullopt;
    }
}

void ModelD3D11_SetupMeshMaterial(const ModelMesh& mesh, const MeshLook& look) {
    D3D11State_SetMaterial(look.material);
    D3D11State_SetCull(look.cull);
    D3D11State_SetBlendFactorColor({1, 1, 1, look.strength / 255});
    // The special pass writes without blending, whatever mode the mesh has, and doesn't keep the
    // alpha of the destination.
    const bool special = modelSettings.specialPass;
    // For a mode without a row the blend state set before stays.
    if (const auto row = FindBlendRow(special ? BlendMode::None : look.blendMode, mesh.frame->model->multipliesAlpha)) {
        D3D11State_SetBlendState({.row = *row, .keepDestinationAlpha = drawState.keepDestinationAlpha && !special});
    }
    D3D11State_SetSpecular(look.specular);
    D3D11State_SetUseVertexDiffuse(mesh.base->usesVertexDiffuse);
    D3D11State_SetUseVertexSpecular(mesh.base->usesVertexSpecular);
}

// Null for a handle that is neither a graph nor a shadow map.
ID3D11ShaderResourceView* ModelD3D11_GetGraphTextureView(int handle) {
    return D3D11_ViewOf(FindSurface({.graph = handle}).texture);
}

void ModelD3D11_SetupMeshTextures(const ModelMesh& mesh) {
    const TextureTransform transform = GetMeshTextureTransform(mesh);
    D3D11State_SetTextureTransform(transform.used, transform.matrix);

    const MeshTextures textures = ChooseMeshTextures(mesh, modelSettings.useUserShaders);
    std::array<ID3D11ShaderResourceView*, modelSlot::count> views{};
    for (int slot = 0; slot < textures.count; ++slot) {
        const auto& [handle, address, filter] = textures.slots[slot];
        // A toon material without a brightness texture of its own gets the volume instead, so that
        // the slot isn't empty.
        const bool takesVolume = slot == modelSlot::brightness && handle < 0 && mesh.material->base->IsToon();
        views[slot] = takesVolume ? D3D11_GetMaxBrightnessVolume() : ModelD3D11_GetGraphTextureView(handle);
        // The null stays in `views`; just the sampler is left as it was.
        if (!views[slot]) continue;
        D3D11State_SetAddress(address.u, address.v, address.w, slot);
        D3D11State_SetSamplerFilter(filter == ModelFilter::Point         ? D3D11_FILTER_MIN_MAG_MIP_POINT
                                    : filter == ModelFilter::Anisotropic ? D3D11_FILTER_ANISOTROPIC
                                                                         : D3D11_FILTER_MIN_MAG_MIP_LINEAR,
                                    slot);
    }
    // Binds empty slots too, so that a texture of the mesh before doesn't remain in them. Slots
    // from textures.count on aren't touched.
    D3D11State_SetPSResources(0, std::span(views).first(textures.count));
}

// Once in a draw of the mesh: the outline uses what the main pass has made.
void ModelD3D11_SkinFreeBoneList(const ModelMesh& mesh, ModelTriangleList& list, ID3D11Buffer* buffer) {
    if (std::exchange(list.skinned, true)) return;
    const ModelVertexLayout& layout = list.group->layout;
    const size_t stride = layout.stride;
    // The first time, the whole vertices are written into the work copy, which is kept. Later
    // draws only have to skin it again.
    if (list.workVertices.empty()) {
        list.workVertices.resize(list.vertices.size() * stride);
        WriteListVertices(list, layout, list.workVertices.data());
    }
    SkinListVertices(mesh, list, list.workVertices.data(), layout.stride);
    // The list has its own stretch of the shared buffer: with a startVertex of 100 and a stride of
    // 64 it begins at byte 6400.
    WriteBuffer<uint8_t>(buffer, list.startVertex * stride, list.workVertices);
}

// A compact matrix is laid out as shaders take it.
void WriteMatrices(void* constants, const ListBatch& batch) {
    static_assert(sizeof(CompactMatrix) == sizeof(MatrixColumns<3>));
    // The destination must have room for all matrices of the batch, as nothing here limits their
    // number.
    std::memcpy(constants, batch.matrices.data(), batch.matrixCount * sizeof(CompactMatrix));
}

// Relies on the index buffer holding the list's indices several times in a row: 300 indices and 4
// copies are drawn as 1200 in one call. The pending state has to be applied before, or the draw
// would use the old one.
void DrawCopies(const ListDraw& draw, int copies) {
    D3D11State_ApplyPending();
    d3d11.context->DrawIndexed(static_cast<UINT>(draw.Indices().size() * copies), draw.StartIndex(), draw.BaseVertex());
    ++presentState.drawCalls;
}

void DrawBatch(const ListDraw& draw, const ListBatch& batch) {
    auto& base = d3d11Constants.vertexBase;
    // Without weights the matrix goes in as the world matrix; with weights the shader picks from
    // the local matrices by the bone indices of the vertex.
    if (draw.list.group->key.weightSets == 0) {
        WriteMatrices(&base.Write().world, batch);
    } else {
        WriteMatrices(d3d11Constants.localMatrices.Write().matrices, batch);
    }
    // Past the state cache, which would move the lights with the view.
    if (batch.includesView) base.Write().view = identityMatrix;
    DrawCopies(draw, batch.copies);
    // The matrices of such a batch already contain the view, which would otherwise be applied
    // twice. It is put back for the draws that follow.
    if (batch.includesView) base.Write().view = d3d11Lighting.view;
}

class D3D11ModelBackEnd final : public ModelBackEnd {
    bool UsesVertexBuffers() const override { return true; }

    std::optional<ModelVertexLayoutKey> ChooseLayout(const ModelBase& base,
                                                     const ModelTriangleList& list) const override {
        // Lists with equal keys can share a group, so whatever changes the layout must be part of
        // the key.
        return ModelVertexLayoutKey{CountWeightSets(base, list), list.mesh->material->HasBump(), coordinatesPerVertex};
    }

    ModelVertexLayout DescribeLayout(const ModelVertexLayoutKey& key) const override {
        return MakeLayout(key.bump, key.weightSets);
    }

    std::unique_ptr<DeviceObject> CreateGroupBuffers(const ModelVertexBufferGroup&, std::span<const uint8_t> vertices,
                                                     std::span<const uint16_t> indices) override {
        auto buffers = std::make_unique<GroupBuffers>();
        // If either buffer can't be made, the other is released with `buffers`, and nothing has
        // been written.
        if (!CreateBuffer(buffers->vertices, vertices.size_bytes(), D3D11_BIND_VERTEX_BUFFER) ||
            !CreateBuffer(buffers->indices, indices.size_bytes(), D3D11_BIND_INDEX_BUFFER)) {
            return nullptr;
        }
        WriteBuffer(buffers->vertices.buffer, 0, vertices);
        WriteBuffer(buffers->indices.buffer, 0, indices);
        return buffers;
    }

    std::unique_ptr<DeviceObject> CreateShapeBuffer(const ModelVertexBufferGroup& group, int vertexCount) override {
        auto object = std::make_unique<D3D11BufferObject>();
        // Widened before multiplying: 40,000,000 vertices of 64 bytes are 2,560,000,000, too much
        // for an int. CreateBuffer then sees the true size and refuses it.
        const size_t size = static_cast<size_t>(vertexCount) * group.layout.stride;
        return CreateBuffer(*object, size, D3D11_BIND_VERTEX_BUFFER) ? std::move(object) : nullptr;
    }

    void WriteShapeBuffer(DeviceObject& buffer, std::span<const uint8_t> vertices) override {
        WriteBuffer(BufferOf(buffer), 0, vertices);
    }

    void SetupModelDeviceState(const Model& model) override {
        D3D11State_SetLighting(IsLightingEnabled());
        D3D11State_SetDepthEnable(model.depth.enabled);
        D3D11State_SetDepthWrite(model.depth.write);
        D3D11State_SetDepthFunc(model.depth.function);
        D3D11State_SetDepthBias(model.depth.bias);
        // Done for the model as a whole, while the filter that uses it is chosen for each mesh.
        for (int sampler = 0; sampler < anisotropicSamplers; ++sampler) {
            D3D11State_SetAnisotropy(model.maximumAnisotropy, sampler);
        }
        D3D11State_SetFillMode(model.wireframe ? FillMode::Wireframe : FillMode::Solid);
        D3D11State_SetMulAlphaColor(model.multipliesAlpha);
        D3D11State_SetTopology(D3D11_PRIMITIVE_TOPOLOGY_TRIANGLELIST);
    }

    void BeginMesh(const ModelMesh& mesh, const MeshLook& look) override {
        ModelD3D11_SetupMeshMaterial(mesh, look);
        ModelD3D11_SetupMeshTextures(mesh);
    }

    void DrawList(const ListDraw& draw) override {
        const ModelVertexBufferGroup* group = draw.list.group;
        // A list without a group, or one whose shaders can't be set, is left out.
        if (!group || !ModelD3D11_SetupShaders(*draw.mesh.material, group->key.weightSets, draw.outline)) return;
        const auto& buffers = static_cast<const GroupBuffers&>(*group->buffers);
        // A shape buffer takes the place of the group's vertices, but the indices remain those of
        // the group, so both must number the vertices alike.
        ID3D11Buffer* vertices = draw.slot.shapeBuffer ? BufferOf(*draw.slot.shapeBuffer) : BufferOf(buffers.vertices);
        D3D11State_SetIndexBuffer(buffers.indices.buffer, DXGI_FORMAT_R16_UINT);
        D3D11State_SetVertexBuffer(vertices, group->layout.stride);

        // These vertices are skinned by the processor and already stand where they belong, hence
        // the identity matrix and a single copy.
        if (draw.list.kind == VertexKind::FreeBones) {
            D3D11State_SetWorldMatrix(identityMatrix);
            ModelD3D11_SkinFreeBoneList(draw.mesh, draw.list, vertices);
            return DrawCopies(draw, 1);
        }
        for (int batch = 0; batch < draw.CountBatches(); ++batch) DrawBatch(draw, draw.GetBatch(batch));
    }

    void BeginOutline(const ModelMesh& mesh, const MeshLook& look, float width) override {
        ModelD3D11_SetupMeshMaterial(mesh, look);
        D3D11State_SetModelScalar(width);
        ID3D11ShaderResourceView* const white = ModelD3D11_GetGraphTextureView(GetWhiteModelTexture());
        // Replaces the diffuse texture alone. White keeps the mesh's texture out of the outline's
        // color.
        D3D11State_SetPSResources(modelSlot::diffuse, {&white, 1});
    }

    // Otherwise what is drawn after the model would be multiplied by its alpha as well.
    void EndModelDraw() override { D3D11State_SetMulAlphaColor(false); }
};

}  // namespace

// Made at the first call and shared by all callers. It has no fields; the state of a draw lies in
// the device state and the constants.
ModelBackEnd& GetD3D11ModelBackEnd() {
    static D3D11ModelBackEnd instance;
    return instance;
}

// Asks MakeLayout, so the stride can't differ from that of the buffers.
int GetModelVertexStrideD3D11(bool bump, int weightSets) { return MakeLayout(bump, weightSets).stride; }

}  // namespace qz
