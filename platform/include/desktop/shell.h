#pragma once

#include "types.h"

// Files that the player drops on a window. They come as WM_DROPFILES.
namespace win {

using HDROP = struct Drop*;

void DragAcceptFiles(HWND window, BOOL accept);
// The length of a file's path, which is copied as far as `room` goes; for `allFiles`, how many there are.
inline constexpr UINT allFiles = 0xFFFFFFFF;
UINT DragQueryFileW(HDROP drop, UINT index, char16_t* path, UINT room);
void DragFinish(HDROP drop);

}  // namespace win
