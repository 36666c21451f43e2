/*
 * Draws small models in several ways and reads the pixels back. MakeCases holds a table with
 * colours worked out from the formulas; the ModelDraw tests compare whole pictures, or check how a
 * model gets along with the drawing around it. A deferred model waits in PendingModelSlot until
 * something flushes it, such as reading a pixel or changing the scene. The standing light meets a
 * quad that faces the viewer with a strength of 1 / sqrt(3), so a full channel comes out as 147,
 * or 0x93.
 */
#include <functional>

#include "ModelTest.h"
#include "QzColor.h"
#include "QzMask.h"
#include "QzModelDraw.h"
#include "QzModelMesh.h"
#include "QzShadowMap.h"
#include "StoredPicture.h"
#include "Watching.h"

// What models look like.
namespace {

using namespace qz;
using enum VertexKind;

constexpr uint32_t white = 0xFFFFFFFF, red = 0xFFFF0000, green = 0xFF00FF00, blue = 0xFF0000FF;
constexpr ColorF orange{1, 0.5f, 0, 1};

// Here y counts upwards, as in the models, and not downwards like the rows of DrawRectangle.
struct Probe {
    int x, y;
    uint32_t color;
};

// A model to build, what to change before it is drawn, and the pixels to expect. The number of
// draws is compared only where there are shaders. Elsewhere withoutShaders takes the place of
// probes, unless it is empty.
struct Case {
    const char* name;
    TestModelPlan plan;
    std::function<void(Model&, ModelBase&)> prepare;
    std::vector<Probe> probes;
    int draws = 1;
    std::vector<Probe> withoutShaders;  // where the fixed pipeline lacks the feature
};

std::array<uint32_t, 4> Plain(uint32_t color) { return {color, color, color, color}; }
MaterialParam& ColorsOf(Model& model, int material = 0) { return model.materials[material].colors.parameters; }

// Hung evenly on all bones.
TestModelPlan Skinned(VertexKind kind, int bones, TestQuad quad = {}) {
    // The weights add up to 1, so bones at rest leave the quad where it is.
    for (int bone = 0; bone < bones; ++bone) quad.weights.push_back({bone, 1.0f / bones});
    return {.meshes = {{{quad}, kind}}, .bones = bones};
}

// By 24 and 16, with the first and the last bone.
void PullAway(Model& model, ModelBase&) {
    // A bone has only 1 / bones of the weight, so its way is multiplied by their number: with 60
    // bones, 24 * 60 / 60 is 24 again.
    const float bones = model.boneMatrices.size();
    model.boneMatrices.front().single = MovedBy(24 * bones, 0);
    model.boneMatrices.back().single = MovedBy(0, 16 * bones);
}
// The usual quad, from 8 to 24 both ways, lands on x 32 to 48 and y 24 to 40. Two points lie
// inside opposite corners, the others left of it and below it.
const std::vector<Probe> pulledAway = {{33, 25, litWhite}, {46, 38, litWhite}, {30, 30, black}, {40, 22, black}};

TestModelPlan WithShape(TestModelPlan plan) {
    plan.meshes[0].shape = {48, 32, 0};
    return plan;
}
// At half its rate the shape's (48, 32) moves the quad by (24, 16), to the place where PullAway
// puts it. Both can share their probes.
void HalfShape(Model& model, ModelBase&) { model.frames[0].shapes[0].rate = 0.5f; }

// Orange, with a blue outline of three pixels.
void MakeToon(Model& model, ModelBase& base, MaterialType type = MaterialType::Toon) {
    // The type belongs to the base and so to all its models; the colours below are this model's
    // own.
    base.materials[0].type = type;
    ModelMaterial& material = model.materials[0];
    material.colors.parameters.diffuse = orange;
    material.diffuseGradationBlend = LayerBlend::Multiply;
    material.specularGradationBlend = LayerBlend::Add;
    material.outlineWidth = 3;
    material.outlineColor = {0, 0, 1, 1};
}
// The outline reaches from 8 - 3 = 5 to 24 + 3 = 27, so 6 and 25 are blue and 3 lies outside.
std::vector<Probe> Outlined(uint32_t color) { return {{16, 16, color}, {6, 16, blue}, {16, 25, blue}, {3, 16, black}}; }
constexpr uint32_t towardsTheLight = 0xFF3636C9;  // in a normal map

// A width of 4 lets ten stand side by side. With four replicas in the buffer, ten instances take
// three draws, of 4, 4 and 2.
TestModelPlan Replicated(TestModelPlan plan) {
    plan.meshes[0].quads[0].left = 0;
    plan.meshes[0].quads[0].right = 4;
    plan.replicas = 4;
    return plan;
}
void TenInARow(Model& model, ModelBase& base) {
    model.instanceCount = 10;
    for (int i = 0; i < 10; ++i) {
        // Each instance has its bones' matrices first and its frame's matrix last. The first of
        // two bones has half the weight, so moving it by 6 * i * 2 moves the quad by 6 * i.
        for (int bone = 0; bone < base.frameMatrixOffset; ++bone) {
            model.instanceMatrices.push_back(MovedBy(bone == 0 ? 6 * i * base.frameMatrixOffset : 0, 0));
        }
        // On bones the frame's matrix mustn't count; a draw that used it would lose the quads off
        // the screen at -100.
        model.instanceMatrices.push_back(MovedBy(base.frameMatrixOffset ? -100 : 6 * i, 0));
    }
}
// Instance i covers 6 * i to 6 * i + 4. The points 20 and 26 lie in the last instance of the first
// draw and the first of the second, 50 and 56 in the two of the third. At 62 an eleventh would
// show.
const std::vector<Probe> rowOfTen = {{2, 16, litWhite},  {20, 16, litWhite}, {26, 16, litWhite}, {50, 16, litWhite},
                                     {56, 16, litWhite}, {53, 16, black},    {62, 16, black}};
const std::vector<Probe> firstOfTen = {{2, 16, litWhite}, {20, 16, black}};

// The lit red is 147 and counts by half: 128 + 74 = 0xCA when added, 128 - 74 = 0x36 when
// subtracted. Without blending it covers the grey and keeps its full 0x93.
Case OverGrey(const char* name, BlendMode mode, bool multipliesAlpha, uint32_t color) {
    // By value, because the function runs after OverGrey has returned.
    const auto prepare = [=](Model& model, ModelBase&) {
        DrawRectangle(0, 0, 64, 48, PackScreenColor(128, 128, 128), true);
        ColorsOf(model).diffuse = {1, 0, 0, 1};
        model.meshes[0].blendMode = mode;
        model.meshes[0].blendParameter = 128;
        model.multipliesAlpha = multipliesAlpha;
    };
    return {name, {}, prepare, {{16, 16, color}}};
}

std::vector<Case> MakeCases() {
    return {
        {"rigid",
         {},
         [](Model& model, ModelBase&) {
             ColorsOf(model).diffuse = orange;
             model.frames[0].world.single = MovedBy(16, 0);
         },
         {{32, 16, 0xFF934A00}, {16, 16, black}}},
        {"two lists, with colours of their own, scaled",
         {.meshes = {{{{.color = 0xFF0080FF}, {32, 8, 48, 24, 0, red}}}}},
         [](Model& model, ModelBase& base) {
             base.meshes[0].usesVertexDiffuse = true;
             ColorsOf(model).emissive = {0, 0.4f, 0, 0};
             // The emissive green of 0.4 is scaled to 0.2, or 51. On the first quad it joins 128 *
             // 0.577 = 74 and makes 125, or 0x7D; on the red one it stands alone as 0x33.
             model.appearance = {.scalesColors = true, .emissiveScale = {1, 0.5f, 1, 1}};
         },
         {{16, 16, 0xFF007D93}, {40, 16, 0xFF933300}},
         2},
        {"four bones", Skinned(FourBones, 4), PullAway, pulledAway},
        {"eight bones", Skinned(EightBones, 8), PullAway, pulledAway},
        {"free bones", Skinned(FreeBones, 60), PullAway, pulledAway},
        {"a shape", WithShape({}), HalfShape, pulledAway},
        {"a shape on four bones", WithShape(Skinned(FourBones, 2)), HalfShape, pulledAway},
        {"a shape on free bones", WithShape(Skinned(FreeBones, 2)), HalfShape, pulledAway},
        {"two textures",
         {.textures = {{white, red, green, white}, {0xFF80FFFF, 0xFFFF8000, white, white}}},
         [](Model& model, ModelBase&) {
             model.materials[0].diffuseTexture = 0;
             // The second texture lies mirrored from left to right: at (12, 20) the white texel
             // meets 0xFFFF8000, and at (20, 20) the red one meets 0xFF80FFFF, which halves it to
             // 0x4A.
             model.materials[0].secondTexture = 1;
             model.materials[0].secondBlend = LayerBlend::Multiply;
         },
         {{12, 20, 0xFF934A00}, {20, 20, 0xFF4A0000}, {12, 12, 0xFF009300}}},
        {"a texture twice across, with holes",
         {.textures = {{red, 0x40FFFFFF, red, 0x40FFFFFF}}},
         [](Model& model, ModelBase&) {
             // Each repeat is 8 wide, 4 of red and 4 of holes. So 10 and 18 are red, while 14
             // stays empty, as its alpha of 64 is below 100.
             model.textures[0].scaleU = 2;
             model.materials[0].diffuseTexture = 0;
             model.materials[0].testsAlpha = true;
             model.materials[0].alphaFunction = comparison::greaterOrEqual;
             model.materials[0].alphaReference = 100;
         },
         {{10, 16, 0xFF930000}, {14, 16, black}, {18, 16, 0xFF930000}}},
        {"a highlight through a map",
         {.meshes = {{{{30, 22, 34, 26}}}}, .textures = {Plain(0xFF808080)}},
         [](Model& model, ModelBase&) {
             ColorsOf(model) = {.diffuse = {1, 0, 0, 1}, .specular = {0, 0, 1, 0}, .power = 1};
             // The map's 0x80 halves the blue highlight from 226 to 113, or 0x71. The fixed
             // pipeline doesn't apply the map and shows the whole 0xE2.
             model.materials[0].specularMap = 0;
         },
         {{32, 24, 0xFF930071}},
         1,
         {{32, 24, 0xFF9300E2}}},
        {"toon", {}, [](Model& model, ModelBase& base) { MakeToon(model, base); }, Outlined(0xFFAA5500), 2},
        {"toon with a sphere",
         {.textures = {{black, black, black, 0xFF808080}, Plain(blue)}},
         [](Model& model, ModelBase& base) {
             MakeToon(model, base, MaterialType::SphereToon);
             model.materials[0].diffuseGradation = 0;
             model.materials[0].sphereMap = 1;
             // The sphere is added before the gradation multiplies: orange and blue make (1, 0.5,
             // 1), and the gradation's texel of 0x80 halves that to 0xFF804080.
             model.materials[0].sphereBlend = LayerBlend::Add;
         },
         Outlined(0xFF804080),
         2},
        {"toon with bump",
         {.textures = {Plain(towardsTheLight)}},
         [](Model& model, ModelBase& base) {
             MakeToon(model, base);
             // Shaders take the normal from the map and show the full orange. The fixed pipeline
             // gives the same colour as the toon without a map.
             base.materials[0].normalMap = 0;
         },
         Outlined(0xFFFF8000),
         2,
         Outlined(0xFFAA5500)},
        {"only the outline, of free bones",
         Skinned(FreeBones, 2),
         [](Model& model, ModelBase& base) {
             MakeToon(model, base);
             PullAway(model, base);
             // The outline is a filled shape, so without the main pass blue also shows in the
             // middle, where the body would cover it.
             model.mainPassOff = true;
         },
         {{40, 32, blue}, {30, 32, blue}, {16, 16, black}}},
        {"translucent before opaque",
         {.meshes = {{{{.z = -0.5f}}}, {.material = 1}}},
         [](Model& model, ModelBase&) {
             ColorsOf(model, 0).diffuse = {1, 0, 0, 1};
             ColorsOf(model, 1).diffuse = {0, 1, 0, 1};
             // The translucent red quad is nearer and comes first in the base, but must be drawn
             // last. Drawn first, it would mix with black and its depth would keep the green out.
             // About 73 of each colour is left.
             model.meshes[0].own.opacity = 0.5f;
         },
         {{16, 16, 0xFF494A00}},
         2},
        OverGrey("added", BlendMode::Add, false, 0xFFCA8080),
        OverGrey("subtracted", BlendMode::Subtract, false, 0xFF368080),
        OverGrey("not blended", BlendMode::None, false, 0xFF930000),
        {"fog",
         {},
         [](Model&, ModelBase&) {
             // The quad lies halfway to the end of the fog, so it keeps half its colour: 147 / 2
             // is about 0x4A in red and green, and blue gets 73.5 + 127.5 = 201, or 0xC9.
             SetFog({true, FogMode::Linear, blue, 0, 83.14f});
         },
         {{16, 16, 0xFF4A4AC9}}},
        {"four lights",
         {},
         [](Model&, ModelBase&) {
             // These come on top of the standing light's 147: 0.2 adds 51 and makes 0xC6, 0.1 adds
             // 26 and makes 0xAD, and the blue 0.4 of the point light is halved by its attenuation
             // of 2.
             CreateLightRecord({.diffuse = {0.2f, 0, 0, 1}, .direction = {0, 0, 1}});
             CreateLightRecord({.diffuse = {0, 0.1f, 0, 1}, .direction = {0, 0, 1}});
             CreateLightRecord({LightType::Point, {0, 0, 0.4f, 1}, {}, {}, {16, 16, -1000}, {}, 2000, 1, 2});
         },
         {{16, 16, 0xFFC6ADC6}}},
        {"a type without light",
         {.meshes = {{{{.color = 0xFF204060}}}}},
         [](Model&, ModelBase& base) { base.materials[0].type = MaterialType::LastUnlit; },
         {{16, 16, 0xFF204060}}},
        {"ten replicas", Replicated({}), TenInARow, rowOfTen, 3, firstOfTen},
        {"ten replicas on bones", Replicated(Skinned(FourBones, 2)), TenInARow, rowOfTen, 3, firstOfTen},
    };
}

class SmallModels : public ModelTest {};
INSTANTIATE_TEST_SUITE_P(On, SmallModels, modelWaysOnAllDrivers, testing::PrintToStringParamName());

// All ways come within 3 of 255 of what the formulas give.
TEST_P(SmallModels, HaveThePixelsThatWereWorkedOutByHand) {
    for (const Case& c : MakeCases()) {
        SCOPED_TRACE(c.name);
        ClearDrawTarget();
        const TestModel test(c.plan);
        c.prepare(test.model, test.base);
        test.Defer();
        // Taken after Defer, so that the grey rectangle which OverGrey puts into the batch isn't
        // counted with the model's draws.
        const int drawsBefore = presentState.drawCalls;
        FlushDrawBatchNow();
        if (HasShaders()) {
            EXPECT_EQ(presentState.drawCalls - drawsBefore, c.draws);
        }
        for (const auto& [x, y, color] : HasShaders() || c.withoutShaders.empty() ? c.probes : c.withoutShaders) {
            EXPECT_TRUE(IsNear(PixelAt(x, y), color, 3)) << x << ", " << y;
        }
        // Lights and fog don't go away with the model and would colour the next case.
        RemoveAllLightHandles();
        SetFog({});
    }
    EXPECT_EQ(win::testing::TakeGraphicsErrors(), std::vector<std::string>());
}

class ModelDraw : public ModelTest {
protected:
    static TestPicture Show(const TestModel& test) {
        ClearDrawTarget();
        test.Draw();
        return TakePicture();
    }

    // But for a few pixels on the edges.
    static testing::AssertionResult AreAlike(const TestPicture& a, const TestPicture& b) {
        int different = 0, drawn = 0;
        for (size_t i = 0; i < a.pixels.size(); ++i) {
            different += !IsNear(a.pixels[i], b.pixels[i]);
            drawn += (a.pixels[i] & 0xFFFFFF) != 0;
        }
        // Two empty pictures would be alike too, so more than 100 pixels must have been drawn.
        if (different <= 2 && drawn > 100) return testing::AssertionSuccess();
        return testing::AssertionFailure() << different << " of " << drawn << " pixels differ";
    }

    // Turned about the y axis and moved, in the precision that counts; the other would show nothing.
    static void Pose(ModelMatrix& matrix, double x) {
        const CompactMatrixD pose{{{0.8, 0, -0.6, x + 14}, {0, 1, 0, 6}, {0.6, 0, 0.8, -10}}}, none{{}};
        matrix = {ConvertCompactMatrixDToF(modelSettings.doublePrecision ? none : pose),
                  modelSettings.doublePrecision ? pose : none};
    }
    static TestPicture ShowPosed(VertexKind kind, double x = 0) {
        const TestModel test(Skinned(kind, kind == Rigid ? 0 : 4));
        test.base.frames[0].neverCulled = true;
        Pose(test.model.frames[0].world, x);
        for (ModelMatrix& bone : test.model.boneMatrices) Pose(bone, x);
        // The viewer moves by the same x as the model, so the picture should be the same at any
        // distance from the origin.
        SetCameraEyeTargetUpD({x + 50, 30, -40}, {x + 28, 22, 0}, {0, 1, 0});
        return Show(test);
    }
};
INSTANTIATE_TEST_SUITE_P(On, ModelDraw, modelWays, testing::PrintToStringParamName());

TEST_P(ModelDraw, APoseIsTheSameByBonesAndInDoublePrecision) {
    const int lamp = CreateLightRecord({LightType::Point, {1, 0, 0, 1}, {}, {}, {40, 20, -20}, {}, 2000, 1, 2});
    const TestPicture rigid = ShowPosed(Rigid);
    for (const bool doublePrecision : {false, true}) {
        modelSettings.doublePrecision = doublePrecision;
        for (const VertexKind kind : {Rigid, FourBones, EightBones, FreeBones}) {
            EXPECT_TRUE(AreAlike(rigid, ShowPosed(kind))) << doublePrecision << static_cast<int>(kind);
        }
    }
    if (!HasShaders()) return;

    constexpr double far = 1e9;  // where floats lie 64 apart
    // The lamp stands still while the model goes far away, so it would light only the picture at
    // home. Double precision, which the distance needs, is still on from the last round of the
    // loop.
    RemoveLightHandle(lamp);
    const TestPicture atHome = ShowPosed(Rigid);
    for (const VertexKind kind : {Rigid, EightBones}) EXPECT_TRUE(AreAlike(atHome, ShowPosed(kind, far)));
}

TEST_P(ModelDraw, ModelsOfOneBaseKeepTheirOwnPoseAndShape) {
    for (const TestModelPlan& plan : {WithShape({}), WithShape(Skinned(FreeBones, 2))}) {
        ClearDrawTarget();
        // Both models use one base, so a pose or shape that one wrote into shared data would show
        // in the other.
        const TestModel moved(plan), resting(moved.base, plan);
        HalfShape(moved.model, moved.base);
        for (const TestModel* test : {&moved, &resting}) test->Draw();
        EXPECT_TRUE(IsNear(PixelAt(16, 16), litWhite));
        ClearDrawTarget();
        moved.Draw();
        EXPECT_EQ(PixelAt(16, 16), black);
        EXPECT_TRUE(IsNear(PixelAt(40, 32), litWhite));
    }
}

TEST_P(ModelDraw, OneCastsAShadowOnAnother) {
    if (!HasShaders()) GTEST_SKIP() << "only shaders look into shadow maps";
    const TestModel plate(Skinned(FourBones, 2, {16, 24, 32, 40, -10})), wall({.meshes = {{{{0, 0, 64, 48}}}}});
    ColorsOf(plate.model).emissive = {1, 1, 1, 0};  // taken for a depth, its colour would be as far as can be
    const int map = MakeShadowMap(128, 128);
    SetShadowMapArea(map, {0, 0, -20}, {64, 48, 4});
    StoreShadowMapLightDirection(map, {1, -1, 1});
    UseShadowMap(1, map);
    for (const bool second : {false, true}) {
        modelSettings.doublePrecision = modelSettings.perPixelLighting = second;
        ASSERT_EQ(BeginShadowMapDraw(map), 0);
        plate.Defer();
        wall.Defer();  // on which its own shadow mustn't fall
        EndShadowMapDraw();
        ClearDrawTarget();
        wall.Draw();
        // The shadow falls 10 to the right of the plate, and 10 below it.
        EXPECT_TRUE(IsNear(PixelAt(38, 17), black)) << second;
        // The shadow covers x 26 to 42 and y 14 to 30. These points lie just outside its four
        // sides.
        for (const POINT lit : {POINT{22, 21}, {46, 21}, {34, 33}, {34, 9}}) {
            EXPECT_TRUE(IsNear(PixelAt(lit.x, lit.y), litWhite)) << second;
        }
    }
}

TEST_P(ModelDraw, TakesTheProgramsShadersAndTextures) {
    if (!HasShaders()) GTEST_SKIP();
    const auto create = [](ShaderKind kind, std::string_view code) {
        return CreateShaderFromBytes(kind, {reinterpret_cast<const uint8_t*>(code.data()), code.size()});
    };
    const int pixels = create(ShaderKind::Pixel,
                              "// pixel Own\nuniform sampler2D t12;\n"
                              "void main() { oColor0 = texture(t12, vec2(0.5)); }");
    UsePixelShader(pixels);
    BindShaderTexture(12, MakeGraph(2, 2, green));
    modelSettings.useUserShaders = true;
    const TestModel test;
    test.Draw();
    EXPECT_EQ(PixelAt(16, 16), green) << "with the library's vertex shader";

    ClearDrawTarget();
    // Positions from 8 to 24 become 0 to 1 in clip space, without the camera. That is the upper
    // right quarter of the screen, with (48, 36) in its middle.
    UseVertexShader(create(ShaderKind::Vertex,
                           "// vertex Own\nin vec4 POSITION0;\n"
                           "void main() { gl_Position = vec4(POSITION0.xy / 16.0 - 0.5, 0.5, 1.0); }"));
    test.Draw();
    EXPECT_EQ(PixelAt(48, 36), green);
    EXPECT_EQ(PixelAt(16, 16), black);

    // The handle stays, but its device object is gone. The program's vertex shader must be left
    // out as well, or the quad would still be in the corner.
    LookupShader(pixels)->object.reset();
    test.Draw();
    EXPECT_TRUE(IsNear(PixelAt(16, 16), litWhite)) << "with one that the device lacks, by those of the library";
}

TEST_P(ModelDraw, TheSpecialPassShowsNormals) {
    if (api != GraphicsApi::Direct3D11) GTEST_SKIP();
    modelSettings.specialPass = true;
    const TestModel test;
    test.model.meshes[0].own.opacity = 0.5f;
    test.Draw();
    // The normal (0, 0, -1) is shown as half of itself plus a half, which is (0.5, 0.5, 0). The
    // opacity of 0.5 mustn't darken it.
    EXPECT_TRUE(IsNear(PixelAt(16, 16), 0xFF808000));
}

TEST_P(ModelDraw, AMovieTextureShowsItsFrame) {
    Write("film.ogv", films::Make({"film.ogv"}));
    const int movie = LoadGraphFile("film.ogv");
    const TestModel test({.textures = {Plain(red)}});
    // Without light the film's grey arrives unchanged, so that its brightness tells the number of
    // the frame.
    test.base.materials[0].type = MaterialType::FirstUnlit;
    test.model.materials[0].diffuseTexture = 0;
    test.model.textures[0].user.graph = movie;
    SeekGraphMovie(movie, 1000);
    test.Draw();
    EXPECT_EQ(films::FrameOfGrey(PixelAt(9, 22) >> 8 & 0xFF), 25);
    EXPECT_EQ(PixelAt(30, 30), black);
}

TEST_P(ModelDraw, APendingModelIsDrawnOnceBeforeAnythingChanges) {
    const int target = CreateRenderTargetGraph(8, 8, false), map = MakeShadowMap(8, 8);
    const auto dot = [] { DrawRectangle(10, 30, 11, 31, PackScreenColor(1, 2, 3), true); };
    // Things that the waiting draw may depend on, from the camera to the model's own handle; the
    // last one only draws over it. Each has to flush the model before it takes effect.
    const std::function<void(const TestModel&)> changes[] = {
        [](auto&) {
            SetCameraEyeTargetUp({0, 0, 50}, {0, 0, 99}, {0, 1, 0});
        },
        [](auto&) { SetDrawClipRect(0, 0, 4, 4); },
        [](auto&) {
            SetFog({true, FogMode::Linear, red, 0, 1});
        },
        [](auto&) { SetLightingEnable(false); },
        [](auto&) {
            CreateDirectionalLight({0, 0, 1});
        },
        [](auto&) { RemoveAllLightHandles(); },
        [](auto&) { BindShaderTexture(3, GetWhiteGraph()); },
        [&](auto&) {
            SetShadowMapArea(map, {}, {1, 1, 1});
        },
        [&](auto&) {
            StoreShadowMapLightDirection(map, {0, 0, 1});
        },
        [](auto& test) { ReleaseModelBaseVertexBuffers(test.base.handle); },
        [&](auto&) { SelectDrawTarget(target); },
        [](auto& test) { DeleteGraphHandle(test.base.textures[0].picture.graph); },
        [](auto& test) { ReleaseHandle(test.model.handle); },
        [&](auto&) { dot(); },
    };
    for (const auto& change : changes) {
        ClearDrawTarget();
        const TestModel test({.textures = {Plain(green)}});
        test.model.materials[0].diffuseTexture = 0;
        // Added to the blue of 50, the lit green makes 0xFF009332. That comes out only if the
        // batch is drawn before the model.
        test.model.materials[0].blendMode = BlendMode::Add;
        // The buffers must exist already, because the model is put into the slot by hand and not
        // by test.Draw().
        test.Build();
        DrawRectangle(0, 0, 64, 48, PackScreenColor(0, 0, 50), true);  // waits in the batch
        PendingModelSlot = &test.model;
        change(test);
        EXPECT_EQ(PendingModelSlot, nullptr) << &change - changes;
        // One of the changes selects another target, but the model has to be on the screen, where
        // it was deferred.
        SelectDrawTarget(backScreen);
        EXPECT_TRUE(IsNear(PixelAt(16, 16), 0xFF009332)) << &change - changes;
        SetFog({});
        SetLightingEnable(true);
        RemoveAllLightHandles();
    }
    EXPECT_EQ(ScreenPixel(10, 30), 0xFF010203) << "over the model";
    EXPECT_EQ(FlushPendingModelDraw(), 0);
}

TEST_P(ModelDraw, IsDrawnThroughTheMask) {
    ASSERT_EQ(SetupMaskScreen(), 0);
    const TestModel test;
    for (const bool protect : {true, false}) {
        ClearMaskScreen(protect);
        test.Draw();
        EXPECT_TRUE(IsNear(PixelAt(16, 16), protect ? black : litWhite)) << protect;
    }
}

TEST_P(ModelDraw, NeverReadsWhatItIsDrawnOn) {
    // The part belongs to the target's picture, so reading it while the target is drawn on would
    // be just as wrong as reading the target itself.
    const int target = CreateRenderTargetGraph(64, 48, false), part = CreateDerivedGraph(8, 8, 40, 30, target);
    const TestModel test({.textures = {Plain(green)}});
    test.model.materials[0].diffuseTexture = 0;
    const auto showWith = [&](int texture) {
        SelectDrawTarget(target);
        DrawRectangle(0, 0, 64, 48, PackScreenColor(255, 0, 0), true);
        test.model.textures[0].user.graph = texture;
        test.Draw();
        return TakePicture();
    };
    const TestPicture withoutTexture = showWith(0);
    for (const int texture : {target, part}) EXPECT_TRUE(showWith(texture) == withoutTexture) << texture;
    EXPECT_EQ(win::testing::TakeGraphicsErrors(), std::vector<std::string>());
}

TEST_P(ModelDraw, LeavesTheScreenAloneWhenItsTargetIsLost) {
    const int target = CreateRenderTargetGraph(64, 48, false);
    const TestModel test;
    // Only the texture goes. The handle can still be selected, and the model must not land on the
    // screen instead.
    LookupGraph(target)->source->parts.front().texture.reset();
    SelectDrawTarget(target);
    test.Draw();
    SelectDrawTarget(backScreen);
    EXPECT_EQ(PixelAt(16, 16), black);
}

TEST_P(ModelDraw, TheDrawsAfterItAreAsWithoutIt) {
    const TestModel test({.meshes = {{{{40, 30, 60, 44}}}}, .textures = {{red, green, blue, white}}});
    MakeToon(test.model, test.base);
    test.model.wireframe = test.model.multipliesAlpha = true;
    // Nothing passes this comparison, so the model itself stays unseen and a difference can only
    // come from state that it leaves behind.
    test.model.depth = {true, true, comparison::never, 5};
    test.model.textures[0].scaleU = 3;
    test.model.textures[0].filter = ModelFilter::Linear;
    test.model.materials[0].diffuseTexture = 0;
    test.model.materials[0].addColor = {90, 0, 0};
    test.model.materials[0].testsAlpha = true;
    test.model.materials[0].alphaReference = 250;
    SetFog({true, FogMode::Linear, red, 0, 1});
    SetAddColor(0, 0, 20);
    ChangeDrawBlendMode(BlendMode::Alpha, 128);

    const int graph = test.base.textures[0].picture.graph;
    const auto drawScene = [&](bool withModel) {
        ClearDrawTarget();
        // Two pictures and then two rectangles, with the model after each of them. So it comes
        // between draws of one kind as well as between the kinds.
        for (int i = 0; i < 4; ++i) {
            if (i < 2) DrawGraphStretched(10 * i, 0, 10 * i + 16, 16, graph, true);
            if (i >= 2) DrawRectangle(10 * i, 20, 10 * i + 16, 30, PackScreenColor(200, 100, 0), true);
            if (withModel) test.Defer();
        }
        return TakePicture();
    };
    const TestPicture without = drawScene(false);
    EXPECT_TRUE(drawScene(true) == without);
}

TEST_P(ModelDraw, ABiasOfItsDepthLiftsItOrHidesIt) {
    const TestModel wall({.meshes = {{{{0, 0, 64, 48}}}}}), behind({.meshes = {{{{.z = 0.01f}}}}}),
        before({.meshes = {{{{32, 8, 48, 24, -0.01f}}}}});
    for (const TestModel* test : {&behind, &before}) ColorsOf(test->model).diffuse = {1, 0, 0, 1};
    // The bias outweighs the gap of 0.01: this one comes up through the wall, and the other sinks
    // behind it.
    behind.model.depth.bias = -100;
    before.model.depth.bias = 100;
    for (const TestModel* test : {&wall, &behind, &before}) test->Draw();
    EXPECT_TRUE(IsNear(PixelAt(16, 16), 0xFF930000));
    EXPECT_TRUE(IsNear(PixelAt(40, 16), litWhite));
}

TEST_P(ModelDraw, MultipliedAlphaBlendsAlikeAndAnAddColorIsItsOwn) {
    if (!HasShaders()) GTEST_SKIP() << "the fixed pipeline does neither";
    const TestModel test;
    // Half of everything over a grey of 128: red is 74 + 64 = 0x8A, green 64 = 0x40, and blue 50 +
    // 64 = 0x72 by the add colour of 100.
    OverGrey("", BlendMode::Alpha, true, 0).prepare(test.model, test.base);
    test.model.materials[0].addColor = {0, 0, 100};
    // Set by hand, to see that the draw clears it.
    test.model.drawPending = true;
    test.Draw();
    EXPECT_TRUE(IsNear(PixelAt(16, 16), 0xFF8A4072));
    EXPECT_EQ(drawState.addColor, (std::array{0, 0, 0}));
    EXPECT_FALSE(test.model.drawPending);
}

TEST_P(ModelDraw, ASteadyDrawMakesNothingAndANewDeviceShowsTheSame) {
    TestModelPlan plan = WithShape(Skinned(FourBones, 2));
    plan.meshes.push_back({{{2, 2, 12, 12, 0, white, {{0, 1}}}}, FreeBones});
    plan.meshes.push_back({{{16, 2, 40, 12}}, Rigid, 0, 1});
    plan.textures = {{red, green, blue, white}};
    const TestModel test(plan);
    MakeToon(test.model, test.base);
    HalfShape(test.model, test.base);
    test.model.materials[1].diffuseTexture = 0;
    const TestPicture first = Show(test);

    const auto before = win::testing::CountGraphics();
    test.Draw();
    const auto after = win::testing::CountGraphics();
    // The first picture has made whatever these lists need, so the second draw must find it all
    // again.
    EXPECT_EQ(after.creations, before.creations);
    EXPECT_EQ(after.compiles, before.compiles);
    EXPECT_EQ(after.readBacks, before.readBacks);
    // The two toon meshes have a body and an outline each, which makes four; the rigid one with
    // the second material adds one.
    EXPECT_EQ(after.draws - before.draws, 5);

    ASSERT_EQ(RestoreGraphicsDevice(), 0);
    ClearDrawTarget();
    // The restored device starts without the old objects, so this draw has to bring back what it
    // needs and still give the same pixels.
    EXPECT_EQ(DrawModel(test.model), 0);
    EXPECT_TRUE(TakePicture() == first);
}

}  // namespace
