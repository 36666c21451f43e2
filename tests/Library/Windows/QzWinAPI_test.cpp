/*
 * Tests the table of system functions that WinApi loads on first use, and the Win... functions for
 * text, registry, shortcut keys and COM objects. Hidden modules and functions show how the table
 * copes with an older system; since it is kept once loaded, it has to be released before such a
 * change shows. The last two tests start the library and put hooks or replacements in place to see
 * what passes through them.
 */
#include "QzWinAPI.h"

#include <gtest/gtest.h>

#include "LibraryTest.h"
#include "QzASyncLoad.h"
#include "QzGraphicsTypes.h"
#include "QzWindowState.h"
#include "ddraw.h"
#include "testing_registry.h"

namespace {

using namespace qz;

TEST(WinApi, LoadsOnFirstUseAndAgainAfterItsRelease) {
    // Holds as long as nothing in the process has used the table before this test.
    EXPECT_FALSE(winApiTableLoaded);
    ASSERT_TRUE(WinApi().Sleep);
    EXPECT_EQ(WinApi().GetCurrentThreadId(), win::GetCurrentThreadId());

    EXPECT_EQ(ReleaseWinApiTable(), 0);
    // Releasing a table that is already empty succeeds too.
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
    // Lacking this one wide function is enough to turn UseWideApi off for the program.
    win::testing::HideFunction("GetCurrentDirectoryW");
    LoadWinApiTable();
    EXPECT_FALSE(UseWideApi);
}

TEST(WinApi, FindsEverythingThatIsListed) {
// The list is included with macros that turn each function into a check of its slot. Modules
// expand to nothing, and text functions are looked up in their wide form, with W added.
#define MODULE(name)
#define FUNCTION(name) EXPECT_TRUE(WinApi().name) << #name;
#define TEXT_FUNCTION(name) FUNCTION(name##W)
#include "QzWinAPI.def"
}

TEST(WinApi, CopiesAndComparesTexts) {
    char16_t text[8];
    EXPECT_EQ(WinLstrlen(WinLstrcpy(text, u"harbour")), 7);
    // The 4 includes the terminating zero, so three characters are copied.
    EXPECT_EQ(WinLstrcmp(WinLstrcpyn(text, u"cape", 4), u"cap"), 0);
    // The shorter text sorts first, and a null pointer sorts before any text.
    EXPECT_EQ(WinLstrcmp(text, u"cape"), -1);
    EXPECT_EQ(WinLstrcmp(text, nullptr), 1);

    std::u16string mixed = u"@AZ[aÄЖ漢XY";
    // Nine characters reach up to the X, so the Y after them must stay as it is.
    EXPECT_EQ(WinCharLowerBuff(mixed.data(), 9), 9u);
    EXPECT_EQ(mixed, u"@az[aäж漢xY");
}

TEST(WinApi, ReadsANumberOfAProperty) {
    int64_t number = 0;
    EXPECT_EQ(WinApi().PropVariantToInt64({.vt = win::VT_I8, .hVal = -7}, &number), win::S_OK);
    EXPECT_EQ(number, -7);
    // The same bits read as unsigned are far above the largest int64_t, so the conversion must
    // fail instead of giving -7.
    EXPECT_NE(WinApi().PropVariantToInt64({.vt = win::VT_UI8, .hVal = -7}, &number), win::S_OK);
}

TEST(WinApi, ReadsTheRegistry) {
    using namespace win;
    HKEY drivers, driver;
    EXPECT_EQ(WinRegOpenKey(HKEY_LOCAL_MACHINE, u"software\\drivers", &drivers), ERROR_FILE_NOT_FOUND);
    // The failed open has to leave something in drivers that is refused as a handle.
    EXPECT_EQ(WinRegEnumKey(drivers, 0, nullptr, 0), ERROR_INVALID_HANDLE);
    win::testing::SetRegistryValue(HKEY_LOCAL_MACHINE, u"Software\\Drivers\\Organ", u"Place", u"loft");
    win::testing::SetRegistryValue(HKEY_LOCAL_MACHINE, u"Software\\Drivers\\bell", u"", u"tower");
    EXPECT_EQ(WinRegOpenKey(HKEY_CLASSES_ROOT, u"software", &drivers), ERROR_FILE_NOT_FOUND);
    ASSERT_EQ(WinRegOpenKey(HKEY_LOCAL_MACHINE, u"software\\drivers", &drivers), ERROR_SUCCESS);

    char16_t text[6];
    EXPECT_EQ(WinRegEnumKey(drivers, 2, text, 6), ERROR_NO_MORE_ITEMS);
    // "Organ" needs six characters with its zero. It has index 1 because the keys are sorted
    // without regard to case; by plain character codes the capital O would come before the b.
    EXPECT_EQ(WinRegEnumKey(drivers, 1, text, 5), ERROR_MORE_DATA);
    ASSERT_EQ(WinRegEnumKey(drivers, 1, text, 6), ERROR_SUCCESS);
    EXPECT_EQ(std::u16string(text), u"Organ");
    ASSERT_EQ(WinRegOpenKeyEx(drivers, text, 0, KEY_READ, &driver), ERROR_SUCCESS);

    // "loft" takes 10 bytes with its zero, so 9 is one too few. The failed query writes the needed
    // 10 into size, which is why the same query then succeeds.
    DWORD type = 0, size = 9;
    const auto query = [&](const char16_t* name) {
        return WinRegQueryValueEx(driver, name, nullptr, &type, reinterpret_cast<BYTE*>(text), &size);
    };
    EXPECT_EQ(query(nullptr), ERROR_FILE_NOT_FOUND);
    EXPECT_EQ(query(u"place"), ERROR_MORE_DATA);
    EXPECT_EQ(size, 10u);
    EXPECT_EQ(query(u"place"), ERROR_SUCCESS);
    EXPECT_EQ(std::u16string(text), u"loft");
    EXPECT_EQ(type, REG_SZ);
    EXPECT_EQ(RegCloseKey(driver), ERROR_SUCCESS);
}

TEST_F(LibraryTest, TurnsShortcutKeysIntoCommands) {
    ASSERT_EQ(InitializeLibrary(), 0);
    static int command = 0;
    // Notes the command and returns no result, so that the message is handled as usual afterwards.
    SetWindowMessageHook([](win::HWND, unsigned message, win::WPARAM wParam, win::LPARAM) {
        if (message == win::WM_COMMAND) command = win::LOWORD(wParam);
        return std::optional<win::LRESULT>();
    });
    // VK_F4 and 's' are both 0x73, so the kind of key must be compared as well, or F4 would give
    // command 1.
    const win::ACCEL keys[] = {{0, 's', 1}, {win::FVIRTKEY, win::VK_F4, 2}};  // both have the same number
    const win::HACCEL table = win::CreateAcceleratorTableW(keys, 2);
    win::MSG key = {GetMainWindowHandle(), win::WM_KEYDOWN, win::VK_F4}, other = {key.hwnd, win::WM_CHAR, 'x'};
    EXPECT_EQ(WinTranslateAccelerator(key.hwnd, nullptr, &key), 0);
    EXPECT_EQ(WinTranslateAccelerator(key.hwnd, table, &other), 0);
    EXPECT_EQ(WinTranslateAccelerator(key.hwnd, table, &key), 1);
    EXPECT_EQ(command, 2);

    command = 0;
    // From here the pump itself must translate the posted key.
    SetShortcutKeys(table);
    WinPostMessage(key.hwnd, key.message, key.wParam, 0);
    PumpWindowMessages();
    EXPECT_EQ(command, 2);
    // The library must let go of the table before it is destroyed.
    SetShortcutKeys(nullptr);
    win::DestroyAcceleratorTable(table);
}

TEST_F(LibraryTest, MakesTheObjectsOfALoadOnTheMainThread) {
    ASSERT_EQ(InitializeLibrary(), 0);
    static std::atomic<int> madeOnMainThread = 0;
    // Counts the calls that come from the main thread and passes them on to the real function.
    winApiTable.CoCreateInstance = [](auto& classId, auto* outer, auto context, auto& interfaceId, void** object) {
        madeOnMainThread += IsMainThread();
        return win::CoCreateInstance(classId, outer, context, interfaceId, object);
    };
    const auto create = [] {
        void* object = nullptr;
        EXPECT_EQ(WinCoCreateInstance(win::CLSID_DirectDraw7, nullptr, 1, win::IID_IDirectDraw7, &object), win::S_OK);
        return static_cast<int>(static_cast<win::IDirectDraw7*>(object)->Release());
    };
    // Called directly on the main thread, this gives the first of the two counts expected below.
    create();
    const int handle = NewHandle(HandleType::SoftImage);
    // The job asks for its object from the loading side, and the pump in the loop lets the main
    // thread make it. Waiting without pumping could leave the job stuck.
    AddAsyncLoadJob(handle, create);
    while (IsHandleAsyncLoading(handle)) PumpWindowMessages();
    EXPECT_EQ(madeOnMainThread, 2);
}

}  // namespace
