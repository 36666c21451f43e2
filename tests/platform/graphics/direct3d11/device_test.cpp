/*
 * Checks Direct3D 11 devices on top of OpenGL: which feature level a machine gets, which formats
 * it offers, and what drawing, clearing and copying leave in textures. The Probe tests change the
 * machine first and then try to create a device. The others use the fixture's device and read
 * texels back after each step, so later expectations build on what earlier draws left. Mistakes in
 * calls without a result are noticed through TakeGraphicsErrors.
 */
#include <cstring>
#include <functional>

#include "Direct3D11Test.h"
#include "graphics_card.h"

namespace win {
namespace {

using ::testing::ElementsAre;
using ::testing::SizeIs;

// Texels are 0xAABBGGRR here, so red is in the lowest byte.
constexpr uint32_t red = 0xFF0000FF, green = 0xFF00FF00, blue = 0xFFFF0000;
constexpr DXGI_FORMAT rgba = DXGI_FORMAT_R8G8B8A8_UNORM;

// 0 when there is no device.
UINT LevelOfDevice() {
    // Ordered by preference: the first level that the machine can keep is the one given.
    const D3D_FEATURE_LEVEL levels[] = {D3D_FEATURE_LEVEL_11_1, D3D_FEATURE_LEVEL_11_0, D3D_FEATURE_LEVEL_10_0};
    // Starts at zero, so that a refused device reads as level 0.
    D3D_FEATURE_LEVEL level = {};
    ID3D11Device* device;
    ID3D11DeviceContext* context;
    if (D3D11CreateDevice(nullptr, {}, nullptr, 0, levels, 3, D3D11_SDK_VERSION, &device, &level, &context) == S_OK) {
        context->Release();
        device->Release();
    }
    return level;
}

// A state of the computer, made by prepare, with the level expected from it. Level 0 means no
// device, and loadsDriver tells whether OpenGL is loaded on the way to that answer.
struct Machine {
    const char* name;
    std::function<void()> prepare;
    UINT level;
    bool loadsDriver = true;
};
// PrintToStringParamName makes the test's name from this output, so names need to be unique and
// free of spaces and punctuation.
void PrintTo(const Machine& machine, std::ostream* out) { *out << machine.name; }

// Level 11 calls for textures of 16384, so a largest size of 8192 leaves level 10.0. The last two
// machines are turned down before OpenGL is loaded at all.
const Machine machines[] = {
    {"Working", [] {}, D3D_FEATURE_LEVEL_11_1},
    {"WithSmallTextures", [] { testing::graphics.largestTexture = 8192; }, D3D_FEATURE_LEVEL_10_0},
    {"WithAnOldDriver", [] { setenv("MESA_GL_VERSION_OVERRIDE", "3.1", true); }, 0},
    {"ThatDrawsNothing", [] { setenv("GALLIUM_NOOP", "1", true); }, 0},
    {"WithoutACard", [] { testing::graphics.allowSoftwareOpenGl = false; }, 0, false},
    {"ThatIsNotToUseIt", [] { WantGraphicsCard(false); }, 0, false},
};

using Probe = ::testing::TestWithParam<Machine>;
INSTANTIATE_TEST_SUITE_P(Machine, Probe, ::testing::ValuesIn(machines), ::testing::PrintToStringParamName());

TEST_P(Probe, GivesTheLevelThatTheCardCanKeep) {
    const GraphicsDriver driver;
    const Machine& machine = GetParam();
    // Has to come before the first attempt at a device, which is when the changes are meant to
    // count.
    machine.prepare();
    EXPECT_EQ(LevelOfDevice(), machine.level);
    // A second attempt must give the same answer, and without a second error, as the next line
    // shows.
    EXPECT_EQ(LevelOfDevice(), machine.level);
    // The bool serves as a count: one error when a loaded driver turns out to be unfit, and none
    // when a device is given or the driver was never loaded.
    EXPECT_THAT(testing::TakeGraphicsErrors(), SizeIs(machine.level == 0 && machine.loadsDriver));
    EXPECT_EQ(IsOpenGlLoaded(), machine.loadsDriver);
    EXPECT_EQ(testing::CountGraphics().liveObjects, 0);
}

class WithoutExtensions : public Direct3D11Test {
protected:
    WithoutExtensions() {
        // The constructor runs before SetUp creates the device, so the driver already lacks the
        // extensions by then.
        setenv("MESA_EXTENSION_OVERRIDE",
               "-GL_EXT_texture_compression_s3tc -GL_ARB_texture_compression_bptc -GL_ARB_ES2_compatibility", true);
    }
};

TEST_F(WithoutExtensions, TheirFormatsAreRefused) {
    // Takes rendering away from this one format, so below it is expected to be a texture and
    // nothing more.
    testing::graphics.formatSupport[DXGI_FORMAT_R8_UNORM] = D3D11_FORMAT_SUPPORT_TEXTURE2D;
    constexpr UINT texture = D3D11_FORMAT_SUPPORT_TEXTURE2D;
    const std::pair<DXGI_FORMAT, UINT> cases[] = {
        {DXGI_FORMAT_BC1_UNORM, 0},
        {DXGI_FORMAT_BC7_UNORM, 0},
        {DXGI_FORMAT_B5G6R5_UNORM, 0},
        {DXGI_FORMAT_R16_UINT, 0},
        {DXGI_FORMAT_R8_UNORM, texture},
        {DXGI_FORMAT_B8G8R8X8_UNORM, texture | D3D11_FORMAT_SUPPORT_RENDER_TARGET},
        {DXGI_FORMAT_D24_UNORM_S8_UINT, texture | D3D11_FORMAT_SUPPORT_DEPTH_STENCIL},
    };
    for (const auto& [format, expected] : cases) {
        // Starts at a value that no case expects, so a refusal has to write 0 and can't just leave
        // the variable alone.
        UINT support = 7;
        EXPECT_EQ(FAILED(device->CheckFormatSupport(format, &support)), expected == 0) << format;
        EXPECT_EQ(support, expected) << format;
        // Creating a texture must agree with what CheckFormatSupport said. Four by four is one
        // whole block, so the size is no reason to refuse a compressed format.
        EXPECT_EQ(MakeTexture({.Width = 4, .Height = 4, .Format = format}) != nullptr, expected != 0) << format;
    }
}

// Runs each test once for every driver in bothDrivers, with the driver's name as the parameter.
class Direct3D11 : public Direct3D11Test, public ::testing::WithParamInterface<const char*> {
protected:
    Direct3D11() : Direct3D11Test(GetParam()) {}
};
INSTANTIATE_TEST_SUITE_P(On, Direct3D11, bothDrivers, DriverName);

// Builds up one pipeline in steps and reads the 2 by 2 target after each. A vertex carries a
// corner and yellow, which lets red and green through and blocks blue, so the texel looked up
// decides the colour.
TEST_P(Direct3D11, DrawsWithWhatIsBoundEvenAfterItsRelease) {
    const std::string_view vertexCode = R"(// vertex Test
        in vec4 POSITION0, COLOR0;
        layout(std140) uniform vb1 { vec4 shift; };
        void main() { gl_Position = POSITION0 + shift; vColor0 = COLOR0; })";
    // The x of 1.25 lies outside the texture on purpose. Clamped it hits the right texel, green;
    // wrapped it becomes 0.25 and hits the left one, red.
    const std::string_view pixelCode = R"(// pixel Test
        uniform sampler2D t1;
        void main() { oColor0 = vColor0 * Lookup(t1, vec2(1.25, 0.5)); })";
    context->VSSetShader(
        Make<ID3D11VertexShader>(&ID3D11Device::CreateVertexShader, vertexCode.data(), vertexCode.size()));
    // The code is marked as a vertex shader, so it must not pass as a pixel shader.
    EXPECT_FALSE(Make<ID3D11PixelShader>(&ID3D11Device::CreatePixelShader, vertexCode.data(), vertexCode.size()));
    ID3D11PixelShader* pixelShader;
    ASSERT_EQ(device->CreatePixelShader(pixelCode.data(), pixelCode.size(), &pixelShader), S_OK);
    context->PSSetShader(pixelShader);
    // The binding alone keeps the shader alive from here on, and each draw below depends on that.
    pixelShader->Release();

    // The position takes the first 8 bytes, and the colour follows at byte 8. As B8G8R8A8 it reads
    // 0xFFFFFF00 as yellow.
    const D3D11_INPUT_ELEMENT_DESC elements[] = {{"POSITION", 0, DXGI_FORMAT_R32G32_FLOAT},
                                                 {"COLOR", 0, DXGI_FORMAT_B8G8R8A8_UNORM, 0, 8}};
    context->IASetInputLayout(Make<ID3D11InputLayout>(&ID3D11Device::CreateInputLayout, elements, 2, nullptr, 0));
    const auto makeBuffer = [&](D3D11_BUFFER_DESC description, const void* bytes) {
        const D3D11_SUBRESOURCE_DATA data = {bytes};
        return Make<ID3D11Buffer>(&ID3D11Device::CreateBuffer, &description, bytes ? &data : nullptr);
    };
    ID3D11Buffer *vertices = makeBuffer({1024, D3D11_USAGE_DYNAMIC}, nullptr), *constants = makeBuffer({16}, nullptr);
    const struct {
        float x, y;
        uint32_t color = 0xFFFFFF00;  // yellow
    } corners[] = {{-1, 1}, {0, 1}, {-1, 0}, {0, 0}};
    D3D11_MAPPED_SUBRESOURCE mapped;
    // This buffer has the default usage, and only a dynamic one can be mapped for discarding.
    EXPECT_TRUE(FAILED(context->Map(constants, 0, D3D11_MAP_WRITE_DISCARD, 0, &mapped)));
    ASSERT_EQ(context->Map(vertices, 0, D3D11_MAP_WRITE_DISCARD, 0, &mapped), S_OK);
    // A corner takes 12 bytes, so the data starts two corners into the buffer. A draw that ignored
    // the offset would miss it.
    const UINT stride = sizeof corners[0], offset = 24;
    std::memcpy(static_cast<char*>(mapped.pData) + offset, corners, sizeof corners);
    context->Unmap(vertices, 0);
    context->IASetVertexBuffers(0, 1, &vertices, &stride, &offset);
    context->IASetPrimitiveTopology(D3D11_PRIMITIVE_TOPOLOGY_TRIANGLESTRIP);
    // Slot 1 is the vb1 of the vertex shader. The buffer got no data, and the first picture
    // expects a shift of zero.
    context->VSSetConstantBuffers(1, 1, &constants);

    const Texels texels = {red, green};
    const D3D11_SUBRESOURCE_DATA data = {texels.data(), 8};
    auto* picture = Make<ID3D11ShaderResourceView>(
        &ID3D11Device::CreateShaderResourceView,
        MakeTexture({.Width = 2, .Height = 1, .Format = rgba, .BindFlags = D3D11_BIND_SHADER_RESOURCE}, &data),
        nullptr);
    context->PSSetShaderResources(1, 1, &picture);
    // The last of Direct3D's 128 slots must be accepted too, though the shader reads only t1.
    context->PSSetShaderResources(127, 1, &picture);
    ID3D11Texture2D* target =
        MakeTexture({.Width = 2, .Height = 2, .Format = rgba, .BindFlags = D3D11_BIND_RENDER_TARGET});
    auto* view = Make<ID3D11RenderTargetView>(&ID3D11Device::CreateRenderTargetView, target, nullptr);
    context->OMSetRenderTargets(1, &view, nullptr);
    const D3D11_VIEWPORT viewport = {0, 0, 2, 2};
    context->RSSetViewports(1, &viewport);
    context->Draw(4, 0);
    // The corners span x from -1 to 0 and y from 0 to 1, the top left quarter, which is one pixel
    // of this target.
    EXPECT_THAT(Read(target), ElementsAre(green, 0, 0, 0));

    // The same corners the other way round are a back, which is culled until a state says otherwise.
    const uint16_t indices[] = {9, 1, 0, 3, 2};
    // The offset of 2 bytes skips the index 9, which has no corner. That leaves 1, 0, 3, 2, the
    // strip in reverse.
    context->IASetIndexBuffer(makeBuffer({sizeof indices}, indices), DXGI_FORMAT_R16_UINT, 2);
    const float down = -1, opaqueBlue[] = {0, 0, 1, 1};
    const D3D11_BOX second = {.left = 4, .right = 8};
    // Bytes 4 to 8 are shift.y alone. With -1 there, the quad moves down to the bottom left pixel.
    context->UpdateSubresource(constants, 0, &second, &down, 0, 0);
    // Reaches beyond the target and is cut to it, so just the second row turns blue.
    const RECT bottom = {0, 1, 9, 9};
    context->ClearView(view, opaqueBlue, &bottom, 1);
    context->DrawIndexed(4, 0, 0);
    EXPECT_THAT(Read(target), ElementsAre(green, 0, blue, blue));

    // Makes the reversed quad a front, so the same draw is no longer culled.
    const D3D11_RASTERIZER_DESC raster = {.FrontCounterClockwise = true};
    context->RSSetState(Make<ID3D11RasterizerState>(&ID3D11Device::CreateRasterizerState, &raster));
    const D3D11_SAMPLER_DESC wrapping = {D3D11_FILTER_MIN_MAG_MIP_POINT, D3D11_TEXTURE_ADDRESS_WRAP};
    auto* sampler = Make<ID3D11SamplerState>(&ID3D11Device::CreateSamplerState, &wrapping);
    context->PSSetSamplers(1, 1, &sampler);
    // Source and target are added up. Red on the blue of the bottom row gives 0xFFFF00FF, with the
    // alpha staying at its limit.
    const D3D11_BLEND_DESC adding = {.RenderTarget = {{true, D3D11_BLEND_ONE, D3D11_BLEND_ONE}}};
    context->OMSetBlendState(Make<ID3D11BlendState>(&ID3D11Device::CreateBlendState, &adding), nullptr, ~0U);
    context->DrawIndexed(4, 0, 0);
    EXPECT_THAT(Read(target), ElementsAre(green, 0, red | blue, blue));

    auto* depth = Make<ID3D11DepthStencilView>(
        &ID3D11Device::CreateDepthStencilView,
        MakeTexture({.Width = 2, .Height = 2, .Format = DXGI_FORMAT_D16_UNORM, .BindFlags = D3D11_BIND_DEPTH_STENCIL}),
        nullptr);
    context->OMSetRenderTargets(1, &view, depth);
    // The quad lies at depth 0 and the default test lets through only what is nearer. So 0 hides
    // it, while 1 lets it add its red.
    for (const float cleared : {0.0F, 1.0F}) {
        context->ClearRenderTargetView(view, opaqueBlue);
        context->ClearDepthStencilView(depth, D3D11_CLEAR_DEPTH, cleared, 0);
        context->DrawIndexed(4, 0, 0);
        EXPECT_EQ(Read(target)[2], cleared > 0 ? red | blue : blue);
    }
    const float nearest[4] = {};
    context->ClearRenderTargetView(view, opaqueBlue);
    context->ClearView(depth, nearest, &bottom, 1);
    context->DrawIndexed(4, 0, 0);
    EXPECT_EQ(Read(target)[2], blue);

    context->ClearState();
    // Only the viewport is bound again, so this draw has neither shaders nor a target and must do
    // no harm. The whole test records exactly one error, although it also has a refused shader and
    // a refused Map.
    context->RSSetViewports(1, &viewport);
    context->Draw(4, 0);
    EXPECT_THAT(testing::TakeGraphicsErrors(), SizeIs(1));
}

// Subresources are numbered face by face: the face times the number of levels, plus the level.
// With 0 asked for, a size of 4 gets the levels 4, 2 and 1, so level 1 of face 4 is 4 * 3 + 1 =
// 13.
TEST_P(Direct3D11, NumbersTheLevelsOfEachFace) {
    ID3D11Texture2D* cube = MakeTexture({.Width = 4,
                                         .Height = 4,
                                         .MipLevels = 0,
                                         .ArraySize = 6,
                                         .Format = rgba,
                                         .BindFlags = D3D11_BIND_RENDER_TARGET});
    const D3D11_RENDER_TARGET_VIEW_DESC face = {rgba, D3D11_RTV_DIMENSION_TEXTURE2DARRAY, 1, 4};
    auto* view = Make<ID3D11RenderTargetView>(&ID3D11Device::CreateRenderTargetView, cube, &face);
    const float opaqueRed[] = {1, 0, 0, 1};
    context->ClearRenderTargetView(view, opaqueRed);
    const D3D11_BOX corner = {1, 1, 0, 2, 2};
    context->UpdateSubresource(cube, 4 * 3 + 1, &corner, &blue, 4, 0);
    // Copies the 2 by 2 level, red with a blue bottom right corner, to x = 1 of the largest level
    // of face 0. So the column 0 read below stays empty.
    context->CopySubresourceRegion(cube, 0, 1, 0, 0, cube, 4 * 3 + 1, nullptr);
    EXPECT_THAT(Read(cube, 0, 3), ElementsAre(0, red, red, 0, red, blue));

    ID3D11Resource* resource;
    view->GetResource(&resource);
    // GetResource adds a reference, which Keep hands over to TearDown.
    EXPECT_EQ(Keep(resource), cube);
    // Subresource 2 is the single pixel of face 0's last level. The box from 1 to 2 lies outside
    // it, which gives the one error.
    context->UpdateSubresource(cube, 2, &corner, &blue, 4, 0);
    EXPECT_THAT(testing::TakeGraphicsErrors(), SizeIs(1));
}

TEST_F(Direct3D11Test, RefusesWhatMakesNoSense) {
    ID3D11Texture2D* depth = MakeTexture(
        {.Width = 2, .Height = 2, .Format = DXGI_FORMAT_R32_TYPELESS, .BindFlags = D3D11_BIND_SHADER_RESOURCE});
    // A typeless texture can be seen through a format of the same 32 bits, but not through one of
    // 16.
    for (const DXGI_FORMAT format : {DXGI_FORMAT_R32_FLOAT, DXGI_FORMAT_R16_UNORM}) {
        const D3D11_SHADER_RESOURCE_VIEW_DESC view = {format};
        EXPECT_EQ(!Make<ID3D11ShaderResourceView>(&ID3D11Device::CreateShaderResourceView, depth, &view),
                  format == DXGI_FORMAT_R16_UNORM);
    }
    // The texture wasn't made for use as a depth buffer, and without a description its typeless
    // format names no depth format either.
    EXPECT_FALSE(Make<ID3D11DepthStencilView>(&ID3D11Device::CreateDepthStencilView, depth, nullptr));
    // At 4 bytes a texel, a row would take 2^33 bytes, more than 32 bits can count.
    EXPECT_FALSE(MakeTexture({.Width = 0x80000000, .Height = 1, .Format = rgba, .Usage = D3D11_USAGE_STAGING}));
    EXPECT_FALSE(
        MakeTexture({.Width = 4, .Height = 4, .Format = DXGI_FORMAT_BC1_UNORM, .BindFlags = D3D11_BIND_RENDER_TARGET}));
    // The factors for alpha may not be colours, so the whole state is refused.
    const D3D11_BLEND_DESC colorForAlpha = {
        .RenderTarget = {{.BlendEnable = true, .SrcBlendAlpha = D3D11_BLEND_SRC_COLOR}}};
    EXPECT_FALSE(Make<ID3D11BlendState>(&ID3D11Device::CreateBlendState, &colorForAlpha));
    testing::FailCall("ID3D11Device::CreateTexture2D");
    EXPECT_FALSE(MakeTexture({.Width = 1, .Height = 1, .Format = rgba}));
}

}  // namespace
}  // namespace win
