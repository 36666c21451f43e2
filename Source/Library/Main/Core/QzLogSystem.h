#pragma once

#include <string>
#include <string_view>

#include "QzLog.h"

// The log as the library's start and end, and its present, see it.
namespace qz {

int OpenLogFile();   // begins a new file, unless the log is open or switched off; the first text does the same
int CloseLogFile();  // the next text begins a new file

// Lines of the log on the screen. This program never shows them.
int InitializeScreenLog();  // -1 while nothing can be drawn
int TerminateScreenLog();
bool IsScreenLogShown();
int DrawScreenLog();

}  // namespace qz
