/*
 * Common ground for tests that draw with Direct3D 9 and check the pixels that come out. SetUp
 * makes a window, the Direct3D object and, through Open, a device; TearDown closes the device and
 * compares the count of live graphics objects with the one noted before it was opened. Objects
 * made through Keep belong to the fixture, so tests hold plain pointers that end with the next
 * Close or Open. A typical test sets states, draws with DrawQuad, then looks at the back buffer
 * through Read, At or Drawn.
 */
#pragma once

#include <gtest/gtest.h>

#include <bit>
#include <cstring>
#include <string>
#include <vector>

#include "../../TestWindow.h"
#include "GraphicsDriver.h"
#include "d3d9_object.h"
#include "graphics_card.h"
#include "testing_direct3d9.h"

namespace win::d3d9 {

using Pixels = std::vector<D3DCOLOR>;

// Whether no channel differs by more than `tolerance`.
inline ::testing::AssertionResult IsNear(D3DCOLOR got, D3DCOLOR wanted, int tolerance = 1) {
    for (const int shift : {0, 8, 16, 24}) {
        // The channels become signed first, as D3DCOLOR is unsigned and 0x10 - 0x20 would wrap to
        // a huge value.
        if (std::abs(static_cast<int>(got >> shift & 0xFF) - static_cast<int>(wanted >> shift & 0xFF)) > tolerance) {
            return ::testing::AssertionFailure()
                   << (::testing::Message() << std::hex << got << " in place of " << wanted);
        }
    }
    return ::testing::AssertionSuccess();
}

// A device with a small back buffer that has alpha. Nothing of it may be left at the end.
class Direct3D9Test : public ::testing::TestWithParam<const char*> {
protected:
    static constexpr LONG side = 8;

    void SetUp() override {
        WantGraphicsCard(true);
        window = MakeWindow(WS_POPUP, {0, 0, 2 * side, 2 * side});
        direct3D.reset(Direct3DCreate9(D3D_SDK_VERSION));
        ASSERT_TRUE(direct3D);
        // Counted while Direct3D exists but no device does, the same state that TearDown has after
        // Close.
        liveBefore_ = testing::CountGraphics().liveObjects;
        ASSERT_EQ(Open(), D3D_OK);
    }
    void TearDown() override {
        Close();
        EXPECT_EQ(testing::CountGraphics().liveObjects, liveBefore_);
    }

    HRESULT Open() {
        Close();
        IDirect3DDevice9* made = nullptr;
        const HRESULT result = direct3D->CreateDevice(0, D3DDEVTYPE_HAL, window, 0, &parameters, &made);
        device.reset(made);
        if (made) backBuffer = Keep<IDirect3DSurface9>([&](auto place) { return made->GetBackBuffer(0, 0, 0, place); });
        return result;
    }
    void Close() {
        // The list is emptied before the loop, so a second Close releases nothing twice. The
        // device goes last, after what was made from it.
        for (IUnknown* object : std::exchange(objects_, {})) object->Release();
        device.reset();
    }

    // Gives `make` the place for a new object, and keeps that object until the device is closed.
    template <class Interface, class Function>
    Interface* Keep(Function make) {
        Interface* object = nullptr;
        const HRESULT result = make(&object);
        // Failure has to leave the pointer null, and success has to fill it. The caller gets that
        // null, which is how tests check that something is refused.
        EXPECT_EQ(FAILED(result), object == nullptr);
        if (object) objects_.push_back(object);
        return object;
    }
    IDirect3DTexture9* Texture(UINT width, UINT height, D3DFORMAT format = D3DFMT_A8R8G8B8,
                               DWORD pool = D3DPOOL_MANAGED, UINT levels = 1, DWORD usage = 0) {
        return Keep<IDirect3DTexture9>([&](auto made) {
            return device->CreateTexture(width, height, levels, usage, format, pool, made, nullptr);
        });
    }
    // GetSurfaceLevel adds a reference with every call, and Keep holds each of them. A level past
    // the end gives null.
    IDirect3DSurface9* Level(IDirect3DTexture9* texture, UINT level = 0) {
        return Keep<IDirect3DSurface9>([&](auto made) { return texture->GetSurfaceLevel(level, made); });
    }
    IDirect3DSurface9* SystemSurface(UINT width, UINT height, D3DFORMAT format = D3DFMT_A8R8G8B8) {
        return Keep<IDirect3DSurface9>([&](auto made) {
            return device->CreateOffscreenPlainSurface(width, height, format, D3DPOOL_SYSTEMMEM, made, nullptr);
        });
    }
    IDirect3DSurface9* Target(UINT width, UINT height, D3DFORMAT format = D3DFMT_A8R8G8B8, DWORD samples = 0) {
        return Keep<IDirect3DSurface9>([&](auto made) {
            return device->CreateRenderTarget(width, height, format, samples, 0, true, made, nullptr);
        });
    }
    IDirect3DPixelShader9* PixelShader(const std::string& text) {
        const std::string code = "// pixel Test\n" + text;
        return Keep<IDirect3DPixelShader9>(
            [&](auto made) { return device->CreatePixelShader(code.data(), code.size(), made); });
    }

    // Rows of `rowBytes` into a locked rectangle.
    static void Write(IDirect3DSurface9* surface, const void* bytes, size_t rowBytes, int rows,
                      const RECT* area = nullptr) {
        D3DLOCKED_RECT locked;
        ASSERT_EQ(surface->LockRect(&locked, area, 0), D3D_OK);
        // Rows go one by one because Pitch may be larger than `rowBytes`.
        for (int y = 0; y < rows; ++y) {
            std::memcpy(static_cast<char*>(locked.pBits) + y * locked.Pitch,
                        static_cast<const char*>(bytes) + y * rowBytes, rowBytes);
        }
        ASSERT_EQ(surface->UnlockRect(), D3D_OK);
    }
    IDirect3DTexture9* TextureOf(int width, const Pixels& pixels) {
        // The pixel count must be a multiple of `width`: 4 pixels at width 2 make a 2x2 texture.
        IDirect3DTexture9* texture = Texture(width, pixels.size() / width);
        Write(Level(texture), pixels.data(), 4 * width, pixels.size() / width);
        return texture;
    }

    // Right and bottom are exclusive. Four bytes make one value whatever the format, so four
    // 16-bit pixels come back as two values. If the lock fails the result is empty, and At then
    // throws.
    Pixels Read(const RECT& area = {0, 0, side, side}, IDirect3DSurface9* surface = nullptr) {
        if (!surface) surface = backBuffer;
        D3DLOCKED_RECT locked;
        Pixels pixels;
        if (surface->LockRect(&locked, &area, D3DLOCK_READONLY) != D3D_OK) return pixels;
        for (int y = 0; y < area.bottom - area.top; ++y) {
            const auto* row = static_cast<const D3DCOLOR*>(locked.pBits) + y * locked.Pitch / 4;
            pixels.insert(pixels.end(), row, row + area.right - area.left);
        }
        surface->UnlockRect();
        return pixels;
    }
    D3DCOLOR At(LONG x, LONG y) { return Read({x, y, x + 1, y + 1}).at(0); }

    // Where the back buffer isn't clear, a row a word.
    std::string Drawn() {
        std::string text;
        for (const D3DCOLOR pixel : Read()) {
            // A row with its space takes 9 characters, so a space is due at lengths 8, 17, 26 and
            // so on.
            if (text.size() % (side + 1) == side) text += ' ';
            text += pixel ? '#' : '.';
        }
        return text;
    }

    // Sets depth to 1 as well. Tests without a depth surface use it too and count on the colour
    // being cleared all the same.
    void Clear(D3DCOLOR color = 0) { device->Clear(0, nullptr, D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, color, 1, 0); }
    void Set(std::initializer_list<std::pair<D3DRENDERSTATETYPE, DWORD>> states) {
        for (const auto& [state, value] : states) EXPECT_EQ(device->SetRenderState(state, value), D3D_OK) << state;
    }
    // Some render states, such as fog density, carry a float's bits in their DWORD: Bits(1) is
    // 0x3F800000.
    static DWORD Bits(float value) { return std::bit_cast<DWORD>(value); }

    // Covers these pixels. Its first set of coordinates spans the texture; the second is the same, mirrored.
    void DrawQuad(const RECT& area = {0, 0, side, side}, D3DCOLOR diffuse = 0xFFFFFFFF, D3DCOLOR specular = 0,
                  float z = 0) {
        struct Vertex {
            float x, y, z, rhw;
            D3DCOLOR diffuse, specular;
            float u0, v0, u1, v1;
        };
        const auto corner = [&](LONG x, LONG y, float u, float v) {
            // Pixel centres lie on whole coordinates in Direct3D 9, so the edges move back by half
            // a pixel. The area {0, 0, 1, 1} spans -0.5 to 0.5 and covers just pixel 0.
            return Vertex{x - 0.5F, y - 0.5F, z, 1, diffuse, specular, u, v, 1 - u, v};
        };
        // This order winds clockwise on the screen, which the default culling keeps.
        const Vertex strip[] = {corner(area.left, area.top, 0, 0), corner(area.right, area.top, 1, 0),
                                corner(area.left, area.bottom, 0, 1), corner(area.right, area.bottom, 1, 1)};
        device->SetFVF(D3DFVF_XYZRHW | D3DFVF_DIFFUSE | D3DFVF_SPECULAR | D3DFVF_TEX2);
        EXPECT_EQ(device->DrawPrimitiveUP(D3DPT_TRIANGLESTRIP, 2, strip, sizeof(Vertex)), D3D_OK);
    }

    // Declared before the Direct3D pointers, hence built before them and destroyed after them.
    GraphicsDriver driver{GetParam()};
    HWND window = nullptr;
    // Read needs the lockable back buffer. Changes take effect at the next Open.
    D3DPRESENT_PARAMETERS parameters{.BackBufferWidth = side,
                                     .BackBufferHeight = side,
                                     .BackBufferFormat = D3DFMT_A8R8G8B8,
                                     .Windowed = true,
                                     .Flags = D3DPRESENTFLAG_LOCKABLE_BACKBUFFER,
                                     .PresentationInterval = D3DPRESENT_INTERVAL_IMMEDIATE};
    Reference<IDirect3D9> direct3D;
    Reference<IDirect3DDevice9> device;
    IDirect3DSurface9* backBuffer = nullptr;

private:
    std::vector<IUnknown*> objects_;
    int liveBefore_ = 0;
};

}  // namespace win::d3d9
