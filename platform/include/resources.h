#pragma once

#include "types.h"

// Data that is built into the program, found by its kind and its number. Both are given through MAKEINTRESOURCEW.
namespace win {

using HRSRC = struct Resource*;
inline constexpr int RT_BITMAP = 2;  // a BMP file without its first 14 bytes

HRSRC FindResourceW(HMODULE module, const char16_t* name, const char16_t* type);  // null when there is none
HANDLE LoadResource(HMODULE module, HRSRC resource);
void* LockResource(HANDLE loaded);
DWORD SizeofResource(HMODULE module, HRSRC resource);

}  // namespace win
