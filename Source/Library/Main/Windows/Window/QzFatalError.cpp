#include <cstdlib>

#include "QzChar.h"
#include "QzLog.h"
#include "QzWinAPI.h"
#include "QzWindowState.h"
#include "QzWindowSystem.h"

// The end of the program after an error that it can't go on from.
namespace qz {

void ExitWithError(std::u16string_view text) {
    AddLogTextUtf16(text);
    AddLogTextUtf16(u"\n");
    TerminateLibraryUnlocked();
    WinApi().ExitProcess(static_cast<win::UINT>(-1));
    std::abort();  // never reached
}

void ExitWithErrorFormat(const char16_t* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const std::u16string text = WCharVformat(format, arguments);
    va_end(arguments);
    ExitWithError(text);
}

}  // namespace qz
