#include "Program.h"

#include <SDL.h>
#include <gmock/gmock.h>

#include <csignal>

#include "ArchiveWriter.h"
#include "DataFile.h"
#include "DebugWindow.h"
#include "FontFile.h"
#include "Game_Map.h"
#include "Game_Player.h"
#include "Game_ScreenState.h"
#include "Game_Variables.h"
#include "IniSettings.h"
#include "ManagedScreen.h"
#include "Player.h"
#include "ProgramTest.h"
#include "QzFont.h"
#include "QzGraphics.h"
#include "QzSystem.h"
#include "QzWindow.h"
#include "ScreenMetrics.h"
#include "ScriptFlow.h"
#include "ScriptMap.h"
#include "ScriptPicture.h"
#include "ScriptSound.h"
#include "ScriptVariable.h"
#include "TextConvert.h"
#include "TextPanel.h"
#include "kernel.h"
#include "testing.h"
#include "user.h"

namespace {

using namespace script;
using namespace std::literals;
using testing::ElementsAre;
using testing::HasSubstr;
namespace fs = std::filesystem;

constexpr uint32_t grass = 0xFF208020;

TEST_F(ProgramTest, PlaysSavesEndsLoadsAndGoesOnAsItWas) {
    constexpr int ticks = 0, square = 1, rounds = 2, hasSave = 3, pageTicks = 4;
    game.changeable.types = {{"Bag", {{"Count", 0}}, {{{0}}}}};
    game.commonEvents.push_back({"Clock", CommonEventTrigger::AlwaysParallel, {}, Script{Add(V(ticks), 1), Wait(7)}});
    game.commonEvents.push_back({"Square",
                                 CommonEventTrigger::Called,
                                 {},
                                 Script{Repeat(CSelf(0), Add(CSelf(1), CSelf(0))), Return(CSelf(1))}});
    AddOpening({line::CheckSave{V(hasSave), 3}, If(V(hasSave), Is::Equal, 1, line::Load{3})});
    AddEvent(1, 0, 0, StartType::Parallel, {Wait(5), Add(V(pageTicks), 1)});
    AddEvent(0, 7, 5, StartType::ActionKey,
             {Call("Square", {12}, {}, V(square)), Set(Cdb(0, 0, 0), 9), SetText(S(0), "鍵"), Set(Self(2), 5),
              line::Transfer{.map = 1, .x = 2, .y = 3}, Wait(12),
              Repeat(40, {Add(V(rounds), 1), If(V(rounds), Is::Equal, 10, line::Save{3}), Wait(1)}), line::EndGame{}});
    const auto playToTheEnd = [] {
        EXPECT_FALSE(Frames(200));
        const std::tuple state(gameVariables.numbers, gameVariables.strings, gameVariables.eventSelves,
                               ReadVariable(Cdb(0, 0, 0)), gameMap.mapId, gamePlayer.x, gamePlayer.y);
        EXPECT_EQ(EndProgram(), 0);
        return state;
    };

    WriteAndStart();
    ASSERT_TRUE(Frames(5) && Hold(SDL_SCANCODE_RIGHT, 40) && Press(SDL_SCANCODE_RETURN));
    const auto first = playToTheEnd();
    EXPECT_THAT(std::get<0>(first)[0][square], 144);
    EXPECT_THAT(std::get<0>(first)[0][rounds], 40);
    EXPECT_GT(std::get<0>(first)[0][pageTicks], 5);

    ASSERT_TRUE(Start());
    EXPECT_EQ(playToTheEnd(), first);
}

TEST_F(ProgramTest, LoadsASaveOfTheFrameOfATransferAndOneThatLoadsAnother) {
    game.commonEvents.push_back({"Autosave",
                                 CommonEventTrigger::Parallel,
                                 {{V(0), Comparison::Equal, 1}},
                                 Script{Set(V(0), 2), line::Save{1}}});
    const Script loaded = If(Sys(24), Is::Equal, 1, {line::Load{1}, line::Save{9}});
    AddOpening({line::Save{0}, loaded, Set(V(0), 1), line::Transfer{.map = 1}, line::QueryMap{V(3), 0},
                If(Sys(24), Is::Equal, 0, line::Load{0})});
    WriteAndStart();
    ASSERT_TRUE(Frames(20));
    EXPECT_EQ(ReadVariable(Sys(25)), 1);
    EXPECT_EQ(gameMap.mapId, 1);
    EXPECT_EQ(ReadVariable(V(3)), 1) << "The script goes on when the transfer is over";
    EXPECT_FALSE(fs::exists("Save/SaveData09.sav"));
}

TEST_F(ProgramTest, SystemVariablesChangeTheWindowAndTheBackdrops) {
    game.basic.screenWidth = game.basic.screenHeight = 64;
    game.maps[0].layers[0].assign(20 * 15, emptyTile);
    for (const char* name : {"Red.png", "Blue.png"}) game.AddSystemRow(systemType::panoramas, {name});
    WritePicture("Data/Red.png", PaintPicture(64, 64, [](int, int) { return 0xFFFF0000; }));
    WritePicture("Data/Blue.png", PaintPicture(64, 64, [](int, int) { return 0xFF0000FF; }));
    WriteAndStart();
    const struct {
        int variable, value;
        uint32_t strongChannels;
        bool windowed;
    } steps[] = {{66, 0, 0x800000, true},  {115, 300, 0x800000, true}, {116, 1, 0x800000, false},
                 {61, 1, 0x000080, false}, {116, 0, 0x000080, true},   {61, -1, 0x800000, true}};
    for (const auto& [variable, value, strongChannels, windowed] : steps) {
        SCOPED_TRACE(testing::Message() << variable << " = " << value);
        ASSERT_TRUE(Frames(3));
        WriteVariable(Sys(variable), value);
        ASSERT_TRUE(Frames(7));  // a change of mode takes time, for which up to five frames in a row are skipped
        EXPECT_EQ(ReadVariable(Sys(variable)), value);
        EXPECT_EQ(TakePicture().At(0, 0) & 0x808080, strongChannels);
        EXPECT_EQ(bool(qz::IsWindowedMode()), windowed);
    }
    EXPECT_EQ(win::testing::ReadWindow(qz::GetMainWindowHandle()).size.cx, 3 * 64);
}

TEST_F(ProgramTest, ReturnsToTheTitleWithNothingLeftOfTheGame) {
    game.changeable.types = {{"Bag", {{"Count", 0}}, {{{1}}}}};
    AddEvent(0, 5, 6, StartType::ActionKey,
             {Set(V(0), 1), Set(Cdb(0, 0, 0), 2), line::Transfer{.map = 1, .transition = 1}, Wait(30),
              line::ReturnToTitle{}});
    WriteAndStart();
    ASSERT_TRUE(Frames(5));
    const int graphs = qz::GetGraphHandleCount();
    const TestPicture title = TakePicture();
    for (const ResetReason reason : {ResetReason::Command, ResetReason::Key}) {
        ASSERT_TRUE(Hold(SDL_SCANCODE_DOWN, 20) && Press(SDL_SCANCODE_Z) && Frames(10));
        EXPECT_EQ(gameMap.mapId, 1);
        ASSERT_TRUE(reason == ResetReason::Key ? Press(SDL_SCANCODE_F12) && Frames(5) : Frames(40));
        EXPECT_EQ(runState.lastReset, reason);
        EXPECT_EQ(ReadVariable(V(0)), 0);
        EXPECT_EQ(ReadVariable(Cdb(0, 0, 0)), 1);
        EXPECT_EQ(qz::GetGraphHandleCount(), graphs);
        EXPECT_TRUE(TakePicture() == title);
    }
}

TEST_F(ProgramTest, SaysWhyADamagedGameDoesNotPlay) {
    const auto remove = [](const fs::path& file) { fs::remove_all(file); };
    const auto flipABit = [](const fs::path& file) {
        std::string bytes = Read(file);
        bytes[bytes.size() / 2] ^= 1;
        Write(file, bytes);
    };
    const auto makeForeign = [](const fs::path& file) { Write(file, "PK\3\4 something else"s); };
    const auto makeAMap = [](const fs::path& file) { Write(file, Read("Data/Maps/Sand.mps")); };
    // The checksum is right, and the fields end early.
    const auto cutShort = [](const fs::path& file) {
        const auto kind = static_cast<DataFileKind>(Read(file)[4]);
        Write(file, *PackDataFile(kind, [](SaveDataStream& stream) { stream.Skip(2); }));
    };
    const struct {
        const char* file;
        void (*damage)(const fs::path&);
        const char* message;
    } cases[] = {
        {"Data", remove, "data folder could not be found"},
        {"Data/BasicData/Game.dat", remove, "Cannot find data file Data/BasicData/Game.dat"},
        {"Data/BasicData/Game.dat", makeForeign, "Game.dat\r\n\r\nthe file does not begin with \"VORN\""},
        {"Data/BasicData/Game.dat", cutShort, "Data/BasicData/Game.dat\r\n\r\nthe fields end early, at byte 10"},
        {"Data/BasicData/Game.dat", makeAMap, "the file's kind letter must be 'G', and is 'M'"},
        {"Data/Pictures.vorn", makeForeign, "The archive Data/Pictures.vorn cannot be opened"},
        {"Data/BasicData/SysDataBase.dat", flipABit, "has been renamed"},
        {"Data/BasicData/DataBase.project", remove, "Cannot find database file"},
        {"Data/BasicData/CDataBase.dat", cutShort, "CDataBase.dat is corrupted"},
        {"Data/BasicData/CommonEvent.dat", remove, "common event file"},
        {"Data/BasicData/CommonEvent.dat", cutShort, "is broken"},
        {"Data/BasicData/TileSetData.dat", cutShort, "Failed to load"},
        {"Data/Maps/Grass.mps", remove, "Data/Maps/Grass.mps not present"},
        {"Data/Maps/Grass.mps", makeForeign, "is corrupted"},
        {"Data/Maps/Grass.mps", flipABit, "has been renamed"},
    };
    setenv("LC_ALL", "C", true);
    for (const auto& [file, damage, message] : cases) {
        SCOPED_TRACE(file + ": "s + message);
        WriteGame();
        damage(file);
        EXPECT_FALSE(Start() && Frames(3));
        EXPECT_EQ(EndProgram(), 1);
        EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr(message)));
        EXPECT_EQ(fs::remove(file + ".broken"s), damage == flipABit);
        fs::remove(file);
    }
}

TEST_F(ProgramTest, NamesThePlaceAndTheRuleOfAFaultInTheData) {
    AddOpening({Wait(1), Wait(123456)});
    AddEvent(0, 1, 1, StartType::ActionKey, Wait(1));
    game.maps[0].events[0].id = 7;
    game.user.types = {{"Items", {{"Price", 0}}, {{{654321}}}}};
    // Changes the byte that stands so far before a number, and mends the checksum.
    const auto patch = [](const char* file, int32_t number, size_t before, char value) {
        std::string bytes = Read(file);
        bytes.at(bytes.find(std::string(reinterpret_cast<const char*>(&number), 4)) - before) = value;
        Write(file, *PackDataFile(static_cast<DataFileKind>(bytes[4]), [&](SaveDataStream& stream) {
                  for (char byte : bytes.substr(8, bytes.size() - 12)) stream.Byte(byte);
              }));
    };
    const auto page = [this]() -> EventPage& { return game.maps[0].events[0].pages[0]; };
    const struct {
        std::function<void()> beforeWriting, afterWriting;
        const char* fault;
    } cases[] = {
        {{},
         [&] { patch("Data/BasicData/CommonEvent.dat", 123456, 9, 26); },
         "common event 1, line 2: Jump needs 1 texts"},
        {{},
         [&] { patch("Data/BasicData/CommonEvent.dat", 123456, 1, 1); },
         "common event 1, line 2: the count or length"},
        {{},
         [&] { patch("Data/BasicData/DataBase.dat", 654321, 1, 2); },
         "type 0, row 0, item 0: the kind of a value must be 0 to 1, and is 2"},
        {[&] { game.user.types[0].nameMode = DataNameMode{9}; }, {}, "type 0: the way its rows are named must be 0 to"},
        {[&] { game.commonEvents[1].conditions[0].comparison = Comparison{9}; },
         {},
         "common event 1, condition 0: the comparison"},
        {[&] { page().startType = StartType{5}; }, {}, "event 7, page 0: the way it starts must be 0 to 4, and is 5"},
        {[&] { game.maps[0].events.push_back({.id = 7}); }, {}, "two events have the id 7"},
        {[&] { game.maps[0].header.height = 0; }, {}, "the map's height must be 1 to"},
    };
    const GameData whole = game;
    setenv("LC_ALL", "C", true);
    for (const auto& [beforeWriting, afterWriting, fault] : cases) {
        game = whole;
        if (beforeWriting) beforeWriting();
        WriteGame();
        if (afterWriting) afterWriting();
        EXPECT_FALSE(Start() && Frames(3));
        EXPECT_EQ(EndProgram(), 1);
        EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr(fault)));
    }
}

TEST_F(ProgramTest, LeadsAnAuthorToTheMistakesOfAScript) {
    game.basic.fontNames[1] = "No Such Face";
    game.AddSystemRow(systemType::se, {"Hero.png"});
    AddEvent(0, 1, 1, StartType::ActionKey, {});
    game.maps[0].events[0].pages[0].graphicName = "Nobody.png";
    Script waitWithRoute = line::Wait{1};
    waitWithRoute.lines[0].route.steps = {{}};
    AddOpening({Repeat(2, Jump("nowhere")), Play(SoundType::Se, 0), Play(SoundType::Se, 5000), StartWalk(33, {}),
                Transfer(9, 0, 0), ShowImage(1, "Maps/Sand.mps"), Set(5, 1), waitWithRoute});
    WriteGame();
    ASSERT_TRUE(Start({.testPlay = true, .debugWindow = true}) && Frames(10));
    const std::string hints = GetDebugText();
    for (const char* hint :
         {"[No Such Face]", "[nowhere] to jump to  Location: [CommonEv 1 Line 2]", "Data/Hero.png is no sound",
          "no sound in row 5000", "no character 33", "The Wait carries a route"}) {
        EXPECT_THAT(hints, HasSubstr(hint));
        EXPECT_EQ(hints.find(hint), hints.rfind(hint));
    }
    EXPECT_THAT(TakeErrors(), testing::UnorderedElementsAre(
                                  HasSubstr("[Data/Nobody.png]\nMapEv 0"),
                                  testing::AllOf(HasSubstr("row 9"), HasSubstr("CommonEv 1 Line 7")),
                                  HasSubstr("\nData/Maps/Sand.mps is no image"), HasSubstr("no variable's ID > 5")));
    EXPECT_THAT(hints, Not(HasSubstr("autorun")));
    EndProgram();

    game.commonEvents.clear();
    WriteGame();
    ASSERT_TRUE(Start({.testPlay = true, .debugWindow = true}) && Frames(2));
    EXPECT_THAT(GetDebugText(), HasSubstr("no autorun common event"));
}

TEST_F(ProgramTest, TellsOfAStartThatFailed) {
    WriteGame();
    win::testing::FailCall("CreateWindowExW");
    EXPECT_FALSE(Start());
    EXPECT_EQ(EndProgram(), 1);
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("needs a screen")));
    EXPECT_THAT(Read("Game.ini"), HasSubstr("Start=0"));

    Write("Game.ini", "Start=1"s);
    const win::HANDLE otherPlayer = win::CreateMutexW(nullptr, true, Utf8ToWide(gameFolders.game).c_str());
    EXPECT_FALSE(Start());
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("already running")));
    EXPECT_EQ(Read("Game.ini"), "Start=1") << "it is the other one's";
    win::CloseHandle(otherPlayer);

    win::testing::FailCall("GetDiskFreeSpaceExW");
    EXPECT_TRUE(Start());
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("The last start of the game failed"), HasSubstr("disk space")));
}

TEST_F(ProgramTest, TakesItsWordsAndItsDataFromAnArchive) {
    const CommandLine line = ParseCommandLine({"what", "Use_Debug_Window", "-f", "Other", "Test_Of_Main", "-f"});
    ASSERT_EQ(line, (CommandLine{true, true, "Other/"}));
    AddOpening(line::DebugText{"Here we are"});
    WriteGame();
    Write("Data/Own.ttf", FontFile{.boxes = {{'A', 0, 0, 1, 1, 2}}}.Bytes());
    Write("Huge.ttf", FontFile{.name = u"Huge", .boxes = {{'A', 0, 0, 1, 1, 2}}}.Bytes());
    fs::resize_file("Huge.ttf", 257 << 20);
    packer::ArchiveWriter archive;
    for (const auto& entry : fs::recursive_directory_iterator("Data")) {
        if (!entry.is_regular_file()) continue;
        const std::string bytes = Read(entry);
        archive.Add(fs::relative(entry, "Data"), {bytes.begin(), bytes.end()});
    }
    Write("Other.vorn", archive.Write());
    fs::remove_all("Data");

    ASSERT_TRUE(Start(line) && Frames(5) && Press(SDL_SCANCODE_F3));
    EXPECT_EQ(TakePicture().At(0, 0), grass);
    EXPECT_TRUE(qz::CheckFontNameInstalled("Boxes"));
    EXPECT_FALSE(qz::CheckFontNameInstalled("Huge")) << "all fonts stay in memory";
    EXPECT_THAT(Read("DebugLog.txt"), HasSubstr("Here we are"));
    EXPECT_EQ(EndProgram(), 0);
    EXPECT_THAT(Read("Log.txt"), AllOf(HasSubstr("Left out: Huge.ttf"), HasSubstr("Alloc num:0\r\n")));
}

TEST_F(ProgramTest, PlaysAGameThatWasWrittenFromTheDocs) {
    ASSERT_EQ(std::system("python3 '" TEST_DATA "/../../../../docs/tiny_game.py' ."), 0);
    ASSERT_TRUE(Start() && Frames(5) && Hold(SDL_SCANCODE_DOWN, 20) && Press(SDL_SCANCODE_Z) && Frames(30));
    EXPECT_FALSE(Press(SDL_SCANCODE_Z) && Frames(5));
    EXPECT_EQ(EndProgram(), 0);
}

TEST_F(ProgramTest, NoFileBesideAPictureMakesItTransparent) {
    AddOpening({ShowShape(1, "<SQUARE>", 8, 8), Wait(5), ShowImage(2, "Grass.png")});
    WriteAndStart();
    ASSERT_TRUE(Frames(4));
    EXPECT_NE(TakePicture().At(0, 0), grass);
    qz::SaveDrawTargetToImageFileByName(8, 8, 16, 16, "Data/Grass.png", {});
    WritePicture("Data/Grass_a.png", PaintPicture(8, 8, [](int, int) { return 0xFF000000; }));
    ASSERT_TRUE(Frames(5));
    EXPECT_EQ(TakePicture().At(0, 0), grass);
}

TEST_F(ProgramTest, ShowsASmallGameDoubled) {
    game.basic.screenWidth = 320;
    game.basic.screenHeight = 240;
    game.basic.frameRate = 30;
    WriteAndStart();
    ASSERT_TRUE(Frames(30));
    EXPECT_EQ(TakePicture().At(639, 479), grass);
    EXPECT_EQ(ReadVariable(Sys(29)), 1);
}

TEST_F(ProgramTest, ShowsAnErrorUntilAKeyAndThenGoesOn) {
    AddOpening({Wait(2), line::Save{0}, Call(77), Set(V(0), 1), Wait(100), Call(78), Set(V(0), 2)});
    WriteGame();
    Write("Game_ErrorLog.txt", "of the run before"s);
    ASSERT_TRUE(Start({}, Errors::InTheBox));

    // No frame runs while a box stands, so the player acts from a timer: a key for the first, the window's button for
    // the second.
    static TestPicture box;
    static bool savedByThen = false;
    win::SetTimer(qz::GetMainWindowHandle(), 77, 500, [](win::HWND window, win::UINT, uintptr_t, win::DWORD) {
        if (TakePicture({0, 0, 1, 1}).At(0, 0) == grass) return;
        if (!box.pixels.empty()) return void(win::PostMessageW(window, win::WM_CLOSE, 0, 0));
        box = TakePicture({0, 0, 640, 120});
        savedByThen = fs::exists("Save/SaveData00.sav");
        SetKey(SDL_SCANCODE_Q, true);
    });
    ASSERT_TRUE(Frames(20));
    EXPECT_TRUE(LooksLike(box, TEST_DATA "/error-box.png", 40, 200));
    EXPECT_TRUE(savedByThen);
    EXPECT_EQ(ReadVariable(V(0)), 1);
    EXPECT_EQ(TakePicture().At(0, 0), grass);

    EXPECT_FALSE(Frames(200));
    EXPECT_EQ(EndProgram(), 0);
    const std::string log = Read("Game_ErrorLog.txt");
    EXPECT_THAT(log, testing::AllOf(HasSubstr("CommonEv 77"), HasSubstr("CommonEv 1"), HasSubstr("-----\r\n"),
                                    HasSubstr("CommonEv 78"), Not(HasSubstr("before"))));
}

TEST_F(ProgramTest, TakesAnAnsweredErrorOffTheScreenBeforeATransitionToo) {
    AddOpening({Wait(5), line::PrepareTransition{}, Call(77), Set(V(0), 1), Wait(999)});
    WriteGame();
    ASSERT_TRUE(Start({}, Errors::InTheBox));
    win::SetTimer(qz::GetMainWindowHandle(), 77, 500,
                  [](win::HWND, win::UINT, uintptr_t, win::DWORD) { SetKey(SDL_SCANCODE_Q, true); });
    ASSERT_TRUE(FramesUntil([] { return ReadVariable(V(0)) == 1; }));
    EXPECT_EQ(win::testing::ReadWindow(qz::GetMainWindowHandle()).pixels.at(0) & 0xFFFFFF, grass & 0xFFFFFF);
}

TEST_F(ProgramTest, HasWordsForAnErrorWhereNoFontCanBeMade) {
    OpenScreen();
    win::testing::FailCall("CreateFontW", 1, 100000);
    qz::ResetFonts();
    DrawTextPanel("Help!", qz::PackScreenColor(0, 0, 0), 255);
    EXPECT_THAT(TakePicture({0, 0, 64, 32}).pixels, testing::Contains(0xFFFFFFFF));
}

TEST_F(ProgramTest, EndsAsByItsButtonWhenItIsToldToOrItsTerminalGoes) {
    WriteGame();
    for (const int signal : {SIGINT, SIGTERM, SIGHUP}) {
        ASSERT_TRUE(Start() && Frames(3));
        raise(signal);
        EXPECT_FALSE(Frames(3));
        EXPECT_EQ(EndProgram(), 0);
    }
}

TEST_F(ProgramTest, KeepsWhatTheFunctionKeysChoose) {
    Write("Game.ini", "F12_Reset=0\nClipBoard_Use=1\nSelectedText_to_ClipBoard_F2=1"s);
    AddOpening({line::Message{"\\c[0]Hello"}, ShowText(1, "A sign")});
    WriteAndStart();
    const auto caption = [] { return SDL_GetWindowTitle(win::testing::NativeWindow(qz::GetMainWindowHandle())); };
    ASSERT_TRUE(Frames(5));
    EXPECT_THAT(caption(), testing::StartsWith("Little Game"));
    for (const SDL_Scancode key : {SDL_SCANCODE_F2, SDL_SCANCODE_F4, SDL_SCANCODE_F5, SDL_SCANCODE_F8, SDL_SCANCODE_F12,
                                   SDL_SCANCODE_PRINTSCREEN}) {
        ASSERT_TRUE(Press(key));
    }
    ASSERT_TRUE(Frames(130));
    EXPECT_EQ(qz::GetClipboardText(), u"Hello");
    EXPECT_EQ(win::testing::ReadWindow(qz::GetMainWindowHandle()).size.cx, 960);
    EXPECT_THAT(caption(), HasSubstr("ScreenFPS30/InnerFPS60"));
    EXPECT_EQ(runState.lastReset, ResetReason::None);
    EXPECT_EQ(ListGameFiles("ScreenShot_*.png").size(), 1u);
    player::MoveMouse(15, 15);
    ASSERT_TRUE(Press(SDL_SCANCODE_RETURN) && Frames(5) && Press(SDL_SCANCODE_F2));
    EXPECT_EQ(qz::GetClipboardText(), u"A sign");
    for (const bool allowed : {false, true}) {
        screenState.cursorLockAllowed = allowed;
        ASSERT_TRUE(Press(SDL_SCANCODE_F9));
        EXPECT_EQ(screenState.cursorLock, !allowed);
    }
    WriteVariable(variableId::system + 33, 2);  // a script's frame skip ends with the game
    EndProgram();
    EXPECT_THAT(Read("Game.ini"),
                testing::AllOf(HasSubstr("WindowModeFlag=2"), HasSubstr("FrameSkip=1"), HasSubstr("F12_Reset=0")));
}

TEST_F(ProgramTest, KeepsItsWindowAndThePointerWithinSight) {
    create_directory(folder / "Desktop");
    const ManagedScreen screen(folder / "Desktop");
    ASSERT_TRUE(screen);
    Write("Game.ini", "WindowModeFlag=3"s);  // as large as the screen, without a frame
    WriteAndStart();
    for (const int width : {960, 640, 960, 640}) {
        ASSERT_TRUE(Frames(2));
        EXPECT_EQ(win::testing::ReadWindow(qz::GetMainWindowHandle()).size.cx, width);
        ASSERT_TRUE(Press(SDL_SCANCODE_F4));
    }
    for (int times = 0; times < 2; ++times) {
        ASSERT_TRUE(Press(SDL_SCANCODE_F11));
        player::MoveMouse(15, 15);
        ASSERT_TRUE(Frames(2));
        EXPECT_EQ(SDL_ShowCursor(SDL_QUERY), SDL_ENABLE);
    }
    EndProgram();  // before the screen
}

TEST_F(ProgramTest, ShowsAllOfAGameThatIsLargerThanTheDesktop) {
    create_directory(folder / "Desktop");
    const ManagedScreen screen(folder / "Desktop");
    ASSERT_TRUE(screen);
    game.basic.screenWidth = 1920;
    game.basic.screenHeight = 1080;
    WriteAndStart();
    for (int times = 0; times < 2; ++times) {
        ASSERT_TRUE(Frames(2));
        const auto size = win::testing::ReadWindow(qz::GetMainWindowHandle()).size;
        EXPECT_LE(size.cx, ManagedScreen::width);
        EXPECT_NEAR(size.cx, size.cy * 16 / 9, 2);
        SDL_Window* const window = win::testing::NativeWindow(qz::GetMainWindowHandle());
        SDL_SetWindowPosition(window, ManagedScreen::width / 2, ManagedScreen::height / 2);
        ASSERT_TRUE(Frames(20) && Press(SDL_SCANCODE_F4) && Frames(2));
        int x, y;
        SDL_GetWindowPosition(window, &x, &y);
        EXPECT_TRUE(x >= 0 && x + size.cx <= ManagedScreen::width && y >= 0 && y + size.cy <= ManagedScreen::height)
            << x << ", " << y;
    }
    EndProgram();  // before the screen
}

TEST_F(ProgramTest, TakesUpEditedDataInTestPlay) {
    WriteGame();
    ASSERT_TRUE(Start({.testPlay = true}) && Frames(5) && Hold(SDL_SCANCODE_DOWN, 20) && Frames(20));
    const int y = gamePlayer.y;
    game.maps[0] = game.maps[1];
    WriteGame();
    ASSERT_TRUE(Press(SDL_SCANCODE_F11) && Frames(2));
    EXPECT_NE(TakePicture().At(0, 0), grass);
    EXPECT_EQ(gamePlayer.y, y);

    const TestPicture plain = TakePicture();
    ASSERT_TRUE(Press(SDL_SCANCODE_F8) && Press(SDL_SCANCODE_F8));
    EXPECT_FALSE(TakePicture() == plain);
}

TEST_F(ProgramTest, UpdatesSixtyTimesASecondOnEveryDisplay) {
    game.basic.screenWidth = game.basic.screenHeight = 32;
    WriteGame();
    for (const int frequency : {30, 60, 75, 144}) {
        for (const int workMilliseconds : {0, 9}) {
            SCOPED_TRACE(testing::Message() << frequency << " Hz, " << workMilliseconds << " ms");
            win::testing::SetMonitors({{.area = {0, 0, 1920, 1080}, .frequency = frequency}});
            ASSERT_TRUE(Start() && Frames(10));
            const uint64_t start = qz::GetMicrosecondCount();
            for (int frame = 0; frame < 600; ++frame) {
                ASSERT_TRUE(Frames(1));
                win::Sleep(workMilliseconds);
            }
            EXPECT_NEAR((qz::GetMicrosecondCount() - start) / 1e6, 10, 0.1);
            EXPECT_NEAR(runState.drawsPerSecond, std::min(frequency, 60), frequency < 60 ? 10 : 0);
            EndProgram();
        }
    }
}

}  // namespace
