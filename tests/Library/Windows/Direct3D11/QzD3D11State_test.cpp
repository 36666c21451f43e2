/*
 * Exercises the Direct3D 11 back end: it compiles the shader packs, checks which state changes
 * push out the waiting batch, and reads back pixels from the screen and from other targets. A
 * typical test puts a rectangle into the batch, calls a setter or draws past the batch, and then
 * compares draw counters, constants or pixels. Where a test sets a shader itself, PrepareDraw
 * comes first and the shader after it. The library's state, such as drawState and presentState, is
 * global, so the steps within a test build on one another.
 */
#include <cstring>
#include <set>
#include <sstream>

#include "Direct3D11Test.h"
#include "Pixels.h"
#include "QzD3D11Draw.h"
#include "QzD3D11Handles.h"
#include "QzD3D11Layouts.h"
#include "QzD3D11Lighting.h"
#include "QzD3D11Lit.h"
#include "QzD3D11Screen.h"
#include "QzD3D11StretchCopy.h"
#include "QzD3D11Targets.h"
#include "QzGraphicsState.h"

// The state cache, and what draws past the batch.
namespace {

using namespace qz;
using namespace win;
using win::testing::CountGraphics;

// Packed from the top byte down as alpha, red, green and blue, so that they compare directly with
// the pixels read back.
constexpr uint32_t black = 0xFF000000, red = 0xFFFF0000, green = 0xFF00FF00, blue = 0xFF0000FF;

// Gives a view and copies nothing, so the text must outlive the use of the span; the shader
// literals below do.
std::span<const uint8_t> Bytes(std::string_view text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

class Direct3D11State : public Direct3D11Test {
protected:
    using Direct3D11Test::Direct3D11Test;
    // A failed ASSERT_TRUE here is fatal, and GoogleTest then skips the test's body, so the tests
    // can take a started library for granted.
    void SetUp() override {
        Direct3D11Test::SetUp();
        ASSERT_TRUE(Start());
    }

    static void Fill(uint32_t color) { DrawRectangle(0, 0, 64, 48, color, true); }
    // A rectangle alone may wait in the batch. Flushing it makes the device draw now, which also
    // makes whatever state objects the draw needs.
    static void DrawAtOnce() {
        Fill(red);
        d3d11BackEnd.FlushDrawBatch();
    }
    static D3D11Surface SurfaceOf(int graph) { return D3D11_FindSurface(FindSurface({graph})); }

    // Covers the screen's top left corner.
    static constexpr ShapeVertex triangle[] = {{0, 0, 0, 1, green}, {40, 0, 0, 1, green}, {0, 40, 0, 1, green}};
};

class Direct3D11Shaders : public Direct3D11State, public ::testing::WithParamInterface<const char*> {
protected:
    Direct3D11Shaders() : Direct3D11State(GetParam()) {}
};

// A shader that the driver refuses is reported, and its draw is dropped.
TEST_P(Direct3D11Shaders, AllOfTheBasePackCompileAndLink) {
    // Both loops below draw past the batch, so the back end is made ready once, before the first
    // shader is set.
    d3d11BackEnd.PrepareDraw(0);
    // Room for three vertices of 88 bytes, all zero. The three corners coincide, so the triangle
    // covers no pixel, yet its draw is still counted once its shaders have compiled and linked.
    const std::array<uint8_t, 3 * 88> nowhere{};
    const int before = CountGraphics().draws;
    for (int type = 0; type < vertexTypeCount; ++type) {
        D3D11State_SetVertexShader(d3d11BaseShaders.VertexShader(type));
        D3D11_DrawUserPrimitive(static_cast<VertexType>(type), PrimitiveType::TriangleList, nowhere.data(), 3, false);
    }
    // Four equal corners again: the copy runs its shaders without needing to cover anything.
    const std::array<D3D11CopyCorner, 4> corners{};
    const D3D11Surface source = SurfaceOf(MakeGraph(2, 2, red));
    D3D11_StretchCopy({.source = source, .destination = D3D11_GetScreenSurface(), .corners = &corners});
    for (size_t slot = d3d11BaseSlot::shape; slot < d3d11BaseSlot::copyVertices; ++slot) {
        D3D11State_SetPixelShader(d3d11BaseShaders.PixelShader(slot));
        D3D11_DrawUserPrimitive(VertexType::BlendedGraph, PrimitiveType::TriangleList, nowhere.data(), 3);
    }
    // One sum for the vertex types, the stretch copy and the pixel shader slots from shape up to,
    // but not including, copyVertices. A single dropped draw makes it fall short, and adding a
    // vertex type or a slot changes the number expected here.
    EXPECT_EQ(CountGraphics().draws - before, 256);
}

// All 2,822 would take minutes.
TEST_P(Direct3D11Shaders, EveryValueOfEachMacroOfTheLitPackCompilesAndLinks) {
    // Picks out the shaders that bring at least one new pair of stage and #define line. Each value
    // of a macro is thus tried at least once, but not each combination of values.
    d3d11BackEnd.PrepareDraw(0);
    const std::array<LitVertex, 3> nowhere{};
    std::set<std::string> seen;
    for (size_t slot = 0; slot < d3d11LitShaderCount; ++slot) {
        const ShaderCode code = d3d11LitShaders.Code(slot);
        // The stage comment and the #define lines stand at the top of the code, so the first 300
        // bytes are enough to parse and long shaders needn't be copied whole.
        std::istringstream text(std::string(code.begin(), code.begin() + std::min<size_t>(code.size(), 300)));
        std::string stage, line;
        std::getline(text, stage);
        // The loop below uses |= and doesn't stop at the first new line: every define of this
        // shader has to enter the set, or a later shader would be compiled again for it.
        bool isNew = false;
        while (std::getline(text, line) && line.starts_with("#define")) isNew |= seen.insert(stage + line).second;
        if (!isNew) continue;
        const bool isVertexShader = stage.starts_with("// vertex");
        // A draw needs both stages, so the one that isn't under test gets a fixed partner: slot 0
        // as the vertex shader, slot 8 as the pixel shader.
        D3D11State_SetVertexShader(d3d11LitShaders.VertexShader(isVertexShader ? slot : 0));
        D3D11State_SetPixelShader(d3d11LitShaders.PixelShader(isVertexShader ? 8 : slot));
        // Taken afresh for each slot, so that a refused shader is reported with its own number and
        // doesn't disturb the count of the next.
        const int before = CountGraphics().draws;
        D3D11_DrawUserPrimitive(VertexType::Lit3D, PrimitiveType::TriangleList, nowhere.data(), 3, false);
        EXPECT_EQ(CountGraphics().draws, before + 1) << slot;
    }
    EXPECT_GT(seen.size(), 60);

    // The packer lists the rows of lights, and the back end counts them.
    const auto textOf = [](size_t slot) {
        return std::string(d3d11LitShaders.Code(slot).begin(), d3d11LitShaders.Code(slot).end());
    };
    // Rows of lights begin at slot 8 and take 14 slots each. The defines found there must spell
    // out the very row that was numbered, or lit draws would pick a shader made for other lights.
    EXPECT_NE(
        textOf(8 + 14 * D3D11_NumberLightCombination(std::array{3, 3, 2, 1, 1, 0}))
            .find("LIGHT0 3\n#define LIGHT1 3\n#define LIGHT2 2\n#define LIGHT3 1\n#define LIGHT4 1\n#define LIGHT5 0"),
        std::string::npos);
    // Six lights with values from 3 down to 0, in falling order, make 84 different rows. Numbered
    // from 0, the row of six threes comes last, at 83.
    EXPECT_EQ(D3D11_NumberLightCombination(std::array{3, 3, 3, 3, 3, 3}), 83);
    // This row rises from 1 to 2, so it isn't in falling order, and it gets number 0.
    EXPECT_EQ(D3D11_NumberLightCombination(std::array{1, 2, 0}), 0);
}

INSTANTIATE_TEST_SUITE_P(On, Direct3D11Shaders, ::testing::Values("softpipe"), DriverName);

TEST_F(Direct3D11State, ASetterDrawsTheBatchOnlyForAChange) {
    // Each entry switches one state between two values. The one for false has to match what is in
    // force after a plain Fill, or the first check below would count a draw. An anisotropy of 40
    // lies above the 16 that Direct3D 11 allows and is still accepted.
    const std::function<int(bool)> setters[] = {
        [](bool on) { return D3D11State_SetBlendState({.row = on}); },
        [](bool on) { return D3D11State_SetCull(on ? CullMode::Clockwise : CullMode::None); },
        [](bool on) { return D3D11State_SetDepthWrite(on); },
        [](bool on) { return D3D11State_SetAnisotropy(on ? 40 : 0, 3); },
        [](bool on) { return D3D11State_SetAddressW(on ? TextureAddress::Wrap : TextureAddress::Clamp, -1); },
        [](bool on) { return D3D11State_SetMulAlphaColor(on); },
        [](bool on) { return D3D11_SetDrawFlagConstant(on); },
        [](bool on) { return D3D11State_SetModelScalar(on); },
        [](bool on) { return D3D11State_SetLightEnable(5, on); },
        [](bool on) {
            return D3D11State_SetViewport({0, 0, on ? 32.0f : 64.0f, 48, 0, 0.5f});
        },
    };
    for (const auto& set : setters) {
        // The rectangle waits in the batch. Setting the value already in force must leave it
        // there; a real change must draw it first, since it was queued under the old state. The
        // last call puts the old value back for the next setter.
        Fill(red);
        const int before = presentState.drawCalls;
        EXPECT_EQ(set(false), 0);
        EXPECT_EQ(presentState.drawCalls, before) << &set - setters;
        EXPECT_EQ(set(true), 0);
        EXPECT_EQ(presentState.drawCalls, before + 1) << &set - setters;
        set(false);
    }
    // Each index is the first one out of range: samplers run from 0 to 15, lights from 0 to 5 and
    // render targets from 0 to 7. For the constant buffers it's the end that counts: two from slot
    // 13 would need slot 14, and there are 14 slots in all.
    EXPECT_EQ(D3D11State_SetAddressU(TextureAddress::Wrap, 16), -1);
    EXPECT_EQ(D3D11State_SetLight(6, {}), -1);
    EXPECT_EQ(D3D11State_SetRenderTarget({}, 8), -1);
    EXPECT_EQ(D3D11State_SetPSConstantBuffers(13, std::array<ID3D11Buffer*, 2>{}), -1);
    // Without a device the setters answer -1 even for a valid value.
    TerminateLibrary();
    for (const auto& set : setters) EXPECT_EQ(set(true), -1);
}

TEST_F(Direct3D11State, CommonStatesAreMadeOnceAndRareOnesAreNotKept) {
    const auto drawWithMany = [](int first) {
        // Six draws, each with its own custom blend, anisotropy and depth bias. The second run
        // uses i from 6 to 11, so its anisotropies are 9 to 14 where the first run had 3 to 8. If
        // such rare states were kept, the number of live objects would grow.
        for (int i = first; i < first + 6; ++i) {
            ChangeDrawBlendMode(static_cast<BlendMode>(std::array{1, 2, 32}[i % 3]), 255);
            drawState.customBlend = {true, i % 11, 1};
            drawState.maximumAnisotropy = 3 + i;
            drawState.depthSettings2D = {.enabled = true, .bias = i};
            DrawAtOnce();
        }
        return CountGraphics().liveObjects;
    };
    const int afterFirst = drawWithMany(0);
    EXPECT_EQ(drawWithMany(6), afterFirst);

    ChangeDrawBlendMode(BlendMode::Multiply, 255);
    // The failure shows only if the next draw still has to make a blend state, so the mode is
    // changed to one that hasn't been used above.
    win::testing::FailCall("ID3D11Device::CreateBlendState");
    DrawAtOnce();
    EXPECT_THAT(Log(), ::testing::HasSubstr("ID3D11BlendState の作成に失敗しました　箇所２"));
}

TEST_F(Direct3D11State, LightsMaterialAndFogBecomeConstants) {
    LightParam spot{.type = LightType::Spot, .ambient = {0.5f, 1, 0, 1}, .position = {1, 2, 3}, .range = 10};
    // The light is set before the material and the view matrix. The values expected below contain
    // both, so the later setters must work out the constants of an enabled light again.
    D3D11State_SetLight(2, spot);
    D3D11State_SetLightEnable(2, true);
    D3D11State_SetMaterial({{.ambient = {0.5f, 0.5f, 0.5f, 1}, .emissive = {0.25f}, .power = 0}, {7, 8, 9, 10}});
    Matrix view = identityMatrix;
    view[3][0] = 10;
    D3D11State_SetViewMatrix(view);
    D3D11State_SetFogRange(1, 5);
    D3D11State_SetFogColor(0xFF0033);

    const D3D11CommonConstants& common = d3d11Constants.common.Values();
    // The light's ambient is multiplied by the material's, as in 0.5 * 0.5 = 0.25 for red. The
    // position is moved into view space, 1 + 10 = 11, and the range of 10 is stored squared. The
    // spot factor stays finite at 100000 although no cone is given here, and a power of 0 becomes
    // 1e-11.
    const auto& light = common.lights[2];
    EXPECT_EQ(std::tuple(light.type, light.position, light.rangeSquared, light.spotFactor, light.ambient),
              std::tuple(2, Vector{11, 2, 3}, 100.0f, 100000.0f, ColorF{0.25f, 0.5f, 0, 1}));
    EXPECT_EQ(std::tuple(common.ambientAndEmissive.red, common.power, common.materialExtension[2]),
              std::tuple(0.25f, 1e-11f, 9));
    // For a range from 1 to 5 the first two values are 5 / 4 and -1 / 4, so 1.25 - 0.25 * distance
    // gives 1 at the start and 0 at the end.
    EXPECT_EQ(common.fog, (std::array{1.25f, -0.25f, 1.0f, 2.7182817f}));
    EXPECT_EQ(common.fogColor, (ColorF{1, 0, 0.2f, 1}));
    // The translation in view[3][0] ends up as the last value of the first column: the matrix is
    // sent by columns.
    EXPECT_EQ(d3d11Constants.vertexBase.Values().view.columns[0], (ConstantRow{1, 0, 0, 10}));

    D3D11ConstantBuffer own;
    // Direct3D 11 takes constant buffers in multiples of 16 bytes, and 20 isn't one.
    EXPECT_EQ(D3D11_CreateConstantBuffer(own, 20), -1);
}

TEST_F(Direct3D11State, DepthDecidesOnTheScreenAndOnTargetsThatHaveABuffer) {
    const int like = CreateRenderTargetGraph(64, 48, false), small = CreateRenderTargetGraph(8, 8, false);
    const int own = MakeGraphWithSettings({.colorBits = 32, .renderTarget = true, .depthBits = 24}, 8, 8);
    // A target with its own depth buffer uses it. One without borrows that of depthGraph if the
    // sizes match: 64 x 48 with the screen, or 8 x 8 with the other graph. The small target beside
    // the screen's buffer matches neither, so it draws without a depth test.
    const struct {
        int target, depthGraph;
        uint32_t expected;
    } cases[] = {{backScreen, backScreen, red},
                 {like, backScreen, red},
                 {own, backScreen, red},
                 {small, backScreen, blue},
                 {small, own, red}};
    drawState.depthSettings2D = {.enabled = true, .write = true};
    for (const auto& c : cases) {
        drawState.depthGraph = c.depthGraph;
        SelectDrawTarget(c.target);
        ClearDrawTarget();
        // Red is nearer and comes first. With a depth test the farther blue is refused and red
        // stays; without one, the last draw wins.
        for (const auto& [depth, color] : {std::pair{0.3f, red}, {0.6f, blue}}) {
            drawState.depth2D = depth;
            Fill(color);
        }
        EXPECT_EQ(PixelOf({c.target}, 4, 4), c.expected) << &c - cases;
    }
}

TEST_F(Direct3D11State, ShadersOfHandlesDrawOnSeveralTargets) {
    const int shader = CreatePixelShaderFromBytes(Bytes(R"(// pixel TwoTargets
        layout(location = 1) out vec4 oColor1;
        layout(std140) uniform pb4 { vec4 own; };
        void main() { oColor0 = vColor0; oColor1 = own; })"));
    D3D11ConstantBuffer constants;
    ASSERT_EQ(D3D11_CreateConstantBuffer(constants, 16), 0);
    // The write goes to the buffer's memory on the CPU's side, and the flush after it carries the
    // values to the device.
    std::memcpy(constants.data.get(), std::array{0.0f, 0.0f, 1.0f, 1.0f}.data(), 16);
    D3D11_FlushConstantBuffer(constants);
    D3D11State_SetPSConstantBufferObjects(4, std::array{&constants});
    const int second = CreateRenderTargetGraph(64, 48, false);
    ASSERT_EQ(SetRenderTargetSlot(1, {second}), 0);

    d3d11BackEnd.PrepareDraw(0);
    // The handle holds a pixel shader, so the other two stages must turn it down.
    EXPECT_EQ(D3D11State_SetVertexShaderHandle(shader), -1);
    EXPECT_EQ(D3D11State_SetGeometryShaderHandle(shader), -1);
    ASSERT_EQ(D3D11State_SetPixelShaderHandle(shader), 0);
    constexpr uint32_t indices[] = {2, 0, 1};
    D3D11_DrawIndexedUserPrimitive(VertexType::Shape, PrimitiveType::TriangleList, triangle, 3, indices, 3,
                                   DXGI_FORMAT_R32_UINT);
    // The screen gets the vertex colour from the first output, and the second target gets blue
    // from the constant buffer in slot 4.
    EXPECT_EQ(std::pair(ScreenPixel(4, 4), PixelOf({second}, 4, 4)), std::pair(green, blue));

    // Both are deleted while still in use for drawing. An ordinary draw afterwards must reach the
    // screen without them.
    DeleteGraphHandle(shader);
    DeleteGraphHandle(second);
    Fill(red);
    EXPECT_EQ(ScreenPixel(4, 4), red);
    // Direct3D 11 draws refuse a fan here, so callers have to pass such a shape as a list.
    EXPECT_EQ(D3D11_DrawUserPrimitive(VertexType::Shape, PrimitiveType::TriangleFan, triangle, 3), -1);
}

TEST_F(Direct3D11State, ABufferHandleKeepsItsElementsForTheNextDevice) {
    VertexBufferRecord& record = *FindHandleRecord<VertexBufferRecord>(NewHandle(HandleType::VertexBuffer));
    record.elementSize = sizeof(ShapeVertex);
    record.elementCount = 4;
    record.elements.resize(4 * sizeof(ShapeVertex));
    ASSERT_EQ(d3d11BackEnd.CreateBuffer(record), 0);
    // The three vertices go to elements 1 to 3, which exactly fills the four, and the draw below
    // starts at vertex 1 to match.
    ASSERT_EQ(UploadVertexBufferData(1, triangle, 3, record.handle), 0);
    for (int device = 0; device < 2; ++device) {
        // The flushed rectangle leaves its shaders, layout and topology bound, and the bare Draw
        // relies on them, so it has to come first on each device. The second round uploads
        // nothing: the new device's buffer can get its vertices only from record.elements.
        DrawAtOnce();
        D3D11State_SetVertexBuffer(D3D11_BufferOf(record), record.elementSize);
        d3d11.context->Draw(3, 1);
        EXPECT_EQ(ScreenPixel(4, 4), green) << device;
        ASSERT_EQ(RestoreGraphicsDevice(), 0);
    }
}

TEST_F(Direct3D11State, AStretchCopyLeavesEveryBindingAsItWas) {
    const int picture = MakeGraph(8, 8, 0x8000FF00), target = CreateRenderTargetGraph(8, 8, false);
    const int source = MakeGraph(2, 2, 0x80FF0000), third = MakeGraph(2, 1, black);
    // The left texel turns blue and the right one stays black, so the colour looked up tells which
    // of them was hit.
    FillGraphRect(third, 0, 0, 1, 1, 0, 0, 255, 255);
    const int shader = CreatePixelShaderFromBytes(Bytes(R"(// pixel Sum
        uniform sampler2D t0, t2;
        void main() { oColor0 = Lookup(t0, vTexCoord0.xy) + vec4(Lookup(t2, vTexCoord7.xy).rgb, 0.0); })"));
    std::array<D3D11CopyCorner, 4> corners{{{{0, 0}}, {{4, 0}}, {{0, 8}}, {{4, 8}}}};
    // Wrapped, 1.25 becomes 0.25 and hits the blue texel; clamped, it would hit the black one.
    for (D3D11CopyCorner& corner : corners) corner.coordinates[7] = {1.25f, 0};

    SetDrawClipRect(2, 0, 64, 48);
    ChangeDrawBlendMode(BlendMode::Add, 255);
    DrawGraphAt(0, 0, picture, true);
    D3D11_StretchCopy({.source = SurfaceOf(source),
                       .destination = SurfaceOf(target),
                       .blend = D3D11CopyBlend::Alpha,
                       .pixelShader = D3D11_FindShaderObject(shader)->pixel,
                       .corners = &corners,
                       .third = SurfaceOf(third),
                       .wrapsThird = true});
    // The same draw as before the copy. Adding green at alpha 0x80 twice reaches full green, 128 +
    // 128 capped at 255, only if blending and texture are back in place, and pixel 1 stays black
    // only if the clip rectangle still holds.
    DrawGraphAt(0, 0, picture, true);
    // Red from the source plus blue from the third texture, blended at half over black, gives 0x80
    // for both. The corners end at x = 4, so pixel 4 is untouched.
    EXPECT_TRUE(IsNear(PixelOf({target}, 3, 4), 0xFF800080));
    EXPECT_EQ(PixelOf({target}, 4, 4), black);
    EXPECT_EQ(std::pair(ScreenPixel(1, 4), ScreenPixel(2, 4)), std::pair(black, green));
}

TEST_F(Direct3D11State, TheBrightnessVolumeHasRedAndBlueExchanged) {
    const int shader = CreatePixelShaderFromBytes(Bytes(R"(// pixel Brightest
        uniform sampler3D t0;
        void main() { oColor0 = texture(t0, vColor0.rgb).bgra; })"));
    // The volume scales a colour until its largest part is full: 10, 20, 30 times 8.5 gives 85,
    // 170, 255. The dark red comes out as plain white, so its hue is lost. The shader's bgra
    // undoes the exchange before the comparison.
    for (const auto& [color, expected] : {std::pair{0xFF0A141E, 0xFF55AAFF}, {0xFF0E0000, 0xFFFFFFFF}}) {
        ShapeVertex vertices[3];
        std::ranges::copy(triangle, vertices);
        for (ShapeVertex& vertex : vertices) vertex.color = color;
        d3d11BackEnd.PrepareDraw(0);
        D3D11State_SetPixelShaderHandle(shader);
        D3D11State_SetPSResources(0, std::array{D3D11_GetMaxBrightnessVolume()});
        D3D11_DrawUserPrimitive(VertexType::Shape, PrimitiveType::TriangleList, vertices, 3);
        EXPECT_EQ(ScreenPixel(4, 4), expected);
    }
}

TEST_F(Direct3D11State, WhatModelsNeedIsMadeOnce) {
    ID3D11InputLayout* layout = D3D11_CreateModelInputLayout(true, 2, d3d11BaseShaders, d3d11BaseSlot::draw);
    ASSERT_NE(layout, nullptr);
    // The same pointer comes back, so asking again for an equal layout makes no second object. The
    // slot one past the pack's end gives null.
    EXPECT_EQ(D3D11_CreateModelInputLayout(true, 2, d3d11BaseShaders, d3d11BaseSlot::draw), layout);
    EXPECT_EQ(D3D11_CreateModelInputLayout(false, 0, d3d11BaseShaders, d3d11BaseShaderCount), nullptr);

    const ShaderCode codes[] = {d3d11BaseShaders.Code(0), {}, d3d11BaseShaders.Code(7)};
    std::array<D3D11Ptr<ID3D11VertexShader>, 3> vertexShaders;
    std::array<D3D11Ptr<ID3D11PixelShader>, 3> pixelShaders;
    // The call as a whole fails, yet the first shader has been made and the empty code leaves its
    // place null. Callers can't take a failure to mean that the list is empty.
    EXPECT_EQ(D3D11_CreateVertexShaders(codes, vertexShaders), -3);
    EXPECT_TRUE(vertexShaders[0] && !vertexShaders[1]);
    EXPECT_EQ(D3D11_CreatePixelShaderList(codes, pixelShaders), -1);
    // These refusals were wanted, so the errors they recorded are taken away.
    win::testing::TakeGraphicsErrors();

    // With true as the last argument, an unsupported count is refused. Without it, the sample
    // description is rewritten to one that works, here 4 samples of quality 0.
    DXGI_SAMPLE_DESC samples{7, 5};
    EXPECT_EQ(D3D11Dev_CheckMultiSampleParam(DXGI_FORMAT_R8G8B8A8_UNORM, samples, true), -1);
    EXPECT_EQ(D3D11Dev_CheckMultiSampleParam(DXGI_FORMAT_R8G8B8A8_UNORM, samples), 0);
    EXPECT_EQ(std::pair(samples.Count, samples.Quality), std::pair(4u, 0u));
}

}  // namespace
