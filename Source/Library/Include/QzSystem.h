#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "QzTypes.h"

// The library's start and end, its message pump, clocks and clipboard. All but the clocks belong to one thread, the one
// that starts the library.
namespace qz {

int InitializeLibrary();  // 0, also when it runs already; -1 when it can't start
int TerminateLibrary();   // 0

// The code of the last error that had one, or 0. The constants below tell why a start has failed.
int GetLastErrorCode();
inline constexpr int otherCopyError = 0x01010002, noWindowError = 0x01010003, noLoadThreadsError = 0x01010004;

// Handles the window's pending messages; call it at least once a frame. While the window is inactive and the program
// does not run in the background, it returns only when the window is active again. -1 once the window has closed.
int PumpWindowMessages();

int GetMillisecondCount();  // never negative; wraps to 0 after 24.8 days; -1 without a clock
uint64_t GetMicrosecondCount();
uint64_t GetPerfCounterValue();  // ticks of the finest clock
uint64_t MillisecondsToPerfCount(uint64_t milliseconds);
uint64_t PerfCountToMicroseconds(uint64_t count);
uint64_t PerfCountToNanoseconds(uint64_t count);

// The milliseconds from `earlier` to `later`, two results of GetMillisecondCount, correct across a wrap-around.
constexpr int MillisecondsBetween(int earlier, int later) {
    return static_cast<int>((static_cast<uint32_t>(later) - static_cast<uint32_t>(earlier)) & 0x7FFFFFFF);
}

DateData GetLocalDateTime();

// Pumps messages while it waits; ends early when the window closes. 0.
int WaitMilliseconds(int milliseconds);

// While the flag is on, loaders give their handle at once and load in the background. Using the handle waits for its
// load, and a load that fails deletes its handle.
int SetUseAsyncLoadFlag(bool use);  // 0
bool GetUseAsyncLoadFlag();

std::optional<std::u16string> GetClipboardText();  // nothing when no text is there
int SetClipboardText(std::u16string_view text);    // -1 when the clipboard can't take it

}  // namespace qz
