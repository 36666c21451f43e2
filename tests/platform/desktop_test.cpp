/*
 * Checks the desktop functions of the Windows layer against SDL underneath. Most tests make a
 * window, push SDL events at it, pump the queue and compare the messages that its procedure left
 * in `heard`; others ask SDL directly what a call has changed. `heard` is shared by the whole
 * program: MakeWindow empties it, and a test that causes messages before the ones it checks must
 * empty it again. Monitors, failures and answers to message boxes are set through win::testing.
 */
#include <gmock/gmock.h>

#include <array>
#include <cstring>
#include <string>
#include <vector>

#include "TestWindow.h"
#include "desktop.h"
#include "imm.h"
#include "kernel.h"
#include "shared_name.h"

namespace {

using namespace win;
using ::testing::ElementsAre;

TEST(Monitors, AnswerInTheModeThatWasSet) {
    win::testing::SetMonitors({{.area = {0, 0, 1920, 1080}}, {.area = {1920, 0, 3200, 1024}}});
    const HWND window = MakeWindow();
    std::vector<HMONITOR> monitors;
    EnumDisplayMonitors(
        nullptr, nullptr,
        [](HMONITOR monitor, HDC, RECT*, LPARAM list) -> BOOL {
            // The callback is a plain function and can't capture, so the list travels in the
            // LPARAM.
            reinterpret_cast<std::vector<HMONITOR>*>(list)->push_back(monitor);
            return true;
        },
        reinterpret_cast<LPARAM>(&monitors));
    ASSERT_EQ(monitors.size(), 2u);
    MONITORINFOEXW first, second;
    ASSERT_TRUE(GetMonitorInfoW(monitors[0], &first) && GetMonitorInfoW(monitors[1], &second));
    EXPECT_EQ(first.dwFlags, MONITORINFOF_PRIMARY);
    EXPECT_EQ(second.dwFlags, 0u);
    EXPECT_EQ(second.rcMonitor, (RECT{1920, 0, 3200, 1024}));

    // `dmFields` names the members that count.
    DEVMODEW mode{.dmFields = DM_PELSWIDTH | DM_PELSHEIGHT | DM_BITSPERPEL,
                  .dmBitsPerPel = 16,
                  .dmPelsWidth = 640,
                  .dmPelsHeight = 480};
    EXPECT_EQ(ChangeDisplaySettingsExW(second.szDevice, &mode, nullptr, CDS_FULLSCREEN, nullptr),
              DISP_CHANGE_SUCCESSFUL);
    GetMonitorInfoW(monitors[1], &second);
    // The monitor keeps its upper left corner and shrinks from there: 1920 + 640 = 2560.
    EXPECT_EQ(second.rcMonitor, (RECT{1920, 0, 2560, 480}));
    EXPECT_EQ(GetSystemMetrics(SM_CXSCREEN), 1920);

    heard.clear();
    EXPECT_EQ(ChangeDisplaySettingsW(&mode, CDS_FULLSCREEN), DISP_CHANGE_SUCCESSFUL);
    // The message comes during the call, without a Pump. It carries the depth and the new size.
    EXPECT_THAT(heard, ElementsAre(Message{WM_DISPLAYCHANGE, 16, MAKELPARAM(640, 480)}));
    EXPECT_EQ(GetSystemMetrics(SM_CXSCREEN), 640);

    // A monitor is plugged in. The first one keeps the mode that was chosen for it.
    heard.clear();
    SDL_Event plugged{.type = SDL_DISPLAYEVENT};
    SDL_PushEvent(&plugged);
    Pump();
    EXPECT_THAT(heard, ::testing::Contains(Message{WM_DISPLAYCHANGE, 16, MAKELPARAM(640, 480)}));

    // No mode is 641 wide, and the nearest one isn't taken instead.
    mode.dmPelsWidth = 641;
    EXPECT_EQ(ChangeDisplaySettingsW(&mode, CDS_FULLSCREEN), DISP_CHANGE_BADMODE);
    // Only the next call fails. The one after it goes through and, with no mode given, returns to
    // the 1920 the monitor began with.
    win::testing::FailCall("ChangeDisplaySettingsW");
    EXPECT_EQ(ChangeDisplaySettingsW(nullptr, 0), DISP_CHANGE_FAILED);
    EXPECT_EQ(ChangeDisplaySettingsW(nullptr, 0), DISP_CHANGE_SUCCESSFUL);
    EXPECT_EQ(GetSystemMetrics(SM_CXSCREEN), 1920);
    EXPECT_TRUE(DestroyWindow(window));
}

TEST(Monitors, HaveModesOfBothDepths) {
    win::testing::SetMonitors({{.area = {0, 0, 1024, 768}}});
    std::vector<std::array<DWORD, 3>> modes;
    DEVMODEW mode;
    // Counts up until the function returns false past the last mode.
    for (DWORD i = 0; EnumDisplaySettingsW(nullptr, i, &mode); ++i) {
        modes.push_back({mode.dmPelsWidth, mode.dmPelsHeight, mode.dmBitsPerPel});
    }
    using Values = std::array<DWORD, 3>;
    // Sizes ascend, each with 16 bits before 32, and end at the size of the monitor.
    EXPECT_THAT(modes, ElementsAre(Values{640, 480, 16}, Values{640, 480, 32}, Values{800, 600, 16},
                                   Values{800, 600, 32}, Values{1024, 768, 16}, Values{1024, 768, 32}));
}

TEST(Mouse, SpeaksInTheCoordinatesOfTheMode) {
    DEVMODEW mode{
        .dmFields = DM_PELSWIDTH | DM_PELSHEIGHT, .dmBitsPerPel = 32, .dmPelsWidth = 640, .dmPelsHeight = 360};
    // The monitor is given this mode, as a size it doesn't have would be refused.
    win::testing::SetMonitors({{.area = {0, 0, 1024, 768}, .modes = {mode}}});
    const HWND window = MakeWindow(WS_POPUP, {0, 0, 640, 360});
    ASSERT_EQ(ChangeDisplaySettingsW(&mode, CDS_FULLSCREEN), DISP_CHANGE_SUCCESSFUL);
    Pump();
    // Drops what the change of mode has sent, so the click can be counted alone.
    heard.clear();
    // The 16:9 picture is 576 high and stands 96 from the top.
    PushEvent(window, SDL_MOUSEBUTTONDOWN, [](SDL_Event& event) {
        event.button.button = SDL_BUTTON_RIGHT;
        event.button.state = SDL_PRESSED;
        event.button.x = 256;
        event.button.y = 96 + 144;
    });
    Pump();
    ASSERT_EQ(heard.size(), 3u);
    EXPECT_EQ(heard[0].message, WM_NCHITTEST);
    EXPECT_EQ(heard[1].message, WM_SETCURSOR);
    // 640 points are spread over 1024, a factor of 1.6: 256 / 1.6 = 160 and, below the black bar,
    // 144 / 1.6 = 90.
    EXPECT_EQ(heard[2], (Message{WM_RBUTTONDOWN, 0, MAKELPARAM(160, 90)}));
}

TEST(Mouse, OnlyTheLastOfManyMovesIsTold) {
    const HWND window = MakeWindow();
    for (const int x : {10, 20, 30}) PushEvent(window, SDL_MOUSEMOTION, [&](SDL_Event& event) { event.motion.x = x; });
    Pump();
    EXPECT_THAT(heard, ::testing::Contains(Message{WM_MOUSEMOVE, 0, MAKELPARAM(30, 0)}));
    // A hit test, a cursor message and one move. Three moves told one by one would give more.
    EXPECT_EQ(heard.size(), 3u);
}

TEST(Mouse, HidesWhileItsCountIsBelowZero) {
    MakeWindow();
    // The count starts at 0, and the cursor shows from 0 upwards.
    EXPECT_EQ(ShowCursor(false), -1);
    EXPECT_EQ(SDL_ShowCursor(SDL_QUERY), SDL_DISABLE);
    EXPECT_EQ(ShowCursor(true), 0);
    EXPECT_EQ(SDL_ShowCursor(SDL_QUERY), SDL_ENABLE);
    // No cursor at all hides it too, though the count is back at 0.
    SetCursor(nullptr);
    EXPECT_EQ(SDL_ShowCursor(SDL_QUERY), SDL_DISABLE);

    POINT position;
    SetCursorPos(300, 200);
    GetCursorPos(&position);
    EXPECT_EQ(position, (POINT{300, 200}));
}

TEST(Keyboard, CharactersFollowTheirKeys) {
    const HWND window = MakeWindow();
    WINNLSEnableIME(window, false);
    // Pushes what SDL sends for a key: the key itself, then its text if it has any.
    const auto press = [&](SDL_Scancode place, Uint16 modifiers, const char* text = "", bool repeats = false) {
        PushEvent(window, SDL_KEYDOWN, [&](SDL_Event& event) {
            event.key.state = SDL_PRESSED;
            event.key.repeat = repeats;
            event.key.keysym = {place, SDL_GetKeyFromScancode(place), modifiers, 0};
        });
        if (*text) PushEvent(window, SDL_TEXTINPUT, [&](SDL_Event& event) { std::strcpy(event.text.text, text); });
    };
    // Backspace gives its character again while it is held, but a held Return gives only the key.
    press(SDL_SCANCODE_BACKSPACE, 0, "", true);
    press(SDL_SCANCODE_RETURN, 0, "", true);
    press(SDL_SCANCODE_A, 0, "a");
    // Ctrl and a letter give its place in the alphabet: C is 3. SDL sends no text for it, so the
    // character has to come from the key.
    press(SDL_SCANCODE_C, KMOD_LCTRL);
    press(SDL_SCANCODE_RETURN, KMOD_LALT);
    // Left Alt swallows the text, as the key is a command. Right Alt is how many layouts reach
    // characters such as @, so there the text is kept.
    press(SDL_SCANCODE_A, KMOD_LALT, "a");
    press(SDL_SCANCODE_Q, KMOD_RALT, "@");
    press(SDL_SCANCODE_KP_7, 0, "あ");
    Pump();
    EXPECT_THAT(heard, ElementsAre(Message{WM_KEYDOWN, VK_BACK, 0}, Message{WM_CHAR, 8, 0},           //
                                   Message{WM_KEYDOWN, VK_RETURN, 0},                                 //
                                   Message{WM_KEYDOWN, 'A', 0}, Message{WM_CHAR, 'a', 0},             //
                                   Message{WM_KEYDOWN, 'C', 0}, Message{WM_CHAR, 3, 0},               //
                                   Message{WM_SYSKEYDOWN, VK_RETURN, 0}, Message{WM_SYSCHAR, 13, 0},  //
                                   Message{WM_SYSKEYDOWN, 'A', 0},                                    //
                                   Message{WM_SYSKEYDOWN, 'Q', 0}, Message{WM_CHAR, '@', 0},          //
                                   Message{WM_KEYDOWN, 0x67, 0}, Message{WM_CHAR, u'あ', 0}));
}

TEST(Keyboard, ShortcutsGoByPlaceWhereLettersAreNotLatin) {
    const HWND window = MakeWindow();
    WINNLSEnableIME(window, false);
    for (const Uint16 modifiers : {Uint16{KMOD_LCTRL}, Uint16{KMOD_LCTRL | KMOD_RALT}}) {
        PushEvent(window, SDL_KEYDOWN, [&](SDL_Event& event) {
            event.key.state = SDL_PRESSED;
            // The key stands where V does but types a Cyrillic letter. With Ctrl alone the place
            // decides: 'V', then character 22, and the text is dropped. With right Alt added the
            // text wins.
            event.key.keysym = {SDL_SCANCODE_V, u'м', modifiers, 0};
        });
        PushEvent(window, SDL_TEXTINPUT, [&](SDL_Event& event) { std::strcpy(event.text.text, "м"); });
    }
    Pump();
    EXPECT_THAT(heard, ElementsAre(Message{WM_KEYDOWN, 'V', 0}, Message{WM_CHAR, 22, 0},  //
                                   Message{WM_KEYDOWN, 'V', 0}, Message{WM_CHAR, u'м', 0}));
}

TEST(Keyboard, KeysCountAsReleasedWhenACompositionBegins) {
    const HWND window = MakeWindow();
    // Presses Z, sets the composition and tells whether Z still counts as held. The calls below
    // build on each other.
    const auto isHeldAfter = [&](const char* composition) {
        PushEvent(window, SDL_KEYDOWN, [](SDL_Event& event) {
            event.key.state = SDL_PRESSED;
            event.key.keysym.scancode = SDL_SCANCODE_Z;
        });
        PushEvent(window, SDL_TEXTEDITING, [&](SDL_Event& event) { std::strcpy(event.edit.text, composition); });
        Pump();
        BYTE keys[256];
        GetKeyboardState(keys);
        return keys['Z'] != 0;
    };
    // An empty composition is none, so the key stays down.
    EXPECT_TRUE(isHeldAfter(""));
    EXPECT_FALSE(isHeldAfter("k"));
    // The composition began with "k" and only changes here, so a key pressed since isn't released.
    EXPECT_TRUE(isHeldAfter("か"));
}

TEST(Touch, ReportsPointsOnTheScreen) {
    const HWND window = MakeWindow();
    RegisterTouchWindow(window, 0);
    TOUCHINPUT point;
    reaction = [&](UINT message, WPARAM count, LPARAM report) {
        if (message != WM_TOUCH) return;
        EXPECT_EQ(count, 1u);
        // The report holds one point. Asking for two must fail, before the missing buffer is
        // touched.
        EXPECT_FALSE(GetTouchInputInfo(reinterpret_cast<HTOUCHINPUT>(report), 2, nullptr, sizeof point));
        EXPECT_TRUE(GetTouchInputInfo(reinterpret_cast<HTOUCHINPUT>(report), 1, &point, sizeof point));
    };
    // Built by hand, since a finger event keeps its window in another place than the one PushEvent
    // fills.
    SDL_Event event = {};
    event.tfinger.type = SDL_FINGERDOWN;
    event.tfinger.windowID = SDL_GetWindowID(win::testing::NativeWindow(window));
    event.tfinger.fingerId = 5;
    event.tfinger.x = 0.5F;
    event.tfinger.y = 0.25F;
    SDL_PushEvent(&event);
    Pump();
    // In hundredths of a pixel on the screen: the client area starts at 100, 100, so 100 + 0.5 *
    // 640 = 420 and 100 + 0.25 * 480 = 220.
    EXPECT_EQ((POINT{point.x, point.y}), (POINT{42000, 22000}));
    EXPECT_EQ(point.dwID, 5u);
    EXPECT_EQ(point.dwFlags, TOUCHEVENTF_DOWN);
}

TEST(Clipboard, KeepsTextAndOpensOnce) {
    const HWND window = MakeWindow();
    ASSERT_TRUE(OpenClipboard(window));
    EXPECT_FALSE(OpenClipboard(window));
    EmptyClipboard();
    EXPECT_FALSE(IsClipboardFormatAvailable(CF_UNICODETEXT));
    const std::u16string text = u"言葉 𠮷";
    // One more unit for the final zero, and two bytes for each. The last character takes two
    // units, so the block has (5 + 1) * 2 = 12 bytes.
    const HGLOBAL block = GlobalAlloc(0, (text.size() + 1) * 2);
    std::memcpy(GlobalLock(block), text.c_str(), (text.size() + 1) * 2);
    // From here on the block belongs to the clipboard, so the test doesn't free it.
    EXPECT_EQ(SetClipboardData(CF_UNICODETEXT, block), block);
    CloseClipboard();

    ASSERT_TRUE(OpenClipboard(window));
    const HANDLE data = GetClipboardData(CF_UNICODETEXT);
    ASSERT_TRUE(data);
    // The handle can be read as a pointer because memory allocated with flags of 0 is fixed.
    EXPECT_EQ(std::u16string(static_cast<const char16_t*>(data)), text);
    EXPECT_EQ(GlobalSize(data), (text.size() + 1) * 2);
    CloseClipboard();
    // The data can be had only while the clipboard is open.
    EXPECT_FALSE(GetClipboardData(CF_UNICODETEXT));
}

TEST(ScreenSaver, IsTheUsersUntilAProgramSwitchesIt) {
    MakeWindow();
    // SDL switches the screen saver off by default, so this shows that the layer leaves it on.
    EXPECT_TRUE(SDL_IsScreenSaverEnabled());
    SystemParametersInfoW(SPI_SETSCREENSAVEACTIVE, false, nullptr, SPIF_SENDCHANGE);
    EXPECT_FALSE(SDL_IsScreenSaverEnabled());
    SystemParametersInfoW(SPI_SETSCREENSAVEACTIVE, true, nullptr, SPIF_SENDCHANGE);
    EXPECT_TRUE(SDL_IsScreenSaverEnabled());
}

TEST(SharedName, IsHeldByOneAtATime) {
    EXPECT_FALSE(SharedName::IsHeld(u"a/b"));
    {
        const SharedName name(u"a/b");
        EXPECT_TRUE(SharedName::IsHeld(u"a/b"));
        EXPECT_FALSE(SharedName::IsHeld(u"a/c"));
        { const SharedName late(u"a/b"); }
        // The second holder came too late and never had the name, so its end must not release it.
        EXPECT_TRUE(SharedName::IsHeld(u"a/b"));
    }
    EXPECT_FALSE(SharedName::IsHeld(u"a/b"));

    // Without a usable folder for the session the name must still be held and found.
    setenv("XDG_RUNTIME_DIR", "/none", true);  // as in many containers
    const SharedName name(u"a/b");
    EXPECT_TRUE(SharedName::IsHeld(u"a/b"));
    unsetenv("XDG_RUNTIME_DIR");
}

TEST(MessageBox, IsAnsweredByATest) {
    // The answer is set before the box opens, and the box keeps its text for the test to take.
    win::testing::AnswerMessageBoxes(IDNO);
    EXPECT_EQ(MessageBoxW(nullptr, u"Really?", u"Title", MB_YESNO), IDNO);
    EXPECT_THAT(win::testing::TakeMessageBoxes(), ElementsAre(u"Really?"));
}

TEST(MessageBox, BreaksLinesThatAreTooLongForASmallScreen) {
    // A line holds 72 narrow characters, or 36 wide ones that count double, so `full` and `kanji`
    // each fill one exactly.
    const std::u16string half(36, u'a'), kanji(36, u'漢'), full = half + half;
    const std::pair<std::u16string, std::u16string> cases[] = {
        {u"", u""},
        {full + u"\r\n\n" + full, full + u"\r\n\n" + full},
        {half + u" " + half + u" b\nc", half + u" \n" + half + u" b\nc"},
        {u"a " + full + full, u"a " + full.substr(2) + u"\n" + full + u"\naa"},
        {kanji + u"字。", kanji + u"\n字。"},
    };
    for (const auto& [text, broken] : cases) EXPECT_EQ(BreakLongLines(text), broken);
}

}  // namespace
