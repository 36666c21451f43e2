#include "QzVerticalBlank.h"

#include <algorithm>
#include <utility>

#include "QzLog.h"
#include "QzSystem.h"
#include "QzWinAPI.h"
#include "QzWindow.h"

namespace qz {

namespace {

constexpr int noDirectDrawError = 0x1020001, directDrawStartError = 0x1020002;

constexpr int evenFrames = 10, mostMeasuredFrames = evenFrames + 2;  // few, as the window is black meanwhile
// In milliseconds.
constexpr int evenWithin = 1;
constexpr int pauseWhileMeasuring = 5;
constexpr int wakeBeforeBlank = 3;
constexpr int sleepWithoutInterval = 4;

win::IDirectDraw7* directDraw = nullptr;
std::optional<uint64_t> refreshInterval;
uint64_t lastBlank = 0;

void WaitForBlank() {
    directDraw->WaitForVerticalBlank(win::DDWAITVB_BLOCKBEGIN, nullptr);
    lastBlank = GetPerfCounterValue();
}

// The mean of ten intervals in a row, each of them about as long as the one before.
std::optional<uint64_t> MeasureEvenIntervals() {
    const uint64_t tolerance = MillisecondsToPerfCount(evenWithin);
    uint64_t previous = 0, sum = 0;
    int count = 0;
    WaitForBlank();
    for (int frame = 0; frame < mostMeasuredFrames && count < evenFrames; ++frame) {
        const uint64_t blankBefore = lastBlank;
        WaitForBlank();
        const uint64_t interval = lastBlank - blankBefore;
        const bool isEven = std::max(interval, previous) - std::min(interval, previous) < tolerance;
        sum = isEven ? sum + interval : 0;
        count = isEven ? count + 1 : 0;
        previous = interval;
        WinApi().Sleep(pauseWhileMeasuring);
    }
    return count == evenFrames ? std::optional(sum / evenFrames) : std::nullopt;
}

// How long after a blank the thread may sleep without missing the next.
uint64_t LeadTime() {
    if (!refreshInterval) return MillisecondsToPerfCount(sleepWithoutInterval);
    return *refreshInterval - std::min(*refreshInterval, MillisecondsToPerfCount(wakeBeforeBlank));
}

}  // namespace

int DDraw7_Init() {
    DDraw7_Release();
    AddLogTextUtf16(u"DirectDraw オブジェクトの取得を行います....  ");
    void* object = nullptr;
    if (!WinApi().CoCreateInstance ||
        win::FAILED(WinApi().CoCreateInstance(win::CLSID_DirectDraw7, nullptr, win::CLSCTX_INPROC_SERVER,
                                              win::IID_IDirectDraw7, &object))) {
        return AddLogTextUtf16WithError(noDirectDrawError, u"オブジェクトの取得に失敗しました\n");
    }
    directDraw = static_cast<win::IDirectDraw7*>(object);
    AddLogTextUtf16(u"成功\n");
    AddLogTextUtf16(u"引き続き初期化処理... ");
    if (win::FAILED(directDraw->Initialize(nullptr))) {
        DDraw7_Release();
        return AddLogTextUtf16WithError(directDrawStartError, u"DirectDrawオブジェクトの初期化に失敗しました\n");
    }
    AddLogTextUtf16(u"初期化に成功しました\n");
    directDraw->SetCooperativeLevel(GetMainWindowHandle(), win::DDSCL_NORMAL);
    return 0;
}

int DDraw7_Release() {
    if (directDraw) std::exchange(directDraw, nullptr)->Release();
    return 0;
}

win::IDirectDraw7* GetDirectDrawObject() { return directDraw; }

std::optional<uint64_t> DDraw7_MeasureRefresh() {
    refreshInterval = directDraw ? MeasureEvenIntervals() : std::nullopt;
    DDraw7_WaitVerticalBlank();
    return refreshInterval;
}

// Some drivers spin while they wait, so as much of the wait as possible is slept.
void DDraw7_WaitVerticalBlank() {
    if (!directDraw) return;
    const uint64_t leadTime = LeadTime(), passed = GetPerfCounterValue() - lastBlank;
    if (passed >= leadTime) {
        WaitForBlank();
        WinApi().Sleep(0);
        return;
    }
    // In one piece, rounded up: each waking costs processor time.
    WinApi().Sleep(static_cast<win::DWORD>((PerfCountToMicroseconds(leadTime - passed) + 999) / 1000));
    WaitForBlank();
}

}  // namespace qz
