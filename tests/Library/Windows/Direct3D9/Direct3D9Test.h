/*
 * Holds what the Direct3D 9 tests share: fixtures that choose the driver, and helpers that send
 * window events, load graphs and read the draw target back. The constructor only selects the API
 * and the driver; a test calls Start itself, which leaves it time to alter the card's switches
 * first.
 */
#pragma once

#include <SDL.h>
#include <gmock/gmock.h>

#include "DeviceTest.h"
#include "Pixels.h"
#include "QzD3D9BackEnd.h"
#include "QzGraph.h"
#include "QzGraphicsState.h"
#include "StoredPicture.h"
#include "testing_direct3d9.h"

// The library before its start, with Direct3D 9 at hand.
class Direct3D9Test : public LibraryOnDevice {
protected:
    explicit Direct3D9Test(const char* driver = "llvmpipe") : LibraryOnDevice({qz::GraphicsApi::Direct3D9, driver}) {}

    static bool Logged(const std::string& text) { return Read("Log.txt").find(text) != std::string::npos; }

    // As the desktop tells it; the library hears it when it pumps its messages.
    static void TellWindow(SDL_WindowEventID what) {
        const Uint32 window = SDL_GetWindowID(win::testing::NativeWindow(qz::GetMainWindowHandle()));
        SDL_Event event = {.window = {.type = SDL_WINDOWEVENT, .windowID = window}};
        // The event's field is a single byte, so the wider enum is cast. SDL copies the event into
        // its queue, and the local one may go.
        event.window.event = static_cast<Uint8>(what);
        SDL_PushEvent(&event);
    }

    static std::span<const uint8_t> BytesOf(std::string_view text) {
        return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
    }

    // A graph that a restore loads again.
    static int Load(const TestPicture& picture) {
        // Every load overwrites the same file and reads it back at once, so several loads in one
        // test don't mix.
        WritePicture("picture.png", picture);
        return qz::CreateGraphFromImageInMemory(BytesOf(Read("picture.png")));
    }

    // The whole draw target.
    static TestPicture TakePictureWithAlpha() {
        qz::BaseImage view;
        // EXPECT and not ASSERT, which can't be used in a function that returns a value. The
        // pixels are copied out before the unlock, while the view is still valid.
        EXPECT_EQ(qz::LockDrawTargetPixels({0, 0, qz::drawState.targetWidth, qz::drawState.targetHeight}, view), 0);
        const auto picture =
            PaintPicture(view.width, view.height, [&](int x, int y) { return qz::GetBaseImagePixelARGB(view, x, y); });
        qz::UnlockDrawTargetPixels();
        return picture;
    }

    // Refers to global switches. Set them before Start if the library is to see them when it looks
    // at the card.
    win::testing::Direct3D9Switches& card = win::testing::direct3D9;
};

class Direct3D9OnDrivers : public Direct3D9Test, public ::testing::WithParamInterface<const char*> {
protected:
    Direct3D9OnDrivers() : Direct3D9Test(GetParam()) {}
};
