/*
 * Checks that the shader slots chosen for a material and a scene hold the shaders they should.
 * Describe works out independently which vertex and pixel variant a pair needs, and AllScenes
 * lists the scenes to try. The slot test records the variant behind each slot, demands that it
 * never changes, and then compares the macros in the unpacked shader pack with those of the
 * recorded variant. The last test draws with a device that refuses one pixel shader.
 */
#include "QzD3D11ModelShaders.h"

#include <gmock/gmock.h>

#include <map>
#include <set>

#include "ModelTest.h"
#include "QzModelShaderVariants.h"

// The pack's slots against the choice that names them.
namespace {

using namespace qz;
using Pixel = ModelPixelVariant;

// What a material needs in a scene, without a thought of slots.
std::pair<ModelVertexVariant, Pixel> Describe(const ModelMaterial& material, const D3D11ModelScene& scene) {
    const bool bump = material.base->HasBump();
    ModelVertexVariant vertex{.boneGroups = scene.weightSets, .bump = bump, .outline = scene.outline};
    // The special pass writes normals and depends on neither fog, lights nor alpha test. An
    // outline takes precedence over it.
    if (scene.specialPass && !scene.outline) {
        vertex.lighting = ModelLighting::ByPixels;
        return {vertex, {.output = Pixel::Output::Normal, .bump = bump}};
    }
    Pixel pixel{.anyAlphaTest = material.testsAlpha};
    if (scene.intoShadowMap) pixel.output = Pixel::Output::Depth;
    // Depth and unlit materials stop here, so fog and textures do not tell their variants apart.
    // An unlit material still goes on when its outline is drawn.
    if (scene.intoShadowMap || (material.base->IsUnlit() && !scene.outline)) return {vertex, pixel};
    vertex.fogMode = static_cast<int>(scene.fog);
    if (scene.outline) return {vertex, pixel};

    pixel.toon = material.base->IsToon() ? static_cast<int>(material.base->type) : 0;
    pixel.secondTexture = pixel.toon == 0 ? material.SecondTextureKey() : 0;
    pixel.gradationMultiplies = pixel.toon == 1 && material.diffuseGradationBlend == LayerBlend::Multiply;
    if (!scene.lighting) return {vertex, pixel};

    // A light of kind 0 is absent, so this counts the others.
    pixel.lights = std::ranges::count_if(scene.lights, std::identity());
    // Without any light there is nothing to compute by pixel, and the variant for vertices with no
    // lights is used.
    const bool byPixels = scene.prefersPixelLighting && pixel.lights > 0;
    vertex.lighting = pixel.lighting = byPixels ? ModelLighting::ByPixels : ModelLighting::ByVertices;
    // When pixels do the lighting, the vertex shader is the same for any number of lights.
    if (!byPixels) vertex.lights = pixel.lights;
    vertex.shadows = pixel.shadows = scene.shadows;
    // Toon type 2 leaves out the bump map in the pixel shader, though the vertex variant keeps its
    // flag.
    pixel.bump = bump && pixel.toon != 2;
    pixel.highlightAdds = pixel.toon == 1 && material.specularGradationBlend == LayerBlend::Add;
    if (pixel.toon == 2 && material.sphereBlend == LayerBlend::Add) pixel.sphere = Pixel::Sphere::Adds;
    if (pixel.toon == 2 && material.sphereBlend == LayerBlend::Multiply) pixel.sphere = Pixel::Sphere::Multiplies;
    return {vertex, pixel};
}

std::vector<D3D11ModelScene> AllScenes() {
    std::vector<D3D11ModelScene> scenes = {{},
                                           {.outline = true},
                                           {.intoShadowMap = true},
                                           {.outline = true, .intoShadowMap = true},
                                           {.specialPass = true}};
    for (const bool shadows : {false, true}) {
        D3D11ModelScene scene{.lighting = true, .shadows = shadows};
        for (int kinds = 0; kinds < 64; ++kinds) {
            // Reads the number as three digits of base 4: 57 is 3 * 16 + 2 * 4 + 1 and gives {3,
            // 2, 1}. Only descending orders are kept, which leaves 20 of the 64.
            scene.lights = {kinds >> 4, kinds >> 2 & 3, kinds & 3};
            if (std::ranges::is_sorted(scene.lights, std::greater())) scenes.push_back(scene);
        }
        scene.prefersPixelLighting = true;
        // Clears the lights in the scene and in its copy, so pixel lighting is tried with no light
        // first. The loop then switches on one after the other, as their number matters here and
        // not their kinds.
        scenes.emplace_back(scene).lights = scene.lights = {};
        for (int& light : scene.lights) {
            light = 1;
            scenes.push_back(scene);
        }
    }
    return scenes;
}

TEST(D3D11ModelSlots, EachHoldsTheVariantThatItIsChosenFor) {
    std::map<int, ModelVertexVariant> vertices;
    std::map<int, Pixel> pixels;
    const auto choose = [&](const ModelMaterial& material, const D3D11ModelScene& scene) {
        const D3D11ModelSlots slots = ModelD3D11_FindShaderSlots(material, scene);
        const auto [vertex, pixel] = Describe(material, scene);
        // The map keeps the first variant seen for a slot. A later pair that lands on the same
        // slot must describe the same variant, or two different shaders would share it.
        return vertices.emplace(slots.vertex, vertex).first->second == vertex &&
               pixels.emplace(slots.pixel, pixel).first->second == pixel;
    };
    for (D3D11ModelScene scene : AllScenes()) {
        // Each key packs the type (10), the bump map (2), the alpha test (2) and a variation (12).
        // Key 479 means type 9, bump handle 0, alpha test on and variation 11.
        for (int keys = 0; keys < 10 * 2 * 2 * 12; ++keys) {
            // The variation drives several fields at once, so they change together and not in
            // every combination. For 11 the weight sets are 11 / 4 = 2 and the fog is 11 % 4 = 3.
            const int variation = keys / 40;
            const ModelBaseMaterial base{static_cast<MaterialType>(keys % 10), keys / 10 % 2 - 1};
            const ModelMaterial material{.base = &base,
                                         .diffuseTexture = 0,
                                         .secondTexture = variation < 6 ? 0 : noTexture,
                                         .secondBlend = static_cast<LayerBlend>(variation),
                                         .sphereMap = 0,
                                         .diffuseGradationBlend = static_cast<LayerBlend>(variation & 2),
                                         .specularGradationBlend = static_cast<LayerBlend>(variation & 1),
                                         .sphereBlend = static_cast<LayerBlend>(variation % 4),
                                         .testsAlpha = keys / 20 % 2 == 1,
                                         .alphaFunction = comparison::less};
            scene.weightSets = variation / 4;
            scene.fog = static_cast<FogMode>(variation % 4);
            ASSERT_TRUE(choose(material, scene)) << keys;
        }
    }

    const auto table = ShaderTable::Unpack(shaderPack::d3d11Model, d3d11ModelShaderCount);
    ASSERT_TRUE(table);
    for (int slot = 0; slot < static_cast<int>(d3d11ModelShaderCount); ++slot) {
        const std::string_view code(reinterpret_cast<const char*>((*table)[slot].data()), (*table)[slot].size());
        // Vertex and pixel shaders share one table. A slot that no pair has chosen gets no macros.
        const std::string macros = vertices.contains(slot) ? WriteShaderMacros(vertices[slot])
                                   : pixels.contains(slot) ? WriteShaderMacros(pixels[slot])
                                                           : "";
        // Fails both for a chosen slot without code and for code that nothing chooses.
        ASSERT_EQ(code.empty(), macros.empty()) << slot;
        // The macros follow the first line of the code. For an empty slot find returns npos, npos
        // + 1 wraps to 0, and two empty texts are compared.
        ASSERT_EQ(code.substr(code.find('\n') + 1, macros.size()), macros) << slot;
    }
}

TEST_F(ModelRecords, AShaderThatTheDeviceRefusesSkipsItsListOnce) {
    // Two quads in lists of their own. The refusal hits the first, which stays black, and the
    // second must still be drawn, so a failure may not be remembered.
    const TestModel test({.meshes = {{{{}, {32, 8, 48, 24}}}}});
    win::testing::FailCall("ID3D11Device::CreatePixelShader");
    test.Draw();
    EXPECT_EQ(ScreenPixel(16, 32), black);
    EXPECT_TRUE(IsNear(ScreenPixel(40, 32), litWhite));
    EXPECT_THAT(Read("Log.txt"),
                testing::HasSubstr("ModelD3D11_SetupShaders でピクセルシェーダーの作成に失敗しました その２"));
}

}  // namespace
