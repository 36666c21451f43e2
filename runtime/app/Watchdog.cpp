#include "Watchdog.h"

#include <algorithm>
#include <new>

#include "BuiltinText.h"
#include "EventPosition.h"
#include "FunctionKeys.h"
#include "LongWork.h"
#include "Memory.h"
#include "QzSystem.h"

namespace {

constexpr int millisecondsBetweenChecks = 50;
constexpr int longFrame = 500;  // milliseconds; until then the player's keys wait for the next frame

int frameStart = 0, lastCheck = 0;
int mostMegabytes = 0;

// True again when the next check is due.
bool IsCheckDue() {
    const int now = qz::GetMillisecondCount();
    if (qz::MillisecondsBetween(lastCheck, now) < millisecondsBetweenChecks) return false;
    lastCheck = now;
    return true;
}

void Check() {
    if (!IsCheckDue()) return;
    if (UsedMegabytes() > mostMegabytes) {
        ReportEventError(GetBuiltinText(text::tooMuchMemory));
        return RequestStop(1);
    }
    if (qz::MillisecondsBetween(frameStart, lastCheck) < longFrame) return;
    if (qz::PumpWindowMessages() != 0) return RequestStop(0);
    HandleResetKey();
}

void CheckMemory() {
    if (IsCheckDue() && UsedMegabytes() > mostMegabytes) throw std::bad_alloc();
}

}  // namespace

int UsualMemoryBudget() {
    constexpr int largestBudget = 4096;
    return TotalMegabytes() > 0 ? std::min(TotalMegabytes() / 2, largestBudget) : largestBudget;
}

void StartWatchdog(int memoryBudget) {
    mostMegabytes = UsedMegabytes() + memoryBudget;
    lookUp = Check;
    watchMemory = CheckMemory;
}

void StopWatchdog() {
    lookUp = watchMemory = [] {};
}

void BeginWatchedFrame() { frameStart = qz::GetMillisecondCount(); }
