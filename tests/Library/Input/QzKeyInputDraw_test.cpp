#include "InputTest.h"
#include "QzColor.h"
#include "QzFont.h"
#include "QzGraph.h"
#include "QzIme.h"
#include "QzInputString.h"
#include "QzRect.h"

namespace {

using namespace qz;

// Each part has a colour of its own, by which the test finds it.
enum Color : uint32_t {
    ground = 0x202020,
    text = 0xFFFFFF,
    cursor = 0x00FF00,
    selection = 0x0000FF,
    composing = 0xFFFF00,
    converting = 0xFF0000,
    underline = 0xFF00FF,
    frame = 0x00FFFF,
};

class KeyInputDrawTest : public InputTest {
protected:
    void SetUp() override {
        InputTest::SetUp();
        SelectDrawTarget(backScreen);
        SetDefaultFontSize(20);
        SetKeyInputPalette({.cursor = cursor,
                            .compositionCursor = composing,
                            .underline = underline,
                            .candidateFrame = frame,
                            .selectionBackground = selection,
                            .selectedText = selection});
        field = CreateKeyInputHandle(5000);
        ActivateKeyInputHandle(field);
        SetDrawClipRect(0, 0, 240, 240);
    }

    int Draw(int x, int y, double scale = 1) const {
        DrawRectangle(0, 0, 640, 480, ground, true);
        return DrawKeyInputHandleScaled(x, y, scale != 1, scale, scale, field);
    }

    // The rectangle around all pixels of a colour.
    static RECT Find(uint32_t color) {
        BaseImage view;
        LockDrawTargetPixels({0, 0, 240, 240}, view);
        RECT found{240, 240, 0, 0};
        for (int y = 0; y < 240; ++y) {
            for (int x = 0; x < 240; ++x) {
                if ((GetBaseImagePixelARGB(view, x, y) & 0xFFFFFF) != color) continue;
                found = {std::min(found.left, x), std::min(found.top, y), std::max(found.right, x + 1), y + 1};
            }
        }
        UnlockDrawTargetPixels();
        return IsEmptyRect(found) ? RECT{} : found;
    }

    static int WidthOf(std::u16string_view text) {
        return MeasureTextByFontW(text.data(), text.size(), -1, defaultFont);
    }

    int field = -1;
    static constexpr int lineHeight = 26;
};

TEST_F(KeyInputDrawTest, ShowsTextCursorAndSelection) {
    ReplaceKeyInputText(field, u"あいう");
    const int width = WidthOf(u"あ");
    ASSERT_EQ(Draw(10, 30), 0);
    EXPECT_EQ(Find(cursor), (RECT{10 + 3 * width, 30, 12 + 3 * width, 50}));
    EXPECT_TRUE(IsWithin(Find(text), {10, 28, 10 + 3 * width, 54}));

    SelectKeyInputRange(*FindKeyInput(field), {1, 2});
    Draw(10, 30, 2);
    EXPECT_EQ(Find(selection), (RECT{10 + 2 * width, 30, 10 + 4 * width, 70}));

    ReplaceKeyInputText(field, u"");
    cursorBlink.enabled = true;
    NextFrame(510);
    Draw(10, 30);
    EXPECT_EQ(Find(cursor), RECT{});

    player::TapKey(SDL_SCANCODE_RETURN);
    NextFrame();
    EXPECT_EQ(Draw(10, 30), -1);
}

TEST_F(KeyInputDrawTest, WrapsAndScrollsToItsCursor) {
    KeyInputRecord& record = *FindKeyInput(field);
    const int width = WidthOf(u"あ"), left = 240 - 4 * width - 5;
    ReplaceKeyInputText(field, u"あいうえお\nか");
    Draw(left, 0);
    EXPECT_EQ(Find(cursor), (RECT{left + width, 2 * lineHeight, left + width + 2, 2 * lineHeight + 20}));

    ReplaceKeyInputText(field, std::u16string(1000, u'あ'));
    for (const auto& [lines, bottom] : {std::pair{3, 3 * lineHeight}, {1, lineHeight + 5}, {1, 10}}) {
        record.drawArea = {0, 0, 240, bottom};
        EXPECT_EQ(Draw(left, 0), 0);
        EXPECT_EQ(record.scrollStart, 1000u - 4 * lines);
        EXPECT_EQ(Find(cursor).top, (lines - 1) * lineHeight);
    }
    record.drawArea = RECT{};
    EXPECT_EQ(Draw(0, 0), -1);

    record.drawArea.reset();
    for (const int far : {INT32_MIN, INT32_MAX}) EXPECT_EQ(Draw(far, far), 0);
    for (const double scale : {0.0, -1.0, 1e30}) EXPECT_EQ(Draw(0, 0, scale), -1);
}

TEST_F(KeyInputDrawTest, ShowsACompositionUntilItIsCommitted) {
    const int width = WidthOf(u"あ");
    player::Compose("きょうは", 4);
    NextFrame();
    Draw(10, 30);
    EXPECT_EQ(Find(composing), (RECT{10, 30, 10 + 4 * width, 50}));
    EXPECT_EQ(Find(underline), (RECT{10, 52, 10 + 4 * width, 54}));

    player::Compose("今日は", 0, 2);
    NextFrame();
    Draw(10, 30);
    EXPECT_EQ(Find(converting), (RECT{10, 30, 10 + 2 * width, 50}));
    EXPECT_EQ(Find(composing), (RECT{10 + 2 * width, 30, 10 + 3 * width, 50}));
    EXPECT_EQ(Find(underline).bottom, 56);

    player::Type("今日は");
    NextFrame();
    Draw(10, 30);
    EXPECT_EQ(Find(composing), RECT{});
    EXPECT_EQ(Find(cursor).left, 10 + 3 * width);
}

TEST_F(KeyInputDrawTest, KeepsThePageOfCandidatesInsideTheArea) {
    player::Compose("き", 0);
    NextFrame();
    imeState.candidates = {std::vector<std::u16string>(9, u"候補"), 6};
    const int width = WidthOf(u"1:候補") + 12, height = 5 * 20 + 12;  // four rows of the second page, and "7/9"
    const std::pair<POINT, POINT> cases[] = {
        {{10, 30}, {10, 60}},
        {{210, 200}, {240 - width, 190 - height}},
        {{10, 110}, {10, 240 - height}},
    };
    for (const auto& [at, corner] : cases) {
        Draw(at.x, at.y);
        EXPECT_EQ(Find(frame), (RECT{corner.x, corner.y, corner.x + width, corner.y + height}));
        EXPECT_TRUE(IsWithin(Find(converting), {corner.x, corner.y + 24, corner.x + width, corner.y + 50}));
    }
}

}  // namespace
