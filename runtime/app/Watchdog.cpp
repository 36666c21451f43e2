#include "Watchdog.h"

#include <algorithm>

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

void Check() {
    const int now = qz::GetMillisecondCount();
    if (qz::MillisecondsBetween(lastCheck, now) < millisecondsBetweenChecks) return;
    lastCheck = now;
    if (UsedMegabytes() > mostMegabytes) {
        ReportEventError(GetBuiltinText(text::tooMuchMemory));
        return RequestStop(1);
    }
    if (qz::MillisecondsBetween(frameStart, now) < longFrame) return;
    if (qz::PumpWindowMessages() != 0) return RequestStop(0);
    HandleResetKey();
}

}  // namespace

int UsualMemoryBudget() {
    constexpr int largestBudget = 4096;
    return TotalMegabytes() > 0 ? std::min(TotalMegabytes() / 2, largestBudget) : largestBudget;
}

void StartWatchdog(int memoryBudget) {
    mostMegabytes = UsedMegabytes() + memoryBudget;
    lookUp = Check;
}

void StopWatchdog() {
    lookUp = [] {};
}

void BeginWatchedFrame() { frameStart = qz::GetMillisecondCount(); }
