#include "QzToolbar.h"

#include <algorithm>
#include <cstring>

#include "QzChar.h"
#include "QzLog.h"
#include "QzRect.h"
#include "QzWindowState.h"
#include "QzWindowsBitmap.h"

namespace qz {

ToolbarState toolbar;

namespace {

// The style modes that leave room for a toolbar.
constexpr unsigned firstToolbarStyle = 6, lastToolbarStyle = 10;

void Tell(win::UINT message, win::WPARAM wParam = 0, win::LPARAM lParam = 0) {
    WinSendMessage(toolbar.window, message, wParam, lParam);
}

// A resource holds the header, then the palette or the masks, then the rows.
win::HBITMAP LoadBitmapResource(int id) {
    const win::HMODULE module = toolbar.resourceModule ? toolbar.resourceModule : WinGetModuleHandle(nullptr);
    const win::HRSRC resource =
        WinFindResource(module, win::MAKEINTRESOURCEW(id), win::MAKEINTRESOURCEW(win::RT_BITMAP));
    const size_t size = WinApi().SizeofResource(module, resource);
    win::BITMAPINFO info;
    if (size < sizeof info.bmiHeader) return nullptr;
    const auto* bytes = static_cast<const uint8_t*>(WinApi().LockResource(WinApi().LoadResource(module, resource)));
    std::memcpy(&info, bytes, std::min(size, sizeof info));
    const int depth = info.bmiHeader.biBitCount;
    const size_t colors = depth <= 8 ? 1 << depth : info.bmiHeader.biCompression == win::BI_BITFIELDS ? 3 : 0;
    const size_t rowsStart = sizeof info.bmiHeader + colors * sizeof info.bmiColors[0];
    return rowsStart < size ? CreateDIBGraph(info, {bytes + rowsStart, size - rowsStart}) : nullptr;
}

bool OpenToolbar(win::HBITMAP bitmap, int buttonCount) {
    WinApi().InitCommonControls();
    toolbar.window = WinCreateWindowEx(0, win::TOOLBARCLASSNAMEW, nullptr, win::WS_CHILD | win::WS_VISIBLE, 0, 0, 0, 0,
                                       mainWindow.handle, nullptr, WinGetModuleHandle(nullptr), nullptr);
    if (!toolbar.window) return false;
    Tell(win::TB_BUTTONSTRUCTSIZE, sizeof(win::TBBUTTON));
    const win::TBADDBITMAP added = {bitmap};
    Tell(win::TB_ADDBITMAP, buttonCount, reinterpret_cast<win::LPARAM>(&added));
    return true;
}

}  // namespace

int BuildToolbar(const char* fileName, int buttonCount, int resourceId) {
    return BuildToolbarW(fileName ? NarrowToWide(fileName).c_str() : nullptr, buttonCount, resourceId);
}

int BuildToolbarW(const char16_t* fileName, int buttonCount, int resourceId) {
    if (!WinApi().timeGetTime) return -1;  // the system's modules are missing
    const bool removes = !fileName && resourceId < 0;
    if (IsFittedFullScreen() || (removes && !toolbar.window)) return 0;
    if (removes) {
        ReleaseToolbar();
        return OnWindowSized();
    }
    if (buttonCount < 1) return -1;
    RemoveToolbarButtons();

    const win::HBITMAP bitmap = fileName ? LoadDIBGraphFile(fileName) : LoadBitmapResource(resourceId);
    if (!bitmap) return AddErrorLogTextUtf16(u"ツールバーのボタン用のビットマップファイルの読み込みに失敗しました\n");
    if (toolbar.window) {
        const win::TBREPLACEBITMAP change = {toolbar.bitmap, bitmap, buttonCount};
        Tell(win::TB_REPLACEBITMAP, 0, reinterpret_cast<win::LPARAM>(&change));
        WinApi().DeleteObject(toolbar.bitmap);
    } else if (!OpenToolbar(bitmap, buttonCount)) {
        WinApi().DeleteObject(bitmap);
        return AddErrorLogTextUtf16(u"ツールバーウインドウの作成に失敗しました\n");
    }
    toolbar.bitmap = bitmap;
    win::BITMAP pictures;
    WinGetObject(bitmap, sizeof pictures, &pictures);
    Tell(win::TB_SETBITMAPSIZE, 0, win::MAKELPARAM(pictures.bmWidth / buttonCount, pictures.bmHeight));

    const unsigned style = windowSettings.styleMode;
    if (style < firstToolbarStyle || style > lastToolbarStyle) SelectWindowStyleMode(firstToolbarStyle);
    return OnWindowSized();
}

int RemoveToolbarButtons() {
    if (!toolbar.window) return -1;
    for (; !toolbar.buttons.empty(); toolbar.buttons.pop_back()) Tell(win::TB_DELETEBUTTON, 0);
    return 0;
}

int FindToolbarButton(int id) {
    const auto found = std::ranges::find_if(toolbar.buttons, [&](const ToolbarButton& button) {
        return button.kind != ToolbarButton::Separator && button.id == id;
    });
    return toolbar.window && found != toolbar.buttons.end() ? static_cast<int>(found - toolbar.buttons.begin()) : -1;
}

int GetToolbarWindowHeight() {
    RECT area;
    if (toolbar.window) WinApi().GetWindowRect(toolbar.window, &area);
    return Height(area);
}

void FitToolbar() {
    if (toolbar.window) Tell(win::WM_SIZE);
}

void NoteToolbarCommand(int command) {
    const int index = command >= firstToolbarCommand ? FindToolbarButton(command - firstToolbarCommand) : -1;
    if (index >= 0 && toolbar.buttons[index].kind == ToolbarButton::Plain) toolbar.buttons[index].clicked = true;
}

void ReleaseToolbar() {
    if (!toolbar.window) return;
    Tell(win::WM_CLOSE);
    WinApi().DeleteObject(toolbar.bitmap);
    toolbar = {.resourceModule = toolbar.resourceModule};
}

}  // namespace qz
