/*
 * Draws one mesh in up to two passes, first its lists and then their outlines, and works out the
 * colours, widths and matrices for them. GetMeshLook decides whether the mesh is drawn at all, and
 * GetOutlineWidth whether the second pass follows. Each list goes to the back end as a ListDraw,
 * whose batches take their matrices from the instances if the base replicates, and otherwise from
 * the current pose.
 */
#include "QzModelMesh.h"

#include <algorithm>
#include <cmath>

#include "QzGraphicsState.h"
#include "QzLightTerms.h"
#include "QzModelBackEnd.h"
#include "QzShadowMap.h"

namespace qz {

namespace {

constexpr float faintestAlpha = 1e-7f, faintestSpecular = 1e-5f;
constexpr float thinnestOutline = 1e-6f, usualDotWidth = 1.125f;

// The blend mode and the strength stay those of the mesh; the colours and the culling don't.
MeshLook MakeOutlineLook(const ModelMaterial& material, MeshLook look) {
    const ColorF& color = material.outlineColor;
    look.material.parameters = {.diffuse = {color.red, color.green, color.blue, 1}, .specular = {}, .power = 0};
    look.cull = CullMode::Clockwise;
    look.specular = false;
    return look;
}

// A negative `listIndex` means all lists. `slots` runs parallel to the base's lists, and a list
// without indices for this pass is skipped.
void DrawPass(ModelBackEnd& device, const ModelMesh& mesh, int listIndex, bool outline) {
    for (int i = 0; i < std::ssize(mesh.slots); ++i) {
        const ListDraw draw{mesh, mesh.base->lists[i], mesh.slots[i], outline};
        if ((listIndex < 0 || listIndex == i) && !draw.Indices().empty()) device.DrawList(draw);
    }
}

VectorD GetPosition(const ModelMatrix& matrix) {
    const auto translation = [](const auto& rows) { return VectorD{rows[0][3], rows[1][3], rows[2][3]}; };
    return modelSettings.doublePrecision ? translation(matrix.precise) : translation(matrix.single);
}

void FillReplicas(ListBatch& batch, const ModelFrame& frame, const ModelTriangleList& list, int firstInstance) {
    const Model& model = *frame.model;
    const ModelBase& base = *model.base;
    // The last batch may be short: of 10 instances with a `replicaCount` of 4, the one that starts
    // at 8 gets 2 copies. The copies times the matrices of each must fit into
    // `maximumListMatrices`.
    batch.copies = std::min(list.replicaCount, model.instanceCount - firstInstance);
    for (int instance = firstInstance; instance < firstInstance + batch.copies; ++instance) {
        // Each instance owns a block of `matricesPerInstance` matrices, laid out alike. The index
        // is widened before the multiplication so that it can't overflow an int.
        const CompactMatrix* block = &model.instanceMatrices[static_cast<size_t>(instance) * base.matricesPerInstance];
        if (list.kind == VertexKind::Rigid) {
            batch.matrices[batch.matrixCount++] = block[base.frameMatrixOffset + (&frame - model.frames.data())];
            continue;
        }
        for (const int bone : list.bones) {
            // The distance from the start of `boneMatrices` is also the place within the block, so
            // the frame's pointers must point into that array.
            batch.matrices[batch.matrixCount++] = block[frame.matrices[bone] - model.boneMatrices.data()];
        }
    }
}

void FillPose(ListBatch& batch, const ModelFrame& frame, const ModelTriangleList& list) {
    // To look into a shadow map, a shader needs the position in the world.
    batch.includesView =
        modelSettings.doublePrecision && std::ranges::all_of(drawState.shadowMaps, [](int map) { return map < 0; });
    const CompactMatrixD view = ConvertMatrixDToCompactMatrixD(GetCameraState().view);
    // Multiplying by the view before rounding saves small distances far from the origin. With an
    // unrotated camera at x = 10000000 and a frame at 10000000.25, a float would lose the quarter,
    // but the product holds 0.25.
    const auto add = [&](const ModelMatrix& matrix) {
        batch.matrices[batch.matrixCount++] =
            batch.includesView ? ConvertCompactMatrixDToF(MultiplyCompactMatrixD(matrix.precise, view))
                               : matrix.Rounded();
    };
    if (list.kind == VertexKind::Rigid) return add(frame.world);
    for (const int bone : list.bones) add(*frame.matrices[bone]);
}

}  // namespace

// A mesh whose look is missing gets no outline either. The add colour stays changed afterwards;
// DrawMeshes puts it back after the last mesh.
void DrawModelMesh(const ModelMesh& mesh, int listIndex) {
    ModelBackEnd* device = GetModelBackEnd();
    const std::optional<MeshLook> look = GetMeshLook(mesh);
    if (!device || !look) return;
    const auto [red, green, blue] = mesh.material->addColor;
    SetAddColor(red, green, blue);
    SetMaterialExtension(look->material.extension);
    // The lists belong to the base, so a mark from another model's draw could still be there. It
    // is cleared once for both passes, not between them.
    for (ModelTriangleList& list : mesh.base->lists) list.skinned = false;

    device->BeginMesh(mesh, *look);
    if (!mesh.frame->model->mainPassOff) DrawPass(*device, mesh, listIndex, false);
    if (const std::optional<float> width = GetOutlineWidth(mesh)) {
        device->BeginOutline(mesh, MakeOutlineLook(*mesh.material, *look), *width);
        DrawPass(*device, mesh, listIndex, true);
    }
}

std::optional<MeshLook> GetMeshLook(const ModelMesh& mesh) {
    MeshLook look{.material = mesh.material->colors};
    MaterialParam& colors = look.material.parameters;
    const ModelAppearance& appearance = mesh.derived;
    if (appearance.scalesColors) {
        colors.diffuse = MultiplyColors(colors.diffuse, appearance.diffuseScale);
        colors.ambient = MultiplyColors(colors.ambient, appearance.ambientScale);
        colors.specular = MultiplyColors(colors.specular, appearance.specularScale);
        colors.emissive = MultiplyColors(colors.emissive, appearance.emissiveScale);
    }
    // Only the scaled diffuse alpha is tested. An opacity of 0 still gives a look, with a strength
    // of 0.
    if (colors.diffuse.alpha <= faintestAlpha) return std::nullopt;

    if (!IsDrawingShadowMap()) {
        look.cull = mesh.base->cull;
        look.blendMode = mesh.BlendModeInForce();
    }
    const float strength = mesh.BlendParameterInForce() * appearance.opacity;
    // A parameter of 200 with an opacity of 0.5 gives 100, and with an opacity of 2 it stops at
    // 255. The comparison also turns a NaN into 0.
    look.strength = strength > 0 ? std::min(strength, 255.0f) : 0;
    look.specular = mesh.base->usesVertexSpecular ||
                    std::max({colors.specular.red, colors.specular.green, colors.specular.blue}) > faintestSpecular;
    return look;
}

std::optional<float> GetOutlineWidth(const ModelMesh& mesh) {
    const Model& model = *mesh.frame->model;
    const ModelMaterial& material = *mesh.material;
    const float width = material.outlineWidth;
    const bool switchedOff = modelSettings.useUserShaders ? model.userShaderOutlineOff : model.outlineOff;
    if (switchedOff || !material.base->IsToon() || IsDrawingShadowMap()) return std::nullopt;
    if (width <= thinnestOutline && material.outlineDotWidth <= thinnestOutline) return std::nullopt;

    // Far from the camera the outline is widened, so that it covers at least `dots` pixels where the frame stands.
    const MatrixD& view = GetCameraState().view;
    const VectorD at = GetPosition(mesh.frame->world);
    // The first column of the view is the camera's x axis in the world, so this point lies one
    // outline width to the side on the screen.
    const VectorD beside{at.x + width * view[0][0], at.y + width * view[1][0], at.z + width * view[2][0]};
    const double pixels = std::abs(ProjectWorldToScreenD(at).x - ProjectWorldToScreenD(beside).x);
    const float dots = material.outlineDotWidth < 1e-7f ? usualDotWidth : material.outlineDotWidth;
    // Written as a negation so that a NaN from the projection also returns the plain width.
    if (!(pixels < dots)) return width;
    // At 0.5 pixels and the usual 1.125 dots the width grows 2.25 times. The fixed factor avoids a
    // division by zero.
    return width * (pixels < 1e-8 ? 1e7f : static_cast<float>(dots / pixels));
}

int ListDraw::CountBatches() const {
    const Model& model = Owner();
    // Rounds up: 10 instances at 4 to a batch make 3 batches, and no instances make none.
    // `replicaCount` must not be 0 here.
    return model.base->replicates ? (model.instanceCount + list.replicaCount - 1) / list.replicaCount : 1;
}

ListBatch ListDraw::GetBatch(int number) const {
    ListBatch batch;
    if (Owner().base->replicates) {
        FillReplicas(batch, Frame(), list, number * list.replicaCount);
    } else {
        FillPose(batch, Frame(), list);
    }
    return batch;
}

}  // namespace qz
