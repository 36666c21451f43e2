/*
 * Checks the functions that change the shared draw state by looking at what they return, what they
 * leave in drawState and which calls reach a recording device. The fixture first brings the global
 * graphics system to a known state, and the tests then set values and read them back. Reading
 * device.Calls() also empties the list, so a test sees just what has happened since it last
 * looked, and an extra read in between would change a later expectation.
 */
#include "QzGraphicsState.h"

#include <gmock/gmock.h>

#include <functional>

#include "QzDeviceBuffers.h"
#include "QzGraph.h"
#include "RecordingBackEnd.h"

namespace {

using namespace qz;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

// A running graphics system of 640 x 480 whose device only listens.
class DrawStateTest : public ::testing::Test {
protected:
    // The device member is built before this body runs, so the recorder is already there when the
    // state is reset. The graph type has to be registered before MakeGraph can ask for handles of
    // it.
    DrawStateTest() {
        RegisterHandleType<GraphRecord>(16, u"Graph");
        RegisterShaderType();
        graphicsSystem.running = true;
        graphicsSystem.device.shaders = true;
        screenSettings.width = 640;
        screenSettings.height = 480;
        ResetDrawState();
        SelectDrawTarget(backScreen);
        // Throws away what the setup itself has sent, so that the lists in the tests begin with
        // their own calls.
        device.Calls();
    }

    // Fills in a graph's record by hand, without creating a texture on the device. That leaves the
    // list of calls empty, and lets a test describe graphs with any mix of format flags.
    static int MakeGraph(int width, int height, const GraphFormat& format) {
        const int handle = NewHandle(HandleType::Graph);
        GraphRecord* graph = LookupGraph(handle);
        graph->width = width;
        graph->height = height;
        graph->source = std::make_shared<GraphSource>();
        graph->source->format = format;
        return handle;
    }

    RecordingBackEnd device;
};

// Runs each setter twice with the same arguments. The first call must store the limited value and
// tell the device; the second must find nothing new, although the argument may still be out of
// range.
TEST_F(DrawStateTest, SettersLimitTheirValuesAndSpeakOnlyOfChanges) {
    using Setter = std::function<int()>;
    // The cases share one draw state and build on each other. The blend parameter, for one, is 255
    // after the first case, which makes the limit of -5, that is 0, a real change in the second.
    const struct {
        const char* what;
        Setter set;
        std::vector<std::string> calls;
        std::function<bool()> stored;
    } cases[] = {
        {"blend mode",
         [] { return ChangeDrawBlendMode(BlendMode::Alpha, 300); },
         {"SetBlendMode"},
         [] { return drawState.blendMode == BlendMode::Alpha && drawState.blendParameter == 255; }},
        {"blend parameter",
         [] { return ChangeDrawBlendMode(BlendMode::Alpha, -5); },
         {"SetBlendMode"},
         [] { return drawState.blendParameter == 0; }},
        {"bright colour",
         [] { return SetBrightColor(300, -1, 128); },
         {"SetBlendMode"},
         [] { return drawState.brightColor == 0xFF0080; }},
        {"add colour",
         [] { return SetAddColor(300, -1, 128); },
         {"SetAddColor"},
         [] {
             // The added colour is stored just as it was given, while the bright colour above is
             // limited: there 300, -1, 128 becomes FF, 00, 80.
             return drawState.addColor == std::array{300, -1, 128};
         }},
        {"filter",
         [] { return SetSamplingFilter(SamplingFilter::Bilinear); },
         {"SetSamplingFilter"},
         [] { return drawState.filter == SamplingFilter::Bilinear; }},
        {"alpha test",
         [] { return SetAlphaTestMode(5, 256); },
         {"SetBlendMode"},
         [] {
             // The reference value is limited to a byte, so 256 is stored as 255.
             return drawState.alphaTest == AlphaTest{5, 255};
         }},
        {"texture address",
         [] { return SetTextureAddressMode(TextureAddress::Wrap, TextureAddress::Mirror, 15); },
         {"SetTextureAddressMode 15"},
         [] {
             // Stage 15 is the last one. The next case asks for stage 16, which still returns 0
             // but sends nothing and leaves stage 0 as it was.
             return drawState.textureAddress[15] == TextureAddressUV{TextureAddress::Wrap, TextureAddress::Mirror};
         }},
        {"texture address of no stage",
         [] { return SetTextureAddressMode(TextureAddress::Wrap, TextureAddress::Wrap, 16); },
         {},
         [] { return drawState.textureAddress[0] == TextureAddressUV{}; }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        EXPECT_EQ(c.set(), 0);
        EXPECT_EQ(device.Calls(), c.calls);
        EXPECT_TRUE(c.stored());
        // Cleared by hand, so that a second call which wrongly took the same value for a change
        // would show by setting it again.
        drawState.changed = false;
        EXPECT_EQ(c.set(), 0);
        EXPECT_THAT(device.Calls(), IsEmpty());
        EXPECT_FALSE(drawState.changed);
    }
}

TEST_F(DrawStateTest, BlendGraphMustExist) {
    const int graph = MakeGraph(32, 32, {.isTexture = true});
    // The blend parameter 400 is limited to 255 and the border -1 to 0.
    EXPECT_EQ(SelectBlendGraph(graph, 400, -1), 0);
    EXPECT_EQ(drawState.blendGraph, (BlendGraphSetting{graph, 255, 0}));
    // No graph has this handle. The call fails and the graph selected before stays.
    EXPECT_EQ(SelectBlendGraph(graph + 1), -1);
    EXPECT_EQ(drawState.blendGraph.graph, graph);
    // Zero is accepted as the wish for no blend graph, and is stored as -1.
    EXPECT_EQ(SelectBlendGraph(0), 0);
    EXPECT_EQ(drawState.blendGraph.graph, -1);
    // Two entries for three calls: the refused one didn't get as far as the device.
    EXPECT_THAT(device.Calls(), ElementsAre("SetBlendGraph", "SetBlendGraph"));
}

// Corners given in the wrong order are swapped, then the area is cut to the 640 x 480 target. For
// {700, 10, 800, 20} both sides end at 640, which leaves an area without width.
TEST_F(DrawStateTest, DrawAreaIsOrderedAndKeptWithinTheTarget) {
    const struct {
        RECT given, area;
        bool empty;
    } cases[] = {
        {{300, 200, 100, 50}, {100, 50, 300, 200}, false},  {{-20, -20, 9999, 9999}, {0, 0, 640, 480}, false},
        {{100, 100, 100, 300}, {100, 100, 100, 300}, true}, {{700, 10, 800, 20}, {640, 10, 640, 20}, true},
        {{0, 0, 640, 480}, {0, 0, 640, 480}, false},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(SetDrawClipRect(c.given.left, c.given.top, c.given.right, c.given.bottom), 0);
        RECT area;
        GetDrawClipRect(&area);
        EXPECT_EQ(area, c.area);
        // The software drawing code has an area of its own, which must stay the same as the one in
        // drawState.
        EXPECT_EQ(MemImgGetDrawState().drawArea, c.area);
        EXPECT_EQ(drawState.areaEmpty, c.empty);
        // An empty area is noted in areaEmpty but not sent. The last case sends the whole screen
        // again, though the device was given that area before the two empty ones.
        EXPECT_EQ(device.Calls().size(), c.empty ? 0u : 1u);
    }
}

TEST_F(DrawStateTest, OnlyRenderTargetsBecomeDrawTargets) {
    const int target = MakeGraph(200, 100, {.isTexture = true, .isRenderTarget = true, .hasAlpha = true});
    EXPECT_EQ(SelectDrawTarget(target), 0);
    EXPECT_EQ(GetDrawTarget(), target);
    // A new target brings its own full size as the draw area.
    EXPECT_EQ(drawState.area, (RECT{0, 0, 200, 100}));

    // Each entry fails for a reason of its own: not a render target, not a texture, a palette, a
    // handle that isn't in use, and two numbers that are no graph.
    const int refused[] = {
        MakeGraph(64, 64, {.isTexture = true}),
        MakeGraph(64, 64, {.isRenderTarget = true, .hasAlpha = true}),  // a software image
        MakeGraph(64, 64, {.isRenderTarget = true, .hasPalette = true}),
        target + 100,
        0,
        -5,
    };
    for (const int graph : refused) {
        // A refusal must leave both the old target and its area in place, or later draws would go
        // to one target with the limits of another.
        EXPECT_EQ(SelectDrawTarget(graph), -1);
        EXPECT_EQ(GetDrawTarget(), target);
        EXPECT_EQ(drawState.area, (RECT{0, 0, 200, 100}));
    }

    // Without a running graphics system even the back screen is refused.
    graphicsSystem.running = false;
    EXPECT_EQ(SelectDrawTarget(backScreen), -1);
}

// The fixture switches on nothing but shaders for the device. Slot 1 and mip level 1 are therefore
// refused, even though the graph has three levels, while slot 0 at level 0 works just like
// SelectDrawTarget.
TEST_F(DrawStateTest, RenderTargetSlotsNeedADeviceThatHasThem) {
    const int target = MakeGraph(200, 100, {.isTexture = true, .isRenderTarget = true, .mipLevels = 3});
    EXPECT_EQ(SetRenderTargetSlot(1, {.graph = target}), -1);
    EXPECT_EQ(SetRenderTargetSlot(0, {.graph = target, .mipLevel = 1}), -1);
    EXPECT_EQ(GetDrawTarget(), backScreen);
    EXPECT_EQ(SetRenderTargetSlot(0, {.graph = target}), 0);
    EXPECT_EQ(GetDrawTarget(), target);
}

TEST_F(DrawStateTest, MayKeepAreaAndCameraFromTargetToTarget) {
    SetDrawClipRect(10, 20, 300, 40);
    const CameraState camera = GetCameraState();
    drawState.keepAreaAndCamera = true;
    SelectDrawTarget(MakeGraph(200, 100, {.isTexture = true, .isRenderTarget = true}));
    // The right side is cut from 300 to 200, the width of the new target.
    EXPECT_EQ(drawState.area, (RECT{10, 20, 200, 40}));
    EXPECT_EQ(GetCameraState().view, camera.view);
    SelectDrawTarget(backScreen);
    // The full 300 is back, so the area asked for has to be remembered apart from the one cut to
    // the target. Cutting the stored area in place would leave 200 here.
    EXPECT_EQ(drawState.area, (RECT{10, 20, 300, 40}));
}

// Gives settings unusual values, saves them, changes them and expects the saved ones after the
// restore.
TEST_F(DrawStateTest, ComesBackToSavedSettings) {
    ChangeDrawBlendMode(BlendMode::Add, 100);
    SetBrightColor(10, 20, 30);
    SetSamplingFilter(SamplingFilter::Bilinear);
    SetDrawClipRect(10, 20, 30, 40);
    SetCameraEyeTargetUpD({1, 2, 3}, {4, 5, 6}, {0, 1, 0});
    SetCullMode(CullMode::Clockwise);
    SetMaxAnisotropy(4);
    const DrawStateSnapshot saved = SaveDrawState();

    // Choosing this target also replaces the draw area, so the restore has to bring back the area
    // as well as the back screen.
    SelectDrawTarget(MakeGraph(200, 100, {.isTexture = true, .isRenderTarget = true}));
    ChangeDrawBlendMode(BlendMode::Replace, 255);
    SetBrightColor(255, 255, 255);
    SetSamplingFilter(SamplingFilter::Nearest);
    SetCullMode(CullMode::None);
    SetMaxAnisotropy(1);
    EXPECT_EQ(RestoreDrawState(saved), 0);
    EXPECT_EQ(std::pair(drawState.cull, drawState.maximumAnisotropy), std::pair(CullMode::Clockwise, 4));

    EXPECT_EQ(GetDrawTarget(), backScreen);
    EXPECT_EQ(drawState.area, (RECT{10, 20, 30, 40}));
    EXPECT_EQ(drawState.blendMode, BlendMode::Add);
    EXPECT_EQ(drawState.blendParameter, 100);
    // The restore must reach the software drawing state too, not just drawState.
    EXPECT_EQ(MemImgGetDrawState().blendMode, BlendMode::Add);
    // The channels 10, 20, 30 are packed as 0A, 14, 1E with red on top.
    EXPECT_EQ(drawState.brightColor, 0x0A141Eu);
    EXPECT_EQ(drawState.filter, SamplingFilter::Bilinear);
    EXPECT_EQ(GetCameraState().view, saved.camera.view);
}

TEST_F(DrawStateTest, ADeletedShaderIsNoLongerUsed) {
    const uint8_t code[] = {1, 2, 3};
    const int shader = CreateShaderFromBytes(ShaderKind::Pixel, code);
    // The kind is checked: a pixel shader can't be used as a vertex shader.
    EXPECT_EQ(UseVertexShader(shader), -1);
    EXPECT_EQ(UsePixelShader(shader), 0);
    EXPECT_EQ(drawState.pixelShader, shader);
    // Released while in use. The state must fall back to 0, since the handle would otherwise stay
    // behind and might later belong to something else.
    ReleaseHandle(shader);
    EXPECT_EQ(drawState.pixelShader, 0);
    // Choosing a shader sends nothing by itself; just its creation and its release are recorded.
    EXPECT_THAT(device.Calls(), ElementsAre("CreateShader", "ReleaseShader"));

    EXPECT_EQ(CreateShaderFromBytes(ShaderKind::Pixel, {}),
              -1);  // refused by the device
    // The same bytes that worked above now fail, because the device has no shaders.
    graphicsSystem.device.shaders = false;
    EXPECT_EQ(CreateShaderFromBytes(ShaderKind::Pixel, code), -1);
}

TEST_F(DrawStateTest, BuffersTakeOnlyElementsThatTheyHave) {
    RegisterDeviceBufferTypes();
    const int vertices = NewHandle(HandleType::VertexBuffer), indices = NewHandle(HandleType::IndexBuffer);
    for (const int handle : {vertices, indices}) {
        // The buffers are given their size by hand: three elements of two bytes make the six bytes
        // of storage.
        auto& buffer = static_cast<DeviceBufferRecord&>(*FindHandleRecord(handle));
        buffer.elementSize = 2;
        buffer.elementCount = 3;
        buffer.elements.resize(6);
    }
    const uint8_t data[] = {1, 2, 3, 4, 5, 6};
    // From element 1 just two are left, so three are too many. Adding INT_MAX to INT_MAX overflows
    // an int, so the range check must not rely on a plain sum.
    for (const auto& [start, count] : {std::pair(1, 3), {-1, 1}, {1, -1}, {INT_MAX, INT_MAX}}) {
        EXPECT_EQ(UploadVertexBufferData(start, data, count, vertices), -1) << start << ", " << count;
    }
    // An index buffer's handle isn't taken for a vertex buffer.
    EXPECT_EQ(UploadVertexBufferData(0, data, 1, indices), -1);
    // Start and count are in elements, not bytes: element 1 begins at byte 2, and two elements
    // copy four bytes. The first two bytes stay 0.
    EXPECT_EQ(UploadVertexBufferData(1, data, 2, vertices), 0);
    EXPECT_EQ(UploadIndexBufferData(0, data, 3, indices), 0);
    EXPECT_THAT(FindHandleRecord<VertexBufferRecord>(vertices)->elements, ElementsAre(0, 0, 1, 2, 3, 4));
    // The refused uploads above have not reached the device.
    EXPECT_THAT(device.Calls(), ElementsAre("UploadBuffer", "UploadBuffer"));

    const int shadowMap = NewHandle(HandleType::ShadowMap);
    LookupShadowMap(shadowMap)->width = 64;
    int width = 0;
    // Shadow maps answer to the functions for graphs. The null pointer shows that the height may
    // be left out.
    EXPECT_EQ(QueryGraphSize(shadowMap, &width, nullptr), 0);
    EXPECT_EQ(width, 64);
    EXPECT_EQ(BindShaderTexture(3, shadowMap), 0);
    // Shadow maps go together with the graphs.
    DeleteAllGraphHandles();
    EXPECT_EQ(QueryGraphSize(shadowMap, &width, nullptr), -1);
    // Taking the types away also ends the handles that still exist.
    UnregisterDeviceBufferTypes();
    EXPECT_FALSE(FindHandleRecord(vertices));
}

TEST_F(DrawStateTest, TellsTheAddedColorAsItWasGiven) {
    SetAddColor(300, -1, 7);
    int red = 0, blue = 0;
    // A null pointer skips a channel, and 300 comes back unlimited.
    GetAddColor(&red, nullptr, &blue);
    EXPECT_EQ(std::pair(red, blue), std::pair(300, 7));
}

}  // namespace
