#include <utility>

#include "desktop.h"
#include "modules.h"
#include "paths.h"

namespace win {

// Ends with its message.
struct DroppedFiles {
    std::vector<std::u16string> names;
};

void TakeDrop(const SDL_DropEvent& event) {
    static DroppedFiles coming;  // the files of a drop come one by one
    if (event.type == SDL_DROPFILE) {
        coming.names.push_back(WindowsPath(event.file));
        SDL_free(event.file);
        return;
    }
    DroppedFiles dropped = std::exchange(coming, {});
    if (dropped.names.empty()) return;
    Send(WindowById(event.windowID), WM_DROPFILES, reinterpret_cast<WPARAM>(&dropped));
}

void DragAcceptFiles(HWND, BOOL accept) { SDL_EventState(SDL_DROPFILE, accept ? SDL_ENABLE : SDL_DISABLE); }

UINT DragQueryFileW(HDROP drop, UINT index, char16_t* name, UINT size) {
    constexpr UINT howMany = 0xFFFFFFFF;
    if (index == howMany) return static_cast<UINT>(drop->names.size());
    if (index >= drop->names.size()) return 0;
    const std::u16string& found = drop->names[index];
    if (!name || size == 0) return static_cast<UINT>(found.size());
    const size_t length = found.copy(name, size - 1);
    name[length] = 0;
    return static_cast<UINT>(length);
}

void DragFinish(HDROP) {}

static const Export exports[] = {
    {"DragAcceptFiles", DragAcceptFiles},
    {"DragFinish", DragFinish},
    {"DragQueryFileW", DragQueryFileW},
};
extern const ExportTable dropExports{"shell32.dll", exports};

}  // namespace win
