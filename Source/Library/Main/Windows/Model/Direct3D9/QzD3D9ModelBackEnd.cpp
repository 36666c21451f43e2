#include "QzD3D9ModelBackEnd.h"

#include <algorithm>
#include <cstring>

#include "QzD3D9Buffers.h"
#include "QzD3D9Constants.h"
#include "QzD3D9Declarations.h"
#include "QzD3D9Device.h"
#include "QzD3D9ModelMaterial.h"
#include "QzD3D9ModelShaders.h"
#include "QzD3D9ModelVertices.h"
#include "QzD3D9Shaders.h"
#include "QzGraphicsScreen.h"
#include "QzGraphicsState.h"
#include "QzModelVertices.h"
#include "QzShadowMap.h"

namespace qz {

using namespace win;

namespace {

constexpr int anisotropicSamplers = 3, rowsOfMatrix = 3;

template <class Element>
bool Fill(IDirect3DBuffer9* buffer, std::span<const Element> contents, DWORD flags = 0) {
    void* locked = nullptr;
    if (!buffer || FAILED(buffer->Lock(0, 0, &locked, flags))) return false;
    std::memcpy(locked, contents.data(), contents.size_bytes());
    return !FAILED(buffer->Unlock());
}

std::unique_ptr<D3D9BufferObject> CreateVertexBuffer(const ModelVertexBufferGroup& group, int count, DWORD usage) {
    auto object = std::make_unique<D3D9BufferObject>();
    d3d9.device->CreateVertexBuffer(count * group.layout.stride, usage | D3DUSAGE_WRITEONLY,
                                    D3D9_GetModelVertexFormat(group.key), D3DPOOL_DEFAULT, object->vertices.Receive(),
                                    nullptr);
    return object->vertices ? std::move(object) : nullptr;
}

const D3D9BufferObject& BuffersOf(const DeviceObject& object) { return static_cast<const D3D9BufferObject&>(object); }

// Binds the shaders that the program has set, and marks them in the keys. False when one of them isn't valid.
bool BindUserShaders(D3D9ModelShaderKeys& keys) {
    if (drawState.vertexShader > 0) {
        if (D3D9State_SetUserVertexShader(drawState.vertexShader) != 0) return false;
        keys.vertex = keys.keepBound;
    }
    if (drawState.pixelShader > 0) {
        if (D3D9State_SetUserPixelShader(drawState.pixelShader) != 0) return false;
        keys.pixel = keys.keepBound;
    }
    return true;
}

// The identity only covers the view's registers, so the lights and the fixed pipeline keep the true one.
void SendMatrices(const ListBatch& batch) {
    constexpr auto bank = D3D9ConstantBank::VertexFloat;
    if (batch.includesView) {
        D3D9_SetModelConstants(bank, d3d9Register::view, identityMatrix);
    } else {
        D3D9_ResetShaderConstants(d3d9Constants, bank, d3d9ModelConstants, d3d9Register::view, 4);
    }
    D3D9_SetShaderConstants(d3d9Constants, bank, d3d9ModelConstants, d3d9Register::world, batch.matrices.data(),
                            batch.matrixCount * rowsOfMatrix);
}

class D3D9ModelBackEnd final : public ModelBackEnd {
    bool UsesVertexBuffers() const override { return D3D9_UsesVertexBuffers(); }

    std::optional<ModelVertexLayoutKey> ChooseLayout(const ModelBase& base,
                                                     const ModelTriangleList& list) const override {
        const int sets = list.mesh->coordinateSets;
        const ModelVertexLayoutKey key{CountWeightSets(base, list), list.mesh->material->HasBump(),
                                       sets == 1 ? 2 : sets};
        const bool canBeRead = D3D9_UsesShaders() || D3D9_GetModelVertexFormat(key) != 0;
        return list.kind != VertexKind::FreeBones && canBeRead ? std::optional(key) : std::nullopt;
    }

    ModelVertexLayout DescribeLayout(const ModelVertexLayoutKey& key) const override {
        return D3D9_DescribeModelLayout(key);
    }

    std::unique_ptr<DeviceObject> CreateGroupBuffers(const ModelVertexBufferGroup& group,
                                                     std::span<const uint8_t> vertices,
                                                     std::span<const uint16_t> indices) override {
        auto object = CreateVertexBuffer(group, group.vertexCount, 0);
        if (!object || !Fill(object->vertices, vertices)) return nullptr;
        d3d9.device->CreateIndexBuffer(static_cast<UINT>(indices.size_bytes()), D3DUSAGE_WRITEONLY, D3DFMT_INDEX16,
                                       D3DPOOL_DEFAULT, object->indices.Receive(), nullptr);
        return Fill(object->indices, indices) ? std::move(object) : nullptr;
    }

    std::unique_ptr<DeviceObject> CreateShapeBuffer(const ModelVertexBufferGroup& group, int vertexCount) override {
        return CreateVertexBuffer(group, vertexCount, D3DUSAGE_DYNAMIC);
    }

    void WriteShapeBuffer(DeviceObject& buffer, std::span<const uint8_t> vertices) override {
        Fill(BuffersOf(buffer).vertices, vertices, D3DLOCK_DISCARD);
    }

    void SetupModelDeviceState(const Model& model) override {
        outerConstantsMask_ = d3d9Constants.useMask;
        const bool withUser = modelSettings.userConstants && D3D9_UsesShaders();
        D3D9_SetShaderConstantUseMask(d3d9Constants, d3d9ModelConstantsMask | (withUser ? d3d9UserConstantsMask : 0));
        D3D9State_SetDepthEnable(model.depth.enabled);
        D3D9State_SetDepthWrite(model.depth.write);
        D3D9State_SetDepthFunc(model.depth.function);
        D3D9State_SetDepthBias(model.depth.bias);
        D3D9State_SetShadeMode(true);
        D3D9State_SetFillMode(model.wireframe ? FillMode::Wireframe : FillMode::Solid);
        for (int sampler = 0; sampler < anisotropicSamplers; ++sampler) {
            D3D9State_SetMaxAnisotropy(model.maximumAnisotropy, sampler);
        }
        sceneKeys_ = D3D9_RefreshModelShaderIndex();
    }

    void BeginMesh(const ModelMesh& mesh, const MeshLook& look) override {
        pass_ = {.look = look, .keys = sceneKeys_, .blending = SetupModelMaterialD3D9(mesh, look)};
        D3D9_AddMaterialDigits(pass_.keys, *mesh.material, look.specular);
    }

    void BeginOutline(const ModelMesh& mesh, const MeshLook& look, float width) override {
        pass_ = {.look = look,
                 .keys = D3D9_GetOutlineShaderKeys(*mesh.material->base),
                 .blending = SetupOutlineMaterialD3D9(mesh, look, width),
                 .outlineWidth = width};
    }

    void DrawList(const ListDraw& draw) override {
        if (!DrawWithShaders(draw)) DrawWithFixedPipeline(draw);
    }

    void EndModelDraw() override {
        D3D9_SetShaderConstantUseMask(d3d9Constants, outerConstantsMask_);
        D3D9_SetTextureAddressUV(d3d9AllSamplers);
        D3D9State_ClearTextures();
        D3D9State_SetBaseState();
    }

    // Lists that are drawn one after the other in the same way share the stages.
    void SetUpStages(const ListDraw& draw, bool shaders) {
        if (std::exchange(pass_.stagesAreForShaders, shaders) == shaders) return;
        if (draw.outline) {
            SetupOutlineTextureStagesD3D9(pass_.blending, pass_.look, shaders);
        } else {
            SetupModelTextureStagesD3D9(pass_.blending, draw.mesh, pass_.look, shaders);
        }
    }

    // False, with nothing drawn, when the list lacks a buffer or a shader.
    bool DrawWithShaders(const ListDraw& draw) {
        const ModelVertexBufferGroup* group = draw.list.group;
        if (!group) return false;
        const auto [weightSets, bump, coordinates] = group->key;
        D3D9ModelShaderKeys keys = pass_.keys;
        D3D9_AddBoneDigits(keys, weightSets);
        if (modelSettings.useUserShaders && !BindUserShaders(keys)) return false;
        if (!D3D9_SetupModelShaders(keys)) return false;
        const D3D9ModelVertexLayout declared{bump, weightSets, std::min(coordinates, draw.outline ? 1 : 2)};
        if (D3D9State_SetModelVertexDeclaration(declared) != 0) return false;

        SetUpStages(draw, true);
        const DeviceObject& vertices = draw.slot.shapeBuffer ? *draw.slot.shapeBuffer : *group->buffers;
        D3D9State_SetVertexBuffer(BuffersOf(vertices).vertices, group->layout.stride);
        D3D9State_SetIndexBuffer(BuffersOf(*group->buffers).indices);
        D3D9_EnsureBeginScene();
        const auto vertexCount = static_cast<UINT>(draw.list.vertices.size());
        const auto triangles = static_cast<UINT>(draw.Indices().size() / 3);
        for (int number = 0, count = draw.CountBatches(); number < count; ++number) {
            const ListBatch batch = draw.GetBatch(number);
            SendMatrices(batch);
            d3d9.device->DrawIndexedPrimitive(D3DPT_TRIANGLELIST, draw.BaseVertex(), 0, batch.copies * vertexCount,
                                              draw.StartIndex(), batch.copies * triangles);
            ++presentState.drawCalls;
        }
        return true;
    }

    void DrawWithFixedPipeline(const ListDraw& draw) {
        SetUpStages(draw, false);
        D3D9State_ClearVertexShader(false);
        D3D9State_ClearPixelShader(false);
        // The stages would leave colours where depths belong.
        if (IsDrawingShadowMap()) {
            D3D9_SetupModelShaders({.vertex = D3D9ModelShaderKeys::keepBound, .pixel = pass_.keys.pixel});
        }
        D3D9_DrawListFromMemory(draw, pass_.look, pass_.outlineWidth);
    }

    // One pass over a mesh.
    struct Pass {
        MeshLook look;
        D3D9ModelShaderKeys keys;
        D3D9BlendStageInfo blending;
        float outlineWidth = 0;
        std::optional<bool> stagesAreForShaders = {};  // nothing until they are set
    } pass_;
    D3D9ModelShaderKeys sceneKeys_;
    unsigned outerConstantsMask_ = 0;
} instance;

}  // namespace

ModelBackEnd& GetD3D9ModelBackEnd() { return instance; }

}  // namespace qz
