#include <list>

#include "desktop.h"
#include "modules.h"
#include "paths.h"
#include "shell.h"

// The functions of shell.h.
namespace win {

struct Drop {
    std::vector<std::u16string> paths;
};

namespace {

Drop arriving;
std::list<Drop> drops;  // until their windows have finished with them

}  // namespace

void TakeDrop(const SDL_DropEvent& event) {
    if (event.type == SDL_DROPFILE) arriving.paths.push_back(WindowsPath(event.file));
    SDL_free(event.file);
    if (event.type != SDL_DROPCOMPLETE) return;
    const HWND window = WindowById(event.windowID);
    if (window && window->takesFiles && !arriving.paths.empty()) {
        PostMessageW(window, WM_DROPFILES, reinterpret_cast<WPARAM>(&drops.emplace_back(arriving)), 0);
    }
    arriving = {};
}

void DragAcceptFiles(HWND window, BOOL accept) {
    if (!IsOwn(window)) return;
    window->takesFiles = accept;
    SDL_EventState(SDL_DROPFILE, accept ? SDL_ENABLE : SDL_DISABLE);
}

UINT DragQueryFileW(HDROP drop, UINT index, char16_t* path, UINT room) {
    if (index == allFiles) return static_cast<UINT>(drop->paths.size());
    if (index >= drop->paths.size()) return 0;
    const std::u16string& found = drop->paths[index];
    if (!path || room == 0) return static_cast<UINT>(found.size());
    const size_t length = found.copy(path, room - 1);
    path[length] = 0;
    return static_cast<UINT>(length);
}

void DragFinish(HDROP drop) {
    drops.remove_if([&](const Drop& each) { return &each == drop; });
}

static const Export exports[] = {
    {"DragAcceptFiles", DragAcceptFiles},
    {"DragFinish", DragFinish},
    {"DragQueryFileW", DragQueryFileW},
};
extern const ExportTable droppedFileExports{"shell32.dll", exports};

}  // namespace win
