#include "QzSystemState.h"

#include <atomic>

#include "QzSystem.h"
#include "QzThread.h"

namespace qz {

namespace {

std::atomic<bool> endRequested = false;

// The text has its room from the start: the error may be that memory ran out.
constexpr size_t longestErrorText = 4095;
LibCriticalSection lastErrorLock;
int lastErrorCode = 0;
char16_t lastErrorText[longestErrorText];
size_t lastErrorLength = 0;

}  // namespace

bool IsEndRequested() { return endRequested; }

int RequestLibraryEnd() {
    endRequested = true;
    return 0;
}

int ClearEndRequest() {
    endRequested = false;
    return 0;
}

int GetLastErrorCode() { return GetLastErrorInfo().code; }

int SetLastErrorInfo(int errorCode, std::u16string_view text) {
    const LibLockGuard guard(lastErrorLock);
    lastErrorCode = errorCode;
    lastErrorLength = text.copy(lastErrorText, longestErrorText);
    return 0;
}

LastErrorInfo GetLastErrorInfo() {
    const LibLockGuard guard(lastErrorLock);
    return {lastErrorCode, {lastErrorText, lastErrorLength}};
}

}  // namespace qz
