#include <cstdlib>

#include "QzLog.h"
#include "QzWinAPI.h"
#include "QzWindowState.h"
#include "QzWindowSystem.h"

namespace qz {

void ExitWithError(std::u16string_view text) {
    AddLogTextUtf16(text);
    AddLogTextUtf16(u"\n");
    TerminateLibraryUnlocked();
    WinApi().ExitProcess(static_cast<win::UINT>(-1));
    std::abort();  // never reached
}

}  // namespace qz
