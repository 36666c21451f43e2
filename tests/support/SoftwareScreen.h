#pragma once

#include "QzGraph.h"
#include "QzGraphicsState.h"
#include "QzMaskScreen.h"

// The graphics as their start leaves them with the software renderer, without a window: a black back screen as draw
// target.
struct SoftwareScreen {
    explicit SoftwareScreen(int width, int height, qz::MemImgColorType colorType = qz::MemImgColorType::RGB32) {
        using namespace qz;
        const int bits = colorType == MemImgColorType::RGB16 ? 16 : 32;
        screenSettings.width = width;
        screenSettings.height = height;
        screenSettings.colorBits = bits;
        SetScreenColorBits(bits);
        MemImgSetDefaultColorType(colorType);
        MemImgCreateSimple(softwareScreens.back, width, height);
        MemImgCreateSimple(softwareScreens.work, width, height);
        MemImgRelease(softwareScreens.workWithAlpha);
        MemImgCreate(softwareScreens.workWithAlpha, width, height, {.alpha = true});
        graphicsSystem.running = true;
        RegisterGraphType();
        RegisterSoftImageType();
        InitializeMaskSystem();
        ResetDrawState();
        SelectDrawTarget(backScreen);
        ClearDrawTarget();
    }
};
