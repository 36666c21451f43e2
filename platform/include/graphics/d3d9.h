#pragma once

#include <cstddef>

#include "d3d9types.h"

// Direct3D 9, for the main thread alone. A method that fails leaves its result null. What a device has bound stays
// alive until it is unbound, and an object that outlives its device may only be released.
namespace win {

// A picture of its own, or one level of a texture, which it keeps alive.
struct IDirect3DSurface9 : IUnknown {
    virtual HRESULT GetDesc(D3DSURFACE_DESC* description) = 0;
    // Gives the rectangle, or all for null, as plain memory. What was written counts from UnlockRect on. Fails for a
    // depth surface, one with several samples, and a render target that wasn't made lockable.
    virtual HRESULT LockRect(D3DLOCKED_RECT* locked, const RECT* rectangle, DWORD flags) = 0;
    virtual HRESULT UnlockRect() = 0;
};

struct IDirect3DBaseTexture9 : IUnknown {};

// Locks are those of the level's surface.
struct IDirect3DTexture9 : IDirect3DBaseTexture9 {
    // Gives the same surface each time, with a new reference.
    virtual HRESULT GetSurfaceLevel(UINT level, IDirect3DSurface9** surface) = 0;
    virtual HRESULT LockRect(UINT level, D3DLOCKED_RECT* locked, const RECT* rectangle, DWORD flags) = 0;
    virtual HRESULT UnlockRect(UINT level) = 0;
};

// Faces 0 to 5 are +X, -X, +Y, -Y, +Z and -Z.
struct IDirect3DCubeTexture9 : IDirect3DBaseTexture9 {
    virtual HRESULT GetCubeMapSurface(UINT face, UINT level, IDirect3DSurface9** surface) = 0;
    virtual HRESULT LockRect(UINT face, UINT level, D3DLOCKED_RECT* locked, const RECT* rectangle, DWORD flags) = 0;
    virtual HRESULT UnlockRect(UINT face, UINT level) = 0;
};

// A volume has one level, and is locked whole: `box` must be null.
struct IDirect3DVolumeTexture9 : IDirect3DBaseTexture9 {
    virtual HRESULT LockBox(UINT level, D3DLOCKED_BOX* locked, const void* box, DWORD flags) = 0;
    virtual HRESULT UnlockBox(UINT level) = 0;
};

// What vertex and index buffers have in common.
struct IDirect3DBuffer9 : IUnknown {
    // A size of 0 reaches to the end. What was written counts from Unlock on.
    virtual HRESULT Lock(UINT offset, UINT size, void** bytes, DWORD flags) = 0;
    virtual HRESULT Unlock() = 0;
};
struct IDirect3DVertexBuffer9 : IDirect3DBuffer9 {};
struct IDirect3DIndexBuffer9 : IDirect3DBuffer9 {};

struct IDirect3DVertexDeclaration9 : IUnknown {};
struct IDirect3DVertexShader9 : IUnknown {};
struct IDirect3DPixelShader9 : IUnknown {};

struct IDirect3DSwapChain9 : IUnknown {
    // Scales `source` of the back buffer into `destination` of the client area; null stands for all of either. What
    // was painted beside the destination stays. The window is the device's own, whichever is named.
    virtual HRESULT Present(const RECT* source, const RECT* destination, HWND window, const void* dirtyRegion,
                            DWORD flags) = 0;
};

// A pixel's middle has whole coordinates, so its borders lie at -0.5 and +0.5.
struct IDirect3DDevice9 : IUnknown {
    // D3DERR_DEVICELOST once the device is lost. Then nothing is drawn or presented until a new one is made.
    virtual HRESULT TestCooperativeLevel() = 0;
    virtual HRESULT GetDeviceCaps(D3DCAPS9* capabilities) = 0;
    virtual HRESULT SetDialogBoxMode(BOOL enable) = 0;

    // There is one swap chain with one buffer. Each of these gives a new reference.
    virtual HRESULT GetSwapChain(UINT index, IDirect3DSwapChain9** swapChain) = 0;
    virtual HRESULT GetBackBuffer(UINT swapChain, UINT index, DWORD type, IDirect3DSurface9** surface) = 0;
    // As the swap chain's.
    virtual HRESULT Present(const RECT* source, const RECT* destination, HWND window, const void* dirtyRegion) = 0;

    // New pictures are black and clear. A level count of 0 gives all levels. Nothing is shared: `shared` is null.
    // An Ex device has no managed pool.
    virtual HRESULT CreateTexture(UINT width, UINT height, UINT levels, DWORD usage, D3DFORMAT format, DWORD pool,
                                  IDirect3DTexture9** texture, HANDLE* shared) = 0;
    virtual HRESULT CreateCubeTexture(UINT edge, UINT levels, DWORD usage, D3DFORMAT format, DWORD pool,
                                      IDirect3DCubeTexture9** texture, HANDLE* shared) = 0;
    virtual HRESULT CreateVolumeTexture(UINT width, UINT height, UINT depth, UINT levels, DWORD usage, D3DFORMAT format,
                                        DWORD pool, IDirect3DVolumeTexture9** texture, HANDLE* shared) = 0;
    virtual HRESULT CreateRenderTarget(UINT width, UINT height, D3DFORMAT format, DWORD samples, DWORD quality,
                                       BOOL lockable, IDirect3DSurface9** surface, HANDLE* shared) = 0;
    virtual HRESULT CreateDepthStencilSurface(UINT width, UINT height, D3DFORMAT format, DWORD samples, DWORD quality,
                                              BOOL discard, IDirect3DSurface9** surface, HANDLE* shared) = 0;
    virtual HRESULT CreateOffscreenPlainSurface(UINT width, UINT height, D3DFORMAT format, DWORD pool,
                                                IDirect3DSurface9** surface, HANDLE* shared) = 0;
    virtual HRESULT CreateVertexBuffer(UINT size, DWORD usage, DWORD fvf, DWORD pool, IDirect3DVertexBuffer9** buffer,
                                       HANDLE* shared) = 0;
    virtual HRESULT CreateIndexBuffer(UINT size, DWORD usage, D3DFORMAT format, DWORD pool,
                                      IDirect3DIndexBuffer9** buffer, HANDLE* shared) = 0;
    // The list ends with D3DDECL_END(). All elements are of stream 0.
    virtual HRESULT CreateVertexDeclaration(const D3DVERTEXELEMENT9* elements,
                                            IDirect3DVertexDeclaration9** declaration) = 0;
    // A shader's code is text, as docs/shaders.md describes it. It is copied.
    virtual HRESULT CreateVertexShader(const void* code, size_t size, IDirect3DVertexShader9** shader) = 0;
    virtual HRESULT CreatePixelShader(const void* code, size_t size, IDirect3DPixelShader9** shader) = 0;

    // A null rectangle stands for the whole surface, a null point for its corner.

    // Copies from system memory to the device, within one format.
    virtual HRESULT UpdateSurface(IDirect3DSurface9* source, const RECT* rectangle, IDirect3DSurface9* destination,
                                  const POINT* point) = 0;
    // The same for all levels and faces of two textures of one kind and size.
    virtual HRESULT UpdateTexture(IDirect3DBaseTexture9* source, IDirect3DBaseTexture9* destination) = 0;
    // Copies a render target into a surface of its size and format in system memory.
    virtual HRESULT GetRenderTargetData(IDirect3DSurface9* target, IDirect3DSurface9* destination) = 0;
    // Copies on the device: it scales, converts formats and resolves samples. The source need be no render target,
    // and may be the destination. A rectangle that leaves its surface fails.
    virtual HRESULT StretchRect(IDirect3DSurface9* source, const RECT* sourceRectangle, IDirect3DSurface9* destination,
                                const RECT* destinationRectangle, DWORD filter) = 0;
    virtual HRESULT ColorFill(IDirect3DSurface9* surface, const RECT* rectangle, D3DCOLOR color) = 0;

    // Slot 0 can't be emptied, and setting it makes the viewport the whole target.
    virtual HRESULT SetRenderTarget(DWORD slot, IDirect3DSurface9* surface) = 0;
    // The surface may be larger than the target, or null. One that is smaller isn't used.
    virtual HRESULT SetDepthStencilSurface(IDirect3DSurface9* surface) = 0;
    // Gives a new reference; D3DERR_NOTFOUND when none is set.
    virtual HRESULT GetDepthStencilSurface(IDirect3DSurface9** surface) = 0;
    // Fails for a viewport that leaves the target.
    virtual HRESULT SetViewport(const D3DVIEWPORT9* viewport) = 0;
    // Has no effect, since no state switches the scissor test on.
    virtual HRESULT SetScissorRect(const RECT* rectangle) = 0;
    // Clears the rectangles, or all for a count of 0, as far as they lie in the viewport.
    virtual HRESULT Clear(DWORD count, const RECT* rectangles, DWORD flags, D3DCOLOR color, float depth,
                          DWORD stencil) = 0;

    // Each fails when it is called twice in a row. Draws work outside a scene too.
    virtual HRESULT BeginScene() = 0;
    virtual HRESULT EndScene() = 0;

    virtual HRESULT SetRenderState(D3DRENDERSTATETYPE state, DWORD value) = 0;
    // Samplers 0 to 15, and four from D3DVERTEXTEXTURESAMPLER0 on.
    virtual HRESULT SetSamplerState(DWORD sampler, D3DSAMPLERSTATETYPE state, DWORD value) = 0;
    virtual HRESULT SetTexture(DWORD sampler, IDirect3DBaseTexture9* texture) = 0;
    // Stages 0 to 7. The first whose colour operation is D3DTOP_DISABLE ends them.
    virtual HRESULT SetTextureStageState(DWORD stage, D3DTEXTURESTAGESTATETYPE state, DWORD value) = 0;
    virtual HRESULT SetTransform(DWORD which, const D3DMATRIX* matrix) = 0;
    virtual HRESULT SetMaterial(const D3DMATERIAL9* material) = 0;
    virtual HRESULT GetMaterial(D3DMATERIAL9* material) = 0;
    // Any index will do. Of the enabled lights, the eight with the lowest indices shine.
    virtual HRESULT SetLight(DWORD index, const D3DLIGHT9* light) = 0;
    virtual HRESULT LightEnable(DWORD index, BOOL enable) = 0;

    // Null gives the fixed pipeline back. Alpha test and fog follow a pixel shader too.
    virtual HRESULT SetVertexShader(IDirect3DVertexShader9* shader) = 0;
    virtual HRESULT SetPixelShader(IDirect3DPixelShader9* shader) = 0;
    // A float or int register has four values, a bool register one. There are 256 float registers for vertices, 224
    // for pixels, and 16 in each other bank.
    virtual HRESULT SetVertexShaderConstantF(UINT first, const float* values, UINT registers) = 0;
    virtual HRESULT SetVertexShaderConstantI(UINT first, const int* values, UINT registers) = 0;
    virtual HRESULT SetVertexShaderConstantB(UINT first, const BOOL* values, UINT registers) = 0;
    virtual HRESULT SetPixelShaderConstantF(UINT first, const float* values, UINT registers) = 0;
    virtual HRESULT SetPixelShaderConstantI(UINT first, const int* values, UINT registers) = 0;
    virtual HRESULT SetPixelShaderConstantB(UINT first, const BOOL* values, UINT registers) = 0;

    // Of these two, the later call says what a vertex holds.
    virtual HRESULT SetFVF(DWORD fvf) = 0;
    virtual HRESULT SetVertexDeclaration(IDirect3DVertexDeclaration9* declaration) = 0;
    virtual HRESULT SetStreamSource(UINT stream, IDirect3DVertexBuffer9* buffer, UINT offset, UINT stride) = 0;
    virtual HRESULT SetIndices(IDirect3DIndexBuffer9* buffer) = 0;

    // A count of 0 primitives draws nothing and succeeds. A draw that would read past a buffer fails.
    virtual HRESULT DrawPrimitiveUP(DWORD type, UINT primitives, const void* vertices, UINT stride) = 0;
    virtual HRESULT DrawIndexedPrimitiveUP(DWORD type, UINT lowestIndex, UINT vertexCount, UINT primitives,
                                           const void* indices, D3DFORMAT indexFormat, const void* vertices,
                                           UINT stride) = 0;
    virtual HRESULT DrawIndexedPrimitive(DWORD type, int baseVertex, UINT lowestIndex, UINT vertexCount,
                                         UINT firstIndex, UINT primitives) = 0;
};

struct IDirect3DDevice9Ex : IDirect3DDevice9 {
    // With 1, a present waits until the one before it is done.
    virtual HRESULT SetMaximumFrameLatency(UINT frames) = 0;
};

// Each monitor is an adapter; 0 is the primary one.
struct IDirect3D9 : IUnknown {
    virtual HRESULT GetAdapterIdentifier(UINT adapter, DWORD flags, D3DADAPTER_IDENTIFIER9* identifier) = 0;
    virtual HMONITOR GetAdapterMonitor(UINT adapter) = 0;
    virtual UINT GetAdapterModeCount(UINT adapter, D3DFORMAT format) = 0;
    virtual HRESULT GetAdapterDisplayMode(UINT adapter, D3DDISPLAYMODE* mode) = 0;
    virtual HRESULT GetDeviceCaps(UINT adapter, DWORD deviceType, D3DCAPS9* capabilities) = 0;

    // Each of these gives D3D_OK or D3DERR_NOTAVAILABLE.
    virtual HRESULT CheckDeviceFormat(UINT adapter, DWORD deviceType, D3DFORMAT adapterFormat, DWORD usage,
                                      DWORD resourceType, D3DFORMAT format) = 0;
    virtual HRESULT CheckDepthStencilMatch(UINT adapter, DWORD deviceType, D3DFORMAT adapterFormat,
                                           D3DFORMAT targetFormat, D3DFORMAT depthFormat) = 0;
    virtual HRESULT CheckDeviceMultiSampleType(UINT adapter, DWORD deviceType, D3DFORMAT format, BOOL windowed,
                                               DWORD samples, DWORD* qualityLevels) = 0;

    // The device takes its window, and in full screen the display mode, until it ends.
    virtual HRESULT CreateDevice(UINT adapter, DWORD deviceType, HWND focusWindow, DWORD behavior,
                                 D3DPRESENT_PARAMETERS* parameters, IDirect3DDevice9** device) = 0;
};

struct IDirect3D9Ex : IDirect3D9 {
    // `mode` is null for a windowed device.
    virtual HRESULT CreateDeviceEx(UINT adapter, DWORD deviceType, HWND focusWindow, DWORD behavior,
                                   D3DPRESENT_PARAMETERS* parameters, D3DDISPLAYMODEEX* mode,
                                   IDirect3DDevice9Ex** device) = 0;
};

// In "d3d9.dll". Both give nothing where there is no graphics card to draw with.
IDirect3D9* Direct3DCreate9(UINT sdkVersion);
HRESULT Direct3DCreate9Ex(UINT sdkVersion, IDirect3D9Ex** direct3D);

}  // namespace win
