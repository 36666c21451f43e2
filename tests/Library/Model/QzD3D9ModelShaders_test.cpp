/*
 * Checks how a scene and a material turn into the numbers that choose shader variants, and that
 * such variants link. The scene gives the first keys, the material and the bones add their digits,
 * and the finished keys are decoded into a vertex and a pixel variant. One test looks at the
 * material's numbers alone, one follows the whole path on a device, and one makes shaders straight
 * from variants and counts the draws that get through.
 */
#include "QzD3D9ModelShaders.h"

#include "DeviceTest.h"
#include "QzD3D9Declarations.h"
#include "QzD3D9Draw.h"
#include "QzD3D9Lights.h"
#include "QzD3D9Shaders.h"
#include "QzGraphicsState.h"
#include "QzShadowMap.h"

namespace {

using namespace qz;
using enum ModelLighting;
using Pixels = ModelPixelVariant;
using win::testing::CountGraphics;

std::array<int, 4> Numbers(const D3D9ModelShaderKeys& keys) {
    return {keys.vertex, keys.perPixelVertex, keys.pixel, keys.perPixelPixel};
}

// A choice adds its digit times the worth of its place. For SphereToon, a sphere map that
// multiplies adds 3,200 - 2,880 = 320 to the pixel key and one that adds gives 3,520 - 2,880 =
// 640, so they are the digits 1 and 2 of one place. Without a map, the sphere's blend adds
// nothing.
TEST(D3D9ModelShaderKeys, AMaterialAddsItsDigits) {
    using enum LayerBlend;
    const struct {
        ModelBaseMaterial base;
        ModelMaterial surface;
        bool specular;
        std::array<int, 4> added;
    } cases[] = {
        {{}, {}, false, {}},
        {{.normalMap = 0}, {.specularMap = 0}, true, {161, 4, 61, 505}},
        {{}, {.diffuseTexture = 0, .secondTexture = 0, .secondBlend = Multiply}, false, {0, 0, 11'520, 48'384}},
        {{MaterialType::Toon}, {.specularGradationBlend = Add}, false, {0, 0, 1'920, 161'280}},
        {{MaterialType::Toon},
         {.diffuseGradationBlend = Multiply, .specularGradationBlend = Add},
         true,
         {1, 0, 2'161, 163'297}},
        {{MaterialType::SphereToon}, {.sphereBlend = Add}, false, {0, 0, 2'880, 169'344}},
        {{MaterialType::SphereToon}, {.sphereMap = 0, .sphereBlend = Add}, false, {0, 0, 3'520, 174'720}},
        {{MaterialType::SphereToon}, {.sphereMap = 0, .sphereBlend = Multiply}, false, {0, 0, 3'200, 172'032}},
        {{MaterialType::LastUnlit}, {}, false, {0, 0, 1'843'200, 0}},
        {{MaterialType{9}}, {}, false, {}},
    };
    for (const auto& c : cases) {
        // The table is constant, so the pointer to the base is set in a copy.
        ModelMaterial surface = c.surface;
        surface.base = &c.base;
        D3D9ModelShaderKeys keys;
        D3D9_AddMaterialDigits(keys, surface, c.specular);
        EXPECT_EQ(Numbers(keys), c.added) << &c - cases;
    }
}

class D3D9ModelShaders : public LibraryOnDevice {
protected:
    D3D9ModelShaders() : LibraryOnDevice({GraphicsApi::Direct3D9, "softpipe"}) {}
    void SetUp() override { ASSERT_TRUE(Start()); }
    void TearDown() override {
        modelSettings = {};
        LibraryOnDevice::TearDown();
    }

    // For a list with eight bones and a normal map.
    static std::pair<ModelVertexVariant, Pixels> Choose(MaterialType type = MaterialType::Standard) {
        // Waiting changes of lights and fog go out first, so that the scene's index is taken from
        // the state as it is now.
        RefreshLightsToDevice();
        FlushFogEnable();
        const ModelBaseMaterial base{type, 0};
        // Has to come before the two calls below, which only add to these keys.
        D3D9ModelShaderKeys keys = D3D9_RefreshModelShaderIndex();
        D3D9_AddMaterialDigits(keys, {.base = &base, .specularMap = 0}, true);
        D3D9_AddBoneDigits(keys, 2);
        return {D3D9_DecodeVertexKeys(keys), D3D9_DecodePixelKeys(keys)};
    }
};

// The scene grows from block to block, and vertex and pixel carry the expected variants along.
// Each block names only what changes, so it depends on the ones before it.
TEST_F(D3D9ModelShaders, TheSceneChoosesTheVariants) {
    ModelVertexVariant vertex{.boneGroups = 2, .bump = true, .lighting = ByVertices, .lights = 1};
    Pixels pixel{.lighting = ByVertices, .lights = 1, .bump = true};
    EXPECT_EQ(Choose(), std::pair(vertex, pixel));

    const int map = MakeShadowMap(8, 8);
    UseShadowMap(1, map);
    SetFog({.enabled = true, .mode = FogMode::ExponentialSquared});
    for (int i = 0; i < 2; ++i) CreateLightRecord({LightType::Spot});
    vertex.fogMode = 2;
    vertex.shadows = pixel.shadows = true;
    vertex.lights = pixel.lights = 3;
    EXPECT_EQ(Choose(), std::pair(vertex, pixel));

    // Lighting by pixels leaves the vertex shader nothing to light, so its lights go to 0 while
    // the pixel shader keeps 3.
    modelSettings.perPixelLighting = true;
    vertex.lighting = pixel.lighting = ByPixels;
    vertex.lights = 0;
    EXPECT_EQ(Choose(), std::pair(vertex, pixel));

    // The setting is off again, but with four more lights the list stays lit by pixels.
    modelSettings.perPixelLighting = false;
    for (int i = 0; i < 4; ++i) CreateLightRecord({LightType::Point});
    pixel.lights = 6;
    EXPECT_EQ(Choose(), std::pair(vertex, pixel));
    // An unlit type drops the fog, the bump and the shadows along with the light; only the bones
    // are left.
    EXPECT_EQ(Choose(MaterialType::FirstUnlit), std::pair(ModelVertexVariant{.boneGroups = 2}, Pixels{}));

    SetLightingEnable(false);
    EXPECT_EQ(Choose(MaterialType::SphereToon),
              std::pair(ModelVertexVariant{.boneGroups = 2, .fogMode = 2}, Pixels{.toon = 2}));

    // Between Begin and End only depth is put out, so the fog goes as well.
    ASSERT_EQ(BeginShadowMapDraw(map), 0);
    EXPECT_EQ(Choose(), std::pair(ModelVertexVariant{.boneGroups = 2}, Pixels{.output = Pixels::Output::Depth}));
    EndShadowMapDraw();
}

// A shader that the driver refuses is reported, and its draw is dropped. The sources are the same for Direct3D 11.
TEST_F(D3D9ModelShaders, EveryValueOfEachMacroLinksForBothDirect3Ds) {
    using enum Pixels::Output;
    using enum Pixels::Highlights;
    // The values are spread over a few pairs instead of being combined in full. Where vertices are
    // lit, both halves name the same lights and shadows, since the pixel shader reads what the
    // vertex shader writes. Where pixels are lit, only the pixel half names lights.
    const std::pair<ModelVertexVariant, Pixels> pairs[] = {
        {{}, {.output = Depth, .anyAlphaTest = true}},
        {{.boneGroups = 1, .bump = true, .lighting = ByPixels}, {.output = Normal, .bump = true}},
        {{.boneGroups = 2, .outline = true, .fogMode = 1}, {.highlights = None, .secondTexture = 1}},
        {{.fogMode = 2}, {.toon = 1, .gradationMultiplies = true}},
        {{.fogMode = 3}, {.toon = 2, .highlights = Plain}},
        {{.lighting = ByVertices}, {.lighting = ByVertices, .secondTexture = 2}},
        {{.lighting = ByVertices, .lights = 1}, {.lighting = ByVertices, .lights = 1, .secondTexture = 3}},
        {{.lighting = ByVertices, .lights = 2},
         {.toon = 2, .lighting = ByVertices, .lights = 2, .sphere = Pixels::Sphere::Multiplies}},
        {{.lighting = ByVertices, .lights = 3, .shadows = true},
         {.toon = 1, .lighting = ByVertices, .lights = 3, .shadows = true, .highlightAdds = true}},
        {{.lighting = ByPixels}, {.lighting = ByPixels, .lights = 4, .secondTexture = 4}},
        {{.lighting = ByPixels}, {.toon = 2, .lighting = ByPixels, .lights = 5, .sphere = Pixels::Sphere::Adds}},
        {{.bump = true, .lighting = ByPixels}, {.toon = 1, .lighting = ByPixels, .lights = 6, .bump = true}},
    };
    const auto sources = ShaderTable::Unpack(shaderPack::d3d9Model, 2);
    ASSERT_TRUE(sources);
    // Three vertices of 128 bytes, all zero: a triangle without area, but still a draw that needs
    // linked shaders.
    const std::array<uint8_t, 3 * 128> nowhere{};
    for (const char* direct3D : {"DIRECT3D 9", "DIRECT3D 11"}) {
        const auto make = [&](ShaderKind kind, const auto& variant) {
            // The vertex source comes first and the pixel source second, so the comparison serves
            // as the index.
            const auto source = (*sources)[kind == ShaderKind::Pixel];
            std::string code = MakeModelShaderCode(std::string(source.begin(), source.end()), variant);
            // Swaps the 10 characters of "DIRECT3D 9" for the wanted version. If they weren't
            // there, find would return npos and replace would throw.
            code.replace(code.find("DIRECT3D 9"), 10, direct3D);
            return CreateShaderFromBytes(kind, {reinterpret_cast<const uint8_t*>(code.data()), code.size()});
        };
        for (const auto& pair : pairs) {
            ASSERT_EQ(D3D9State_SetUserVertexShader(make(ShaderKind::Vertex, pair.first)), 0);
            ASSERT_EQ(D3D9State_SetUserPixelShader(make(ShaderKind::Pixel, pair.second)), 0);
            D3D9State_SetModelVertexDeclaration({true, 2, 2});
            // Taken anew for each pair, so that a failure names the pair whose draw was dropped.
            const int before = CountGraphics().draws;
            D3D9_DrawPrimitives(PrimitiveType::TriangleList, nowhere.data(), 3, 128);
            EXPECT_EQ(CountGraphics().draws, before + 1) << direct3D << ", pair " << &pair - pairs;
        }
    }
}

}  // namespace
