/*
 * Keeps a log of the last fill and the puts after it beside the library's mask, so that the mask
 * can be built again from the log alone. Fills and puts go to both, and the first of them sets the
 * library's mask up. Images are loaded by name when a put needs them and are shared by later puts.
 * Rebuilding deletes all library masks, fills as the log says and repeats the puts in their order.
 */
#include "MaskScreens.h"

#include <algorithm>
#include <map>

#include "BuiltinText.h"
#include "ErrorReport.h"
#include "GameFolder.h"
#include "QzMask.h"
#include "SaveDataStream.h"
#include "ScreenMetrics.h"

namespace {

constexpr int leftmostPut = -9998;
constexpr int farthestPut = 1 << 24;  // off every screen, and far from overflowing

struct Game_MaskScreens : MaskLog {
    std::map<std::string, int> images;  // -1 for one that could not be loaded
} masks;

void SwitchOn() {
    if (masks.on) return;
    masks.on = true;
    qz::SetupMaskScreen();
    qz::EnableMaskScreen(false);
    qz::ClearMaskScreen(masks.filledProtected);
}

int MaskImage(const std::string& name) {
    if (const auto found = masks.images.find(name); found != masks.images.end()) return found->second;
    const auto path = ResolveDataFile(name);
    // A failure is kept as -1 too, so later puts of this name neither read the file nor report it
    // again until the images are forgotten.
    const int image = masks.images[name] = path ? qz::LoadMaskImageFile(path->c_str()) : -1;
    if (path && image < 0) {
        ShowErrorBox(GetBuiltinText(text::graphicIsMissing), name, GetBuiltinText(text::readErrorMayCrash));
    }
    return image;
}

void Put(const MaskPut& put) {
    qz::PutMaskOnMaskScreen(put.x, put.y, MaskImage(put.name), static_cast<qz::MaskCombination>(put.protects));
}

// A put overrules the same one before it, whatever lies between, so an event may repeat it in every frame.
void RecordMaskOperation(MaskPut put) {
    std::erase(masks.puts, put);
    masks.puts.push_back(std::move(put));
}

void DeleteLibraryMasks() {
    qz::CloseMaskScreen();
    qz::DeleteAllMaskHandles();
    masks.images.clear();
}

}  // namespace

void Fields(SaveDataStream& stream, MaskLog& log) {
    stream.Byte(log.on);
    stream.Byte(log.filledProtected);
    stream.List32(log.puts, [&](MaskPut& put) {
        stream.Int32s(put.x, put.y);
        stream.Byte(put.protects);
        stream.Text32(put.name);
        // A save may hold any number, so positions are limited here as well.
        for (int* position : {&put.x, &put.y}) Limit(*position, -farthestPut, farthestPut);
    });
}

const MaskLog& GetMaskLog() { return masks; }

void RestoreMaskScreens(MaskLog log) {
    const ErrorBoxLimit limit;
    static_cast<MaskLog&>(masks) = std::move(log);
    RecreateMaskScreens();
}

bool IsMaskScreenOn() { return masks.on; }

void SetMaskedDrawing(int mode) {
    if (masks.on && (mode == 0 || mode == 1)) qz::EnableMaskScreen(mode == 1);
}

void FillMaskScreen(bool protect) {
    SwitchOn();
    qz::ClearMaskScreen(protect);
    masks.filledProtected = protect;
    // The fill covers whatever was put before, so the log starts afresh.
    masks.puts.clear();
}

void PutMaskImage(int x, int y, int combineType, bool centered, const std::string& name) {
    SwitchOn();
    const int image = MaskImage(name);
    if (combineType != 0 && combineType != 1) return;
    int width = 0, height = 0;
    if (centered && image >= 0) qz::QueryMaskSize(&width, &height, image);
    const auto corner = [](int position, int size) {
        // Limited before scaling, so that the product can't overflow. Centred at 100 with scale 1
        // and a width of 64, the corner is 100 - 32 = 68.
        return std::clamp(position, -farthestPut, farthestPut) * ScreenScale() - size / 2;
    };
    const MaskPut put{std::max(corner(x, width), leftmostPut), corner(y, height), combineType == 1, name};
    Put(put);
    RecordMaskOperation(put);
}

void ClearMaskScreens() {
    for (const auto& [name, image] : masks.images) {
        if (image >= 0) qz::DeleteMaskHandle(image);
    }
    masks.images.clear();
    // Only if it is on, since a fill would switch it on.
    if (masks.on) FillMaskScreen(false);
}

void RecreateMaskScreens() {
    DeleteLibraryMasks();
    if (!masks.on) return;
    // SwitchOn does nothing while this is set. It fills by the logged `filledProtected`, which has
    // to come before the puts.
    masks.on = false;
    SwitchOn();
    for (const MaskPut& put : masks.puts) Put(put);
}

void CloseMaskScreens() {
    DeleteLibraryMasks();
    masks = {};
}
