#pragma once

#include <cstdint>

#include "QzGraphicsTypes.h"
#include "QzMask.h"

// The mask screen as the front end and the back ends see it.
namespace qz {

struct MaskRecord : HandleHeader {
    static constexpr HandleType type = HandleType::Mask;
    int width = 0, height = 0;
    LibBuffer<uint8_t> pixels;  // row by row, one byte each
};

struct MaskScreen {
    bool exists = false;   // also while a lost device has taken its pixels
    bool enabled = false;  // switched on
    bool active = false;   // drawing goes through it: it is switched on and has its pixels
    int width = 0, height = 0;
    LibBuffer<uint8_t> pixels;  // 0: can be drawn on

    // Only devices look at these.
    bool reversed = false;  // everything but 0 can be drawn on
    int graph = -1;         // a channel of it takes the place of the pixels
    MaskChannel channel = MaskChannel::Alpha;
};
extern MaskScreen maskScreen;  // written by QzMaskScreen.cpp

// Fills a mask with the blue of a picture from (x, y) on. -1 when the picture ends before the mask does.
int SetMaskImageFromBaseImage(const BaseImage& image, int x, int y, int mask);

int InitializeMaskSystem();  // -1 when that has happened already
int TerminateMaskSystem();

// Makes the mask screen at least so large, if there is one. What it held stays at its top left, the rest is 0. On
// failure it stays as it is.
int GrowMaskScreen(int width, int height);

int ReleaseMaskScreenBuffers();  // before a device is given up
int RestoreMaskScreen();         // makes it again, empty, on a new device

// Opens a masked draw over the whole draw area and leaves it open, if the mask screen is active and none is open yet.
// Code that needs the target's real pixels ends it first.
int BeginPendingMaskedDraw();
int EndPendingMaskedDraw();

}  // namespace qz
