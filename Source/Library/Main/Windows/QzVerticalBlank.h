#pragma once

#include <cstdint>

#include "ddraw.h"

// Waits for the moment in which the screen shows a new frame, without keeping a processor busy.
namespace qz {

class VerticalBlank {
public:
    int Open(win::HWND window);  // -1, with the reason in the log, when the system has no such wait
    void Close();
    bool IsOpen() const { return directDraw_ != nullptr; }

    void MeasureInterval();  // takes ten frames of the screen, or a second where they are uneven
    void Wait();

private:
    void WaitForBlank();

    win::IDirectDraw7* directDraw_ = nullptr;
    int64_t interval_ = -1;  // from blank to blank, in ticks; -1 while unknown
    int64_t last_ = 0;
};

}  // namespace qz
