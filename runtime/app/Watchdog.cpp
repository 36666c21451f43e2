#include "Watchdog.h"

#include <algorithm>
#include <atomic>
#include <new>
#include <thread>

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

const std::thread::id mainThread = std::this_thread::get_id();
std::atomic<bool> aThreadLacksMemory = false;

// Called when an allocation fails, which is tried again when this returns. Only the main thread can write the saves and
// end the program, which frees memory. The other threads wait for that, though not for ever.
void WaitForMemory() {
    constexpr int longestWait = 10'000, step = 10;  // milliseconds
    thread_local int waited = 0;
    if (std::this_thread::get_id() == mainThread || waited >= longestWait) throw std::bad_alloc();
    aThreadLacksMemory = true;
    std::this_thread::sleep_for(std::chrono::milliseconds(step));
    waited += step;
}

void EndForOtherThreads() {
    if (aThreadLacksMemory) throw std::bad_alloc();
}

// True again when the next check is due.
bool IsCheckDue() {
    EndForOtherThreads();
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
    aThreadLacksMemory = false;
    std::set_new_handler(WaitForMemory);
    lookUp = Check;
    watchMemory = CheckMemory;
}

void StopWatchdog() {
    lookUp = watchMemory = [] {};
}

void BeginWatchedFrame() {
    EndForOtherThreads();
    frameStart = qz::GetMillisecondCount();
}
