/*
 * Checks how the Direct3D 9 back end turns draw settings into texture stages, shaders, render
 * states and constant registers. The same draw is made in two ways, with fixed stages and with a
 * shader, or a state is changed while a rectangle waits in the batch, and then pixels, draw counts
 * or the registers sent are compared. The last test needs no drawing: it replaces the function
 * that sends constants and records each run.
 */
#include <cstring>

#include "Direct3D9Test.h"
#include "QzD3D9Constants.h"
#include "QzD3D9Formats.h"
#include "QzGraphicsLight.h"
#include "QzMask.h"

// The stages, the shaders and the state of Direct3D 9.
namespace {

using namespace qz;
using win::testing::CountGraphics;

using Direct3D9Draw = Direct3D9OnDrivers;
INSTANTIATE_TEST_SUITE_P(On, Direct3D9Draw, bothDrivers, DriverName);

const DeviceTexture* TextureOfGraph(int graph) { return FindSurface({.graph = graph}).texture; }

// Over one pixel, with the state as it stands.
void DrawPixel(int x, int y, uint32_t color) {
    // Direct3D 9 puts pixel centres on whole coordinates, so a square reaching half a pixel each
    // way covers exactly one. All four texture coordinates are 0.5, the middle of a texture of one
    // texel.
    const auto corner = [&](float right, float down) {
        return BlendedGraphVertex{x + right, y + down, 0, 1, color, 0xFFFFFFFF, 0.5f, 0.5f, 0.5f, 0.5f};
    };
    // Strip order: top left, top right, bottom left, bottom right.
    const BlendedGraphVertex corners[] = {corner(-0.5f, -0.5f), corner(0.5f, -0.5f), corner(-0.5f, 0.5f),
                                          corner(0.5f, 0.5f)};
    ASSERT_EQ(d3d9BackEnd.DrawVertices(VertexType::BlendedGraph, PrimitiveType::TriangleStrip, corners, 4), 0);
}

// On a driver, for the plain or the premultiplied kinds of colour: all of them at once compile for too long.
class Direct3D9Stages : public Direct3D9Test, public testing::WithParamInterface<std::tuple<const char*, bool>> {
protected:
    Direct3D9Stages() : Direct3D9Test(std::get<0>(GetParam())) {}
    static std::vector<DrawSettings> AllSettings(const DeviceTexture* texture,
                                                 const DeviceTexture* blendTexture = nullptr);
};
INSTANTIATE_TEST_SUITE_P(On, Direct3D9Stages, testing::Combine(bothDrivers, testing::Bool()), [](const auto& info) {
    return std::get<0>(info.param) + std::string(std::get<1>(info.param) ? "_premultiplied" : "_plain");
});

// Every choice of a stage program, for a texture or none and a blend texture or none.
std::vector<DrawSettings> Direct3D9Stages::AllSettings(const DeviceTexture* texture,
                                                       const DeviceTexture* blendTexture) {
    std::vector<DrawSettings> all;
    // One number holds all the choices. The lowest two bits are the modulations, choice / 4 % 3 is
    // the use of alpha and choice / 12 the kind. Choice 17, for example, is kind 1, modulates
    // colour but not alpha, and blends by alpha. The third way to use alpha sets neither flag.
    for (int choice = 0; choice < colorKindCount * 4 * 3; ++choice) {
        const auto kind = static_cast<ColorKind>(choice / 12);
        // Leaves out the kinds that belong to the other half of the test's parameters.
        if ((kind >= ColorKind::Premultiplied) != std::get<1>(GetParam())) continue;
        DrawSettings& settings = all.emplace_back();
        settings.texture = texture;
        settings.blendTexture = blendTexture;
        settings.blend.kind = kind;
        settings.modulatesColor = choice & 1;
        settings.modulatesAlpha = choice & 2;
        settings.ignoreTextureAlpha = choice / 4 % 3 == 0;
        settings.blendsByAlpha = choice / 4 % 3 == 1;
    }
    return all;
}

TEST_P(Direct3D9Stages, GiveThePixelsOfTheirShaders) {
    ASSERT_TRUE(Start());
    const DeviceTexture* texture = TextureOfGraph(Load({1, 1, {0x90C83214}}));
    std::vector<DrawSettings> cases = AllSettings(texture);
    // Ignoring the graph's colour is tried only together with blending by alpha and modulated
    // colour. Without a texture, only the settings that ignore its alpha and modulate both are
    // added.
    for (DrawSettings settings : AllSettings(texture)) {
        settings.ignoreGraphColor = true;
        if (settings.blendsByAlpha && settings.modulatesColor) cases.push_back(settings);
    }
    for (const DrawSettings& settings : AllSettings(nullptr)) {
        if (settings.ignoreTextureAlpha && settings.modulatesColor && settings.modulatesAlpha)
            cases.push_back(settings);
    }
    const int count = static_cast<int>(cases.size());
    // One column for each case and two rows: the fixed stages draw into row 0, the shaders into
    // row 1. The target has an alpha channel, so alpha is compared too.
    ASSERT_EQ(SelectDrawTarget(CreateRenderTargetGraph(count, 2, true)), 0);
    ASSERT_EQ(d3d9BackEnd.PrepareDraw(0), 0);
    for (const bool withShader : {false, true}) {
        for (int x = 0; x < count; ++x) {
            D3D9_ApplyBlendStages(cases[x], withShader);
            // Makes sure that the first round really runs without a pixel shader; otherwise the
            // two rows would agree without proving anything.
            ASSERT_EQ(d3d9State.pixelShader != nullptr, withShader);
            // Parts that a case doesn't modulate get full white or full alpha, which changes
            // nothing when multiplied, so both ways can agree.
            DrawPixel(x, withShader,
                      (cases[x].modulatesAlpha ? 0xB4 : 0xFF) << 24 | (cases[x].modulatesColor ? 0x3278E6 : 0xFFFFFF));
        }
    }
    const TestPicture drawn = TakePictureWithAlpha();
    for (int x = 0; x < count; ++x) {
        // Two rows that were both left empty would also be equal, so each case must have drawn
        // something. One step of difference is allowed for rounding.
        EXPECT_NE(drawn.At(x, 0), 0u) << x;
        EXPECT_TRUE(IsNear(drawn.At(x, 0), drawn.At(x, 1), 1)) << x;
    }
}

TEST_P(Direct3D9Stages, AllDrawWithABlendGraph) {
    ASSERT_TRUE(Start());
    const auto cases =
        AllSettings(TextureOfGraph(Load({1, 1, {0x90C83214}})), TextureOfGraph(Load({1, 1, {0x80808080}})));
    ASSERT_EQ(d3d9BackEnd.PrepareDraw(0), 0);
    // All draws land on the same pixel, so it's their number that counts: each setting has to draw
    // once with each of the three kinds of blend graph.
    const int drawsBefore = CountGraphics().draws;
    for (const auto kind : {BlendGraphKind::Ratio, BlendGraphKind::Border, BlendGraphKind::Alpha}) {
        for (DrawSettings settings : cases) {
            settings.blendGraphKind = kind;
            D3D9_ApplyBlendStages(settings, true);
            DrawPixel(0, 0, 0xFFFFFFFF);
        }
    }
    EXPECT_EQ(CountGraphics().draws - drawsBefore, 3 * std::ssize(cases));
}

TEST_P(Direct3D9Draw, TheCalibrationPassesAtHalfAPixelAndLeavesNothing) {
    ASSERT_TRUE(Start());
    // Starts from a wrong value, so that -0.5 can only come from the calibration.
    d3d9BackEnd.traits.pixelCenterOffset = 1;
    // On a white target, whatever the calibration's own drawing left behind would stand out.
    SetBackgroundColor({255, 255, 255, 0});
    ClearDrawTarget();
    D3D9_CalibratePixelCentre();
    EXPECT_EQ(d3d9BackEnd.traits.pixelCenterOffset, -0.5f);
    EXPECT_THAT(TakePicture().pixels, testing::Each(0xFFFFFFFF));
}

TEST_P(Direct3D9Draw, TexelsMeetPixelsAlsoWhenTheyAreSmoothed) {
    ASSERT_TRUE(Start());
    // Neighbours differ as much as possible in red and green, so with smoothing even a small shift
    // mixes them and shows.
    const TestPicture checks = PaintPicture(4, 4, [](int x, int y) { return (x + y) % 2 ? 0xFFFFFFFF : 0xFF0000FF; });
    const int graph = Load(checks);
    SetSamplingFilter(SamplingFilter::Bilinear);
    DrawGraphAtF(0, 8, graph, true);
    DrawGraphPartF(8, 8, 0, 0, 4, 4, graph, true);
    // The rotated draws take the graph's centre. For a graph of 4 x 4, centre 18, 10 puts the
    // corner at 16, 8, in line with the others at steps of 8.
    DrawGraphRotatedF(18, 10, 1, 0, graph, true);
    DrawGraphRotatedFastF(26, 10, 1, 0, graph, true);
    DrawGraphRotatedEx(32, 8, 0, 0, 1, 1, 0, graph, true);
    for (int x = 0; x <= 32; x += 8) {
        // A shift of a sixteenth of a texel on both axes mixes in up to 2 * 1/16 * 15/16 of the
        // other colour, about 30 of 255. That is why the quadrangle at x = 32 is allowed 32 and
        // the others just 1.
        const TestPicture drawn = TakePicture({x, 8, x + 4, 12});
        // Quadrangles take their texture a sixteenth of a texel further in.
        for (int i = 0; i < 16; ++i) EXPECT_TRUE(IsNear(drawn.pixels[i], checks.pixels[i], x == 32 ? 32 : 1)) << x;
    }
}

TEST_P(Direct3D9Draw, AMaskedDrawKeepsItsAlphaAlsoWithoutShaders) {
    // Set before the start, when the library looks at the card, so that everything here runs on
    // fixed stages.
    card.shaderModel = 0;
    ASSERT_TRUE(Start());
    const int graph = Load({2, 1, {0x80FF8000, 0x80FF8000}}), target = CreateRenderTargetGraph(2, 1, true);
    FillGraphColor(target, 0, 0, 255, 64);
    SelectDrawTarget(target);
    ASSERT_EQ(SetupMaskScreen(), 0);
    // Pixel 1 is masked and keeps the target's blue with alpha 64, or 0x40. Pixel 0 takes the
    // graph's colour along with its alpha. UpdateMaskImage has to follow the write, as it hands
    // the changed area to the back end.
    maskScreen.pixels[1] = 1;
    backEnd->UpdateMaskImage({0, 0, 2, 1});
    ChangeDrawBlendMode(BlendMode::Replace, 255);
    DrawGraphAt(0, 0, graph, true);
    EXPECT_THAT(TakePictureWithAlpha().pixels, testing::ElementsAre(0x80FF8000, 0x400000FF));
}

TEST_P(Direct3D9Draw, AProgramsShaderGetsItsTexturesAndConstants) {
    ASSERT_TRUE(Start());
    constexpr std::string_view code =
        "// pixel Own\nuniform sampler2D t2;\nlayout(std140) uniform pb0 { vec4 c[224]; };\n"
        "void main() { oColor0 = texture(t2, vec2(0.5)) + c[22]; }";
    const std::span bytes = BytesOf(code);
    // Direct3D 9 has no geometry shaders, so this kind is refused.
    EXPECT_EQ(CreateShaderFromBytes(ShaderKind::Geometry, bytes), -1);
    const auto prepare = [] {
        return D3D9_PrepareDrawForUserShader(0, D3D9VertexCode::ScreenShader, d3d9UserConstantsMask);
    };
    // No shader of the program is in use yet, so there is nothing to prepare.
    EXPECT_EQ(prepare(), -1);

    const int shader = CreatePixelShaderFromBytes(bytes);
    UsePixelShader(shader);
    BindShaderTexture(2, Load({1, 1, {0xFF200000}}));
    const float blue[] = {0, 0, 1, 0};
    // Writes to the area for the program's own constants. It takes part in the draw because
    // prepare passes the mask that includes it.
    D3D9_SetShaderConstants(d3d9Constants, D3D9ConstantBank::PixelFloat, d3d9UserConstants, d3d9Register::addColor,
                            blue, 1);
    ASSERT_EQ(prepare(), 0);
    // The shader ignores the vertex colour, so 0 does no harm: red 0x20 comes from the texture and
    // blue from the constant.
    DrawPixel(0, 0, 0);

    // Its vertex shader puts a point on the last pixel.
    constexpr std::string_view vertexCode =
        "// vertex Own\nin vec4 NORMAL0;\nvoid main() { gl_Position = vec4(NORMAL0.xyz, 1.0); }";
    UseVertexShader(CreateShaderFromBytes(ShaderKind::Vertex, BytesOf(vertexCode)));
    ASSERT_EQ(D3D9_PrepareDrawForUserShader(0, D3D9VertexCode::UserShader, d3d9UserConstantsMask), 0);
    // The vertex shader uses the normal as the position. On a screen of 64 x 48, x = 1 - 2/64
    // lands on (2 - 2/64) / 2 * 64 = 63, and y likewise on 47.
    const LitVertex point{.position = {}, .normal = {1 - 2 / 64.0f, -1 + 2 / 48.0f, 0}};
    D3D9_DrawPrimitives(PrimitiveType::PointList, &point, 1, sizeof point);
    EXPECT_EQ(ScreenPixel(63, 47), 0xFF2000FF);

    // An ordinary draw goes on with the back end's own.
    D3D9_ResetShaderConstants(d3d9Constants, D3D9ConstantBank::PixelFloat, d3d9UserConstants, d3d9Register::addColor,
                              1);
    DrawRectangle(1, 0, 2, 1, PackScreenColor(10, 20, 30), true);
    // The shader is deleted before the rectangle is read back. Pixel 0 must still show what the
    // shader drew, and pixel 1 the rectangle's plain colour.
    DeleteGraphHandle(shader);
    EXPECT_THAT(TakePicture({0, 0, 2, 1}).pixels, testing::ElementsAre(0xFF2000FF, 0xFF0A141E));
}

TEST_F(Direct3D9Test, OnlyARealChangeOfStateDrawsTheBatch) {
    ASSERT_TRUE(Start());
    // The cases run in order on one device, so each starts from the state that the one before it
    // left. The cull mode, for instance, is clockwise from the second case on.
    const struct {
        const char* name;
        int (*change)();
        int result;
        bool draws;
    } cases[] = {
        {"the same cull mode", [] { return D3D9State_SetCull(CullMode::None); }, 0, false},
        {"another cull mode", [] { return D3D9State_SetCull(CullMode::Clockwise); }, 0, true},
        {"clamp everywhere", [] { return D3D9State_SetTextureAddressU(TextureAddress::Clamp, d3d9AllSamplers); }, 0,
         false},
        {"wrap in one", [] { return D3D9State_SetTextureAddress(TextureAddress::Wrap, 2); }, 0, true},
        {"no such sampler", [] { return D3D9State_SetTextureAddressV(TextureAddress::Wrap, 16); }, -1, false},
        {"no such filter", [] { return D3D9State_SetDrawMode(SamplingFilter{3}); }, -1, false},
        {"an empty area",
         [] {
             // Left and right are both 3, so the area has no width and is refused.
             return D3D9_ApplyDrawArea({3, 0, 3, 9});
         },
         -1, false},
        {"a model's vertices",
         [] {
             // Eight sets are the most that a declaration takes, as the next case shows. Choosing
             // one leaves the batch waiting.
             return D3D9State_SetModelVertexDeclaration({true, 2, 8});
         },
         0, false},
        {"too many sets",
         [] {
             return D3D9State_SetModelVertexDeclaration({true, 2, 9});
         },
         -1, false},
        {"fog", [] { return D3D9State_SetFogEnable(true); }, 0, true},
        {"all of it again", D3D9State_ApplyAll, 0, true},
    };
    for (int x = 0; const auto& [name, change, result, draws] : cases) {
        // Each case has its own pixel, and its rectangle waits in the batch while the state
        // changes. Drawn early by the change or later by the read, it must come out green.
        DrawRectangle(x, 0, x + 1, 1, PackScreenColor(0, 255, 0), true);
        const int before = presentState.drawCalls;
        EXPECT_EQ(change(), result) << name;
        // The flag counts as 0 or 1, so a change that drew the batch twice would fail as well.
        EXPECT_EQ(presentState.drawCalls - before, draws) << name;
        EXPECT_EQ(ScreenPixel(x++, 0), 0xFF00FF00) << name;
    }
}

TEST_F(Direct3D9Test, ShadersFindLightsMaterialAndFogInTheirRegisters) {
    ASSERT_TRUE(Start());
    Matrix view = identityMatrix;
    view[3][0] = 10;
    // Light 1 and not light 0, so that a wrong step between the registers of two lights would
    // show. The view matrix and the material follow later and must still reach the light's
    // constants.
    D3D9State_SetLight(1, {.type = LightType::Spot,
                           .ambient = {1, 0.5f, 0, 0},
                           .position = {1, 2, 3},
                           .direction = {0, 0, 1},
                           .range = 3});
    D3D9State_SetLightEnable(1, true);
    D3D9State_SetViewMatrix(view);
    D3D9State_SetAmbient(0x00FF0000);
    D3D9State_SetMaterial({{.ambient = {0.5f, 0.5f, 0.5f, 0}, .emissive = {0.25f, 0, 1, 0}, .power = 7}});
    D3D9_SetFog({.mode = FogMode::Exponential, .color = 0x0000FF00, .start = 2, .end = 4, .density = 3});
    D3D9State_SetFogEnable(true);

    using enum D3D9ConstantBank;
    // Reads the copy of what was last sent, which holds raw 32-bit words for every kind of bank.
    const auto sent = [](D3D9ConstantBank bank) { return d3d9Constants.banks[static_cast<int>(bank)].sent.data(); };
    const struct {
        D3D9ConstantBank bank;
        int index;
        std::array<float, 4> value;
    } registers[] = {
        {VertexFloat, 1, {0.75f, 0, 1, 0}},
        {VertexFloat, 6, {1, 0, 0, 10}},
        {VertexFloat, 10, {2, -0.5f, 3, 2.7182817f}},
        {VertexFloat, 13, {7, 0, 0, 0}},
        {VertexFloat, 21, {11, 2, 3, 1}},
        {VertexFloat, 22, {0, 0, 1, 0}},
        {VertexFloat, 25, {0.5f, 0.25f, 0, 0}},
        {VertexFloat, 26, {9, 1, 0.1f, 0}},
        {PixelFloat, 0, {0, 0.5f, 1, 2}},
        {PixelFloat, 8, {0, 1, 0, 1}},
        {PixelFloat, 14, {0.5f, 0.25f, 0, 0}},
        {PixelFloat, 39, {11, 2, 3, 1}},
    };
    for (const auto& [bank, index, value] : registers) {
        std::array<float, 4> found;
        // A float register takes four words. Copying the bits avoids reading the integers as if
        // they were values.
        std::memcpy(found.data(), sent(bank) + 4 * index, sizeof found);
        EXPECT_EQ(found, value) << static_cast<int>(bank) << ": " << index;
    }
    // A bool register takes a single word, so here the index isn't multiplied.
    const uint32_t* switches = sent(VertexBool);
    EXPECT_THAT(std::vector(switches, switches + 4), testing::ElementsAre(0, 1, 0, 1));
    EXPECT_THAT(std::vector(switches + 7, switches + 10), testing::Each(1));
}

TEST_F(Direct3D9Test, TheHighestAreaInForceOwnsAConstant) {
    ASSERT_TRUE(Start());
    // Static, because the steps are lambdas without captures, which turn into plain function
    // pointers and can still reach these.
    static std::string sent;  // each run as its first register, a colon and its values
    static D3D9ShaderConstantSet set;
    D3D9_InitShaderConstantSet(set);
    // Stands in for the device. Two runs sent by one step show up as two entries with a space
    // between them.
    set.send = [](D3D9ConstantBank, int first, const uint32_t* words, int count) {
        sent += (sent.empty() ? "" : " ") + std::to_string(first) + ":";
        for (int i = 0; i < count; ++i) sent += std::to_string(words[i]);
    };
    constexpr auto bank = D3D9ConstantBank::PixelBool;
    // Writes the area's number plus one, so each digit sent tells its owner: 1 for area 0, 2 for
    // area 1.
    static const auto write = [](int area, int first, int count) {
        return D3D9_SetShaderConstants(set, bank, area, first, std::vector(count, area + 1).data(), count);
    };
    // Bit n of the mask puts area n in force, so 3 means both. Writing to an area that isn't in
    // force is remembered but sends nothing, and the two neighbouring writes later go out as one
    // run of eight. Writing 1 to 4 below area 1 sends 1221, since registers 2 and 3 stay with the
    // higher area. A register that nobody fills isn't sent, so it splits the last run in two.
    const struct {
        const char* name;
        int (*step)();
        const char* sent;
        int result = 0;
    } steps[] = {
        {"an area that isn't in force", [] { return write(0, 0, 4); }, ""},
        {"more of it, next to that", [] { return write(0, 4, 4); }, ""},
        {"it comes into force", [] { return D3D9_SetShaderConstantUseMask(set, 3); }, "0:11111111"},
        {"the same mask", [] { return D3D9_SetShaderConstantUseMask(set, 3); }, ""},
        {"a higher area", [] { return write(1, 2, 2); }, "2:22"},
        {"the lower one under it", [] { return write(0, 1, 4); }, "1:1221"},
        {"the higher one leaves", [] { return D3D9_SetShaderConstantUseMask(set, 1); }, "2:11"},
        {"and comes back", [] { return D3D9_SetShaderConstantUseMask(set, 3); }, "2:22"},
        {"it takes its values back", [] { return D3D9_ResetShaderConstants(set, bank, 1, 2, 2); }, "2:11"},
        {"a gap that nobody fills", [] { return D3D9_ResetShaderConstants(set, bank, 0, 2, 1); }, ""},
        {"no area", [] { return D3D9_SetShaderConstantUseMask(set, 0); }, ""},
        {"the runs beside the gap", [] { return D3D9_SetShaderConstantUseMask(set, 1); }, "0:11 3:11111"},
        {"past the bank's end", [] { return write(0, 15, 2); }, "", -1},
    };
    for (const auto& [name, step, expected, result] : steps) {
        // Emptied before each step, so that a step answers just for what it sent itself. The set
        // keeps its contents, though, and the steps depend on their order.
        sent.clear();
        EXPECT_EQ(step(), result) << name;
        EXPECT_EQ(sent, expected) << name;
    }
}

}  // namespace
