#pragma once

#include "QzChar.h"
#include "QzGraphics.h"
#include "QzLog.h"
#include "QzSystem.h"
#include "QzWindow.h"
#include "TemporaryFolder.h"
#include "testing.h"

namespace win {
inline void PrintTo(const RECT& r, std::ostream* out) {
    *out << r.left << "," << r.top << " to " << r.right << "," << r.bottom;
}
inline void PrintTo(const POINT& p, std::ostream* out) { *out << p.x << "," << p.y; }
}  // namespace win

// The library before its start, with a log, in a window of 640 x 480 and with a clock that only goes on as it waits.
class LibraryTest : public TemporaryFolder {
protected:
    LibraryTest() {
        qz::SetCharCode(qz::charCode::utf8);
        qz::SetLogOutputEnabled(true);
        win::testing::SetClock(1000);
        win::testing::SetProcessorCount(4);
        qz::ChangeWindowMode(true);
        qz::RequestScreenMode(640, 480, 32, 0);
    }
    void TearDown() override { qz::TerminateLibrary(); }
};
