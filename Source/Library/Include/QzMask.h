#pragma once

#include "QzTypes.h"

// The mask screen: a layer over the draw target, one byte a pixel. While it is on, drawing changes only the pixels
// whose byte is 0. It can be filled as a whole or composed of masks. A mask is the blue channel of a picture. Every
// function that returns an int returns 0 or a handle, and -1 on failure.
namespace qz {

int SetupMaskScreen();  // makes the mask screen, of the screen's size, and switches it on
int CloseMaskScreen();
int EnableMaskScreen(bool enable);
bool GetUseMaskScreenFlag();
int ClearMaskScreen(bool protect);  // false: everything can be drawn on; true: nothing

// Around draws that together touch no more than this area. They then go through the mask screen at once, and not one by
// one. Only the outermost pair counts.
int BeginMaskedDraw(const RECT& area);
int EndMaskedDraw();

int LoadMaskImageFile(const char* path);
int DeleteMaskHandle(int mask);
int DeleteAllMaskHandles();
int QueryMaskSize(int* width, int* height, int mask);

enum class MaskCombination : int { And = 0, Or = 1, Copy = 2 };
int PutMaskOnMaskScreen(int x, int y, int mask, MaskCombination combination);

}  // namespace qz
