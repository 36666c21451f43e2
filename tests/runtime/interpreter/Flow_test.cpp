#include "DebugWindow.h"
#include "Game_Map.h"
#include "Game_ScreenState.h"
#include "PictureWatch.h"
#include "RunState.h"
#include "ScreenMetrics.h"
#include "ScriptMessage.h"
#include "ScriptTest.h"

using namespace script;

namespace {

using Flow = ScriptTest;

TEST_F(Flow, TakesTheWayThatItsBlocksSay) {
    const auto texts = [](std::string left, int comparison, std::string right) {
        return Script{line::IfString{left, comparison, right}, Branches(Note("y"), Note("n"))};
    };
    const Script count = Add(V(0), 1);
    const std::pair<Script, const char*> cases[] = {
        {{If(2, Is::Greater, 1, Note("a"), Note("b")), Note("c")}, "ac"},
        {{If(1, Is::Greater, 1, Note("a"), Note("b")), Note("c")}, "bc"},
        {{If(1, Is::Less, 1, Note("a")), Note("c")}, "c"},
        {If(7, Is::HasBits, 5, If(V(0), Is::NotEqual, 0, Note("a"), Note("b")), Note("c")), "b"},
        {{line::If{1, 258, 1}, Branches(Note("a"), Note("b"))}, "b"},
        {{texts("ab", 0, "ab"), texts("ab", 1, "ab"), texts("\\v[0]", 0, "0"), texts("", 9, "")}, "ynyn"},
        {{texts("abc", 2, "b"), texts("abc", 3, "b"), texts("abc", 3, "ab"), texts("abc", 4, "bc")}, "ynyy"},
        {{Repeat(2, {Note("a"), Repeat(3, Note("b"))}), Repeat(0, Note("x")), Repeat(-1, Note("x"))}, "abbbabbb"},
        {{Set(V(0), 2), Repeat(V(0), {count, Note("a")})}, "aa"},
        {{Loop({count, If(V(0), Is::Equal, 3, Break()), Note("\\v[0]")}), Note("e")}, "12e"},
        {Repeat(2, {Loop({Note("a"), Break(), Note("x")}), Note("b")}), "abab"},
        {Repeat(3, {count, If(V(0), Is::NotEqual, 2, Continue()), Note("\\v[0]")}), "2"},
        {{Label("up"), count, Note("a"), If(V(0), Is::Less, 3, Jump("up")), Jump("nowhere"), Note("b")}, "aaab"},
        {{count, Jump("l\\v[0]"), Label("l0"), Note("x"), Label("l1"), Note("a"), Label("l1"), Note("b")}, "ab"},
        {{Jump("in"), Repeat(5, {Note("x"), Label("in"), Note("a")}), Note("b")}, "ab"},
        {{Note("a"), line::Comment{"\\v["}, Wait(0), Note("b"), Loop(EndEvent()), Note("x")}, "ab"},
    };
    for (const auto& [script, expected] : cases) {
        WriteVariable(V(0), 0);
        Play(script);
        EXPECT_EQ(Notes(), expected);
        EXPECT_TRUE(mainInterpreter.IsIdle()) << expected;
    }
}

TEST_F(Flow, WaitsInSixtiethsOfASecondAndNotDuringAHoldingTransition) {
    const auto framesOf = [](const Script& script) {
        int frames = 0;
        for (Play(script); !mainInterpreter.IsIdle() && frames < 100; ++frames) Step();
        return frames;
    };
    EXPECT_EQ(framesOf(Wait(1)), 1);
    EXPECT_EQ(framesOf({Wait(5), Wait(2)}), 7);
    screenMetrics.frameUnit = 2;
    EXPECT_EQ(framesOf(Wait(5)), 3);
    screenState.transition.active = screenState.transition.holds = true;
    EXPECT_EQ(framesOf(Wait(1)), 100);
}

TEST_F(Flow, CallsHandOverArgumentsAndGiveBackResults) {
    const int swap =
        AddCommonEvent({Note("\\cself[0]\\cself[1]\\cself[5]\\cself[10] "),
                        If(CSelf(0), Is::Equal, 1, Call(0, {CSelf(1), CSelf(0)})), Return(CSelf(0)), Note("x")});
    AddCommonEvent({Wait(1), Add(Self(0), 1), Return(CSelf(5))}, "echo");
    Play({Set(V(1), 2), Repeat(2, {Call(swap, {1, V(1), 0, 0, 0, 9}, {"s\\v[1]"}, V(2)), Note("\\v[2]|")}),
          Call("echo", {}, {"hi"}, S(1)), Note("\\s[1]\\self[0]")},
         {.mapId = 0, .eventId = 4});
    EXPECT_EQ(Notes(), "12s29 21s29 2|12s29 21s29 2|");
    Step();
    EXPECT_EQ(Notes(), "hi1");

    Play({Call(2), Note("a")}, {.eventId = 4});
    EXPECT_TRUE(Reported("CommonEv 2"));
    Play({Note("b"), Call("missing")}, {.commonEventId = 1});
    EXPECT_THAT(TakeErrors(), testing::ElementsAre(testing::EndsWith("CommonEv 1 Line 1] ")));
    EXPECT_EQ(Notes(), "ab");
}

TEST_F(Flow, APageThatIsCalledIsItsOwnEvent) {
    gameMap.mapId = gameVariables.currentMap = 3;
    gameMap.mapData.events.push_back({.id = 7, .pages = {{}, {.commands = Script{Set(Self(0), 5), EndEvent()}}}});
    const Script script{line::CallMapEvent{7, 1}, Set(Self(0), 6), line::CallMapEvent{7, 2}};
    Play(script, {.mapId = 3, .eventId = 1});
    EXPECT_EQ(ReadVariable(SelfOf(7, 0)), 5);
    EXPECT_EQ(ReadVariable(SelfOf(1, 0)), 6);
    runState.testPlay = true;
    Play(script, {.mapId = 3, .eventId = 1});
    EXPECT_TRUE(Reported("MapEv 7"));
}

TEST_F(Flow, EndlessCallsAndLoopsAreCutShort) {
    Play({Call(AddCommonEvent({Add(V(0), 1), Call(0)})), Note("a")});
    EXPECT_TRUE(Reported("500"));
    EXPECT_EQ(ReadVariable(V(0)), deepestCall);
    EXPECT_EQ(Notes(), "a");

    Play({Call(AddCommonEvent(Loop(Add(V(1), 1)))), Note("x")});
    EXPECT_TRUE(Reported("CommonEv 1"));
    EXPECT_EQ(ReadVariable(V(1)), commandsPerFrame / 2 - 1);
    EXPECT_TRUE(mainInterpreter.IsIdle());
    EXPECT_EQ(Notes(), "");
}

TEST_F(Flow, CommonEventsStartByTheirTriggers) {
    const auto add = [](CommonEventTrigger trigger, int when, const Script& lines) {
        commonEvents.push_back({"", trigger, {{V(0), Is::Equal, when}, {V(0), Is::Equal, 99, false}}, lines});
    };
    add(CommonEventTrigger::Called, 0, Note("x"));
    add(CommonEventTrigger::Autorun, 1, {Note("b"), Add(CSelf(0), 1), If(CSelf(0), Is::Equal, 2, Set(V(0), 2))});
    add(CommonEventTrigger::Autorun, 0, {Note("a"), Set(V(0), 1)});
    add(CommonEventTrigger::Parallel, 1, {Note("p"), Wait(2), Note("q")});
    add(CommonEventTrigger::AlwaysParallel, 99, Note("."));
    std::vector<ParallelCommonEvent> parallels = {{0}, {3}, {4}, {5}};
    for (int frame = 0; frame < 5; ++frame) {
        Step();
        for (ParallelCommonEvent& parallel : parallels) {
            StartParallelCommonEvent(parallel);
            RunParallelCommonEvent(parallel);
        }
    }
    EXPECT_EQ(Notes(), "ap.b.bq...");
}

TEST_F(Flow, TracesGoToTheDebugWindow) {
    OpenDebugWindow();
    Play({Set(V(0), 7), line::DebugText{"at \\v[0]"}, line::Comment{"PictureWatch:7"}, line::Comment{"PictureWatch:8"},
          line::Comment{"PictureWatch:8"}});
    EXPECT_THAT(GetDebugText(), testing::HasSubstr("at 7"));
    EXPECT_THAT(watchedPictures, testing::ElementsAre(7));
}

class Windows : public ScriptTest {
protected:
    const Script question = {Repeat(2, {Note("?"), Message("Well?"),
                                        Choice({"a", "b"}, {Case(0, Note("a")), Case(1, {Note("b"), Repeat(2, {})})})}),
                             Note(".")};
    static void Answer(int index) {
        screenState.windows.choice.waitingInterpreter.Release(index + 2);
        screenState.windows = {};
    }
};

TEST_F(Windows, ReachAnInterpreterThatHasMovedAndOutliveOneThatIsGone) {
    std::vector<Game_Interpreter> interpreters(1);
    interpreters[0].Start(question, {});
    RunInterpreter(interpreters[0]);
    interpreters.resize(100);
    RunInterpreter(interpreters[0]);
    Answer(1);
    RunInterpreter(interpreters[0]);
    EXPECT_EQ(Notes(), "?b?");

    Step();
    EXPECT_FALSE(screenState.windows.choice.text.empty());
    interpreters.clear();
    Step();
    EXPECT_TRUE(screenState.windows.choice.text.empty());
    EXPECT_TRUE(screenState.windows.message.text.empty());
}

TEST_F(Windows, CloseWhenTheMainEventIsAborted) {
    Play({Call(AddCommonEvent(question)), Note("x")});
    Game_Interpreter parallel;
    parallel.Start(Script{line::AbortMainEvent{}, Note("p")}, {});
    RunInterpreter(parallel);
    Step();
    EXPECT_TRUE(mainInterpreter.IsIdle());
    EXPECT_TRUE(screenState.windows.message.text.empty());
    Play({line::AbortMainEvent{}, Note("x")});
    Step(2);
    EXPECT_EQ(Notes(), "?p");
}

TEST_F(Windows, AreShownAgainAfterALoadUnlessTheyWereAnswered) {
    Play({Call(AddCommonEvent({question, Wait(3), Return(4)}), {}, {}, V(0)), Note("\\v[0]")});
    commonEvents[0].commands = {};
    mainInterpreter = ThroughASave(mainInterpreter);
    screenState.windows = {};
    Step();
    EXPECT_EQ(screenState.windows.message.text, "Well?");
    Answer(0);
    Step();
    Answer(1);
    mainInterpreter = ThroughASave(mainInterpreter);
    Step(2);
    mainInterpreter = ThroughASave(mainInterpreter);
    Step();
    EXPECT_EQ(Notes(), "?a?b.");
    Step();
    EXPECT_EQ(Notes(), "4");
}

TEST_F(Flow, ADamagedInterpreterIsRefusedOrRunsWithoutHarm) {
    Play(Repeat(2, Call(AddCommonEvent(Repeat(2, Wait(1))))));
    SaveDataStream writer = SaveDataStream::Writer();
    Fields(writer, mainInterpreter);
    const std::vector<uint8_t> sound = writer.TakeBytes();
    int refused = 0;
    for (size_t at = 0; at < sound.size(); ++at) {
        for (const uint8_t value : {0x00, 0x03, 0x80}) {
            std::vector<uint8_t> bytes = sound;
            bytes[at] = value;
            SaveDataStream reader = SaveDataStream::Reader(bytes);
            Game_Interpreter loaded;
            Fields(reader, loaded);
            refused += !reader.Good();
            for (int frame = 0; frame < 6; ++frame) {
                frameCommandCount = commandsPerFrame - 100;
                RunInterpreter(loaded);
            }
        }
    }
    EXPECT_GT(refused, 0);
    TakeErrors();
}

}  // namespace
