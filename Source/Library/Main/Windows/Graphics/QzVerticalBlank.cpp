#include "QzVerticalBlank.h"

#include <utility>

#include "QzLog.h"
#include "QzWinAPI.h"

namespace qz {

namespace {
constexpr int noDirectDrawError = 0x1020001, directDrawStartError = 0x1020002;
}

int VerticalBlank::Open(win::HWND window) {
    Close();
    AddLogTextUtf16(u"DirectDraw オブジェクトの取得を行います....  ");
    void* object = nullptr;
    if (!WinApi().CoCreateInstance ||
        win::FAILED(WinApi().CoCreateInstance(win::CLSID_DirectDraw7, nullptr, win::CLSCTX_INPROC_SERVER,
                                              win::IID_IDirectDraw7, &object))) {
        return AddLogTextUtf16WithError(noDirectDrawError, u"オブジェクトの取得に失敗しました\n");
    }
    directDraw_ = static_cast<win::IDirectDraw7*>(object);
    AddLogTextUtf16(u"成功\n");
    AddLogTextUtf16(u"引き続き初期化処理... ");
    if (win::FAILED(directDraw_->Initialize(nullptr))) {
        Close();
        return AddLogTextUtf16WithError(directDrawStartError, u"DirectDrawオブジェクトの初期化に失敗しました\n");
    }
    AddLogTextUtf16(u"初期化に成功しました\n");
    directDraw_->SetCooperativeLevel(window, win::DDSCL_NORMAL);
    return 0;
}

void VerticalBlank::Close() {
    if (directDraw_) std::exchange(directDraw_, nullptr)->Release();
}

void VerticalBlank::Wait() {
    if (directDraw_) directDraw_->WaitForVerticalBlank(win::DDWAITVB_BLOCKBEGIN, nullptr);
}

}  // namespace qz
