/*
 * Waits for the screen's vertical blank through DirectDraw, and sleeps through much of the time
 * before it. Open has to succeed first; without its object, measuring and waiting return at once.
 * MeasureInterval learns the time between blanks, and Wait uses it to wake shortly before the next
 * one. Each blank waited for is noted in last_, from which the next sleep is reckoned.
 */
#include "QzVerticalBlank.h"

#include <cstdlib>

#include "QzLog.h"
#include "QzSystem.h"
#include "QzWinAPI.h"

namespace qz {

namespace {

int64_t Now() { return static_cast<int64_t>(GetPerfCounterValue()); }
int64_t Ticks(uint64_t milliseconds) { return static_cast<int64_t>(MillisecondsToPerfCount(milliseconds)); }

}  // namespace

int VerticalBlank::Open(win::HWND window) {
    Close();
    AddLogTextUtf16(u"DirectDraw オブジェクトの取得を行います....  ");
    void* object = nullptr;
    if (!WinApi().CoCreateInstance ||
        win::FAILED(WinApi().CoCreateInstance(win::CLSID_DirectDraw7, nullptr, win::CLSCTX_INPROC_SERVER,
                                              win::IID_IDirectDraw7, &object))) {
        return AddLogTextUtf16WithError(0x1020001, u"オブジェクトの取得に失敗しました\n");
    }
    directDraw_ = static_cast<win::IDirectDraw7*>(object);
    AddLogTextUtf16(u"成功\n");
    AddLogTextUtf16(u"引き続き初期化処理... ");
    if (win::FAILED(directDraw_->Initialize(nullptr))) {
        // After this IsOpen is false, so a half-opened object is never waited on.
        Close();
        return AddLogTextUtf16WithError(0x1020002, u"DirectDrawオブジェクトの初期化に失敗しました\n");
    }
    AddLogTextUtf16(u"初期化に成功しました\n");
    directDraw_->SetCooperativeLevel(window, win::DDSCL_NORMAL);
    return 0;
}

void VerticalBlank::Close() {
    if (directDraw_) directDraw_->Release();
    *this = {};
}

void VerticalBlank::WaitForBlank() {
    directDraw_->WaitForVerticalBlank(win::DDWAITVB_BLOCKBEGIN, nullptr);
    last_ = Now();
}

void VerticalBlank::MeasureInterval() {
    interval_ = -1;
    if (!directDraw_) return;
    constexpr int wanted = 10, mostTries = 60;
    const int64_t tolerance = Ticks(1);
    int64_t sum = 0, previous = 0;
    int accepted = 0;
    WaitForBlank();
    for (int tries = 0; tries < mostTries && accepted < wanted; ++tries) {
        const int64_t before = last_;
        WaitForBlank();
        const int64_t interval = last_ - before;
        // Only ten intervals in a row, each within a millisecond of the one before, count. At 60
        // Hz they last about 16.7 ms; a missed blank gives 33.3 and starts the sum anew. The first
        // interval is compared with 0, so it only serves as a reference.
        if (std::abs(interval - previous) >= tolerance) {
            sum = accepted = 0;
        } else {
            sum += interval;
            ++accepted;
        }
        previous = interval;
        WinApi().Sleep(5);
    }
    if (accepted == wanted) interval_ = sum / wanted;
    Wait();
}

void VerticalBlank::Wait() {
    if (!directDraw_) return;
    // At 60 Hz it sleeps until 13.7 ms after the last blank, and the blocking wait covers the last
    // 3. With an unknown interval it sleeps for 4 ms.
    const int64_t sleepUntil = last_ + (interval_ < 0 ? Ticks(4) : interval_ - Ticks(3));
    while (Now() < sleepUntil) WinApi().Sleep(1);
    WaitForBlank();
}

}  // namespace qz
