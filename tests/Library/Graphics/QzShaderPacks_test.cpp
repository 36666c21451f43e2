/*
 * Unpacks the built-in shader packs and checks that each shader is found under its slot or name.
 * The contents are readable text, so a test can tell from the kind and the defines which variant
 * it was given.
 */
#include "QzShaderPacks.h"

#include <gmock/gmock.h>

#include <string>

#include "LibraryTest.h"

namespace qz {
namespace {

using ::testing::AllOf;
using ::testing::HasSubstr;
using ::testing::StartsWith;

std::string Text(std::span<const uint8_t> code) { return {code.begin(), code.end()}; }

using ShaderPacks = LibraryTest;

TEST_F(ShaderPacks, ATableGivesEachSlotItsVariant) {
    const auto table = ShaderTable::Unpack(shaderPack::d3d11Base, d3d11BaseShaderCount);
    ASSERT_TRUE(table);
    for (size_t slot = 0; slot < d3d11BaseShaderCount; ++slot) {
        // Vertex shaders sit in slots 0 to 6 and in 255 and 256; the rest are pixel shaders.
        const bool isVertexShader = slot < 7 || slot == 255 || slot == 256;
        EXPECT_THAT(Text((*table)[slot]), StartsWith(isVertexShader ? "// vertex " : "// pixel ")) << slot;
    }
    // The slot is built from the variant's choices: kind 5, colour ignored 1, alpha ignored 0,
    // alpha test 1. That gives 133 + 45 = 178.
    EXPECT_THAT(Text((*table)[133 + ((5 * 2 + 1) * 2 + 0) * 2 + 1]),
                HasSubstr("BLEND_GRAPH 2\n#define KIND 5\n#define IGNORES_COLOR 1\n#define IGNORES_ALPHA 0\n"
                          "#define ANY_ALPHA_TEST 1\n"));
    // One past the last slot gives empty code.
    EXPECT_TRUE((*table)[d3d11BaseShaderCount].empty());
}

TEST_F(ShaderPacks, AnArchiveGivesEachNameItsVariant) {
    const auto archive = ShaderArchive::Unpack(shaderPack::d3d9Base);
    ASSERT_TRUE(archive);
    // The end is checked too, to catch code that was cut short.
    EXPECT_THAT(Text(archive->Find("ps_blend3_type6_igcolor0_igtalpha1_ach1.pso")),
                AllOf(HasSubstr("DIRECT3D 9\n#define BLEND_GRAPH 3\n#define KIND 6\n#define IGNORES_COLOR 0\n"),
                      ::testing::EndsWith("}\n")));
    EXPECT_THAT(Text(archive->Find("Base2DVertexShader.vso")), StartsWith("// vertex "));
    EXPECT_TRUE(archive->Find("Other.pso").empty());
}

TEST_F(ShaderPacks, OtherContentsAreRefused) {
    // The count must match exactly; one less is refused as well as one more.
    EXPECT_FALSE(ShaderTable::Unpack(shaderPack::d3d11Base, d3d11BaseShaderCount - 1));
    EXPECT_FALSE(ShaderTable::Unpack(shaderPack::d3d11Base, d3d11BaseShaderCount + 1));
    EXPECT_FALSE(ShaderTable::Unpack(shaderPack::d3d11Base, 1 << 24));
    // A pack cut off after 100 characters fails as a whole.
    EXPECT_FALSE(ShaderTable::Unpack(shaderPack::d3d11Base.substr(0, 100), d3d11BaseShaderCount));
    EXPECT_FALSE(ShaderArchive::Unpack(shaderPack::d3d11Base));
}

}  // namespace
}  // namespace qz
