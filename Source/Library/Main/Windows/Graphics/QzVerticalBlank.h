#pragma once

#include <cstdint>
#include <optional>

#include "ddraw.h"

// Waiting for the vertical blank, when the display begins a new frame. The software renderer and Direct3D 9 do that
// through one DirectDraw object.
namespace qz {

int DDraw7_Init();                         // makes the object anew; -1, with the reason in the log, when there is none
int DDraw7_Release();                      // 0
win::IDirectDraw7* GetDirectDrawObject();  // or null

// Times a dozen frames of the display. Gives the ticks of the finest clock that one takes, or nothing when they are
// too uneven or there is no object.
std::optional<uint64_t> DDraw7_MeasureRefresh();

// Sleeps until the next frame is near, and waits for it. Returns at once without the object.
void DDraw7_WaitVerticalBlank();

}  // namespace qz
