#pragma once

#include <string>

// Lines that are drawn over every frame, for debugging.
namespace qz {

struct ScreenLog {
    bool active = false;
    bool shown = false;
    int font = -1;  // made when it is first needed
    int fontSize = 16;
    std::u16string lines;
};
extern ScreenLog screenLog;  // written by QzScreenLog.cpp

bool IsLogOutputReady();    // something can draw
int InitializeScreenLog();  // -1 when nothing can draw
int TerminateScreenLog();   // 0

}  // namespace qz
