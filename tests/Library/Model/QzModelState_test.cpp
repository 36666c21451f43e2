/*
 * Checks the values the library works out from a model's records: inherited appearance, draw
 * order, transparency, culling, outlines, shapes and texture choice. Most tests build a small
 * model with TestModel, write straight into its fields, and then ask the library for a result.
 * Since such writes bypass the setters, a test must also set the change bits or shapesChanged
 * flags itself, and some tests leave them unset to show that the old result stays. Settings shared
 * by all models, such as modelSettings, are changed in place between checks. A few tests do draw,
 * where only the count of draw calls or a pixel can show the result.
 */
#include <gmock/gmock.h>

#include <functional>

#include "ModelTest.h"
#include "QzModelDraw.h"
#include "QzModelMesh.h"
#include "QzModelShapes.h"
#include "QzModelTextures.h"

// What is worked out for a model before the device hears of it.
namespace {

using namespace qz;
using testing::ElementsAre;
using testing::IsEmpty;

// Turns each queued mesh pointer back into its index by subtracting the start of model.meshes, so
// the queue can be compared with plain numbers. The queue is dereferenced unchecked, so the call
// must have produced one.
std::vector<int> Order(Model& model) {
    std::vector<int> numbers;
    const auto queue = QueueModelMeshes(model);
    for (const QueuedMesh& queued : *queue) numbers.push_back(queued.mesh - model.meshes.data());
    return numbers;
}

// Puts mesh n on frame n, so a mesh number in an expectation is also its frame number. A parent of
// -1 makes a root.
TestModelPlan OneMeshEach(const std::vector<int>& parents) {
    TestModelPlan plan{.meshes = {}, .parents = parents};
    for (int frame = 0; frame < std::ssize(parents); ++frame) plan.meshes.push_back({.frame = frame});
    return plan;
}

TEST_F(ModelRecords, AppearanceIsHandedDownWhereTheBitsSaySo) {
    // Frame 0 has the children 1 and 3, frame 2 hangs below 1, and frame 4 is a second root.
    Model& model = TestModel(OneMeshEach({-1, 0, 1, 0, -1})).model;
    const auto opacities = [&] {
        std::vector<float> result;
        for (ModelMesh& mesh : model.meshes) {
            RefreshModelDerivedState(mesh);
            result.push_back(mesh.derived.opacity);
        }
        return result;
    };
    // No change bits are set here, yet the value arrives: a new model's first refresh works
    // everything out.
    model.appearance.opacity = 0.5f;
    EXPECT_THAT(opacities(), ElementsAre(0.5f, 0.5f, 0.5f, 0.5f, 0.5f));

    model.frames[1].own = {.scalesColors = true, .diffuseScale = {0.5f, 1, 1, 1}, .opacity = 0.5f};
    model.meshes[2].own = {.scalesColors = true, .diffuseScale = {0.5f, 0.5f, 1, 1}};
    // Both are set to zero without being marked, so meshes 3 and 4 must keep their old 0.5 in the
    // next check.
    model.meshes[3].own.opacity = model.frames[4].own.opacity = 0;
    SetModelChangeBits(model.frames[1].change);
    // Only frame 2 is asked for, but the mark is on its parent. The refresh has to start at frame
    // 1 and go through all below it, which also clears the marks of the meshes there.
    RefreshModelDerivedState(model.frames[2]);
    EXPECT_THAT(model.changeWords, ElementsAre(0)) << "from the topmost that has changed";
    // Opacities multiply on the way down: 0.5 of the model times 0.5 of frame 1 gives 0.25 for
    // meshes 1 and 2.
    EXPECT_THAT(opacities(), ElementsAre(0.5f, 0.25f, 0.25f, 0.5f, 0.5f));
    EXPECT_FALSE(model.meshes[0].derived.scalesColors);
    EXPECT_EQ(model.meshes[1].derived.diffuseScale, (ColorF{0.5f, 1, 1, 1}));
    // Red is scaled by the frame and by the mesh, 0.5 * 0.5 = 0.25, while green is scaled by the
    // mesh alone.
    EXPECT_EQ(model.meshes[2].derived.diffuseScale, (ColorF{0.25f, 0.5f, 1, 1}));

    SetModelChangeBits(model.meshes[3].change);
    EXPECT_THAT(opacities(), ElementsAre(0.5f, 0.25f, 0.25f, 0, 0.5f));

    model.frames[0].own.visible = false;
    SetModelChangeBits(model.frames[0].change);
    // Hiding frame 0 takes meshes 0 to 3 with it, as their frames all descend from it. Mesh 4 is
    // under the other root.
    EXPECT_THAT(Order(model), ElementsAre(4));
    model.appearance.visible = false;
    SetModelChangeBits(model.change);
    EXPECT_THAT(Order(model), IsEmpty());
}

TEST_F(ModelRecords, AWalkTakesThousandsOfFramesThatEachHaveASibling) {
    // Each round adds two children to the first frame of the last pair: 2 and 3 go under 0, 4 and
    // 5 under 2, and so on. Frame 2199 thus has over a thousand ancestors, all the even frames up
    // to 2196, and a walk must cope with both the depth and the siblings.
    std::vector<int> parents = {-1, -1};
    while (parents.size() < 2200) parents.insert(parents.end(), 2, parents.size() - 2);
    Model& model = TestModel({.meshes = {{.frame = 2199}}, .parents = parents}).model;
    RefreshModelDerivedState(model.meshes[0]);
    model.frames[40].own.opacity = 0.5f;
    SetModelChangeBits(model.frames[40].change);
    // Frame 40 is an ancestor of frame 2199, so its 0.5 reaches the mesh. The query itself has to
    // refresh first, as nothing else does so after the mark.
    EXPECT_EQ(IsModelMeshSemiTransparent(model.handle, 0), 1);
    EXPECT_THAT(model.changeWords, testing::Each(0));
}

TEST_F(ModelRecords, AMeshIsOpaqueOnlyWhenNothingShinesThrough) {
    const auto alphaOf = [](Model& model) -> float& { return model.materials[0].colors.parameters.diffuse.alpha; };
    const auto textured = [](Model& model) -> ModelTexture& {
        return model.textures[model.materials[0].diffuseTexture = 0];
    };
    // Each case makes one change to a fresh opaque model. A mesh's own blend parameter goes before
    // its material's, so 255 over 0 is opaque. Vertex diffuse colours replace the material's
    // alpha, so 0.5 there no longer counts unless the vertex colours have alpha themselves. A NaN
    // alpha must not pass for opaque.
    const struct {
        std::function<void(Model&, ModelBaseMesh&)> change;
        int semiTransparent;
    } cases[] = {
        {[](Model&, auto&) {}, 0},
        {[](Model& m, auto&) { m.materials[0].blendMode = BlendMode::None; }, 1},
        {[](Model& m, auto&) { m.meshes[0].blendParameter = 254; }, 1},
        {[](Model& m, auto&) { m.materials[0].blendParameter = 0, m.meshes[0].blendParameter = 255; }, 0},
        {[](Model& m, auto&) { m.frames[0].own.opacity = 0.999f; }, 1},
        {[&](Model& m, auto&) { alphaOf(m) = NAN; }, 1},
        {[&](Model& m, auto& base) { alphaOf(m) = 0.5f, base.usesVertexDiffuse = true; }, 0},
        {[](Model&, auto& base) { base.usesVertexDiffuse = base.vertexColorsHaveAlpha = true; }, 1},
        {[](Model& m, auto&) {
             m.appearance = {.scalesColors = true, .diffuseScale = {1, 1, 1, 0.5f}};
         },
         1},
        {[&](Model& m, auto&) { textured(m); }, 1},
        {[&](Model& m, auto&) {
             textured(m).user = {MakeGraph(2, 2, black), false};
         },
         0},
    };
    for (const auto& c : cases) {
        // The last pixel of the texture has no alpha, so merely using the texture makes the mesh
        // semi-transparent, until a user graph that is black throughout takes its place.
        const TestModel test({.textures = {{black, black, black, 0}}});
        c.change(test.model, test.base.meshes[0]);
        EXPECT_EQ(IsModelMeshSemiTransparent(test.model.handle, 0), c.semiTransparent) << &c - cases;
        EXPECT_EQ(IsModelMeshSemiTransparent(test.model.handle, 1), -1);
        // The handle of a base is not taken for that of a model.
        EXPECT_EQ(IsModelMeshSemiTransparent(test.base.handle, 0), -1);
    }
}

TEST_F(ModelRecords, MeshesAreDrawnOpaqueFirstOrByTheirMaterials) {
    // Meshes 0 and 3 become semi-transparent through material 1, and mesh 2 through its own
    // opacity, which leaves 1 and 4 opaque.
    const TestModel test({.meshes = {{.material = 1}, {.material = 2}, {}, {.material = 1}, {}}});
    test.model.materials[1].blendParameter = 100;
    test.base.meshes[0].drawnLast = true;
    test.model.meshes[2].own.opacity = 0.5f;
    // Unsorted, the opaque meshes come first, then the others, with mesh 0 at the end because it
    // is drawnLast. Sorted by material, all five come in the opaque pass whatever their
    // transparency, drawnLast moves nothing, and the semi-transparent pass is empty.
    const struct {
        bool sorts;
        ModelDrawMode mode;
        std::vector<int> order;
    } cases[] = {
        {false, ModelDrawMode::All, {1, 4, 2, 3, 0}},           {false, ModelDrawMode::OpaqueOnly, {1, 4}},
        {false, ModelDrawMode::SemiTransparentOnly, {2, 3, 0}}, {true, ModelDrawMode::OpaqueOnly, {2, 4, 0, 3, 1}},
        {true, ModelDrawMode::SemiTransparentOnly, {}},
    };
    for (const auto& c : cases) {
        test.base.sortsByMaterial = c.sorts;
        modelSettings.drawMode = c.mode;
        EXPECT_EQ(Order(test.model), c.order) << &c - cases;
    }
    EXPECT_EQ(DrawModel(TestModel({.meshes = {}}).model), 0);
}

TEST_F(ModelRecords, FramesOutsideTheViewAreLeftOut) {
    const TestModel test(OneMeshEach({-1, -1, -1, -1, -1}));
    // On the left the limit lies between 23 and 25. Frames 1 to 3 are out to the left, above and
    // behind, and frame 4 is far out too, but is exempted by neverCulled.
    const CompactMatrix places[] = {MovedBy(-23, 0), MovedBy(-25, 0), MovedBy(0, 41), MovedBy(0, 0, -50),
                                    MovedBy(99, 0)};
    for (int i = 0; i < 5; ++i) test.model.frames[i].world.single = places[i];
    test.base.frames[4].neverCulled = true;
    EXPECT_THAT(Order(test.model), ElementsAre(0, 4));

    // A base that replicates is not culled by frame at all.
    test.base.replicates = true;
    EXPECT_EQ(Order(test.model).size(), 5);
    test.base.replicates = false;
    modelSettings.doublePrecision = true;
    // With double precision only the precise matrices count. Frames 1 and 3 return, although their
    // single matrices still lie outside, and frame 2 leaves by its x of 57.
    test.model.frames[2].world.precise[0][3] = 57;
    EXPECT_THAT(Order(test.model), ElementsAre(0, 1, 3, 4));
}

TEST_F(ModelRecords, ALookEndsWithItsAlphaAndAnOutlineCoversItsDots) {
    const TestModel test;
    ModelMesh& mesh = test.model.meshes[0];
    ModelMaterial& material = test.model.materials[0];
    material.colors.parameters.diffuse.alpha = 1e-7f;
    EXPECT_FALSE(GetMeshLook(mesh));
    material.colors.parameters.diffuse.alpha = 1.1e-7f;
    // Three times full strength is capped at 255. The tiny alpha decides only whether there is a
    // look, not how strong it is.
    mesh.derived.opacity = 3;
    EXPECT_EQ(GetMeshLook(mesh)->strength, 255);

    material.outlineWidth = 1;
    EXPECT_FALSE(GetOutlineWidth(mesh)) << "only toons have one";
    test.base.materials[0].type = MaterialType::SphereToon;
    // The width used grows with depth where dots are asked for: two dots at 41.57 need 4, more
    // than the material's own 1. At depth 0 the dots add nothing. A tiny width is raised to 0.001,
    // and a width of 0 with dots is still an outline, unlike none at all, hence the -1.
    const struct {
        float width, dots, depth;
        float used;  // -1: none
    } cases[] = {{2, 1, 0, 2}, {0.1f, 0, 0, 1.125f},  {1, 2, 41.57f, 4},
                 {0, 2, 0, 0}, {1e-10f, 1, 0, 1e-3f}, {0, 0, 0, -1}};
    for (const auto& c : cases) {
        material.outlineWidth = c.width;
        material.outlineDotWidth = c.dots;
        mesh.frame->world.single = MovedBy(0, 0, c.depth);
        EXPECT_NEAR(GetOutlineWidth(mesh).value_or(-1), c.used, 1e-4) << &c - cases;
    }
    material.outlineWidth = 1;
    test.model.outlineOff = true;
    EXPECT_FALSE(GetOutlineWidth(mesh));
    // With user shaders, outlineOff no longer suppresses the outline.
    modelSettings.useUserShaders = true;
    EXPECT_TRUE(GetOutlineWidth(mesh));
}

TEST_F(ModelRecords, OneListOfAMeshCanBeDrawnAlone) {
    const TestModel test({.meshes = {{{{}, {}, {}}}}});
    test.Draw();
    // -1 stands for all three lists, and 3 is past the last one, so nothing is drawn.
    for (const auto& [list, draws] : {std::pair{-1, 3}, {1, 1}, {3, 0}}) {
        const int before = presentState.drawCalls;
        DrawModelMesh(test.model.meshes[0], list);
        EXPECT_EQ(presentState.drawCalls - before, draws);
    }
}

TEST_F(ModelRecords, AnimationsAddToShapesUntilTheyAreDetached) {
    Model& model = TestModel({.meshes = {{.shape = Vector{100, 0, 0}}}}).model;
    ModelFrame& frame = model.frames[0];
    const auto moved = [&] {
        EXPECT_EQ(UpdateModelShapes(model.handle), 0);
        // The first vertex rests at x = 8, so the result is the shift alone: the total rate times
        // 100.
        return model.meshes[0].shapeVertices[0].position.x - 8;
    };
    const auto movedAnew = [&] {
        model.shapesChanged = frame.shapesChanged = true;
        return moved();
    };
    frame.shapes[0].rate = 0.25f;
    // This one adds 0.5 * 0.5 = 0.25 to the frame's own 0.25, giving 50. The next two would add
    // 100 each if they counted.
    model.attachments.emplace_back(new ModelAttachment{{&frame, nullptr}, {{true, 0.5f, {0.5f}}}});
    model.attachments.emplace_back(new ModelAttachment{{}, {{true, 1, {1}}}, true});
    model.attachments.emplace_back(new ModelAttachment{{}, {{false, 1, {1}}}});
    EXPECT_EQ(moved(), 50);
    frame.shapes[0].kind = ShapeKind::Fixed;
    EXPECT_EQ(moved(), 50) << "nobody has told it";
    // Once marked, the fixed shape keeps one quarter instead of the sum of two.
    EXPECT_EQ(movedAnew(), 25);
    frame.shapes[0] = {ShapeKind::Animated, -1};
    // A total below zero is held at zero and does not push the vertex backwards.
    EXPECT_EQ(movedAnew(), 0);
    frame.shapes[0].rate = 0.125f;
    model.shapesOff = true;
    EXPECT_EQ(movedAnew(), 0);

    model.shapesOff = false;
    // Clears the frame's change bits, so that finding them set further down proves that the
    // detaching set them.
    RefreshModelDerivedState(frame);
    frame.animationApplied = true;
    EXPECT_EQ(DetachModelAnimation(model.handle, 0), 0);
    // Uses moved, not movedAnew: the detaching itself must mark the shapes. Only the frame's own
    // 0.125 is left.
    EXPECT_EQ(moved(), 12.5f);
    EXPECT_TRUE(frame.change.IsSet() && !frame.animationApplied);
    EXPECT_EQ(DetachModelAnimation(model.handle, 0), 0);
    EXPECT_EQ(DetachModelAnimation(model.handle, 3), -1);
    EXPECT_EQ(UpdateModelShapes(-1), -1);
}

TEST_F(ModelRecords, PolygonsAreFreedWhereTheNumbersSay) {
    Model& model = TestModel(OneMeshEach({-1, -1})).model;
    const struct {
        int frame, mesh;
        ModelPolygonBuffer& buffer;
        // With a valid frame the mesh number counts within that frame, so {1, 0} is mesh 1 of the
        // model. With frame 7, which does not exist, it counts through the whole model. The two
        // true flags select buffer 3 of a model or frame, but buffer 1 of a mesh.
        std::vector<ModelPolygonBuffer>& chain;
    } cases[] = {
        {-1, -1, model.polygons.buffers[3], model.polygons.chain},
        {1, -1, model.frames[1].polygons.buffers[3], model.frames[1].polygons.chain},
        {1, 0, model.meshes[1].polygons.buffers[1], model.meshes[1].polygons.chain},
        {7, 0, model.meshes[0].polygons.buffers[1], model.meshes[0].polygons.chain},
    };
    for (const auto& c : cases) {
        c.chain = {c.buffer = {{1, 2, 3}, true}};
        EXPECT_EQ(FreeModelPolygonBuffer(model.handle, c.frame, true, true, c.mesh), 0);
        EXPECT_EQ(FreeModelChainedBlock(model.handle, c.frame, c.mesh), 0);
        EXPECT_TRUE(!c.buffer.valid && c.buffer.bytes.empty() && c.chain.empty()) << &c - cases;
    }
    // There is no frame 2, frame 0 has only one mesh, and the model has no mesh 2.
    for (const auto& [frame, mesh] : {std::pair{2, -1}, {0, 1}, {-1, 2}}) {
        EXPECT_EQ(FreeModelChainedBlock(model.handle, frame, mesh), -1);
    }
}

TEST_F(ModelRecords, DefaultTexturesComeBackWhenTheyAreGone) {
    EXPECT_EQ(GetDefaultToonTexture(0), -1);
    const int first = GetDefaultToonTexture(steppedGradation);
    EXPECT_EQ(GetDefaultToonTexture(steppedGradation), first);
    // The remembered handle is now dead, and the next call must notice this and make the texture
    // again.
    DeleteGraphHandle(first);
    for (const auto& [graph, color] : {std::pair{GetDefaultToonTexture(steppedGradation), 0xFF555555},
                                       {GetDefaultToonTexture(smoothGradation), 0xFF646464}}) {
        // Shifted left by 100, the graph shows its column 100 at the screen's edge.
        DrawGraphAt(-100, 0, graph, true);
        EXPECT_EQ(ScreenPixel(0, 7), color);
    }
}

TEST_F(ModelRecords, ASphereMapWithoutAnImageChangesNothing) {
    const TestModel test({.textures = {{}}});
    ModelTexture& texture = test.model.textures[0];
    test.base.materials[0].type = MaterialType::SphereToon;
    // Both uses share one texture, so the missing image must matter for the sphere map only: the
    // diffuse slot still gets the reloaded graph.
    test.model.materials[0].diffuseTexture = test.model.materials[0].sphereMap = 0;
    test.base.textures[0].lacksImage = texture.reloadedLacksImage = true;
    texture.reloaded.graph = MakeGraph(2, 2, black);
    const auto chosen = [&](LayerBlend blend, int slot = modelSlot::sphere) {
        test.model.materials[0].sphereBlend = blend;
        return ChooseMeshTextures(test.model.meshes[0], false).slots[slot].handle;
    };
    EXPECT_EQ(chosen(LayerBlend::Add, modelSlot::diffuse), texture.reloaded.graph);
    EXPECT_EQ(chosen(LayerBlend::Add), GetBlackModelTexture());
    EXPECT_EQ(chosen(LayerBlend::Multiply), GetWhiteModelTexture());
}

}  // namespace
