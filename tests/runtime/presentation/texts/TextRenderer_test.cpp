/*
 * Tests how texts are measured, revealed and drawn. A source string is expanded to stored codes
 * and laid out, then measured or drawn, and the result is compared with numbers, with a plainer
 * text that should look the same, or with a stored picture. Reveal and the Draw pass are called by
 * turns where the course of time matters. The settings in gameSystem, basicGameData and
 * screenMetrics are shared by the renderer and the tests, so a change holds for the calls after
 * it. The last tests feed in damaged and random codes.
 */
#include <gmock/gmock.h>

#include <limits>
#include <random>

#include "GraphicCache.h"
#include "ScreenMetrics.h"
#include "TextTest.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class TextRenderer : public TextTest {
protected:
    void SetUp() override {
        OpenTextScreen(240, 120);
        gameSystem.fontSize = 20;
    }
    static TextSize SizeOf(std::string_view source) {
        Game_TextObject text = LaidOut(source);
        return MeasureText(text);
    }
};

TEST_F(TextRenderer, MeasuresByTheGamesSettings) {
    EXPECT_EQ(SizeOf(""), (TextSize{0, 0}));
    // 10 for the narrow A and 20 for 字 make 30. The line break at the end adds no line, whereas
    // one at the start does.
    EXPECT_EQ(SizeOf("A字\nC\n"), (TextSize{30, 40}));
    EXPECT_EQ(SizeOf("\nA"), (TextSize{10, 40}));
    basicGameData.characterSpacing = 4;  // half as much for a narrow character
    basicGameData.lineSpacing = 6;
    // The character spacing is taken away: 10 - 2 and 20 - 4 make 24. The line spacing is added
    // once, between the two lines: 20 + 6 + 20.
    EXPECT_EQ(SizeOf("A字\nC"), (TextSize{24, 46}));
    basicGameData.tileSize = 16;
    // With tiles of 16 the line spacing counts half: 20 + 3 + 20.
    EXPECT_EQ(SizeOf("A字\nC"), (TextSize{24, 43}));
    basicGameData.version = 202;
    // In data this old an empty first line takes no height.
    EXPECT_EQ(SizeOf("\nA"), (TextSize{8, 20}));
}

TEST_F(TextRenderer, AvoidsSomeFontSizes) {
    const struct {
        // The limits halve with the doubled scale: 128 and 4 at scale 1 become 64 and 2 at scale
        // 2. Old data have a higher minimum, so 5 becomes 7.
        int scale, version, asked, used;
    } cases[] = {{1, 320, 22, 21}, {1, 320, 200, 128}, {1, 320, -5, 4}, {1, 219, 5, 7},
                 {2, 320, 9, 8},   {2, 320, 22, 22},   {2, 320, 1, 2},  {2, 219, 200, 64}};
    for (const auto& [scale, version, asked, used] : cases) {
        screenMetrics.scale = scale;
        basicGameData.version = version;
        EXPECT_EQ(ClampFontSize(asked), used) << asked;
    }
}

TEST_F(TextRenderer, RevealsAtItsSpeedAndPausesOnce) {
    const auto framesToShow = [](std::string_view source, double speed) {
        Game_TextObject text{.sourceText = ExpandControlCodes({}, source), .speed = speed};
        RenderText(text, TextPass::Layout);
        int frames = 0;
        // A key wait never ends here, since no key is pressed. The limit stops the loop, and 100
        // is then the expected answer.
        for (; !text.IsFullyShown() && frames < 100; ++frames) {
            text.Reveal();
            RenderText(text, TextPass::Draw);
        }
        return frames;
    };
    // Speed 30 reveals one place a frame, and the colour code takes a place too: A, B, code, 字.
    // Twice the speed needs half the frames.
    EXPECT_EQ(framesToShow("AB\\c[1]字", 30), 4);
    EXPECT_EQ(framesToShow("AB\\c[1]字", 60), 2);
    EXPECT_EQ(framesToShow("\\r[漢字,かんじ]AB", 30), 6);
    EXPECT_EQ(framesToShow("AB\\.CD", 30), 4 + 16);
    // Without the change of speed the whole text would be out in the first frame.
    EXPECT_EQ(framesToShow("AB\\sp[15]CDE", 1'000'000), 1 + 4);
    EXPECT_EQ(framesToShow("AB\\!CD", 30), 100);
    // Old data show a ruby group at once, and then wait for all of its bytes and for those of its base once more.
    basicGameData.version = 229;
    EXPECT_EQ(framesToShow("\\r[漢字,かんじ]AB", 30), 1 + 13);
    screenMetrics.frameUnit = 2;
    // A frame now counts for two: the six characters take 3 frames, and the pause of 16 takes 8.
    EXPECT_EQ(framesToShow("AB\\.CDEF", 30), 3 + 8);
}

TEST_F(TextRenderer, ShowsATextThatAppearsAtOncePastItsPausesAndKeyWaits) {
    // The key wait stands at the very start, so a text that stopped there would show nothing at
    // all.
    Game_TextObject waiting = LaidOut("\\!A\\.B\nC"), plain = LaidOut("AB\nC");
    EXPECT_TRUE(Drawn(waiting) == Drawn(plain));
    EXPECT_FALSE(waiting.keyWait || waiting.pauseFrames > 0);
}

TEST_F(TextRenderer, MeasuresAllOfATextThatWaits) {
    for (const char* source : {"small\\.\\f[44]BIG", "small\\!\\f[44]BIG"}) {
        // Fast enough for a single Reveal to reach the pause or key wait.
        Game_TextObject text{.sourceText = ExpandControlCodes({}, source), .speed = 3000};
        const TextSize size = MeasureText(text);
        text.Reveal();
        RenderText(text, TextPass::Draw);
        // Without a text that is really waiting, the comparison below would prove nothing.
        ASSERT_TRUE(text.keyWait || text.pauseFrames > 0);
        // The big part behind the stop must count as well, or a window fitted to the text would
        // change its size on the way.
        EXPECT_EQ(MeasureText(text), size);
    }
}

TEST_F(TextRenderer, LaysATextOutAnewWhenTheSizeOfTextsChanges) {
    const char* source = "<C>Wide line\n<R>A\\i[3]\n<C>B";
    Game_TextObject text = LaidOut(source);
    // Once larger and once smaller. The old text is not laid out again by hand: drawing it must
    // notice the change by itself, or its alignment and line heights would still be those of the
    // former size.
    for (const int size : {32, 12}) {
        gameSystem.fontSize = size;
        Game_TextObject fresh = LaidOut(source);
        EXPECT_TRUE(Drawn(text) == Drawn(fresh)) << size;
        EXPECT_EQ(MeasureText(text), MeasureText(fresh));
    }
}

TEST_F(TextRenderer, ShowsPartsOfImages) {
    const auto tileAt = [](int column, int row) {
        Wipe();
        qz::DrawGraphPart(0, 0, 16 * column, 16 * row, 16, 16, LoadDividedGraphic("Sheet.png"), true);
        return TakePicture();
    };
    Game_TextObject cut = LaidOut("\\img[<CUT/X48-99/Y0-16>Sheet.png]");
    // The cut reaches to 99, but the sheet ends at 64, so the fourth tile alone remains.
    EXPECT_TRUE(Drawn(cut) == tileAt(3, 0));
    Game_TextObject animated = LaidOut("\\img[<ANIME/X4/Y2/5>Sheet.png]");
    // Four columns and two rows make 8 cells of 5 frames each: frame 39 still shows the last cell,
    // 39 / 5 = 7, and frame 40 starts over.
    for (const auto [frame, column, row] : {std::array{4, 0, 0}, {5, 1, 0}, {39, 3, 1}, {40, 0, 0}}) {
        gameSystem.frameCount = frame;
        const int graphs = qz::GetGraphHandleCount();
        const TestPicture drawn = Drawn(animated);
        // Drawing a cell must not create a graph, or an animation would use up handles frame by
        // frame.
        EXPECT_EQ(qz::GetGraphHandleCount(), graphs);
        EXPECT_TRUE(drawn == tileAt(column, row)) << frame;
    }
    EXPECT_EQ(SizeOf("\\isize[50]\\img[<ANIME/X4/Y2/5>Sheet.png]"), (TextSize{8, 8}));
    // An end before the start gives an empty part, not a negative size.
    EXPECT_EQ(SizeOf("\\img[<CUT/X16-0/Y0-16>Sheet.png]"), (TextSize{0, 0}));
}

TEST_F(TextRenderer, ReportsAMissingImageOnceAndNotInEveryFrame) {
    Game_TextObject text = LaidOut("\\img[Gone.png]A"), plain = LaidOut("A");
    // The A stands where it would without the image, so a missing image takes no room.
    for (int frame = 0; frame < 2; ++frame) EXPECT_TRUE(Drawn(text) == Drawn(plain));
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("Gone.png")));
}

TEST_F(TextRenderer, TurnsScalesAndDoublesTexts) {
    std::vector<TestPicture> pictures;
    const auto draw = [&](double angle, double scaleX, double scaleY) {
        Game_TextObject text = LaidOut("<C>\\r[字,じ]\\i[3]\\c[3]Abc\n\\sh+\\Emid", 40, 24);
        Wipe();
        RenderText(text, TextPass::Draw, angle, scaleX, scaleY);
        pictures.push_back(TakePicture());
        return MeasureText(text);
    };
    draw(0, 2, 1.5);
    draw(0.4, 1.5, 1.5);
    screenMetrics.scale = 2;
    // The size is still given in the game's units: 字 with 20, the icon with 24 and Abc with 30
    // make 74, and the icon's 24 and the second line's 20 make 44.
    EXPECT_EQ(draw(0, 1, 1), (TextSize{74, 44}));
    screenMetrics.scale = 1;
    basicGameData.textSmoothing = TextSmoothing::PlainDoubled;
    gameSystem.fontSize = 28;
    gameSystem.rubySize = 16;
    SelectDefaultFont();
    draw(0, 1, 1);
    EXPECT_TRUE(LooksLike(Sheet(pictures, 2), TEST_DATA "/transformed.png", 40, 30));
}

TEST_F(TextRenderer, GivesDoubledIconsTheirRoomUprightAndTurned) {
    basicGameData.textSmoothing = TextSmoothing::PlainDoubled;
    const auto inkOf = [](double angle) {
        Game_TextObject text = LaidOut("\\i[3]", 20, 20);
        Wipe();
        RenderText(text, TextPass::Draw, angle);
        // Counts the pixels that differ from the background, with alpha masked out. The cast keeps
        // the quotient below from being a whole number.
        return static_cast<double>(std::ranges::count_if(
            TakePicture().pixels, [](uint32_t pixel) { return (pixel & 0xFFFFFF) != background; }));
    };
    for (const auto& [scale, side] : {std::pair(1, 48), {2, 24}}) {
        screenMetrics.scale = scale;
        SelectDefaultFont();
        EXPECT_EQ(SizeOf("\\i[3]"), (TextSize{side, side}));
        // An angle this small changes next to nothing on the screen, so the turned icon must cover
        // about as many pixels as the upright one.
        EXPECT_NEAR(inkOf(0.001) / inkOf(0), 1, 0.1);
    }
}

TEST_F(TextRenderer, EndsADamagedTextQuietly) {
    using namespace std::string_literals;
    Game_TextObject plain = LaidOut("A");
    // Codes that break off, lengths that are too small or reach past the end, missing or malformed
    // parameters, a ruby or image without its end, and an unknown code. The last is skipped by its
    // length: in \\1\\3\\x7FXA the 3 covers itself, the code and the X, and the A is drawn. The
    // literal with a zero byte needs the s suffix, or it would end there, and some are split
    // because a hex escape would swallow the A.
    const std::string damaged[] = {
        "A\1",
        "A\1\5",
        "A\1\6\2\x0E",
        "A\1\0\2B"s,
        "A\1\1\2B",
        "A\1\2\2BBBBB",
        "A\1\xFF\5B",
        "\1\2\x09"
        "A",
        "A\1\2\x09",
        "\1\2\x09"
        "A,",
        "A\1\2\x17",
        "\1\3\x7FXA",
        "\1\5\x23\2\2\1"
        "A",
        "\1\6\2\2\2\2\1"
        "A",
    };
    for (const std::string& stored : damaged) {
        Game_TextObject text{.sourceText = stored, .instant = true};
        RenderText(text, TextPass::Layout);
        EXPECT_TRUE(Drawn(text) == Drawn(plain)) << testing::PrintToString(stored);
        EXPECT_TRUE(text.IsFullyShown());
    }
}

// The sanitizers are the judges.
TEST_F(TextRenderer, SurvivesRandomEscapesAndSettings) {
    // A fixed seed, so that a failure can be repeated.
    std::mt19937 random(1);
    const auto extreme = [&] {
        constexpr int values[] = {0, 1, -1, 30, std::numeric_limits<int>::min(), std::numeric_limits<int>::max()};
        return values[random() % std::size(values)];
    };
    for (int round = 0; round < 150; ++round) {
        // Every fourth round reveals its text bit by bit, so that pauses and key waits are met as
        // well.
        Game_TextObject text{.originX = float(extreme()), .speed = double(extreme()), .instant = round % 4 != 0};
        for (int piece = 0; piece < 12; ++piece) {
            // The comma and the bracket can end a ruby or an image name that a random code has
            // opened. The lone byte is the start of a character that never comes.
            const char* plain[] = {
                "A", ",", "]", "\n", "字", "\xE3", "<ANIME/X0/Y9999/-1>Sheet.png]", "\1\5\x16\x0E\x0E\x11"};
            std::string escape = MakeEscape(EscapeCode(random() % escapeCodeCount), extreme());
            // Spoils the last byte and one past the middle. In a code of three bytes both are the
            // code itself, in longer ones the parameters are hit.
            if (random() % 4 == 0) escape.back() = escape[escape.size() / 2 + 1] = static_cast<char>(random());
            text.sourceText += escape + plain[random() % std::size(plain)];
        }
        gameSystem.textShadow = extreme();
        gameSystem.rubySize = extreme();
        gameSystem.frameCount = extreme();
        basicGameData.version = round % 3 == 0 ? 200 : 320;
        MeasureText(text);
        text.Reveal();
        // Odd rounds keep the normal scale, so that extreme scales don't hide what the codes do.
        RenderText(text, TextPass::Draw, round % 5 == 0, round % 2 ? 1 : extreme(), round % 2 ? 1 : extreme());
    }
    TakeErrors();  // of the images that the pieces happen to name
}

}  // namespace
