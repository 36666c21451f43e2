#pragma once

#include "ddraw.h"

namespace qz {

// Waits for the moment in which the screen shows a new frame.
class VerticalBlank {
public:
    int Open(win::HWND window);  // -1, with the reason in the log, when the system has no such wait
    void Close();
    bool IsOpen() const { return directDraw_; }
    void Wait();  // returns at once while it isn't open

private:
    win::IDirectDraw7* directDraw_ = nullptr;
};

bool HasDirectDrawObject();  // the running graphics have one

}  // namespace qz
