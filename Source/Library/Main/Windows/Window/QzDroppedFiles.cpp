/*
 * Keeps the paths of the files dropped on the main window in one list, at most 1000 over all
 * drops, until it is cleared.
 */
#include "QzWindowState.h"

// The files that the player has dropped on the window.
namespace qz {

namespace {

std::vector<std::u16string> files;

}  // namespace

int ApplyDragAcceptFiles() {
    WinApi().DragAcceptFiles(mainWindow.handle, windowSettings.acceptsFiles);
    return 0;
}

void TakeDroppedFiles(win::HDROP drop) {
    constexpr size_t mostFiles = 1000;
    const win::UINT count = WinDragQueryFile(drop, win::allFiles, nullptr, 0);
    for (win::UINT index = 0; index < count && files.size() < mostFiles; ++index) {
        const win::UINT length = WinDragQueryFile(drop, index, nullptr, 0);
        // The string holds length units; the one more in the count is for the closing zero, which
        // lands on the string's own terminator.
        WinDragQueryFile(drop, index, files.emplace_back(length, u'\0').data(), length + 1);
    }
    WinApi().DragFinish(drop);
}

const std::vector<std::u16string>& GetDroppedFiles() { return files; }

int ClearDroppedFiles() {
    files.clear();
    return 0;
}

}  // namespace qz
