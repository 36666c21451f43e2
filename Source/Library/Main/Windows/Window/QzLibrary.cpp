/*
 * Brings the library's services up and takes them down, with three flags that tell which of these
 * is going on. The public functions take the function lock and hand over to the unlocked ones. A
 * start prepares the log and checks the display settings, then opens the window and the services
 * behind it; when a step reports failure, the same teardown runs as at a normal end. The folder
 * that was current at the start is remembered, and the teardown makes it current again.
 */
#include <algorithm>

#include "QzBaseImage.h"
#include "QzFunctionLock.h"
#include "QzGraph.h"
#include "QzInactiveImage.h"
#include "QzInputString.h"
#include "QzInputSystem.h"
#include "QzLive2DCubism4.h"
#include "QzLogSystem.h"
#include "QzMath.h"
#include "QzMemory.h"
#include "QzModel.h"
#include "QzMovieSystem.h"
#include "QzNetwork.h"
#include "QzScreenLog.h"
#include "QzSoundSystem.h"
#include "QzStream.h"
#include "QzSystemInfo.h"
#include "QzSystemState.h"
#include "QzWindowState.h"

// The start and the end of the library. The order of their steps is fixed.
namespace qz {

namespace {

constexpr int colorDepthError = 0x01010001;

bool started = false;
bool starting = false;
bool ending = false;
std::u16string startDirectory;

// A mode with 32 bits can stand in for another depth if the caller allows it: a display that lists
// 640x480 with 32 bits alone passes for 16 only with accept32Bits.
bool HasDisplayMode(SIZE size, int colorBits, bool accept32Bits) {
    return std::ranges::any_of(GetTargetDisplay().modes, [&](const DisplayMode& mode) {
        return mode.width == size.cx && mode.height == size.cy &&
               (mode.colorBits == colorBits || (accept32Bits && mode.colorBits == 32));
    });
}

// Only the smallest screen has something to fall back to: its mode with 32 bits.
void CheckDisplayMode() {
    constexpr SIZE smallest = {640, 480};
    // When 640x480 with 16 bits is missing, the second attempt looks for 32 bits: software drawing
    // accepts that depth in place of its own, hardware drawing has had its setting changed to it.
    // The start goes on whatever the outcome.
    for (int attempt = 0; attempt < 2; ++attempt) {
        const SIZE size = GetScreenSizeSetting();
        const int colorBits = GetScreenColorBits();
        const bool software = !IsHardwareDrawing();
        AddLogFormatUtf16(u"設定されている画面設定 %dx%d %dbit color", size.cx, size.cy, colorBits);
        if (HasDisplayMode(size, colorBits, attempt > 0 && software)) return;
        AddLogTextUtf16(u"対応している画面モードなし\n");
        if (size != smallest || colorBits != 16) return;
        if (!software) RequestScreenMode(smallest.cx, smallest.cy, 32, screenSettings.refreshRate);
    }
}

bool Is24BitColor() {
    const win::HDC screen = WinApi().GetDC(nullptr);
    const int bits = WinApi().GetDeviceCaps(screen, win::PLANES) * WinApi().GetDeviceCaps(screen, win::BITSPIXEL);
    WinApi().ReleaseDC(nullptr, screen);
    // The desktop's depth doesn't count in a fitted full screen, where the chosen depth decides
    // alone. One plane with 24 bits per pixel gives 1 * 24 = 24.
    return (bits == 24 && !IsFittedFullScreen()) || GetScreenColorBits() == 24;
}

int StartServices() {
    LogSystemInfo();
    InstallGraphRestoreHandler(nullptr);
    StartCom();
    // Input starts only when there is a window, because a failed first call skips the second.
    if (CreateMainWindow() != 0 || StartInputSystem() != 0) return -1;
    InitializeSoundDecoders();
    InitializeSoundSystem();
    InitializeBaseImageModule();
    RegisterSoftImageType();
    InitializeMovieHandles();
    if (InitGraphicsSystem() != 0) return -1;
    StartKeyInputModule();
    InitializeModelSystem();
    InitializeLive2D();  // the library runs without it
    return 0;
}

// Each step does nothing when its service never started, so this also clears up after a failed start.
void EndServices() {
    // HandleCloseMessage reads this flag, so that the WM_CLOSE posted by DestroyMainWindow below
    // isn't taken for a request to close.
    ending = true;
    SetInactiveImage(std::nullopt);
    DeleteAllSoftImageHandles();
    TerminateScreenLog();
    ShutdownNetwork();
    ReleaseCurrentMusic();
    TerminateLive2D();
    TerminateModelSystem();
    EndGraphicsSystem();
    TerminateBaseImageModule();
    UnregisterSoftImageType();
    TerminateMovieHandles();
    StopInputSystem();
    EndKeyInputModule();
    ShutdownSoundSystem();
    TerminateSoundDecoders();
    DestroyMainWindow();
    StopCom();
    if (!startDirectory.empty()) StreamChangeDir(startDirectory);
    TerminateArchiveLayer();
    started = ending = false;
}

// 0, -1, or an error code for the log.
int RunStartSequence() {
    ResetMessagePump();
    ClearEndRequest();
    BuildSineTable();
    SetStreamFunctions(nullptr);
    startDirectory = StreamGetCurrentDir();
    OpenLogFile();

    if (IsFittedFullScreen()) CheckDisplayMode();
    if (Is24BitColor()) {
        AddLogTextUtf16(u"QZライブラリは２４ビットカラーモードに対応していません\n");
        EndServices();
        return colorDepthError;
    }
    if (StartServices() != 0) {
        EndServices();
        return -1;
    }
    // Set only once the services run, so a failed start leaves it false and can be tried again.
    started = true;
    if (IsFittedFullScreen()) ForceForegroundWindow(mainWindow.handle, true);
    InitializeScreenLog();
    SelectDrawTarget(backScreen);
    SelectDrawTarget(frontScreen);
    return 0;
}

}  // namespace

bool IsLibraryStarted() { return started; }
bool IsLibraryStarting() { return starting; }
bool IsLibraryEnding() { return ending; }

int InitializeLibrary() {
    if (started) return 0;
    const FunctionLockGuard guard;
    return InitializeLibraryUnlocked();
}

int InitializeLibraryUnlocked() {
    // Asked again under the lock, because another thread may have finished the start while this
    // one waited for it.
    if (started) return 0;
    AddLogFormatUtf16(u"QZライブラリの初期化処理開始");
    IncreaseLogIndent();
    starting = true;
    const int error = RunStartSequence();
    starting = false;
    DecreaseLogIndent();
    // A positive code such as colorDepthError is logged and passed on with its value, while -1
    // takes the plain error log.
    if (error > 0) return AddLogFormatUtf16WithError(error, u"QZライブラリの初期化処理失敗");
    if (error < 0) return AddErrorLogFormatUtf16(u"QZライブラリの初期化処理失敗");
    return AddLogFormatUtf16(u"QZライブラリの初期化処理終了");
}

int TerminateLibrary() {
    if (!started) return 0;
    const FunctionLockGuard guard;
    return TerminateLibraryUnlocked();
}

int TerminateLibraryUnlocked() {
    if (!started) return 0;
    EndServices();
    DumpLibMemory();
    CloseLogFile();
    TerminateLibMemory();
    // Comes last, because the teardown before it calls Windows through this table.
    return ReleaseWinApiTable();
}

}  // namespace qz
