/*
 * Creates the Direct3D 11 device and, through it, resources, views, shaders and states.
 * D3D11CreateDevice picks the first feature level in the caller's list that the card and the test
 * settings allow, then makes a Device and a context that share no data. The methods that make
 * objects go through Create, which empties the result, lets a test force E_FAIL, and turns an
 * empty Reference into E_INVALIDARG. The work sits in a lambda so that a forced failure makes no
 * object. At the end the entry point is listed as an export of d3d11.dll.
 */
#include "d3d11.h"
#include "d3d11_context.h"
#include "d3d11_formats.h"
#include "d3d11_resources.h"
#include "d3d11_states.h"
#include "gpu_window.h"
#include "modules.h"

// The device, which makes all other objects of Direct3D 11.
namespace win {

namespace d3d11 {
namespace {

// Has no link to the Device that handed it out. The latency goes to a free function, so it stays
// in force after this object is released.
class DxgiDevice final : public Object<IDXGIDevice1, IID_IDXGIDevice1> {
public:
    HRESULT SetMaximumFrameLatency(UINT frames) override {
        gpu::SetFrameLatency(static_cast<int>(frames));
        return S_OK;
    }
};

class Device final : public Object<ID3D11Device, IID_ID3D11Device> {
public:
    explicit Device(UINT flags) : flags_(flags) {}
    // DxgiDevice doesn't take back the latency that it set, so the end of the device puts it back
    // to 0.
    ~Device() override { gpu::SetFrameLatency(0); }

    HRESULT QueryInterface(const GUID& interfaceId, void** object) override {
        // Each request makes a new object with its own reference count. QueryInterface adds the
        // caller's reference before the temporary one goes at the end of the statement. If a test
        // hides the interface, the new object is destroyed there and the caller gets
        // E_NOINTERFACE.
        if (interfaceId == IID_IDXGIDevice1) return Make<DxgiDevice>()->QueryInterface(interfaceId, object);
        return Object::QueryInterface(interfaceId, object);
    }

    HRESULT CreateBuffer(const D3D11_BUFFER_DESC* description, const D3D11_SUBRESOURCE_DATA* data,
                         ID3D11Buffer** buffer) override {
        // `description` is read without a null check, here and in the textures and states below,
        // while `data` may be null.
        return Create("ID3D11Device::CreateBuffer", buffer, [&] { return Buffer::Create(*description, data); });
    }

    HRESULT CreateTexture2D(const D3D11_TEXTURE2D_DESC* description, const D3D11_SUBRESOURCE_DATA* data,
                            ID3D11Texture2D** texture) override {
        return Create("ID3D11Device::CreateTexture2D", texture, [&] { return Texture2D::Create(*description, data); });
    }

    HRESULT CreateTexture3D(const D3D11_TEXTURE3D_DESC* description, const D3D11_SUBRESOURCE_DATA* data,
                            ID3D11Texture3D** texture) override {
        return Create("ID3D11Device::CreateTexture3D", texture, [&] { return Texture3D::Create(*description, data); });
    }

    HRESULT CreateShaderResourceView(ID3D11Resource* resource, const D3D11_SHADER_RESOURCE_VIEW_DESC* description,
                                     ID3D11ShaderResourceView** view) override {
        // The type of `description` selects the overload of CreateView, here and in the two
        // methods below.
        return Create("ID3D11Device::CreateShaderResourceView", view,
                      [&] { return CreateView(resource, description); });
    }

    HRESULT CreateRenderTargetView(ID3D11Resource* resource, const D3D11_RENDER_TARGET_VIEW_DESC* description,
                                   ID3D11RenderTargetView** view) override {
        return Create("ID3D11Device::CreateRenderTargetView", view, [&] { return CreateView(resource, description); });
    }

    HRESULT CreateDepthStencilView(ID3D11Resource* resource, const D3D11_DEPTH_STENCIL_VIEW_DESC* description,
                                   ID3D11DepthStencilView** view) override {
        return Create("ID3D11Device::CreateDepthStencilView", view, [&] { return CreateView(resource, description); });
    }

    HRESULT CreateInputLayout(const D3D11_INPUT_ELEMENT_DESC* elements, UINT count, const void*, size_t,
                              ID3D11InputLayout** layout) override {
        // The shader code that comes with the layout is ignored, so the elements aren't matched
        // against a shader's inputs. One element that can't be translated is enough to refuse the
        // layout if Translate gives nothing.
        return Create("ID3D11Device::CreateInputLayout", layout, [&] {
            const auto translated = Translate(std::span(elements, count));
            return translated ? Make<InputLayout>(translated) : nullptr;
        });
    }

    HRESULT CreateVertexShader(const void* code, size_t size, ID3D11VertexShader** shader) override {
        return CreateShader("ID3D11Device::CreateVertexShader", gpu::Stage::Vertex, code, size, shader);
    }

    HRESULT CreateGeometryShader(const void* code, size_t size, ID3D11GeometryShader** shader) override {
        return CreateShader("ID3D11Device::CreateGeometryShader", gpu::Stage::Geometry, code, size, shader);
    }

    HRESULT CreatePixelShader(const void* code, size_t size, ID3D11PixelShader** shader) override {
        return CreateShader("ID3D11Device::CreatePixelShader", gpu::Stage::Pixel, code, size, shader);
    }

    HRESULT CreateBlendState(const D3D11_BLEND_DESC* description, ID3D11BlendState** state) override {
        // The type of the description selects the Translate overload. Unlike the lambdas above, it
        // runs before Create asks whether a test wants a failure.
        return CreateState("ID3D11Device::CreateBlendState", Translate(*description), state);
    }

    HRESULT CreateDepthStencilState(const D3D11_DEPTH_STENCIL_DESC* description,
                                    ID3D11DepthStencilState** state) override {
        return CreateState("ID3D11Device::CreateDepthStencilState", Translate(*description), state);
    }

    HRESULT CreateRasterizerState(const D3D11_RASTERIZER_DESC* description, ID3D11RasterizerState** state) override {
        return CreateState("ID3D11Device::CreateRasterizerState", Translate(*description), state);
    }

    HRESULT CreateSamplerState(const D3D11_SAMPLER_DESC* description, ID3D11SamplerState** state) override {
        return CreateState("ID3D11Device::CreateSamplerState", Translate(*description), state);
    }

    HRESULT CreateDeferredContext(UINT, ID3D11DeviceContext** context) override {
        // A deferred context is of the same class as the immediate one, with bindings of its own,
        // and passes its draws straight to the gpu functions. A device made as single-threaded has
        // none: the empty result becomes E_INVALIDARG.
        return Create("ID3D11Device::CreateDeferredContext", context,
                      [&] { return flags_ & D3D11_CREATE_DEVICE_SINGLETHREADED ? nullptr : MakeContext(); });
    }

    HRESULT CheckFormatSupport(DXGI_FORMAT format, UINT* support) override {
        *support = MustFail("ID3D11Device::CheckFormatSupport") ? 0 : SupportOf(format);
        // An unknown format and a forced failure look the same to the caller: no bits and E_FAIL.
        return *support ? S_OK : E_FAIL;
    }

    // Gives 1 level if the format can be drawn to with that many samples, else 0, and both count
    // as success. A format with a bit besides TEXTURE2D is a target for color or depth. That test
    // must come first, as it also ensures that TextureFormatOf has a value to read.
    HRESULT CheckMultisampleQualityLevels(DXGI_FORMAT format, UINT sampleCount, UINT* levels) override {
        *levels = 0;
        if (MustFail("ID3D11Device::CheckMultisampleQualityLevels")) return E_FAIL;
        *levels = (SupportOf(format) & ~D3D11_FORMAT_SUPPORT_TEXTURE2D) &&
                  gpu::CanDrawTo(*TextureFormatOf(format), static_cast<int>(sampleCount));
        return S_OK;
    }

private:
    template <class Interface>
    static HRESULT CreateShader(const char* method, gpu::Stage stage, const void* code, size_t size,
                                Interface** result) {
        return Create(method, result, [&] {
            const auto shader = gpu::Shader::Create(stage, {static_cast<const char*>(code), size});
            return shader ? Make<Shader<Interface>>(shader) : nullptr;
        });
    }

    template <class Interface, class Value>
    static HRESULT CreateState(const char* method, const std::optional<Value>& value, Interface** result) {
        // An empty `value` stands for a description that couldn't be translated.
        return Create(method, result, [&] { return value ? Make<Holder<Interface, Value>>(*value) : nullptr; });
    }

    // Read only by CreateDeferredContext.
    const UINT flags_;
};

// The side of the largest 2D texture that an application may count on at that level.
int LargestTextureOf(D3D_FEATURE_LEVEL level) {
    if (level >= D3D_FEATURE_LEVEL_11_0) return 16384;
    return level >= D3D_FEATURE_LEVEL_10_0 ? 8192 : level >= D3D_FEATURE_LEVEL_9_3 ? 4096 : 2048;
}

}  // namespace
}  // namespace d3d11

HRESULT D3D11CreateDevice(IDXGIAdapter*, D3D_DRIVER_TYPE, HMODULE, UINT flags, const D3D_FEATURE_LEVEL* levels,
                          UINT levelCount, UINT, ID3D11Device** device, D3D_FEATURE_LEVEL* level,
                          ID3D11DeviceContext** context) {
    *device = nullptr;
    *context = nullptr;
    // Without a card the span below is empty, so the loop never reads `card` and the call ends as
    // unsupported.
    const gpu::Card* card = MustFail("D3D11CreateDevice") ? nullptr : gpu::FindCard();
    for (const D3D_FEATURE_LEVEL each : std::span(levels, card ? levelCount : 0)) {
        // The caller's order decides, not the highest level. With a largest texture of 8192, the
        // list 11_0, 10_1, 10_0 skips 11_0, which needs 16384, and gives 10_1 if the tests allow
        // it.
        if (each > testing::graphics.highestFeatureLevel || d3d11::LargestTextureOf(each) > card->largestTexture)
            continue;
        // `level` may be null, unlike `device` and `context`, which are written at the start
        // without a check.
        if (level) *level = each;
        *device = d3d11::Make<d3d11::Device>(flags).release();
        *context = d3d11::MakeContext().release();
        return S_OK;
    }
    return DXGI_ERROR_UNSUPPORTED;
}

static const Export exports[] = {{"D3D11CreateDevice", D3D11CreateDevice}};
// A const at namespace scope is private to its file by default, and `extern` makes the table
// visible to others.
extern const ExportTable direct3D11Exports{"d3d11.dll", exports};

}  // namespace win
