#pragma once

#include "types.h"

// From the desktop's text events to characters and compositions.
namespace win {

void TakeText(HWND window, const char* text);
// `start` and `length` count characters: the cursor, and what is being converted behind it.
void TakeComposition(HWND window, const char* text, int start, int length);

// Each change of the composition waits behind a VK_PROCESSKEY in the message queue, so that it keeps its place among
// the keys. Translating that key calls this.
void RunCompositionStep(HWND window);

}  // namespace win
