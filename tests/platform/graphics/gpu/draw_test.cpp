#include "CardTest.h"

namespace win::gpu {
namespace {

using testing::TakeGraphicsErrors;

using CardDraws = CardTest;
INSTANTIATE_TEST_SUITE_P(On, CardDraws, bothDrivers, DriverName);

TEST_P(CardDraws, CountFromTheTopAndStayInTheViewport) {
    DrawBox(red, 0.5F, 3, 1);
    EXPECT_EQ(Take(), "rrr. .... .... ....");
    Draw(Topology::Points, {{0.1F, 1.1F}, {3, 3}, {2.9F, 0.9F}});
    EXPECT_EQ(Take(), "..w. w... .... ...w");
    state.pixelShift = 1;
    DrawBox(red, 0.5F, 2, 1);
    EXPECT_EQ(Take(), ".... .rr. .... ....");
    state.pixelShift = 0;
    state.viewport.area = {2, 1, 4, 3};
    DrawBox(green, 0.5F, 40, 2);
    EXPECT_EQ(Take(), ".... ..gg .... ....");
}

TEST_P(CardDraws, CullAndShadeAsThePictureRuns) {
    state.raster.cull = Cull::Clockwise;
    DrawBox();
    EXPECT_EQ(Take(), ".... .... .... ....");
    state.raster.cull = Cull::CounterClockwise;
    state.flatColors = true;
    Draw(Topology::Triangles, {{0, 0, 0, red}, {40, 0, 0, green}, {0, 40, 0, blue}});
    EXPECT_EQ(Take(), "rrrr rrrr rrrr rrrr");
}

TEST_P(CardDraws, TestDepthInALargerSurfaceThatShadersRead) {
    const Surface depth = state.depthSurface = {Texture::Create({Format::Depth24, 8, 8})};
    ClearDepth(depth, depth.Area(), 1);
    state.depthTest = {true, true};
    DrawBox(red, 0.25F, 2, 2);
    DrawBox(blue, -0.1F);  // before the near plane
    DrawBox(green, 0.75F);
    EXPECT_EQ(Take(), "rrgg rrgg gggg gggg");

    state.depthTest = {};
    state.textures[3] = depth.texture;
    UsePixelShader(R"(uniform sampler2D t3;
        void main() { if (abs(Lookup(t3, vTexCoord0.xy / 2.0).r - 0.25) < 0.001) oColor0 = vColor0; })");
    DrawBox();
    EXPECT_EQ(Take(), "ww.. ww.. .... ....");
}

TEST_P(CardDraws, TakeTheAlphaOfATargetWithoutOneAsOne) {
    state.blend = {true, {Factor::TargetAlpha, Factor::InverseTargetAlpha}};
    for (const auto& [format, expected] : {std::pair(Format::Rgba8, 0xFF00FF00), {Format::Rgbx8, red}}) {
        target = Make(4, Texels(16, 0x0000FF00), format);
        DrawBox(red);
        EXPECT_EQ(Read(target)[5], expected);
    }
    // A clear minds neither the mask nor the viewport of the draw before.
    state.blend = {.writeMask = 0b0100};
    state.viewport.area = {0, 0, 1, 1};
    DrawBox();
    EXPECT_EQ(Read(target)[0], red | blue);
    Clear(target, {-5, 1, 2, 9}, {0, 1, 0, 1});
    EXPECT_EQ(Take(), "?rrr ggrr ggrr ggrr");
}

TEST_P(CardDraws, ReadConstantsAndEmptySlots) {
    UsePixelShader(R"(layout(std140) uniform pb2 { vec4 color; ivec4 past; };
        uniform sampler2D t0;
        void main() { oColor0 = color + vec4(past) + Lookup(t0, vec2(0.5)); })");
    DrawBox();
    EXPECT_EQ(Read(target)[0], 0xFF000000);
    state.pixelConstants[2] = Buffer::Create(sizeof(Color));
    state.pixelConstants[2]->Write(0, Color{1, 0, 0, 0}.data(), sizeof(Color));
    DrawBox();
    state.pixelConstants[2]->Write(0, Color{0, 1, 0, 0}.data(), sizeof(Color));
    DrawBox(white, 0.5F, 1, 1);
    EXPECT_EQ(Take(), "grrr rrrr rrrr rrrr");
}

TEST_P(CardDraws, WriteOnlyTheTargetsThatTheShaderHasAColourFor) {
    state.targets[1] = Make(4, Texels(16, blue));
    state.targets[2] = Make(4, Texels(16, blue));
    UsePixelShader("layout(location = 2) out vec4 oColor2; void main() { oColor0 = vColor0; oColor2 = vColor0.grba; }");
    DrawBox(red);
    EXPECT_EQ(Read(target)[0], red);
    EXPECT_EQ(Read(state.targets[1])[0], blue);
    EXPECT_EQ(Read(state.targets[2])[0], green);
}

TEST_P(CardDraws, TakeIndicesFromMemoryAndFromBuffers) {
    const std::vector<Vertex> vertices = {{0, 0}, {1, 0}, {2, 0}, {3, 0}, {0, 1}, {1, 1}};
    const std::vector<uint16_t> narrow = {9, 1, 4, 9};
    DrawIndexed(state, Topology::Points, Of(vertices), Of(narrow), 1, 2, 1);
    EXPECT_EQ(Take(), "..w. .w.. .... ....");

    const std::vector<uint32_t> wide = {99, 99, 5, 3};
    const auto ofVertices = Buffer::Create(1 << 16), ofIndices = Buffer::Create(16);
    ofIndices->Write(0, wide.data(), 16);
    for (const auto& [shift, expected] : {std::pair(0, "..w. w... .... ...."), {1, ".w.w .... .... ...."}}) {
        ofVertices->Write(32 + shift * sizeof(Vertex), vertices.data(), Of(vertices).bytes.size());
        DrawIndexed(state, Topology::Points, Elements::Of(*ofVertices, 32, sizeof(Vertex)),
                    Elements::Of(*ofIndices, 4, 4), 1, 2, -1);
        EXPECT_EQ(Take(), expected);
    }
}

TEST_P(CardDraws, PassThroughAGeometryShader) {
    state.geometryShader = Shader::Create(Stage::Geometry, R"(// geometry Test
        layout(triangles) in;
        layout(triangle_strip, max_vertices = 3) out;
        in vec4 gColor0[];
        out vec4 vColor0;
        void main() {
            for (int i = 0; i < 3; ++i) {
                gl_Position = gl_in[i].gl_Position + vec4(1.0, 0.0, 0.0, 0.0);
                vColor0 = gColor0[i].bgra;
                EmitVertex();
            }
        })");
    DrawBox(red, 0.5F, 1, 2);
    EXPECT_EQ(Take(), "..b. ..b. .... ....");
}

TEST_P(CardDraws, SampleLevelsCubesAndVolumes) {
    state.textures[0] = Texture::Create({.width = 8, .height = 8, .levels = 2});
    state.textures[0]->Write({1}, {0, 0, 4, 4}, Texels(16, red).data(), 16);
    state.samplers[0].mipFilter = MipFilter::Nearest;
    state.textures[1] = Texture::Create({.width = 1, .height = 1, .shape = Shape::Cube});
    state.textures[1]->Write({.face = 3}, {0, 0, 1, 1}, &green, 4);
    state.textures[2] = Texture::Create({.width = 1, .height = 1, .depth = 4, .shape = Shape::Volume});
    state.textures[2]->WriteSlices(0, {0, 0, 1, 1}, 1, 3, Texels{0, 7, blue}.data(), 4, 8);
    UsePixelShader(R"(uniform sampler2D t0; uniform samplerCube t1; uniform sampler3D t2;
        void main() {
            oColor0 = Lookup(t0, vTexCoord0.xy) + texture(t1, vec3(0.0, -1.0, 0.0)) + texture(t2, vTexCoord0.yyx);
        })");
    DrawBox();
    EXPECT_EQ(Take(), "??w? ??w? ??w? ??w?");
}

TEST_P(CardDraws, AverageSamples) {
    if (!CanDrawTo(Format::Rgba8, 4)) {
        EXPECT_FALSE(Texture::Create({.width = 4, .height = 4, .samples = 4}));
        return;
    }
    const Surface plain = target, sampled = target = {Texture::Create({.width = 4, .height = 4, .samples = 4})};
    DrawBox(white, 0.5F, 1.5F, 1);
    EXPECT_THAT(Read(sampled)[1] & 0xFF, ::testing::AnyOf(127, 128));
    target = plain;
    Copy(sampled, {0, 0, 2, 1}, plain, {1, 3});
    Stretch(sampled, {0, 0, 2, 1}, plain, {0, 0, 4, 2});
    EXPECT_EQ(Take(), "ww?? ww?? .... .w?.");
}

TEST_P(CardDraws, AreDroppedWhenTheyMakeNoSense) {
    const std::vector<Vertex> vertices = {{0, 0}, {1, 0}};
    const std::vector<uint16_t> indices = {0, 1};
    gpu::Draw(state, Topology::Points, Of(vertices), 1, 2);
    EXPECT_THAT(TakeGraphicsErrors(), HasOneError("past its vertices"));
    for (const int baseVertex : {-1, 1}) {
        DrawIndexed(state, Topology::Points, Of(vertices), Of(indices), 0, 2, baseVertex);
        EXPECT_THAT(TakeGraphicsErrors(), HasOneError("past its vertices"));
    }
    DrawIndexed(state, Topology::Points, Of(vertices), Of(indices), 1, 2);
    EXPECT_THAT(TakeGraphicsErrors(), HasOneError("past its indices"));

    state.textures[0] = target.texture;
    UsePixelShader("uniform sampler2D t0; void main() { oColor0 = vColor0 + Lookup(t0, vec2(0.5)); }");
    DrawBox();
    EXPECT_THAT(TakeGraphicsErrors(), HasOneError("reads a texture that it draws to"));

    // Only the first of a family is compiled when it is made.
    EXPECT_FALSE(Shader::Create(Stage::Pixel, "// pixel Other\nnonsense"));
    EXPECT_THAT(TakeGraphicsErrors(), HasOneError("refuses the shader \"pixel Other\""));
    UsePixelShader("nonsense");
    DrawBox();
    EXPECT_THAT(TakeGraphicsErrors(), HasOneError("refuses the shader \"pixel Test\""));
    EXPECT_EQ(testing::CountGraphics().draws, 0);
}

}  // namespace
}  // namespace win::gpu
