// Whatever a game does, the player can play on or leave.
#include "Watchdog.h"

#include <gmock/gmock.h>

#include <new>
#include <thread>

#include "Game_Variables.h"
#include "LongWork.h"
#include "Program.h"
#include "ProgramTest.h"
#include "QzWindow.h"
#include "ScriptFlow.h"
#include "ScriptPicture.h"
#include "ScriptVariable.h"
#include "testing.h"
#include "user.h"

namespace {

using namespace script;
using testing::ElementsAre;
using testing::HasSubstr;

// Each test writes a game whose opening script is greedy, endless or faulty, starts it, and then
// checks how Frames ends, what EndProgram returns, which errors were told and whether a save
// reached the disk. Here an exit code of 0 belongs to a player who left and 1 to a game that ran
// out of memory.
class WatchdogTest : public ProgramTest {
protected:
    WatchdogTest() { game.basic.screenWidth = game.basic.screenHeight = 64; }

    // No frame runs meanwhile, so the player acts from a timer.
    static void EveryTenthOfASecond(void (*act)()) {
        // A lambda without captures is all that converts to the plain function pointer SetTimer
        // takes, so the action travels through a static. A second call therefore changes what an
        // already running timer does.
        static void (*chosen)();
        chosen = act;
        win::SetTimer(qz::GetMainWindowHandle(), 77, 100,
                      [](win::HWND, win::UINT, uintptr_t, win::DWORD) { chosen(); });
    }
    static void CloseWindow() { win::PostMessageW(qz::GetMainWindowHandle(), win::WM_CLOSE, 0, 0); }
    static void UseRealClock() { win::testing::SetClock(-1); }

    // With as many items as a type may have, each row costs as much memory as a row can.
    const DbType wideType{"Wide", std::vector<DbItem>(DbType::mostItems)};
    // Each Append adds the string to itself, so 20 rounds turn one character into 2^20, about a
    // million. Copying it in an endless loop makes slow work out of very few script lines.
    const Script hugeString = {SetText(S(0), "x"), Repeat(20, Append(S(0), "\\s[0]"))};
};

// The loop holds no Wait, so its frame can't end by itself, and only what the timer does can lead
// out. The empty S(0) shows that the reset has cleared the variables.
TEST_F(WatchdogTest, F12AndTheCloseButtonLeadOutOfAFrameThatDoesNotEnd) {
    AddOpening({hugeString, Loop(SetText(S(1), "\\s[0]"))});
    UseRealClock();
    WriteAndStart();
    EveryTenthOfASecond([] { SetKey(SDL_SCANCODE_F12, true); });
    ASSERT_TRUE(FramesUntil([] { return runState.lastReset == ResetReason::Key; }));
    EXPECT_EQ(ReadStringVariable(S(0)), "");

    // The key goes up and the timer gets its new action first, or F12 would reset the game again
    // before the close button is tried.
    SetKey(SDL_SCANCODE_F12, false);
    EveryTenthOfASecond(CloseWindow);
    EXPECT_FALSE(Frames(5));
    EXPECT_EQ(EndProgram(), 0);
}

// Three kinds of greed get a round each: strings of a million characters copied into 2000
// variables, rows of the widest type, and an image copied over and over.
TEST_F(WatchdogTest, EndsAGameThatFillsTheMemory) {
    game.basic.stringVariableCount = BasicGameData::mostVariables;
    WritePicture("Data/Large.png", PaintPicture(512, 512, [](int, int) { return 0x80FFFFFF; }));
    game.changeable.types = {wideType};
    const std::vector<CommonEventData> usual = game.commonEvents;
    UseRealClock();
    for (const Script& greed :
         {Script{hugeString, line::FillVariables{S(1), 2000, S(0)}},
          Script{line::ChangeDatabaseRows{3, 0, DbType::mostRows}},
          Script{ShowImage(1, "Large.png"), Effect(1, PictureEffectKind::Invert),
                 line::PictureEffect{0, static_cast<int>(PictureEffectKind::Copy), 2, 2000, 1}}}) {
        // AddOpening adds to the common events, so without this the greedy script of the last
        // round would run as well.
        game.commonEvents = usual;
        AddOpening(greed);
        WriteAndStart();
        StartWatchdog(1);
        EXPECT_FALSE(Frames(5));
        EXPECT_EQ(EndProgram(), 1);
        EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("too much memory")));
        // This tells something about the second script, which must be stopped before it has all of
        // its rows. The other two add none.
        EXPECT_LT(GetDbDataCount(changeableDatabase, 0), DbType::mostRows);
    }
}

TEST_F(WatchdogTest, EndsAGameWhoseFilesFillTheMemory) {
    WriteAndStart();
    // The game starts with small files, which are then replaced while it runs. F12 makes it read
    // them anew, so the memory fills during a reset and not in a script.
    UseRealClock();
    game.user.types = {wideType};
    game.user.types[0].rows.resize(DbType::mostRows);  // without cells: nine bytes each
    WriteGame();
    ASSERT_TRUE(Frames(1));
    StartWatchdog(20);
    EXPECT_FALSE(Press(SDL_SCANCODE_F12));
    EXPECT_EQ(runState.lastReset, ResetReason::Key);
    EXPECT_EQ(GetDbDataCount(userDatabase, 0), -1) << "it wasn't read to its end";
    EXPECT_EQ(EndProgram(), 1);
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("too much memory")));
}

TEST_F(WatchdogTest, AGameThatRunsOutOfMemoryIsSavedAndEnds) {
    for (int id = 0; id < 100; ++id) AddEvent(1, 0, 0, StartType::ActionKey, {});
    AddOpening({Wait(3), line::Save{0}, line::Transfer{.map = 1}});
    WriteAndStart();
    // The hook throws what a failed allocation throws, without filling any real memory. It is set
    // behind the start, which thus can't meet it.
    watchMemory = [] { throw std::bad_alloc(); };
    EXPECT_FALSE(Frames(10));
    EXPECT_EQ(EndProgram(), 1);
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("too much memory")));
    EXPECT_TRUE(std::filesystem::exists("Save/SaveData00.sav"));
}

// The flush of the save fails while the game is already ending, in four ways. The player must hear
// of it exactly once, and no half-written save may remain.
TEST_F(WatchdogTest, ASaveThatFailsIsToldWhicheverWayTheGameEnds) {
    const Script endless = {hugeString, Loop(SetText(S(1), "\\s[0]"))};
    const struct {
        const char* way;
        Script end;
        void (*act)();
    } cases[] = {
        {"a script quits", line::EndGame{}, [] {}},
        {"a script returns to the title", line::ReturnToTitle{}, [] {}},
        {"F12", {Set(V(0), 1), endless}, [] { SetKey(SDL_SCANCODE_F12, true); }},
        {"the close button", {Set(V(0), 1), endless}, CloseWindow},
    };
    const std::vector<CommonEventData> usual = game.commonEvents;
    UseRealClock();
    for (const auto& [way, end, act] : cases) {
        SCOPED_TRACE(way);
        game.commonEvents = usual;
        // After a return to the title Sys(113) is 2, so the opening doesn't save a second time in
        // the game that follows.
        AddOpening({If(Sys(113), Is::Equal, 0, {Wait(2), line::Save{0}, end})});
        WriteGame();
        ASSERT_TRUE(Start({}, Errors::InTheBox));
        static int boxes;
        static void (*chosen)();
        // The statics outlive a round, so the count has to start anew.
        boxes = 0;
        chosen = act;
        EveryTenthOfASecond([] {
            // V(0) becomes 1 behind the Save line, so F12 and the close button can't come before
            // the save is ordered. The two scripts that end by themselves leave it at 0.
            if (ReadVariable(V(0)) == 1) chosen();
            // The lowest byte of a pixel is its blue, and 0x27 in the corner means that an error
            // box is open. Q then answers it.
            if (TakePicture({0, 0, 1, 1}).At(0, 0) % 256 != 0x27) return;
            ++boxes;
            SetKey(SDL_SCANCODE_Q, true);
            SetKey(SDL_SCANCODE_Q, false);
        });
        win::testing::FailCall("FlushFileBuffers");
        if (Frames(10)) SetKey(SDL_SCANCODE_F12, false);
        EndProgram();
        // The message may come in a box or among the collected errors, depending on how far the
        // end has got, but not in both.
        EXPECT_EQ(boxes + TakeErrors().size(), 1u);
        EXPECT_THAT(Read("Game_ErrorLog.txt"), HasSubstr("could not be saved"));
        EXPECT_FALSE(std::filesystem::exists("Save/SaveData00.sav"));
    }
}

TEST_F(WatchdogTest, AGameIsSavedAndEndsWhenAnotherThreadRunsOutOfMemory) {
    AddOpening({hugeString, line::Save{0}, Set(V(0), 1), Loop(SetText(S(1), "\\s[0]"))});
    UseRealClock();
    WriteAndStart();
    EveryTenthOfASecond([] {
        const bool isSaved = ReadVariable(V(0)) == 1;
        // Calling the new handler is what operator new does when it finds no memory, so this plays
        // a failed allocation on a foreign thread. The program must have installed a handler by
        // then. The join keeps the thread from outliving the timer's call.
        if (isSaved) std::thread([] { std::get_new_handler()(); }).join();
    });
    EXPECT_FALSE(Frames(5));
    EXPECT_EQ(EndProgram(), 1);
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("too much memory")));
    EXPECT_TRUE(std::filesystem::exists("Save/SaveData00.sav"));
}

TEST_F(WatchdogTest, AnErrorThatKeepsComingIsShownThreeTimesAndF12LeadsOutOfABox) {
    // V(0) falls by one in each run, so the calls fail for -1, -2, -3 and so on. The texts all
    // differ, yet boxes end after three and the log after the hundredth.
    game.commonEvents.push_back({"Faulty", CommonEventTrigger::AlwaysParallel, {}, Script{Add(V(0), -1), Call(V(0))}});
    AddEvent(0, 5, 6, StartType::PlayerTouch, Loop(Set(5, 5)));
    WriteGame();
    ASSERT_TRUE(Start({}, Errors::InTheBox));
    static int boxes = 0;
    static SDL_Scancode answer = SDL_SCANCODE_Q;
    EveryTenthOfASecond([] {
        if (TakePicture({0, 0, 1, 1}).At(0, 0) % 256 != 0x27) return;  // the band's blue
        ++boxes;
        SetKey(answer, true);
        SetKey(answer, false);
    });
    ASSERT_TRUE(Frames(400));
    EXPECT_EQ(boxes, 3);
    const std::string log = Read("Game_ErrorLog.txt");
    EXPECT_THAT(log, testing::AllOf(HasSubstr("CommonEv -100"), Not(HasSubstr("CommonEv -101"))));

    // The timer reads this at each box, so from here on F12 is the answer. Walking down starts the
    // endless map event, whose error still gets a box of its own.
    answer = SDL_SCANCODE_F12;
    SetKey(SDL_SCANCODE_DOWN, true);
    ASSERT_TRUE(FramesUntil([] { return boxes > 3; }));
    EXPECT_EQ(runState.lastReset, ResetReason::Key);
    EXPECT_EQ(ReadVariable(V(startedVariable)), 0);
}

}  // namespace
