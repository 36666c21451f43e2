#pragma once

#include <string>

#include "QzLog.h"

// The log as the library's start and end see it.
namespace qz {

// Begins a new file, unless the log is open or switched off. Logging the first text does the same.
int OpenLogFile();   // 0
int CloseLogFile();  // 0

// The Windows half defines these. A failed write is ignored.
void CreateLogFile(const std::u16string& name);  // in the directory that was current when the first log began
void AppendLogFile(const std::u16string& text);
void EndLogFile();

}  // namespace qz
