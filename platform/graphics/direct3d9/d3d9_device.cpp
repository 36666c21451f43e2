/*
 * Puts a Direct3D 9 device on top of the gpu layer. MakeDevice joins a back buffer and a presenter
 * into a swap chain and hands that to a device, which derives its drawing from Pipeline. Methods
 * that make objects share Create, which runs a small function and hands its result to the caller,
 * and copies are carried out by the surface or texture that receives them. Whether a device is
 * lost is decided by its swap chain, which compares a counter shared by the whole file with the
 * count at its own creation.
 */
#include "d3d9_device.h"

#include "d3d9_pipeline.h"
#include "failures.h"
#include "gpu_window.h"
#include "testing_direct3d9.h"

namespace win::d3d9 {

namespace {

// OpenGL loses no device, so only tests count this up.
int losses = 0;

// Joins the back buffer to the window. References to it are counted, so an application can hold it
// beyond the device's life; GiveWindowBack then leaves it without a presenter, and it reports
// itself as lost.
class SwapChain final : public Object<IDirect3DSwapChain9> {
public:
    SwapChain(std::unique_ptr<gpu::Presenter> presenter, Reference<Surface> backBuffer, bool waitsForBlank)
        : presenter_(std::move(presenter)), backBuffer_(std::move(backBuffer)), waitsForBlank_(waitsForBlank) {}

    // A null source stands for the whole back buffer and a null destination for the whole client
    // area. The window, the dirty region and the flags have no effect.
    HRESULT Present(const RECT* source, const RECT* destination, HWND, const void*, DWORD) override {
        // This has to stay first: after GiveWindowBack there is no presenter, and the code below
        // dereferences it.
        if (IsLost()) return D3DERR_DEVICELOST;
        const RECT from = source ? *source : backBuffer_->Area();
        if (!gpu::LiesWithin(from, backBuffer_->Area()) || MustFail("IDirect3DSwapChain9::Present"))
            return D3DERR_INVALIDCALL;
        presenter_->Present(backBuffer_->OnCard(), from, destination ? *destination : presenter_->ClientArea(),
                            waitsForBlank_);
        return D3D_OK;
    }

    // A loss is final, as `lossesBefore_` is const and the counter only grows. A swap chain made
    // at a count of 2 is lost once the count is 3, while one made after that starts out with 3.
    bool IsLost() const { return !presenter_ || losses != lossesBefore_; }
    Surface* BackBuffer() const { return backBuffer_.get(); }
    void GiveWindowBack() { presenter_.reset(); }

private:
    std::unique_ptr<gpu::Presenter> presenter_;
    const Reference<Surface> backBuffer_;
    const bool waitsForBlank_;
    const int lossesBefore_ = losses;
};

// The cast is unchecked, so the pointer must not be null and must be one of this layer's own
// surfaces.
Surface& Of(IDirect3DSurface9* surface) { return *static_cast<Surface*>(surface); }
RECT AreaOf(IDirect3DSurface9* surface, const RECT* rectangle) { return rectangle ? *rectangle : Of(surface).Area(); }

// The body of a method that makes an object. `make` gives null for one that can't be had.
template <class Interface, class Function>
HRESULT Create(const char* method, Interface** result, Function make) {
    *result = nullptr;
    // MustFail is asked before `make` runs, so a forced failure creates nothing and leaves the
    // null from above in `*result`.
    return MustFail(method) ? D3DERR_OUTOFVIDEOMEMORY : Give(make(), result);
}

template <class Class>
Reference<Class> MakeBuffer(UINT size, size_t indexSize) {
    auto contents = gpu::Buffer::Create(size);
    return Reference<Class>(contents ? new Class(std::move(contents), indexSize) : nullptr);
}

class Device final : public Pipeline {
public:
    // The back buffer becomes target 0 at once, so a new device can draw without a call to
    // SetRenderTarget. The body reads `swapChain_`, since the parameter has been moved from.
    Device(Reference<SwapChain> swapChain, bool isEx) : swapChain_(std::move(swapChain)), isEx_(isEx) {
        SetRenderTarget(0, swapChain_->BackBuffer());
    }
    // The window is released here and not left to the swap chain's destructor, because an
    // application may still hold a reference to that. The latency is set back since
    // gpu::SetFrameLatency takes no device, so a changed value would outlast this one.
    ~Device() override {
        swapChain_->GiveWindowBack();
        gpu::SetFrameLatency(usualFrameLatency);
    }

    // D3DERR_DEVICENOTRESET is never the answer, as a loss doesn't pass.
    HRESULT TestCooperativeLevel() override { return IsLost() ? D3DERR_DEVICELOST : D3D_OK; }
    HRESULT GetDeviceCaps(D3DCAPS9* capabilities) override {
        *capabilities = capabilities_;
        return D3D_OK;
    }
    HRESULT SetDialogBoxMode(BOOL) override { return D3D_OK; }  // nothing keeps other windows from showing
    // Just 1 is told apart: 0, 2 and 16 all give the usual 3.
    HRESULT SetMaximumFrameLatency(UINT frames) override {
        gpu::SetFrameLatency(frames == 1 ? 1 : usualFrameLatency);
        return D3D_OK;
    }

    // The swap chain

    HRESULT GetSwapChain(UINT index, IDirect3DSwapChain9** swapChain) override {
        // Index 0 is the sole swap chain; for another index Share gets null.
        return Create("IDirect3DDevice9::GetSwapChain", swapChain,
                      [&] { return Share(index == 0 ? swapChain_.get() : nullptr); });
    }
    HRESULT GetBackBuffer(UINT swapChain, UINT index, DWORD, IDirect3DSurface9** surface) override {
        return Create("IDirect3DDevice9::GetBackBuffer", surface,
                      [&] { return Share(swapChain == 0 && index == 0 ? swapChain_->BackBuffer() : nullptr); });
    }
    HRESULT Present(const RECT* source, const RECT* destination, HWND window, const void* dirtyRegion) override {
        // Two names can make a call fail: the device's here and the swap chain's inside its own
        // Present. This one is asked before the loss is looked at, so it takes the place of
        // D3DERR_DEVICELOST.
        if (MustFail("IDirect3DDevice9::Present")) return D3DERR_INVALIDCALL;
        return swapChain_->Present(source, destination, window, dirtyRegion, 0);
    }

    // Making objects

    HRESULT CreateTexture(UINT width, UINT height, UINT levels, DWORD usage, D3DFORMAT format, DWORD pool,
                          IDirect3DTexture9** texture, HANDLE*) override {
        return Create("IDirect3DDevice9::CreateTexture", texture, [&] {
            return Has(pool) ? MakeTexture({format, usage, pool, D3DMULTISAMPLE_NONE, width, height}, levels) : nullptr;
        });
    }
    HRESULT CreateCubeTexture(UINT edge, UINT levels, DWORD usage, D3DFORMAT format, DWORD pool,
                              IDirect3DCubeTexture9** texture, HANDLE*) override {
        return Create("IDirect3DDevice9::CreateCubeTexture", texture, [&] {
            return Has(pool) ? MakeCubeTexture({format, usage, pool, D3DMULTISAMPLE_NONE, edge, edge}, levels)
                             : nullptr;
        });
    }
    HRESULT CreateVolumeTexture(UINT width, UINT height, UINT depth, UINT levels, DWORD usage, D3DFORMAT format,
                                DWORD pool, IDirect3DVolumeTexture9** texture, HANDLE*) override {
        return Create("IDirect3DDevice9::CreateVolumeTexture", texture, [&] {
            const D3DSURFACE_DESC top{format, usage, pool, D3DMULTISAMPLE_NONE, width, height};
            // A volume has exactly one level. A count of 0, with which Direct3D asks for the whole
            // chain, is refused as well.
            return Has(pool) && levels == 1 ? MakeVolumeTexture(top, depth) : nullptr;
        });
    }
    HRESULT CreateRenderTarget(UINT width, UINT height, D3DFORMAT format, DWORD samples, DWORD, BOOL lockable,
                               IDirect3DSurface9** surface, HANDLE*) override {
        return Create("IDirect3DDevice9::CreateRenderTarget", surface, [&] {
            return Surface::Create({format, D3DUSAGE_RENDERTARGET, D3DPOOL_DEFAULT, samples, width, height}, lockable);
        });
    }
    HRESULT CreateDepthStencilSurface(UINT width, UINT height, D3DFORMAT format, DWORD samples, DWORD, BOOL,
                                      IDirect3DSurface9** surface, HANDLE*) override {
        return Create("IDirect3DDevice9::CreateDepthStencilSurface", surface, [&] {
            // The last argument keeps depth surfaces from being lockable, whatever their format.
            return Surface::Create({format, D3DUSAGE_DEPTHSTENCIL, D3DPOOL_DEFAULT, samples, width, height}, false);
        });
    }
    HRESULT CreateOffscreenPlainSurface(UINT width, UINT height, D3DFORMAT format, DWORD pool,
                                        IDirect3DSurface9** surface, HANDLE*) override {
        return Create("IDirect3DDevice9::CreateOffscreenPlainSurface", surface, [&] {
            return Has(pool) ? Surface::Create({format, 0, pool, D3DMULTISAMPLE_NONE, width, height}, true) : nullptr;
        });
    }
    // Usage and vertex format are ignored, and the pool counts only for the test by Has; the
    // contents are made from the size alone.
    HRESULT CreateVertexBuffer(UINT size, DWORD, DWORD, DWORD pool, IDirect3DVertexBuffer9** buffer, HANDLE*) override {
        return Create("IDirect3DDevice9::CreateVertexBuffer", buffer,
                      [&] { return Has(pool) ? MakeBuffer<VertexBuffer>(size, 0) : nullptr; });
    }
    HRESULT CreateIndexBuffer(UINT size, DWORD, D3DFORMAT format, DWORD pool, IDirect3DIndexBuffer9** buffer,
                              HANDLE*) override {
        return Create("IDirect3DDevice9::CreateIndexBuffer", buffer, [&] {
            // The test of the size comes before the buffer is made, so an index buffer can rely on
            // a width above 0 for its indices.
            return Has(pool) && IndexSize(format) > 0 ? MakeBuffer<IndexBuffer>(size, IndexSize(format)) : nullptr;
        });
    }
    HRESULT CreateVertexDeclaration(const D3DVERTEXELEMENT9* elements,
                                    IDirect3DVertexDeclaration9** declaration) override {
        return Create("IDirect3DDevice9::CreateVertexDeclaration", declaration, [&] {
            const auto format = VertexFormat::OfElements(elements);
            return Reference<VertexDeclaration>(format ? new VertexDeclaration(*format) : nullptr);
        });
    }
    HRESULT CreateVertexShader(const void* code, size_t size, IDirect3DVertexShader9** shader) override {
        return Create("IDirect3DDevice9::CreateVertexShader", shader, [&] {
            return Offer<VertexShader>(gpu::Shader::Create(gpu::Stage::Vertex, {static_cast<const char*>(code), size}));
        });
    }
    HRESULT CreatePixelShader(const void* code, size_t size, IDirect3DPixelShader9** shader) override {
        return Create("IDirect3DDevice9::CreatePixelShader", shader, [&] {
            // By way of MakePixelShader an application's shader also gets the alpha test and the
            // fog, which Direct3D 9 applies after the pixel shader.
            return Offer<PixelShader>(MakePixelShader({static_cast<const char*>(code), size}));
        });
    }

    // Copies

    HRESULT UpdateSurface(IDirect3DSurface9* source, const RECT* rectangle, IDirect3DSurface9* destination,
                          const POINT* point) override {
        // The order of this chain matters: Of is reached only when both pointers are set. Without
        // a point the copy lands at 0, 0.
        return Checked(source && destination && !MustFail("IDirect3DDevice9::UpdateSurface") &&
                       Of(destination).UpdateSurface(Of(source), AreaOf(source, rectangle), point ? *point : POINT()));
    }
    HRESULT UpdateTexture(IDirect3DBaseTexture9* source, IDirect3DBaseTexture9* destination) override {
        return Checked(source && destination && !MustFail("IDirect3DDevice9::UpdateTexture") &&
                       BaseTexture::Of(destination)->UpdateTexture(*BaseTexture::Of(source)));
    }
    HRESULT GetRenderTargetData(IDirect3DSurface9* target, IDirect3DSurface9* destination) override {
        // The loss is looked for ahead of the arguments, so a lost device gives D3DERR_DEVICELOST
        // even for null surfaces.
        if (IsLost()) return D3DERR_DEVICELOST;
        return Checked(target && destination && !MustFail("IDirect3DDevice9::GetRenderTargetData") &&
                       Of(destination).GetRenderTargetData(Of(target)));
    }
    HRESULT StretchRect(IDirect3DSurface9* source, const RECT* sourceRectangle, IDirect3DSurface9* destination,
                        const RECT* destinationRectangle, DWORD filter) override {
        // Every filter other than D3DTEXF_LINEAR is passed on as not linear, so only linear needs
        // the capability. The bit for magnification decides for shrinking too.
        const bool linear = filter == D3DTEXF_LINEAR;
        if (linear && !(capabilities_.StretchRectFilterCaps & D3DPTFILTERCAPS_MAGFLINEAR)) return D3DERR_INVALIDCALL;
        return Checked(source && destination && !MustFail("IDirect3DDevice9::StretchRect") &&
                       Of(destination)
                           .StretchRect(Of(source), AreaOf(source, sourceRectangle),
                                        AreaOf(destination, destinationRectangle), linear));
    }
    HRESULT ColorFill(IDirect3DSurface9* surface, const RECT* rectangle, D3DCOLOR color) override {
        return Checked(surface && !MustFail("IDirect3DDevice9::ColorFill") &&
                       Of(surface).ColorFill(AreaOf(surface, rectangle), color));
    }

private:
    static constexpr int usualFrameLatency = 3;

    bool IsLost() const override { return swapChain_->IsLost(); }
    // Direct3D 9Ex has no managed pool, so D3DPOOL_MANAGED is refused there; other pools pass on
    // both kinds of device.
    bool Has(DWORD pool) const { return pool != D3DPOOL_MANAGED || !isEx_; }

    // Vertex shaders depend on the pixel shader version too. Its low 16 bits hold the major and
    // minor number: 3.0 is 0xFFFF0300, which leaves 0x0300, while 0xFFFF0000 leaves 0 and the
    // result is null. Without the mask the high half would keep the number from being zero.
    template <class Class>
    Reference<Class> Offer(std::shared_ptr<gpu::Shader> code) const {
        const bool hasShaders = (capabilities_.PixelShaderVersion & 0xFFFF) != 0;
        return Reference<Class>(code && hasShaders ? new Class(std::move(code)) : nullptr);
    }

    const Reference<SwapChain> swapChain_;
    const bool isEx_;
};

}  // namespace

Reference<IDirect3DDevice9Ex> MakeDevice(HWND window, HMONITOR monitor, const D3DPRESENT_PARAMETERS& parameters,
                                         bool isEx) {
    // An automatic depth buffer is refused, not ignored: the caller gets null and has to make the
    // surface with CreateDepthStencilSurface.
    if (parameters.EnableAutoDepthStencil) return nullptr;
    auto backBuffer =
        Surface::Create({parameters.BackBufferFormat, D3DUSAGE_RENDERTARGET, D3DPOOL_DEFAULT,
                         parameters.MultiSampleType, parameters.BackBufferWidth, parameters.BackBufferHeight},
                        parameters.Flags & D3DPRESENTFLAG_LOCKABLE_BACKBUFFER);
    // The presenter is tried only once there is a back buffer, so a failure above leaves the
    // window alone.
    auto presenter = backBuffer ? gpu::Presenter::Create(window) : nullptr;
    if (!presenter) return nullptr;
    // Read now, because `backBuffer` is moved into the swap chain below. Right and bottom serve as
    // width and height, which holds for an area that begins at 0, 0.
    const SIZE size{backBuffer->Area().right, backBuffer->Area().bottom};
    if (!parameters.Windowed && !presenter->EnterFullScreen(size, parameters.FullScreen_RefreshRateInHz, monitor))
        return nullptr;
    // All intervals but the immediate one are alike: D3DPRESENT_INTERVAL_TWO waits just as
    // D3DPRESENT_INTERVAL_ONE does.
    const bool waitsForBlank = parameters.PresentationInterval != D3DPRESENT_INTERVAL_IMMEDIATE;
    Reference<SwapChain> swapChain(new SwapChain(std::move(presenter), std::move(backBuffer), waitsForBlank));
    return Reference<IDirect3DDevice9Ex>(new Device(std::move(swapChain), isEx));
}

}  // namespace win::d3d9

// Swap chains that exist now become lost, and their devices with them; those made later copy the
// new count and aren't.
void win::testing::LoseDirect3D9Devices() { ++d3d9::losses; }
