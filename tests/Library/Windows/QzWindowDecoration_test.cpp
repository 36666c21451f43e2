#include <gmock/gmock.h>

#include <cstring>

#include "../Graphics/RecordingBackEnd.h"
#include "LibraryTest.h"
#include "Player.h"
#include "QzInput.h"
#include "QzMenuBar.h"
#include "QzRect.h"
#include "QzToolbar.h"
#include "QzWindowShape.h"
#include "QzWindowState.h"
#include "StoredPicture.h"

// Toolbar, menu bar, region and layered window.
namespace {

using namespace qz;
using testing::ElementsAre;
using testing::HasSubstr;

constexpr uint32_t black = 0xFF000000, red = 0xFFFF0000, clear = 0;

class DecorationTest : public LibraryTest {
protected:
    DecorationTest() { win::testing::SetMonitors({{.area = {0, 0, 1920, 1080}}}); }

    static RECT Client() { return GetClientArea().onScreen; }
    static SIZE ClientSize() { return {Width(Client()), Height(Client())}; }
    static void ShowRedScreen() {
        SelectDrawTarget(backScreen);
        DrawRectangle(0, 0, 640, 480, PackScreenColor(255, 0, 0), true);
        PresentBackScreen();
    }
    static uint32_t Shown(int x, int y) {
        const auto picture = win::testing::ReadWindow(GetMainWindowHandle());
        return picture.pixels.at(y * picture.size.cx + x);
    }
    static void WriteButtons(const char* name, int height) {
        WritePicture(name, PaintPicture(48, height, [](int, int) { return red; }));
    }
    static void AddItem(win::HMENU menu, int command, std::u16string text, win::HMENU submenu = nullptr) {
        const win::MENUITEMINFOW item = {.fType = text.empty() ? win::MFT_SEPARATOR : 0,
                                         .wID = win::UINT(command),
                                         .hSubMenu = submenu,
                                         .dwTypeData = text.data()};
        win::InsertMenuItemW(menu, UINT32_MAX, true, &item);
    }
    static void StartFittedFullScreen() {
        ChangeWindowMode(false);
        SetFullScreenFitMode(FullScreenFit::Exact);
        ASSERT_EQ(InitializeLibrary(), 0);
    }
    static void PointAt(int y) {
        SetMousePosition(100, y);
        PumpWindowMessages();
    }
};

TEST_F(DecorationTest, PutsThePictureBelowTheToolbar) {
    SetWindowResizable(true, true);
    ASSERT_EQ(InitializeLibrary(), 0);
    WriteButtons("small.png", 15);
    WriteButtons("large.png", 27);
    ASSERT_EQ(BuildToolbar("small.png", 3), 0);
    EXPECT_EQ(GetToolbarWindowHeight(), 28);
    EXPECT_EQ(windowSettings.styleMode, 6u);
    ASSERT_EQ(BuildToolbar("large.png", 3), 0);
    EXPECT_EQ(ClientSize(), (SIZE{640, 520}));
    ShowRedScreen();
    EXPECT_THAT((std::array{Shown(0, 39), Shown(0, 40), Shown(639, 519)}), ElementsAre(black, red, red));
    EXPECT_EQ(ScreenToDrawCoordinates({Client().left + 5, Client().top + 47}), (POINT{5, 7}));
    for (const int y : {39, 40}) {
        win::SetCursorPos(Client().left, Client().top + y);
        EXPECT_EQ(IsCursorInClientArea(), y == 40);
    }

    RECT outer;
    win::GetWindowRect(GetMainWindowHandle(), &outer);
    outer.bottom += 240;
    HandleSizingMessage(win::WMSZ_BOTTOM, outer);
    EXPECT_EQ(GetWindowScale(), 1.5);
    OnWindowSized();
    win::GetWindowRect(toolbar.window, &outer);
    EXPECT_EQ(outer, (RECT{Client().left, Client().top, Client().left + 960, Client().top + 40}));

    EXPECT_EQ(BuildToolbar(nullptr, 0), 0);
    EXPECT_EQ(ClientSize(), (SIZE{960, 720}));
    EXPECT_EQ(RemoveToolbarButtons(), -1);
}

TEST_F(DecorationTest, NotesTheToolbarButtonThatIsClicked) {
    ASSERT_EQ(InitializeLibrary(), 0);
    WriteButtons("buttons.png", 15);
    BuildToolbar("buttons.png", 3);
    toolbar.buttons = {{.id = 4}, {.id = 5, .kind = ToolbarButton::Separator}, {.id = 5}};
    const win::TBBUTTON buttons[] = {{.idCommand = 1284}, {.fsStyle = win::TBSTYLE_SEP}, {.idCommand = 1285}};
    win::SendMessageW(toolbar.window, win::TB_ADDBUTTONSW, 3, reinterpret_cast<win::LPARAM>(buttons));
    EXPECT_EQ(FindToolbarButton(5), 2);
    EXPECT_EQ(FindToolbarButton(6), -1);
    for (const POINT click : {POINT{5, 30}, POINT{40, 10}}) {  // the first is below the bar
        player::Push(SDL_MOUSEBUTTONUP, {.button = {.button = SDL_BUTTON_LEFT, .x = click.x, .y = click.y}});
        PumpWindowMessages();
    }
    EXPECT_FALSE(toolbar.buttons[0].clicked);
    EXPECT_TRUE(toolbar.buttons[2].clicked);
    EXPECT_EQ(RemoveToolbarButtons(), 0);
    EXPECT_EQ(win::SendMessageW(toolbar.window, win::TB_BUTTONCOUNT, 0, 0), 0);

    player::Push(SDL_WINDOWEVENT, {.window = {.event = SDL_WINDOWEVENT_CLOSE}});
    EXPECT_EQ(PumpWindowMessages(), -1);
    EXPECT_FALSE(win::FindWindowW(win::TOOLBARCLASSNAMEW, nullptr));
}

TEST_F(DecorationTest, BuildsAToolbarOfAResourceOrSaysWhyNot) {
    ASSERT_EQ(InitializeLibrary(), 0);
    const win::BITMAPINFOHEADER header = {.biWidth = 8, .biHeight = 3, .biBitCount = 4};
    std::vector<uint8_t> bitmap(sizeof header + 16 * 4 + 3 * 4, 0x11);
    std::memcpy(bitmap.data(), &header, sizeof header);
    win::testing::AddResource(win::RT_BITMAP, 1, bitmap);
    bitmap.pop_back();
    win::testing::AddResource(win::RT_BITMAP, 2, bitmap);

    EXPECT_EQ(BuildToolbar(nullptr, 0, 1), -1) << "no buttons";
    EXPECT_EQ(BuildToolbar(nullptr, 2, 2), -1) << "cut short";
    EXPECT_EQ(BuildToolbar(nullptr, 2, 3), -1);
    EXPECT_EQ(BuildToolbar("none.png", 2), -1);
    EXPECT_THAT(Read("Log.txt"), HasSubstr("ツールバーのボタン用のビットマップファイルの読み込みに失敗しました"));
    win::testing::FailCall("CreateWindowExW");
    EXPECT_EQ(BuildToolbar(nullptr, 2, 1), -1);
    EXPECT_THAT(Read("Log.txt"), HasSubstr("ツールバーウインドウの作成に失敗しました"));
    EXPECT_EQ(GetToolbarWindowHeight(), 0);
    EXPECT_EQ(BuildToolbar(nullptr, 2, 1), 0);
    EXPECT_EQ(GetToolbarWindowHeight(), 16);

    TerminateLibrary();
    StartFittedFullScreen();
    EXPECT_EQ(BuildToolbar(nullptr, 2, 1), 0);
    EXPECT_EQ(GetToolbarWindowHeight(), 0);
}

TEST_F(DecorationTest, MakesRoomForTheMenuBarWhereTheWindowStands) {
    ASSERT_EQ(InitializeLibrary(), 0);
    RequestWindowPosition(100, 100);
    const RECT plain = Client(), belowMenu = {plain.left, plain.top + 20, plain.right, plain.bottom + 20};
    win::testing::FailCall("CreateMenu");
    EXPECT_EQ(EnableMenuBar(true), -1);
    EXPECT_EQ(EnableMenuBar(true), 0);
    EXPECT_EQ(Client(), belowMenu);
    ShowMenuBar(false);
    EXPECT_EQ(Client(), plain);
    ShowMenuBar(true);
    EXPECT_EQ(Client(), belowMenu);
    EnableMenuBar(false);
    EXPECT_EQ(Client(), plain);

    EnableMenuBar(true);
    ChangeWindowMode(false);
    EXPECT_FALSE(menuBar.attached);
    ChangeWindowMode(true);
    EXPECT_TRUE(menuBar.attached);
    EXPECT_EQ(ClientSize(), (SIZE{640, 480}));
}

TEST_F(DecorationTest, ListsTheMenusItemsAndWhatIsChosen) {
    EnableMenuBar(true);
    const win::HMENU file = win::CreateMenu();
    AddItem(menuBar.menu, 1, u"ファイル", file);
    AddItem(file, 0, u"");
    AddItem(file, 2, std::u16string(200, u'x'));
    for (int command = 3; command < 140; ++command) AddItem(menuBar.menu, command, u"more");
    ASSERT_EQ(InitializeLibrary(), 0);

    ASSERT_EQ(menuBar.items.size(), 128u);
    EXPECT_EQ(menuBar.items[1].position, 1);
    std::string text;
    EXPECT_EQ(LookUpMenuItemText(1, text), 0);
    EXPECT_EQ(text, "ファイル");
    EXPECT_EQ(LookUpMenuItemText(2, text), 0);
    EXPECT_EQ(text, std::string(127, 'x'));
    EXPECT_EQ(LookUpMenuItemText(129, text), -1);

    for (int i = 0; i < 2; ++i) ASSERT_TRUE(win::testing::ChooseMenuItem(GetMainWindowHandle(), {0, 1}));
    PumpWindowMessages();
    EXPECT_THAT(menuBar.chosenCommands, ElementsAre(2));
    for (unsigned position = 1; position < 99; ++position)
        win::testing::ChooseMenuItem(GetMainWindowHandle(), {position});
    PumpWindowMessages();
    EXPECT_EQ(menuBar.chosenCommands.size(), 64u);

    EnableMenuBar(true);
    win::testing::FailCall("GetMenuItemInfoW", 2);
    EXPECT_EQ(CollectMenuItems(menuBar.menu), -1);
    TerminateLibrary();
    EXPECT_EQ(CollectMenuItems(file), -1) << "it went with the window";
}

TEST_F(DecorationTest, ShowsTheMenuBarOfAFullScreenWhileTheCursorIsNearIt) {
    StartFittedFullScreen();
    const auto isCursorShown = [] { return SDL_ShowCursor(SDL_QUERY) == SDL_ENABLE; };
    PointAt(200);
    while (win::ShowCursor(true) < 0) continue;
    win::SetCursor(win::LoadCursorW(nullptr, win::IDC_ARROW));
    ASSERT_TRUE(isCursorShown());
    AutoShowMenuBar();
    EXPECT_FALSE(isCursorShown());

    EnableMenuBar(true);
    for (const int y : {60, 59, 200}) {
        PointAt(y);
        EXPECT_EQ(menuBar.attached, y == 59);
    }
}

TEST_F(DecorationTest, LetsADevicesFullScreenShowTheMenuBar) {
    StartFittedFullScreen();
    const auto hit = [](int y) { return win::SendMessageW(GetMainWindowHandle(), win::WM_NCHITTEST, 0, y << 16); };
    EXPECT_EQ(hit(7), win::HTCLIENT);
    struct : RecordingBackEnd {
        void SetDeviceDialogBoxMode(bool on) override { switches += on ? '+' : '-'; }
        std::string switches;
    } device;
    graphicsSystem.api = GraphicsApi::Direct3D9;
    EXPECT_EQ(hit(7), win::HTMENU);
    EXPECT_EQ(hit(8), win::HTCLIENT);

    EnableMenuBar(true);
    PointAt(200);
    EXPECT_TRUE(menuBar.attached);
    for (const int y : {0, 1, 2, 3, 4, 5, 6, 100, 101}) {
        player::MoveMouse(100, y);
        PumpWindowMessages();
    }
    EXPECT_EQ(device.switches, "+++++-");
    graphicsSystem.api = GraphicsApi::Software;
}

TEST_F(DecorationTest, CutsTheWindowToWhatIsNotBlackInAPicture) {
    WritePicture("shape.png",
                 PaintPicture(5, 2, [](int x, int y) { return x == y + 1 ? black : black | 0xFF << x % 3 * 8; }));
    SelectWindowStyleMode(2);
    EXPECT_EQ(SetWindowRegionImage("shape.png"), 0);
    ASSERT_EQ(InitializeLibrary(), 0);
    EXPECT_EQ(SetWindowRegionImage("none.png"), -1);
    ShowRedScreen();
    const auto row = [](int y) { return std::array{Shown(0, y), Shown(1, y), Shown(2, y), Shown(4, y), Shown(5, y)}; };
    EXPECT_THAT(row(0), ElementsAre(red, clear, red, red, clear));
    EXPECT_THAT(row(1), ElementsAre(red, red, clear, red, clear));
    EXPECT_THAT(row(2), testing::Each(clear));

    EXPECT_EQ(SetWindowRegionImage(nullptr), 0);
    PumpWindowMessages();
    EXPECT_THAT(row(2), testing::Each(red));
}

TEST_F(DecorationTest, LetsTheDesktopThroughTheTransparentColour) {
    windowSettings.layering = WindowLayering::TransparentColor;
    // An early system does it by a colour key, a later one by alpha.
    for (const auto& [bits, major] : {std::pair{16, 5}, {32, 10}}) {
        win::testing::SetVersion(2, major, 0, 1, u"");
        RequestScreenMode(64, 48, bits, 0);
        ASSERT_EQ(InitializeLibrary(), 0);
        SetTransparentColor(255, 0, 255);
        ShowRedScreen();
        DrawRectangle(1, 47, 2, 48, PackScreenColor(255, 0, 255), true);
        PresentBackScreen();
        EXPECT_EQ(Shown(1, 47), clear) << bits;
        EXPECT_EQ(Shown(2, 47), bits == 16 ? 0xFFF80000 : red);
        TerminateLibrary();
    }
}

TEST_F(DecorationTest, ShowsAnImageByItsAlpha) {
    SelectWindowStyleMode(2);
    ASSERT_EQ(InitializeLibrary(), 0);
    BaseImage image;
    CreateBaseImageARGB8(3, 1, image);
    FillBaseImage(image, 100, 0, 0, 128);
    SetBaseImagePixel(image, 2, 0, 255, 255, 255, 0);
    const RECT part = {1, 0, 3, 1}, outside = {1, 0, 4, 1};
    EXPECT_EQ(UpdateLayeredWindowFromBackBuffer(image, &outside), -1);
    for (const bool premultiplied : {false, true}) {
        EXPECT_EQ(UpdateLayeredWindowFromBackBuffer(image, &part, nullptr, true, premultiplied), 0);
        EXPECT_EQ(Shown(0, 0), premultiplied ? 0xFF640000 : 0xFF320000);
        EXPECT_EQ(Shown(1, 0), clear);
    }

    SetTransparentColor(100, 0, 0);
    UpdateLayeredWindowFromBackBuffer(image, &part);
    EXPECT_THAT((std::array{Shown(0, 0), Shown(1, 0)}), ElementsAre(clear, 0xFFFFFFFF))
        << "without a look at its alpha";

    const win::BITMAPINFO info = {{.biWidth = 2, .biHeight = -1, .biBitCount = 32}};
    void* pixels;
    const win::HBITMAP bitmap = win::CreateDIBSection(nullptr, &info, 0, &pixels, nullptr, 0);
    static_cast<uint32_t*>(pixels)[1] = red;
    const win::HDC source = win::CreateCompatibleDC(nullptr);
    win::SelectObject(source, bitmap);
    EXPECT_EQ(UpdateLayeredWindowFromBackBuffer(image, nullptr, source), 0);
    EXPECT_THAT((std::array{Shown(0, 0), Shown(1, 0)}), ElementsAre(clear, red));
    win::DeleteDC(source);
    win::DeleteObject(bitmap);
}

}  // namespace
