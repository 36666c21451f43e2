/*
 * Tests the message and choice windows as events drive them. A test starts a script in an
 * interpreter and calls Step for each frame: it sets the input, closes abandoned windows, runs
 * both interpreters, updates the choice and then the message, and draws. Results are read from
 * messageWindow, choiceWindow and screenState, or from the screen. Choices report their outcome
 * through the message of the branch that was taken. Because windows and settings are shared, loops
 * over cases close the windows or reset the event before the next case begins.
 */
#include <gmock/gmock.h>

#include "ChoiceWindow.h"
#include "Game_Interpreter.h"
#include "Game_ScreenState.h"
#include "Game_Variables.h"
#include "IniSettings.h"
#include "InputState.h"
#include "InterpreterClients.h"
#include "MessageWindow.h"
#include "QzSystem.h"
#include "QzWindow.h"
#include "ScreenMetrics.h"
#include "ScriptMessage.h"
#include "TextTest.h"

namespace {

using namespace script;

constexpr Button press{.pressed = true};
const Game_InputState confirm{.confirm = press}, cancel{.cancel = press}, left{.left = press}, right{.right = press};
// Up and down are read from the repeated state, so that a held key keeps moving the cursor, while
// the other keys count once when pressed.
const Game_InputState up{.up = {.repeated = true}}, down{.down = {.repeated = true}};

// Over the middle of a line of choices of size 20 whose window's top is at 100.
Game_InputState MouseOn(int line, bool leftClick = false, bool rightClick = false) {
    // The middle of a line is 10 below its top, so the first line begins at 114, which is 14 below
    // the top of the window.
    return {.mouseX = 320, .mouseY = 124 + 20 * line, .leftClick = leftClick, .rightClick = rightClick};
}

class Windows : public TextTest {
protected:
    void SetUp() override {
        OpenTextScreen(640, 480);
        // A triangle that bobs, a blue frame with a white rim and cut corners, and a bar that changes its colour.
        WritePicture("Data/Wait.png", PaintPicture(16, 32, [](int x, int y) -> uint32_t {
                         // Two pictures of 16 x 16, one above the other, the second with its
                         // triangle 4 lower. The top row is filled across all 16 pixels, and each
                         // row below loses one on either side, so the point is at the bottom.
                         const int row = y % 16 - y / 16 * 4;
                         return row >= 0 && row + std::abs(2 * x - 15) / 2 < 8 ? 0xFFFFFFFF : 0;
                     }));
        WritePicture("Data/Frame.png", PaintPicture(24, 24, [](int x, int y) -> uint32_t {
                         // Distances to the nearest side edges. Their sum cuts the corners: (0, 2)
                         // gives 2 and is clear, (2, 2) gives 4 and belongs to the rim, (3, 3)
                         // gives 6 and is blue.
                         const int across = std::min(x, 23 - x), downward = std::min(y, 23 - y);
                         if (across + downward < 3) return 0;
                         return std::min(across, downward) < 2 || across + downward < 5 ? 0xFFE0E0F0 : 0xFF102080;
                     }));
        WritePicture("Data/Cursor.png", PaintPicture(9, 18, [](int x, int y) -> uint32_t {
                         // Two bars of 9 x 9 with a border one pixel wide: x is 0 or 8 there, and
                         // so is y within its half.
                         return x % 8 == 0 || y % 9 % 8 == 0 ? 0xFFFFD860 : y < 9 ? 0xFF4060D0 : 0xFF8040C0;
                     }));
        // The number is how many pictures lie one above the other in the file. The files and these
        // rows must be there before the two loading calls below.
        systemDatabase.types[systemType::windowImages].rows = {
            {{"Wait.png", 2}}, {{"Frame.png", 1}}, {{"Cursor.png", 2}}};
        LoadMessageWindowImage();
        LoadChoiceCursor();
        gameSystem.fontSize = 20;
    }

    void Start(const Script& script) { event.Start(script, {}); }

    void Step(const Game_InputState& input = {}) {
        // Input lasts for one frame: a Step without an argument releases all keys.
        inputState = input;
        CloseAbandonedWindows();
        // The interpreters come before the windows, so that what a command opens is updated in the
        // same frame. The event comes before the other one, which matters when both want the
        // window.
        RunInterpreter(event);
        RunInterpreter(other);
        UpdateChoiceWindow();
        UpdateMessageWindow();
        // Updates run in each frame, but drawing only in each framesPerDraw-th one, as in a game
        // that skips frames.
        if (++frameNumber % framesPerDraw != 0) return;
        DrawMessageWindow();
        DrawChoiceWindow();
    }
    void Step(int frames) {
        while (frames-- > 0) Step();
    }
    static TestPicture Look(const qz::RECT& area) {
        Wipe();
        // No update runs here, so a test can look in the middle of a course without moving it on.
        // The choice is drawn last and lies over the message.
        DrawMessageWindow();
        DrawChoiceWindow();
        return TakePicture(area);
    }

    // A choice whose every branch shows its result as a message.
    static Script Asking(std::vector<std::string> choices, const ChoiceOptions& options = {}) {
        Script branches;
        // The negative and large values are the results that don't come from picking a choice:
        // cancelled is -2, the left and right keys give 98 and 99, and a forced close gives 100.
        for (const int index : {0, 1, 2, cancelled, byLeftKey, byRightKey, byForcedClose}) {
            branches += Case(index, Message(std::to_string(index)));
        }
        return Choice(std::move(choices), branches, options);
    }
    // Empty while a choice without a message is open, and the number of the branch once it has
    // been made.
    static std::string Answer() { return screenState.windows.message.text; }

    Game_Interpreter event, other;
    int frameNumber = 0, framesPerDraw = 1;
};

TEST_F(Windows, AMessageLooksRightHalfRevealedAndWhole) {
    Start(
        Message("\\space[12]\\c[3]\\r[勇者,ゆうしゃ]\\c[0] found \\i[3] a \\f[32]\\c[1]huge\\f[20]\\c[0] gem, "
                "\\E\\cE[1]edged\\N and \\sh+shadowed\\sh-.\n"
                "<C>\\font[1]Centred, with \\img[Sheet.png] in it\n"
                "<R>\\font[0]\\f+[-6]\\c[2]small and to the right"));
    constexpr qz::RECT lowerPart{0, 290, 640, 480};
    Step(12);
    // Taken after 12 frames, while the text is still being revealed. The second look comes 40
    // frames later.
    const TestPicture half = Look(lowerPart);
    Step(40);
    EXPECT_TRUE(LooksLike(Sheet({half, Look(lowerPart)}, 1), TEST_DATA "/message.png", 40, 30));
}

TEST_F(Windows, AChoiceLooksRightInEveryKindOfGame) {
    const auto look = [&](int frames) {
        CloseChoiceWindow();
        // The choice begins on the second entry. The value is used up when a choice opens, so it
        // is set again for each look.
        gameSystem.choices.nextStart = 1;
        Start(Asking({"Buy", "\\i[3]Sell", "\\c[1]Leave"}));
        Step(frames);
        return Look({240, 100, 400, 260});
    };
    // Two moments of the same window come first, then one from old data, and last one with the
    // scale doubled.
    std::vector<TestPicture> pictures{look(7), look(12)};
    basicGameData.version = 229;
    pictures.push_back(look(12));
    basicGameData.version = 320;
    screenMetrics.scale = 2;
    screenMetrics.tileSize = 16;
    // The scale and the tile size are set first, so that the defaults are chosen for them.
    ResetSystemDefaults();
    pictures.push_back(look(12));
    EXPECT_TRUE(LooksLike(Sheet(pictures, 4), TEST_DATA "/choice.png", 40, 30));
}

TEST_F(Windows, TheKeyWaitCursorStandsBelowTheMessageAndOnTheScreen) {
    // The image is 16 wide and centred: (640 - 16) / 2 = 312, and at scale 2, where it is 32 wide,
    // 304. A message far down or above the screen doesn't take the cursor along: it stops at 464
    // or at 0.
    const struct {
        int scale, messageY;
        int left, top;
    } cases[] = {{1, -1, 312, 454}, {1, 100, 312, 237}, {1, 400, 312, 464}, {1, -200, 312, 0},
                 {2, -1, 304, 454}, {2, 100, 304, 336}, {2, 200, 304, 464}};
    for (const auto& [scale, messageY, left, top] : cases) {
        screenMetrics.scale = scale;
        screenMetrics.tileSize = 32 / scale;
        ResetSystemDefaults();
        gameSystem.messages.y = messageY;
        LoadMessageWindowImage();
        // An empty message, so that the cursor is the only thing drawn.
        Start(Message(""));
        Step(4);
        const std::vector<uint32_t> pixels = Look({0, 0, 640, 480}).pixels;
        // Searches row by row for the first pixel unlike the corner. The triangle's top row is
        // filled to its left end, so this is the image's own corner: the remainder by 640 gives x,
        // the quotient y.
        const int first = std::ranges::find_if(pixels, [&](auto pixel) { return pixel != pixels[0]; }) - pixels.begin();
        EXPECT_EQ(std::pair(first % 640, first / 640), std::pair(left, top)) << scale << ", " << messageY;
        CloseMessageWindow();
    }
}

TEST_F(Windows, TheBoxesOfOldDataFollowTheTileSize) {
    // The x of choices is the middle of the window and the y its top: 123 - 46 / 2 = 100.
    gameSystem.choices.x = 123;  // with its padding the content is 46 x 46, at (100, 100)
    gameSystem.choices.y = 100;
    using Box = std::array<int64_t, 4>;
    // The rows fix the rounding at each tile size and the point at which the rules change: at a
    // tile size of 40, version 227 ends the frame at 148 and version 228 at 154.
    const struct {
        int tileSize, version;
        float text;
        Box frame, cursor;
    } cases[] = {
        {16, 229, 108, {99, 100, 138, 136}, {106, 107, 131, 129}},
        {32, 229, 114, {100, 100, 149, 148}, {110, 112, 137, 135}},
        {40, 228, 118, {100, 100, 159, 154}, {116, 116, 143, 139}},
        {40, 227, 118, {100, 100, 159, 148}, {116, 116, 143, 139}},
        {48, 227, 121, {100, 100, 162, 158}, {115, 119, 148, 142}},
        {48, 230, 113, {99, 100, 147, 148}, {109, 111, 137, 137}},
    };
    const auto edges = [](const WindowBox& box) { return Box{box.left, box.top, box.right, box.bottom}; };
    for (const auto& row : cases) {
        // The difference of the pointers is the index of the row, which is printed if a check
        // fails.
        SCOPED_TRACE(&row - cases);
        screenMetrics.tileSize = row.tileSize;
        basicGameData.version = row.version;
        Game_TextObject text{.sourceText = "Go\n"};
        const ChoiceLayout layout = LayOutChoices(text);
        EXPECT_EQ(text.originX, row.text);
        EXPECT_EQ(edges(layout.frame), row.frame);
        EXPECT_EQ(edges(layout.CursorBox(text.lines[0])), row.cursor);
    }
}

TEST_F(Windows, AMessageWaitsForKeysAndThenLetsItsEventGoOn) {
    gameSystem.messages.speed = 30;
    gameSystem.messages.openingDelay = 5;
    Start({Message("AB\\!CD"), Message("")});
    // One frame opens the window and five pass as its opening delay, so nothing is revealed yet.
    Step(1 + 5);
    EXPECT_EQ(messageWindow.text.shownCount, 0);
    EXPECT_TRUE(screenState.windows.message.open && screenState.windows.windowBusy);
    Step(confirm);  // too early
    Step(10);
    EXPECT_TRUE(messageWindow.cursorShown && !messageWindow.text.IsFullyShown());
    // The mouse operation is still off, so the same click that works two steps later has no effect
    // here.
    Step({.leftClick = true});
    EXPECT_TRUE(messageWindow.cursorShown);
    gameSystem.mouseOperation = 1;
    Step({.leftClick = true});
    EXPECT_FALSE(messageWindow.cursorShown);
    Step(2);
    // Cancel dismisses a message just as confirm does.
    Step(cancel);
    for (int frame = 0; frame < 10; ++frame) {
        Step();
        // Between two messages in a row the open flag must stay set, since a game may show its own
        // backdrop by it.
        EXPECT_TRUE(screenState.windows.message.open) << "a backdrop would flicker in frame " << frame;
    }
    // The empty message is stored as a space.
    EXPECT_EQ(Answer(), " ");
    Step(confirm);
    Step();
    EXPECT_TRUE(event.IsIdle());
    EXPECT_FALSE(screenState.windows.message.open || screenState.windows.windowBusy);
}

TEST_F(Windows, AFastMessageIsNotFinishedBeforeItsLastPauseOrKeyWait) {
    gameSystem.messages.speed = 10'000;
    Start(Message("It is\\.\\. the butler."));
    // Confirm is held down through two pauses of 16 frames, and must not cut them short.
    for (int frame = 0; frame < 2 * 16; ++frame) Step(confirm);
    EXPECT_FALSE(event.IsIdle());
    for (int frame = 0; frame < 8; ++frame) Step(confirm);
    EXPECT_TRUE(event.IsIdle());

    Start({Message("One\\!Two"), Choice({"Yes"}, {})});
    Step(20);
    // The first message stops at its key wait, so the choice must not come up however long this
    // takes.
    EXPECT_FALSE(choiceWindow.open);
    Step(confirm);
    // No further key is needed: a message that a choice follows gives way to it as soon as it is
    // whole.
    Step(3);
    EXPECT_TRUE(choiceWindow.open);
}

TEST_F(Windows, AMessageIsNotFinishedInTheMiddleOfARuby) {
    gameSystem.messages.speed = 600;
    // With twenty places a frame, twenty different lengths move the end of a frame over each place
    // of the ruby. The key wait at the end keeps the message unfinished, so a set flag would be
    // wrong in any of the frames.
    for (int before = 0; before < 20; ++before) {  // characters: the first frames show twenty more each
        Start({Message(std::string(before, 'A') + "\\r[漢字,かんじ]\\!"), Choice({"Yes"}, {})});
        for (int frame = 0; frame < 10; ++frame) {
            Step();
            EXPECT_FALSE(screenState.windows.message.fullyShown) << before << ", " << frame;
        }
        // The window now belongs to an event that has ended. The next steps close it, so that the
        // following round starts afresh.
        ResetInterpreter(event);
        Step(3);
    }
}

TEST_F(Windows, MessagesTakeTheSameCourseHoweverFewFramesAreDrawn) {
    // Writes down one sign a frame: ? for an open choice, ! for a key wait, otherwise the first
    // letter of the message. Comparing the strings finds the first frame in which two courses
    // part.
    const auto course = [&](int drawnEvery) {
        framesPerDraw = drawnEvery;
        Start({Message("Hello\\!Hi"), Message("Wait\\.\\sp[10]slowly\\^"), Message("So\\!Pick"), Choice({"Yes"}, {})});
        std::string frames;
        for (int frame = 0; frame < 200 && !event.IsIdle(); ++frame) {
            // A key at fixed frames, so that the courses differ in nothing but the drawing.
            Step(frame % 3 == 0 ? confirm : Game_InputState{});
            frames += choiceWindow.open ? '?' : messageWindow.cursorShown ? '!' : Answer().c_str()[0];
        }
        return frames;
    };
    const std::string drawn = course(1);
    EXPECT_TRUE(event.IsIdle());
    // Four courses of at most 200 frames stay below 1000, so the last one is never drawn at all.
    for (const int drawnEvery : {2, 4, 1000}) EXPECT_EQ(course(drawnEvery), drawn) << drawnEvery;
}

TEST_F(Windows, AMessageEndsByItsCodeByACommandOrWithItsEvent) {
    iniSettings.useClipboard = iniSettings.copyMessages = true;
    Start({Message("\\c[1]One\\^"), Message("Two"), Message("Three")});
    Step();
    // The text is copied without its codes, already in the first frame.
    EXPECT_EQ(qz::GetClipboardText(), u"One");
    Step(10);
    EXPECT_EQ(Answer(), "Two");
    // CloseMessage ends the message of the event, which goes on to its third one. The message of
    // the other event has to wait until the window is free.
    other.Start(Script{line::CloseMessage{}, Message("Other")}, {});
    Step(10);
    EXPECT_EQ(Answer(), "Three");
    // Stands for an event that ends while its message is open. Its window is closed for it, and
    // the waiting message takes its place.
    ResetInterpreter(event);
    Step(3);
    EXPECT_EQ(Answer(), "Other");
}

TEST_F(Windows, ChoicesAreMadeByKeysAndMouse) {
    gameSystem.choices.y = 100;
    const ChoiceOptions everyWay{.cancel = cancelled, .leftKey = true, .rightKey = true};
    const struct {
        std::vector<Game_InputState> inputs;
        std::string answer;  // empty while the choice stays open
        // By default neither cancel nor the left and right keys are allowed, so those inputs leave
        // the choice open.
        ChoiceOptions options = {};
        bool mouse = false;
        // An index as the game would set it. With 1 the choice begins on the empty entry and moves
        // on to 2, and 5 is brought back to the last one.
        int start = 0;
    } cases[] = {
        {{confirm}, "0"},
        {{down, confirm}, "2"},  // past the empty one
        {{down, down, confirm}, "0"},
        {{up, confirm}, "2"},
        {.inputs = {confirm}, .answer = "2", .start = 1},
        {.inputs = {up, confirm}, .answer = "0", .start = 5},
        {{cancel, left, right, MouseOn(2, true, true)}, ""},
        {{cancel}, "1", {.cancel = 1}},
        {{cancel}, "-2", everyWay},
        {{left}, "98", everyWay},
        {{right}, "99", everyWay},
        {{MouseOn(2, true)}, "2", {}, true},
        {{MouseOn(2), MouseOn(1), confirm}, "2", {}, true},
        {{MouseOn(2, false, true)}, "-2", everyWay, true},
        {{MouseOn(2), {.down = {.repeated = true}, .mouseX = 320, .mouseY = 164}, confirm}, "0", {}, true},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(&row - cases);
        gameSystem.mouseOperation = row.mouse;
        gameSystem.choices.nextStart = row.start;
        Start(Asking({"Yes", "", "No"}, row.options));
        // Time for the choice to open, since input before that is not taken.
        Step(6);
        EXPECT_EQ(gameSystem.choices.nextStart, 0);
        for (const Game_InputState& input : row.inputs) Step(input);
        Step();
        EXPECT_EQ(Answer(), row.answer);
        // The index is that of the cursor while the choice is open, and -1 afterwards.
        EXPECT_EQ(screenState.windows.choice.currentIndex, row.answer.empty() ? 0 : -1);
        CloseChoiceWindow();
        CloseMessageWindow();
    }
}

TEST_F(Windows, AMouseThatLiesStillLeavesTheCursorWhereAChoiceBegins) {
    gameSystem.choices.y = 100;
    gameSystem.mouseOperation = 1;
    Start(Asking({"Go on", "Look", "Give up"}));
    // The mouse is over the third line from the first frame on. Without a movement it must not
    // pull the cursor there.
    for (int frame = 0; frame < 10; ++frame) Step(MouseOn(2));
    EXPECT_EQ(choiceWindow.cursorIndex, 0);
    Step(MouseOn(1));
    EXPECT_EQ(choiceWindow.cursorIndex, 1);
    qz::SetWindowScale(2);
    // A window that changes its size shifts the mouse's coordinates though nobody has moved it, so
    // for a while such movements are ignored. 20 frames still fall into that time, and 60 more are
    // enough to end it.
    for (int frame = 0; frame < 20; ++frame) Step(MouseOn(frame < 10 ? 2 : 0));
    EXPECT_EQ(choiceWindow.cursorIndex, 1) << "the window is changing its size";
    for (int frame = 0; frame < 60; ++frame) Step(MouseOn(0));
    Step(MouseOn(2));
    EXPECT_EQ(choiceWindow.cursorIndex, 2);
}

TEST_F(Windows, AChoiceFitsItsTextWheneverTheSizeOfTextsChanges) {
    const auto frameHeight = [this](int framesBefore) {
        CloseChoiceWindow();
        gameSystem.fontSize = 20;
        Start(Asking({"Yes", "No"}));
        Step(framesBefore);
        gameSystem.fontSize = 40;
        Step(10);
        return choiceWindow.layout.frame.bottom - choiceWindow.layout.frame.top;
    };
    // With 0 the new size is set before the choice's first frame, so this is the height of a
    // window made for it from the start. The loop then changes the size at each stage of opening
    // and after it.
    const int expected = frameHeight(0);
    for (int frames = 1; frames < 10; ++frames) EXPECT_EQ(frameHeight(frames), expected) << frames;
}

// The sounds' files are missing, so each is named when it is asked for.
TEST_F(Windows, AChoiceHasASoundForEachKey) {
    auto& rows = systemDatabase.types[systemType::se].rows;
    // Inserted at the front, so the three sounds have the indices 0 to 2 used below.
    rows.insert(rows.begin(), {{{"Decide.wav", 0, 0, 0}}, {{"Move.wav", 0, 0, 0}}, {{"Cancel.wav", 0, 0, 0}}});
    gameSystem.choices.decisionSound = 0;
    gameSystem.choices.cursorSound = 1;
    gameSystem.choices.cancelSound = 2;
    for (const auto& [key, file] : {std::pair{down, "Move.wav"}, {confirm, "Decide.wav"}, {cancel, "Cancel.wav"}}) {
        Start(Choice({"Yes", "No"}, {}, {.cancel = 1}));
        Step(6);
        Step(key);
        // Exactly one report, so a key plays its own sound and no other.
        EXPECT_THAT(TakeErrors(), testing::ElementsAre(testing::HasSubstr(file)));
    }
}

TEST_F(Windows, AChoiceWaitsForItsMessageAndClosesIt) {
    gameSystem.messages.speed = 30;
    Start({Message("Hi\\^"), Message("Stay a while?"), Asking({"Yes", "No"})});
    // The flag is set while the question is still being revealed, so what follows tests the time
    // before it is whole.
    ASSERT_TRUE(FramesUntil([] { return screenState.windows.choiceFollows; }, [this] { return Step(), true; }));
    for (int frame = 0; frame < 10; ++frame) {
        // The question has 13 characters and shows one a frame, so 10 frames can't finish it.
        // Confirm doesn't hurry it.
        Step(confirm);
        EXPECT_FALSE(choiceWindow.open);
    }
    // The question belongs to the choice and must stay open behind it, even if another event
    // closes messages meanwhile.
    other.Start(Script{line::CloseMessage{}}, {});
    Step(10);
    EXPECT_TRUE(choiceWindow.open && messageWindow.open && !messageWindow.cursorShown);
    EXPECT_EQ(screenState.windows.choiceTexts[1], "No");
    Step(down);
    Step(confirm);
    Step();
    EXPECT_EQ(Answer(), "1");
}

TEST_F(Windows, AChoiceEndsWithoutThePlayer) {
    // The second script runs in the other event once the choice has had 8 frames to open.
    const auto answer = [&](const Script& script, const Script& meanwhile = {}) {
        Start(script);
        Step(8);
        other.Start(meanwhile, {});
        Step(2);
        const std::string text = Answer();
        CloseMessageWindow();
        return text;
    };
    // Closed from outside, the choice ends with its entry 0, unless it has a branch for the forced
    // close, which then gives 100.
    EXPECT_EQ(answer(Asking({"Yes"}), line::CloseChoice{}), "0");
    EXPECT_EQ(answer(Asking({"Yes"}, {.forcedClose = true}), line::CloseChoice{}), "100");
    // With nothing to choose from, the cancel branch is taken at once. An entry made up of codes
    // alone counts as empty too, as the next line shows.
    EXPECT_EQ(answer({line::CloseChoice{}, Asking({"", ""}, {.cancel = 1})}), "1");
    EXPECT_EQ(answer(Asking({"\\c[1]"}, {.cancel = cancelled})), "-2");
    // A choice without entries must not close the message before it, which is still waiting for
    // its key.
    EXPECT_EQ(answer({Message("Still read"), Asking({})}), "Still read");
    // CloseChoice works only on a choice that is open and isn't remembered for one that comes
    // later.
    EXPECT_EQ(answer({line::CloseChoice{}, Asking({"Still open"})}), "");
}

TEST_F(Windows, WorkWithoutTheirImagesAndWithAnySettings) {
    const int graphs = qz::GetGraphHandleCount();
    LoadMessageWindowImage();
    LoadChoiceCursor();
    // Loading again must release the former images, or each load would leave handles behind.
    EXPECT_EQ(qz::GetGraphHandleCount(), graphs);

    for (const int extreme : {INT32_MIN, INT32_MAX}) {
        Game_System& s = gameSystem;
        s.messages.x = s.messages.y = s.choices.x = s.choices.y = s.choices.marginX = s.choices.marginY = extreme;
        s.choices.cursorBlend = s.choices.nextStart = s.messages.speed = extreme;
        s.mouseOperation = 1;
        Start({Message("A"), Message("B"), Asking({"Yes"})});
        // Confirm comes every tenth frame, which gives a window time to open in between. Down must
        // do no harm to a choice with a single entry.
        for (int frame = 0; frame < 100 && Answer() != "0"; ++frame) Step(frame % 10 == 9 ? confirm : down);
        EXPECT_EQ(Answer(), "0");
        CloseMessageWindow();

        // Set after the first round, so the second one runs without the images. The empty name is
        // accepted silently, and only the missing file and the impossible split are reported.
        systemDatabase.types[systemType::windowImages].rows = {
            {{"Gone.png", 0}}, {{"", 0}}, {{"Cursor.png", INT32_MAX}}};
        LoadMessageWindowImage();
        LoadChoiceCursor();
        EXPECT_THAT(TakeErrors(),
                    testing::ElementsAre(testing::HasSubstr("Gone.png"), testing::HasSubstr("vertical split")));
    }
}

}  // namespace
