/*
 * Draws small models with Direct3D 9 and checks pixels, mainly to show that lists look alike from
 * shaders and from the fixed pipeline, which works on vertices in memory. The fixture turns global
 * switches in modelSettings and drawState to steer lists to one path, and a filled workVertices
 * tells that the path from memory was taken. A test that changes the card's abilities does so
 * before Start makes the device, and models are built after that. Two tests at the top need no
 * device.
 */
#include <functional>

#include "DeviceTest.h"
#include "QzColor.h"
#include "QzD3D9Constants.h"
#include "QzD3D9Device.h"
#include "QzD3D9ModelVertices.h"
#include "QzD3D9ToonLight.h"
#include "QzShadowMap.h"
#include "TestModel.h"

// What only Direct3D 9 has for models: two ways to draw a list, and the change between them.
namespace {

using namespace qz;

constexpr uint32_t black = 0xFF000000, white = 0xFFFFFFFF, red = 0xFFFF0000, green = 0xFF00FF00;

// Comparing rows shows where the extra data lies. From {1, false, 2} to {2, false, 2} the stride
// and the offset of the normal both grow by 20, and from {1, false, 2} to {1, true, 2} both grow
// by 24, so these bytes stand before the normal.
TEST(D3D9ModelVertices, LayoutsHaveTheirStridesAndFormats) {
    const struct {
        ModelVertexLayoutKey key;
        int stride, normal;
        uint32_t format;
    } cases[] = {{{0, false, 0}, 64, 12, 0xD2}, {{0, false, 3}, 112, 12, 0x2A03D2}, {{0, true, 2}, 88, 36, 0},
                 {{1, false, 2}, 84, 32, 0},    {{1, true, 2}, 108, 56, 0},         {{2, false, 2}, 104, 52, 0},
                 {{2, true, 6}, 192, 76, 0}};
    // By reference, so that &c - cases is the index of the row in a failure message.
    for (const auto& c : cases) {
        const ModelVertexLayout layout = D3D9_DescribeModelLayout(c.key);
        EXPECT_EQ(std::tuple(layout.stride, layout.normal, D3D9_GetModelVertexFormat(c.key)),
                  std::tuple(c.stride, c.normal, c.format))
            << &c - cases;
    }
}

// The largest part becomes 1 and the others keep their ratio to it: 0.25 / 0.5 gives 0.5. Black
// has no largest part to divide by and comes out white.
TEST(D3D9ToonLight, AColourIsBroughtToItsBrightest) {
    EXPECT_EQ(ScaleColourToUnitMax({0.5f, 0.25f, 0}), (Vector{1, 0.5f, 0}));
    EXPECT_EQ(ScaleColourToUnitMax({0.2f, 0.2f, 0.2f}), (Vector{1, 1, 1}));
    EXPECT_EQ(ScaleColourToUnitMax({}), (Vector{1, 1, 1}));
}

class D3D9Models : public LibraryOnDevice {
protected:
    D3D9Models() : LibraryOnDevice({GraphicsApi::Direct3D9, "softpipe"}) {}
    // The settings are global, so a forced fixed pipeline would otherwise reach the next test.
    void TearDown() override {
        modelSettings = {};
        LibraryOnDevice::TearDown();
    }

    // A shader of the wrong kind sends every list to the fixed pipeline.
    static void ForceFixedPipeline(bool force) {
        constexpr std::string_view code = "// pixel Nothing\nvoid main() {}";
        modelSettings.useUserShaders = force;
        // The wrong shader may stay in its slot when force is false, as useUserShaders decides
        // whether the slot counts.
        if (drawState.vertexShader > 0) return;
        drawState.vertexShader =
            CreatePixelShaderFromBytes({reinterpret_cast<const uint8_t*>(code.data()), code.size()});
    }

    // The middles of the quarters of the usual quad.
    static std::array<uint32_t, 4> DrawOnGrey(const TestModel& test) {
        // The grey covers the last picture and gives blended lists something to mix with. It is
        // drawn in the current blend mode, so a caller that has changed this mode must clear the
        // target first.
        DrawRectangle(0, 0, 64, 48, PackScreenColor(0x60, 0x60, 0x60), true);
        test.Draw();
        return {ScreenPixel(12, 28), ScreenPixel(20, 28), ScreenPixel(12, 36), ScreenPixel(20, 36)};
    }

    // Four texels each, one for each point that DrawOnGrey reads. The alphas 0xFF and 0x80 of the
    // first texture lie on both sides of the alpha test's reference of 200.
    static TestModelPlan Textured() {
        return {.textures = {{0xFFC08040, 0xFF4080C0, 0x80FFFFFF, 0xFF20E020},
                             {0xFF303030, 0x80FF0000, 0x400000FF, 0xFF808000}}};
    }
};

// Each case is drawn from one model by both paths, and the four points may differ by 4. The shaded
// picture must also differ from those of the cases before it, so that a feature which neither path
// carries out can't pass.
TEST_F(D3D9Models, ShadersAndTheFixedPipelineAgree) {
    using enum LayerBlend;
    using enum MaterialType;
    using Surface = ModelMaterial&;
    const auto second = [](LayerBlend blend) {
        // By value, as the parameter is gone when the case calls this function.
        return [=](Surface surface, Model&) {
            surface.secondTexture = 1;
            surface.secondBlend = blend;
        };
    };
    const auto sphere = [](LayerBlend blend) {
        return [=](Surface surface, Model&) {
            surface.sphereMap = 1;
            surface.sphereBlend = blend;
            surface.colors.parameters.specular = {};
        };
    };
    const struct {
        const char* name;
        MaterialType type;
        std::function<void(Surface, Model&)> change;
    } cases[] = {
        {"a second texture by its alpha", Standard, second(Alpha)},
        {"added", Standard, second(Add)},
        {"multiplied", Standard, second(Multiply)},
        {"multiplied twice", Standard, second(MultiplyTwice)},
        {"textures moved and scaled", Standard,
         [&](Surface surface, Model& model) {
             second(Add)(surface, model);
             model.frames[0].transformsTextures = true;
             model.frames[0].textureMatrix[2][0] = 0.5f;
             model.textures[0].scaleV = 0.5f;
         }},
        {"an alpha test", Standard,
         [](Surface surface, Model&) {
             surface.testsAlpha = true;
             surface.alphaReference = 200;
         }},
        {"half as strong", Standard, [](Surface surface, Model&) { surface.blendParameter = 128; }},
        {"no light", FirstUnlit, [](Surface, Model&) {}},
        {"a highlight that covers", Toon, [](Surface, Model&) {}},
        {"a highlight that adds", Toon, [](Surface surface, Model&) { surface.specularGradationBlend = Add; }},
        {"a toon without highlights, and a gradation that covers", Toon,
         [](Surface surface, Model&) {
             surface.colors.parameters.specular = {};
             surface.diffuseGradationBlend = Alpha;
         }},
        {"gradations that stay where the texture moves", Toon,
         [](Surface surface, Model& model) {
             surface.specularGradationBlend = Add;
             model.textures[0].scaleU = 0.25f;
         }},
        {"a sphere that adds", SphereToon, sphere(Add)},
        {"a sphere that multiplies", SphereToon, sphere(Multiply)},
        {"a sphere that does neither", SphereToon, sphere(MultiplyTwice)},
    };
    ASSERT_TRUE(Start());
    LightParam spot{LightType::Spot, {0, 0.2f, 0, 1}, {0.3f, 0, 0, 1}, {0, 0, 0.2f, 0}, {16, 16, -200}, {0, 0, 1}};
    spot.attenuation0 = 0.5f;
    spot.attenuation1 = 0.004f;
    spot.theta = 0.5f;
    CreateLightRecord(spot);
    std::vector<std::array<uint32_t, 4>> seen;
    for (const auto& c : cases) {
        const TestModel test(Textured());
        test.base.materials[0].type = c.type;
        test.model.depth = {};
        // Turned a little, so that its normal points into one texel of the sphere.
        test.model.frames[0].world.single = {
            {{0.98f, -0.02f, -0.2f, 1}, {-0.02f, 0.98f, -0.2f, 1}, {0.2f, 0.2f, 0.96f, -6}}};
        ModelMaterial& surface = test.model.materials[0];
        // This replaces the whole material, so the pointer to its base has to be carried over.
        surface = {.base = surface.base,
                   .colors = {{{0.7f, 0.6f, 0.5f, 1}, {0.2f, 0.2f, 0.2f, 1}, {0.3f, 0.3f, 0.3f, 0}, {}, 2}},
                   .diffuseTexture = 0,
                   .diffuseGradation = smoothGradation,
                   .specularGradation = smoothGradation,
                   .diffuseGradationBlend = Multiply};
        if (c.type == SphereToon) surface.diffuseGradation = 0;
        c.change(surface, test.model);
        ForceFixedPipeline(false);
        const auto shaded = DrawOnGrey(test);
        ForceFixedPipeline(true);
        const auto fixed = DrawOnGrey(test);
        // Shows that the second drawing came from memory; otherwise the shaders might be compared
        // with themselves.
        EXPECT_FALSE(test.base.lists[0].workVertices.empty());
        for (size_t i = 0; i < fixed.size(); ++i) EXPECT_TRUE(IsNear(fixed[i], shaded[i], 4)) << c.name << ", " << i;
        EXPECT_EQ(std::ranges::count(seen, shaded), 0) << c.name << " makes no difference";
        seen.push_back(shaded);
    }
}

// The source is (192, 64, 0) at a strength of 128, the ground 96 in each channel. Mode 1 mixes
// halves: 96 + 48 = 0x90 in red. Mode 2 adds half, 96 + 96 = 0xC0, and mode 3 takes half away,
// which leaves 0. Mode 4 multiplies without the strength, 192 * 96 / 255 = 72, or 0x48; mode 11
// mixes that product with the ground, (72 + 96) / 2 = 84, or 0x54.
TEST_F(D3D9Models, EachBlendModeHasItsEquation) {
    const struct {
        int mode;
        uint32_t color;
    } cases[] = {{0, 0xFFC04000}, {1, 0xFF905030},  {2, 0xFFC08060},  {3, 0xFF004060},
                 {4, 0xFF481800}, {10, 0xFF905030}, {11, 0xFF543C30}, {14, 0xFFC04000}};
    ASSERT_TRUE(Start());
    SetLightingEnable(false);
    const TestModel test({.meshes = {{.quads = {{.color = 0xFFC04000}}}}});
    test.model.materials[0].blendParameter = 128;
    ForceFixedPipeline(true);  // only it weighs a multiplication
    for (const auto& c : cases) {
        test.model.materials[0].blendMode = static_cast<BlendMode>(c.mode);
        EXPECT_TRUE(IsNear(DrawOnGrey(test)[0], c.color)) << c.mode;
    }

    test.model.materials[0].blendMode = static_cast<BlendMode>(7);
    // Under the Add mode set next, DrawOnGrey's rectangle is added too, so it needs black below it
    // to give 0x60.
    ClearDrawTarget();
    ChangeDrawBlendMode(BlendMode::Add, 255);
    // The material's strength of 128 still counts: red is 96 + 96 = 0xC0, where full strength
    // would run over to 255.
    EXPECT_TRUE(IsNear(DrawOnGrey(test)[0], 0xFFC08060)) << "a mode that models lack leaves the blending as it is";
}

TEST_F(D3D9Models, AListWithoutItsShaderOrBufferIsDrawnFromMemory) {
    ASSERT_TRUE(Start());
    SetLightingEnable(false);
    for (const char* call : {"IDirect3DDevice9::CreateVertexShader", "IDirect3DDevice9::CreatePixelShader",
                             "IDirect3DDevice9::CreateIndexBuffer", "IDirect3DBuffer9::Lock"}) {
        // The new device has none of the objects of the last round, so the shader or buffer must
        // be made again and the failing call is really reached.
        ASSERT_EQ(RestoreGraphicsDevice(), 0);
        const TestModel test({.meshes = {{.quads = {{.color = red}}}}});
        win::testing::FailCall(call);
        EXPECT_EQ(DrawOnGrey(test)[0], red) << call;
        EXPECT_FALSE(test.base.lists[0].workVertices.empty()) << call;
    }
}

TEST_F(D3D9Models, WithoutShadersOnlyPlainRigidListsGetBuffers) {
    win::testing::direct3D9.shaderModel = 0;
    ASSERT_TRUE(Start());
    const TestModel test(
        {.meshes = {{}, {.material = 1}, {{{.weights = {{0, 1}}}}, VertexKind::FourBones}}, .bones = 1});
    // An index, so 0 names the first texture and doesn't mean "none". List 1 loses its buffer by
    // this map, list 2 by its bones.
    test.base.materials[1].normalMap = 0;
    test.base.meshes[0].coordinateSets = 1;
    ASSERT_EQ(test.Build(), 0);
    const auto& lists = test.base.lists;
    EXPECT_EQ(lists[0].group != nullptr, d3d9.hardwareVertices);
    EXPECT_FALSE(lists[1].group || lists[2].group);
}

TEST_F(D3D9Models, AToonWithoutCoordinatesIsLitOnACardWithoutTheTempRegister) {
    win::testing::direct3D9 = {.shaderModel = 0, .tempRegister = false};
    ASSERT_TRUE(Start());
    const TestModel test;
    test.base.materials[0].type = MaterialType::Toon;
    test.base.meshes[0].coordinateSets = 0;
    ModelMaterial& surface = test.model.materials[0];
    surface.colors.parameters.diffuse = {1, 0, 0, 1};
    // So high a power keeps the highlight away from the point that is read. Only the diffuse part
    // is left: 255 / sqrt(3) = 147, or 0x93.
    surface.colors.parameters.power = 1000;
    surface.diffuseGradation = smoothGradation;
    surface.diffuseGradationBlend = LayerBlend::Multiply;
    surface.specularGradationBlend = LayerBlend::Add;
    EXPECT_TRUE(IsNear(DrawOnGrey(test)[0], 0xFF930000)) << "by the root of a third";
}

TEST_F(D3D9Models, ASpotThatMissesAToonColoursOnlyTheSecondKind) {
    ASSERT_TRUE(Start());
    // The spot looks along x while the quad lies along z from it, far outside a cone of half a
    // radian.
    LightParam spot{LightType::Spot, {0, 0.2f, 0, 1}, {1, 1, 1, 1}, {}, {16, 16, -20}, {1, 0, 0}};
    spot.theta = spot.phi = 0.5f;
    CreateLightRecord(spot);
    // The first kind shows 0.5 * 147 = 74, or 0x4A, from the standing light alone. The second
    // reads its gradation from the white texture and keeps 0.5, or 0x80; the spot's green of 0.2
    // adds 0.2 * 0.5 * 255 = 25 even outside the cone, which makes 0x99.
    for (const auto& [type, color] :
         {std::pair{MaterialType::Toon, 0xFF4A4A4A}, {MaterialType::SphereToon, 0xFF809980}}) {
        const TestModel test({.textures = {{white, white, white, white}}});
        test.base.materials[0].type = type;
        test.model.depth = {};
        ModelMaterial& surface = test.model.materials[0];
        surface.colors.parameters.diffuse = {0.5f, 0.5f, 0.5f, 1};
        surface.diffuseGradation = type == MaterialType::Toon ? smoothGradation : 0;
        surface.diffuseGradationBlend = LayerBlend::Multiply;
        for (const bool fixed : {false, true}) {
            ForceFixedPipeline(fixed);
            EXPECT_TRUE(IsNear(DrawOnGrey(test)[0], color)) << fixed;
        }
    }
}

TEST_F(D3D9Models, FreeBonesCastAShadowUnderFourLights) {
    ASSERT_TRUE(Start());
    // With the standing light these make four. Their colours are zero, so the lit part of the wall
    // keeps its 0x93.
    for (int i = 0; i < 3; ++i) CreateLightRecord({LightType::Point, {}, {}, {}, {}, {}});
    const int map = MakeShadowMap(128, 128);
    SetShadowMapArea(map, {0, 0, -20}, {64, 48, 4});
    StoreShadowMapLightDirection(map, {1, -1, 1});
    // Drawn only into the shadow map. From z = -10, light along (1, -1, 1) reaches the wall at z =
    // 0 ten further right and ten lower, so x 16 to 32 becomes 26 to 42: column 38 is dark and
    // column 22 lit.
    const TestModel plate({.meshes = {{{{16, 24, 32, 40, -10, white, {{0, 1}}}}, VertexKind::FreeBones}}, .bones = 1});
    ASSERT_EQ(BeginShadowMapDraw(map), 0);
    plate.Draw();
    ASSERT_EQ(EndShadowMapDraw(), 0);

    UseShadowMap(0, map);
    TestModel({.meshes = {{.quads = {{0, 0, 64, 48}}}}}).Draw();
    EXPECT_TRUE(IsNear(ScreenPixel(38, 30), black));
    EXPECT_TRUE(IsNear(ScreenPixel(22, 26), 0xFF939393));
}

TEST_F(D3D9Models, TheProgramsConstantsCountOnlyWhenAskedFor) {
    constexpr std::string_view code = R"(// pixel Constant
        layout(std140) uniform pb0 { vec4 registers[224]; };
        void main() { oColor0 = registers[2]; })";
    ASSERT_TRUE(Start());
    UsePixelShader(CreatePixelShaderFromBytes({reinterpret_cast<const uint8_t*>(code.data()), code.size()}));
    const ColorF own{0, 1, 0, 1};
    D3D9_SetShaderConstants(d3d9Constants, D3D9ConstantBank::PixelFloat, d3d9UserConstants, 2, &own, 1);
    modelSettings.useUserShaders = true;
    const TestModel test;
    EXPECT_EQ(DrawOnGrey(test)[0], white) << "the material's";
    modelSettings.userConstants = true;
    EXPECT_EQ(DrawOnGrey(test)[0], green);
    // The draw has put the mask back, so later draws don't pick up the program's constants.
    EXPECT_EQ(d3d9Constants.useMask, d3d9OwnConstantsMask);
}

}  // namespace
