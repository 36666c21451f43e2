/*
 * Works out the visibility, opacity and colour scales that frames and meshes inherit. A refresh
 * returns at once while the change bits are clear; otherwise it updates the marked part of the
 * tree, parents before children, and clears the bits. Whether a mesh is semi-transparent is cached
 * on top of this, and each update of the mesh drops that answer.
 */
#include "QzModelAppearance.h"

#include <algorithm>

#include "QzLightTerms.h"
#include "QzModel.h"
#include "QzModelTextures.h"

namespace qz {

namespace {

constexpr uint32_t wholeModelBit = 1;

void Inherit(ModelAppearance& derived, const ModelAppearance& own, const ModelAppearance& above) {
    derived.visible = own.visible && above.visible;
    derived.opacity = own.opacity * above.opacity;
    derived.scalesColors = own.scalesColors || above.scalesColors;
    // The derived scales keep their old values here, so whoever reads them must test scalesColors
    // first, as IsOpaque does.
    if (!derived.scalesColors) return;
    for (const auto scale : {&ModelAppearance::diffuseScale, &ModelAppearance::ambientScale,
                             &ModelAppearance::specularScale, &ModelAppearance::emissiveScale}) {
        // A side that doesn't scale is left out instead of multiplied, because its scales may be
        // out of date.
        derived.*scale = !above.scalesColors ? own.*scale
                         : !own.scalesColors ? above.*scale
                                             : MultiplyColors(own.*scale, above.*scale);
    }
}

void Update(ModelMesh& mesh) {
    Inherit(mesh.derived, mesh.own, mesh.frame->derived);
    mesh.semiTransparent.reset();
}

void Update(ModelFrame& frame) {
    Inherit(frame.derived, frame.own, frame.parent ? frame.parent->derived : frame.model->appearance);
    frame.changed = false;
    for (ModelMesh& mesh : frame.meshes) Update(mesh);
}

// The frame after this one, depth first, that lies below `top`; with a null `top` anywhere in the model.
ModelFrame* NextFrame(ModelFrame* frame, const ModelFrame* top) {
    if (frame->firstChild) return frame->firstChild;
    while (frame != top && !frame->nextSibling) frame = frame->parent;
    // Stopping at `top` keeps its siblings out. With a null `top` the climb from the last root
    // ends at null, which the same test catches.
    return frame == top ? nullptr : frame->nextSibling;
}

bool IsOpaque(const ModelMesh& mesh) {
    const ModelMaterial& material = *mesh.material;
    const ModelAppearance& derived = mesh.derived;
    if (mesh.BlendModeInForce() != BlendMode::Alpha || mesh.BlendParameterInForce() != 255) return false;
    // Vertex colours, where used, replace the material's diffuse colour and its scale as the
    // source of alpha.
    const bool colorsHaveAlpha = mesh.base->usesVertexDiffuse
                                     ? mesh.base->vertexColorsHaveAlpha
                                     : material.colors.parameters.diffuse.alpha != 1 ||
                                           (derived.scalesColors && derived.diffuseScale.alpha != 1);
    if (colorsHaveAlpha || derived.opacity != 1) return false;
    return material.diffuseTexture < 0 ||
           !GetTexturePicture(mesh.frame->model->textures[material.diffuseTexture]).hasAlpha;
}

}  // namespace

void SetModelChangeBits(const ModelChangeCheck& check) {
    if (check.IsSet()) return;
    *check.word |= check.mask;
    // `set` covers a run of words that begins with the one `mask` belongs to.
    for (size_t i = 0; i < check.set.size(); ++i) check.word[i] |= check.set[i];
}

void ClearModelChangeBits(const ModelChangeCheck& check) {
    *check.word &= ~check.mask;
    for (size_t i = 0; i < check.set.size(); ++i) check.word[i] &= ~check.set[i];
}

void RefreshModelDerivedState(ModelFrame& frame) {
    if (!frame.change.IsSet()) return;
    Model& model = *frame.model;
    ModelFrame* top = nullptr;
    if (model.changeWords[0] & wholeModelBit) {
        // Clears the bits of meshes too, which is right because Update works out a frame's meshes
        // along with it. `top` stays null, so the walk below covers the whole model.
        std::ranges::fill(model.changeWords, 0);
    } else {
        // A frame derives from its parent, which must be current first. If A, its child B and B's
        // child C are marked and C is asked for, the walk starts at A.
        top = &frame;
        while (top->parent && top->parent->change.IsSet()) top = top->parent;
        ClearModelChangeBits(top->change);
    }
    for (ModelFrame* next = top ? top : &model.frames[0]; next; next = NextFrame(next, top)) Update(*next);
}

void RefreshModelDerivedState(ModelMesh& mesh) {
    // The frame's refresh updates this mesh as well, from an appearance that is current.
    if (mesh.frame->change.IsSet()) return RefreshModelDerivedState(*mesh.frame);
    if (!mesh.change.IsSet()) return;
    Update(mesh);
    ClearModelChangeBits(mesh.change);
}

bool IsModelMeshSemiTransparent(ModelMesh& mesh) {
    // Must come before the test, since it drops a cached answer that no longer holds.
    RefreshModelDerivedState(mesh);
    if (!mesh.semiTransparent) mesh.semiTransparent = !IsOpaque(mesh);
    return *mesh.semiTransparent;
}

int IsModelMeshSemiTransparent(int handle, int mesh) {
    Model* model = LookupModel(handle);
    if (!model || mesh < 0 || mesh >= std::ssize(model->meshes)) return -1;
    return IsModelMeshSemiTransparent(model->meshes[mesh]);
}

}  // namespace qz
