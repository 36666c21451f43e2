/*
 * Tests the store of fonts, glyphs and icons that texts are drawn from: which face is chosen, how
 * long a font handle lives, what is rendered again, and how failures are reported. The tests look
 * at the shared glyphCache, at handles and at the screen's pixels. Some make a system call fail on
 * purpose, which shows either that the cache no longer needs the call or what replaces its result.
 */
#include <gmock/gmock.h>

#include "GameFolder.h"
#include "QzFont.h"
#include "QzGraphicsState.h"
#include "ScreenMetrics.h"
#include "TextConvert.h"
#include "TextTest.h"
#include "testing.h"

namespace {

class GlyphCache : public TextTest {
protected:
    void SetUp() override { OpenTextScreen(64, 64); }
    // Only the size varies, so each size stands for one font of the cache.
    static int Font(int size) { return GetCachedFont(0, size, 5, 0, FontSmoothing::GameSetting); }
};

TEST_F(GlyphCache, ChoosesFacesByLanguageAndFallsBack) {
    const auto faceFor = [](int language) {
        basicGameData.language = language;
        SelectDefaultFont();
        return glyphCache.defaultFace;
    };
    const std::string japanese = faceFor(0);
    // Several faces will do, since it depends on the machine which of them are installed.
    EXPECT_THAT(japanese, testing::AnyOf("Yu Gothic UI", "Meiryo", "MS Gothic"));
    EXPECT_THAT(faceFor(102), testing::AnyOf("Malgun Gothic", "Batang", "Gulim"));
    EXPECT_NE(faceFor(8), japanese);  // stays what it was
    EXPECT_EQ(faceFor(-3), japanese);

    SetFontName(0, secondFace);
    SetFontName(1, "No such face");
    SetFontName(2, "No such face");
    SetFontName(3, "");
    SetFontName(inputBoxFontSlot, mainFace);
    // A missing face in slot 1 falls back to the face of slot 0, while slots 2 and 3 take the
    // default face. The flags tell found (1), missing (-1) and unnamed (0) apart, the last being
    // the input box's. The name asked for is kept even when it is missing.
    EXPECT_THAT(glyphCache.faces, testing::ElementsAre(secondFace, secondFace, japanese, japanese));
    EXPECT_THAT(gameSystem.fontFlags, testing::ElementsAre(1, -1, -1, 0, 1));
    EXPECT_EQ(gameSystem.fontNames[1], "No such face");
    EXPECT_EQ(gameSystem.inputBoxFace, mainFace);
}

TEST_F(GlyphCache, KeepsAHundredAndOneFonts) {
    const int first = Font(1);
    for (int size = 2; size <= 100; ++size) Font(size);
    EXPECT_EQ(Font(1), first);
    // This is the 101st font, and the first handle outlives it. Only the next request replaces
    // that handle, though it asks for a font that is held, so a handle must not be kept across
    // requests.
    Font(101);
    EXPECT_TRUE(qz::IsValidFontHandle(first));
    EXPECT_TRUE(qz::IsValidFontHandle(Font(1)));
    EXPECT_FALSE(qz::IsValidFontHandle(first));
}

TEST_F(GlyphCache, KeepsTheGlyphsOfAFullScreenAndRendersNoneToMeasure) {
    screenMetrics.width = 640;
    screenMetrics.height = 480;
    const int font = Font(16);
    const auto kanji = [](int number) { return WideToUtf8(std::u16string(1, static_cast<char16_t>(u'一' + number))); };
    const auto frame = [&] {
        int width = 0;
        for (int i = 0; i < 400; ++i) qz::DrawTextByFont(0, 0, kanji(i).c_str(), 0xFFFFFF, font);
        // These outnumber the drawn glyphs by far. If measuring took up room in the cache, they
        // would drive out the 400 that the next frame draws.
        for (int i = 0; i < 3000; ++i) width += qz::MeasureTextByFont(kanji(i).c_str(), -1, font);
        return width;
    };
    const int width = frame();
    EXPECT_GT(width, 3000 * 8);
    frame();
    // From here a glyph that had to be rendered again would be missing. The last lines draw one on
    // a cleared screen to show that it really comes from the cache.
    win::testing::FailCall("GetGlyphOutlineW", 1, 100000);
    EXPECT_EQ(frame(), width);
    qz::ClearDrawTarget();
    qz::DrawTextByFont(0, 0, kanji(0).c_str(), 0xFFFFFF, font);
    EXPECT_THAT(TakePicture().pixels, testing::Contains(testing::Ne(0xFF000000)));
}

TEST_F(GlyphCache, ShowsTextInTheLibrarysOwnFontWhereNoneCanBeMade) {
    win::testing::FailCall("CreateFontW", 1, 100000);
    FlushGlyphCache();
    Game_TextObject text = LaidOut("AB\\f[30]C\\f[40]D");
    EXPECT_EQ(MeasureText(text).width, 4 * 8);
    // The text is 32 wide and doesn't reach the bottom right corner, which therefore gives the
    // background colour.
    EXPECT_THAT(Drawn(text).pixels, testing::Contains(testing::Ne(TakePicture({63, 63, 64, 64}).pixels[0])));
    EXPECT_EQ(glyphCache.fonts.size(), 3) << "no font drives out the others";
    EXPECT_THAT(TakeErrors(), testing::ElementsAre(mainFace + std::string("\nThis font was not generable.")));
}

TEST_F(GlyphCache, ReportsEachCharacterThatADeviceCannotKeepOnce) {
    Game_TextObject text = LaidOut("AA\\f[30]A");
    qz::graphicsSystem.api = qz::GraphicsApi::Direct3D11;  // on which the fonts made so far have no textures
    for (int frame = 0; frame < 2; ++frame) RenderText(text, TextPass::Draw);
    qz::graphicsSystem.api = qz::GraphicsApi::Software;
    EXPECT_THAT(TakePicture().pixels, testing::Each(0xFF000000));
    // One report for each font: neither the second A in a row nor the second frame adds another.
    EXPECT_THAT(TakeErrors(), testing::ElementsAre(testing::EndsWith("21"), testing::EndsWith("30")));
}

TEST_F(GlyphCache, FindsIconsInTheFolderOrByTheirList) {
    const auto widthOf = [](int number) { return FindIcon(number).value_or(Icon{}).width; };
    // The widths serve as marks that tell which file was found.
    for (const auto& [name, width] : {std::pair{"icon12", 1}, {"icon0013", 2}, {"ICON1234", 3}, {"icon12345", 4}}) {
        WritePicture("Data/BasicData/" + std::string(name) + ".png",
                     PaintPicture(width, 1, [](int, int) { return ~0u; }));
    }
    LoadIcons();
    const int graphs = qz::GetGraphHandleCount();
    // The case of a name doesn't matter, but icon0013 isn't taken for number 13. Number 3 is the
    // fixture's own icon, 24 wide.
    EXPECT_THAT((std::array{widthOf(12), widthOf(13), widthOf(1234), widthOf(3)}), testing::ElementsAre(1, 0, 3, 24));

    WriteGameFile("Data/BasicData/EncodedIconList.xxxxx", "icon0013.png\r\n\r\nicon013.png\r\nicon1234.png");
    LoadIcons();
    EXPECT_EQ(qz::GetGraphHandleCount(), graphs);
    // With a list, only what it names counts: 12 and 3 are gone though their files exist, and
    // icon0013 now serves as 13. The empty line does no harm, nor does icon013.png, which has no
    // file.
    EXPECT_THAT((std::array{widthOf(12), widthOf(13), widthOf(1234), widthOf(3)}), testing::ElementsAre(0, 2, 3, 0));
}

}  // namespace
