#include "QzMaskScreen.h"

#include <algorithm>
#include <climits>
#include <cstring>
#include <utility>

#include "QzGraphicsBackEnd.h"
#include "QzMaskRows.h"
#include "QzRect.h"
#include "QzWindowSystem.h"

namespace qz {

MaskScreen maskScreen;

namespace {

constexpr int maximumMasks = 32768;

int openDraws = 0;
RECT wantedArea, openArea;  // of the outermost open draw: as asked for, and what of it can be drawn on
bool endPending = false;

bool IsInitialized() { return IsHandleTypeRegistered(HandleType::Mask); }

uint8_t* MaskRow(int y) { return maskScreen.pixels.get() + static_cast<ptrdiff_t>(y) * maskScreen.width; }

RECT ClipToDrawArea(RECT area) {
    ClipRectToBounds(area, drawState.area);
    return area;
}

// At least as large as it was, with its old pixels at the top left. All of it or nothing.
int ResizeMaskScreen(int width, int height) {
    width = std::max(width, maskScreen.width);
    height = std::max(height, maskScreen.height);
    if (maskScreen.pixels && width == maskScreen.width && height == maskScreen.height) return 0;

    auto pixels = AllocLibBufferZeroed<uint8_t>(static_cast<size_t>(width) * height);
    if (!pixels || backEnd->ResizeMaskSurfaces(width, height) < 0) return -1;
    for (int y = 0; maskScreen.pixels && y < maskScreen.height; ++y) {
        std::memcpy(pixels.get() + static_cast<ptrdiff_t>(y) * width, MaskRow(y), maskScreen.width);
    }
    maskScreen.pixels = std::move(pixels);
    maskScreen.width = width;
    maskScreen.height = height;
    return backEnd->UpdateMaskImage({0, 0, width, height});
}

// An open masked draw ends before the switch and begins anew behind it, since its target may be another by then.
void SetActive(bool active) {
    EndPendingMaskedDraw();
    backEnd->FlushDrawBatch();
    if (openDraws > 0) backEnd->EndMaskedDraw(openArea);
    maskScreen.active = active;
    if (backEnd->UpdateMaskTarget() != 0 && active) {
        maskScreen.active = false;
        backEnd->UpdateMaskTarget();
    }
    if (openDraws == 0) return;
    openArea = wantedArea;
    ClipRectToBounds(openArea, {0, 0, drawState.targetWidth, drawState.targetHeight});
    backEnd->BeginMaskedDraw(openArea);
}

}  // namespace

int InitializeMaskSystem() { return RegisterHandleType<MaskRecord>(maximumMasks, u"Mask"); }

int TerminateMaskSystem() {
    CloseMaskScreen();
    return UnregisterHandleType(HandleType::Mask);
}

int SetupMaskScreen() {
    if (!IsInitialized()) return -1;
    WaitWhileInactive();
    const int width = std::max(screenSettings.width, drawState.targetWidth);
    const int height = std::max(screenSettings.height, drawState.targetHeight);
    if (ResizeMaskScreen(width, height) < 0) return -1;
    maskScreen.exists = true;
    return EnableMaskScreen(true);
}

int CloseMaskScreen() {
    if (!IsInitialized()) return -1;
    if (maskScreen.active) SetActive(false);
    backEnd->ReleaseMaskSurfaces();
    maskScreen = {};
    return 0;
}

int EnableMaskScreen(bool enable) {
    if (!maskScreen.pixels) return -1;
    EndPendingMaskedDraw();
    maskScreen.enabled = enable;
    if (enable != maskScreen.active) SetActive(enable);
    return maskScreen.active == enable ? 0 : -1;
}

bool GetUseMaskScreenFlag() { return maskScreen.enabled; }

int ClearMaskScreen(bool protect) {
    if (!maskScreen.pixels) return -1;
    WaitWhileInactive();
    std::memset(maskScreen.pixels.get(), protect ? 0xFF : 0, static_cast<size_t>(maskScreen.width) * maskScreen.height);
    return backEnd->UpdateMaskImage({0, 0, maskScreen.width, maskScreen.height});
}

int PutMaskOnMaskScreen(int x, int y, int mask, MaskCombination combination) {
    const MaskRecord* record = FindLoadedRecord<MaskRecord>(mask);
    if (!record) return -1;
    if (!maskScreen.pixels) return 0;
    // Masks may be put anywhere, also where their edges are beyond every number.
    const auto end = [](int start, int size) {
        return static_cast<int>(std::min<int64_t>(int64_t{start} + size, INT_MAX));
    };
    const RECT area = ClipToDrawArea({x, y, end(x, record->width), end(y, record->height)});
    if (IsEmptyRect(area)) return 0;
    for (int row = area.top; row < area.bottom; ++row) {
        const uint8_t* source =
            record->pixels.get() + static_cast<ptrdiff_t>(row - y) * record->width + (area.left - x);
        CombineMaskRow(MaskRow(row) + area.left, source, Width(area), combination);
    }
    return backEnd->UpdateMaskImage(area);
}

int GrowMaskScreen(int width, int height) { return maskScreen.pixels ? ResizeMaskScreen(width, height) : 0; }

int ReleaseMaskScreenBuffers() {
    if (maskScreen.active) SetActive(false);
    maskScreen.pixels.reset();
    maskScreen.width = maskScreen.height = 0;
    return backEnd->ReleaseMaskSurfaces();
}

int RestoreMaskScreen() {
    if (!maskScreen.exists) return 0;
    if (ResizeMaskScreen(drawState.targetWidth, drawState.targetHeight) < 0) return -1;
    return maskScreen.enabled ? EnableMaskScreen(true) : 0;
}

int BeginMaskedDraw(const RECT& area) {
    EndPendingMaskedDraw();
    if (++openDraws > 1) return 0;
    wantedArea = area;
    openArea = ClipToDrawArea(area);
    return backEnd->BeginMaskedDraw(openArea);
}

int EndMaskedDraw() { return --openDraws > 0 ? 0 : backEnd->EndMaskedDraw(openArea); }

int BeginPendingMaskedDraw() {
    if (!maskScreen.active || endPending) return 0;
    const int result = BeginMaskedDraw(drawState.area);
    endPending = true;
    return result;
}

int EndPendingMaskedDraw() { return std::exchange(endPending, false) ? EndMaskedDraw() : 0; }

}  // namespace qz
