#include "QzWinAPI.h"

#include <gtest/gtest.h>

#include "LibraryTest.h"
#include "QzASyncLoad.h"
#include "QzGraphicsTypes.h"
#include "ddraw.h"

namespace {

using namespace qz;

TEST(WinApi, LoadsOnFirstUseAndAgainAfterItsRelease) {
    EXPECT_FALSE(winApiTableLoaded);
    ASSERT_TRUE(WinApi().Sleep);
    EXPECT_EQ(WinApi().GetCurrentThreadId(), win::GetCurrentThreadId());

    EXPECT_EQ(ReleaseWinApiTable(), 0);
    EXPECT_EQ(ReleaseWinApiTable(), 0);
    EXPECT_FALSE(winApiTable.Sleep);
    EXPECT_TRUE(UseWideApi);
    EXPECT_TRUE(WinApi().Sleep);
}

TEST(WinApi, LeavesASlotNullForWhatTheSystemLacks) {
    win::testing::HideModule("SHCORE.dll");
    win::testing::HideFunction("Sleep");
    EXPECT_FALSE(WinApi().SetProcessDpiAwareness);
    EXPECT_FALSE(WinApi().Sleep);
    EXPECT_TRUE(WinApi().CloseHandle);

    ReleaseWinApiTable();
    win::testing::HideFunction("GetCurrentDirectoryW");
    LoadWinApiTable();
    EXPECT_FALSE(UseWideApi);
}

TEST(WinApi, FindsEverythingThatIsListed) {
#define MODULE(name)
#define FUNCTION(name) EXPECT_TRUE(WinApi().name) << #name;
#define TEXT_FUNCTION(name) FUNCTION(name##W)
#include "QzWinAPI.def"
}

TEST(WinApi, CopiesAndComparesTexts) {
    char16_t text[8];
    EXPECT_EQ(WinLstrlen(WinLstrcpy(text, u"harbour")), 7);
    EXPECT_EQ(WinLstrcmp(WinLstrcpyn(text, u"cape", 4), u"cap"), 0);
    EXPECT_EQ(WinLstrcmp(text, u"cape"), -1);
    EXPECT_EQ(WinLstrcmp(text, nullptr), 1);
}

TEST_F(LibraryTest, TurnsShortcutKeysIntoCommands) {
    ASSERT_EQ(InitializeLibrary(), 0);
    static int command = 0;
    SetWindowMessageHook([](win::HWND, unsigned message, win::WPARAM wParam, win::LPARAM) {
        if (message == win::WM_COMMAND) command = win::LOWORD(wParam);
        return std::optional<win::LRESULT>();
    });
    const win::ACCEL keys[] = {{0, 's', 1}, {win::FVIRTKEY, win::VK_F4, 2}};  // both have the same number
    const win::HACCEL table = win::CreateAcceleratorTableW(keys, 2);
    win::MSG key = {GetMainWindowHandle(), win::WM_KEYDOWN, win::VK_F4}, other = {key.hwnd, win::WM_CHAR, 'x'};
    EXPECT_EQ(WinTranslateAccelerator(key.hwnd, nullptr, &key), 0);
    EXPECT_EQ(WinTranslateAccelerator(key.hwnd, table, &other), 0);
    EXPECT_EQ(WinTranslateAccelerator(key.hwnd, table, &key), 1);
    EXPECT_EQ(command, 2);
    win::DestroyAcceleratorTable(table);
}

TEST_F(LibraryTest, MakesTheObjectsOfALoadOnTheMainThread) {
    ASSERT_EQ(InitializeLibrary(), 0);
    static std::atomic<int> madeOnMainThread = 0;
    winApiTable.CoCreateInstance = [](auto& classId, auto* outer, auto context, auto& interfaceId, void** object) {
        madeOnMainThread += IsMainThread();
        return win::CoCreateInstance(classId, outer, context, interfaceId, object);
    };
    const auto create = [] {
        void* object = nullptr;
        EXPECT_EQ(WinCoCreateInstance(win::CLSID_DirectDraw7, nullptr, 1, win::IID_IDirectDraw7, &object), win::S_OK);
        return static_cast<int>(static_cast<win::IDirectDraw7*>(object)->Release());
    };
    create();
    const int handle = NewHandle(HandleType::SoftImage);
    AddAsyncLoadJob(handle, create);
    while (IsHandleAsyncLoading(handle)) PumpWindowMessages();
    EXPECT_EQ(madeOnMainThread, 2);
}

}  // namespace
