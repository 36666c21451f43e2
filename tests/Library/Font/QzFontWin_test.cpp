/*
 * Tests fonts that the system provides or a game registers from memory, through the functions in
 * win. Most tests adjust the FontFile of the fixture, register its bytes with Add, create a font
 * by name and judge it by text widths or drawn pixels. Advances are chosen so that a width tells
 * which face, or which substitute, a character came from. FewFontsTest replaces the font
 * configuration instead and starts the font system only once its files are written.
 */
#include "FontFile.h"
#include "FontTest.h"
#include "QzGlyphCache.h"
#include "fonts.h"
#include "testing.h"

// Fonts of the system, and of a game's own files.
namespace {

using namespace qz;
using testing::Contains;
using testing::Not;

class SystemFontTest : public FontTest {
protected:
    // The font system already runs when a test begins, so tests change only the file before they
    // call Add.
    SystemFontTest() { Start(); }

    // Returns the number of faces, 0 for a refused file. Only the latest handle is kept, so Remove
    // takes back the last file that was added.
    int Add(const std::string& bytes) {
        win::DWORD faces = 0;
        added = win::AddFontMemResourceEx(bytes.data(), static_cast<win::DWORD>(bytes.size()), nullptr, &faces);
        return static_cast<int>(faces);
    }
    bool Remove() { return win::RemoveFontMemResourceEx(added); }
    static int Create(const char* name, int type = 0, int size = 16) {
        return CreateFontToHandle(name, size, 4, type, charSet::utf8);
    }

    win::HANDLE added = nullptr;
    // A box is a character, its left, bottom, right and top, and its advance, with y upwards from
    // the baseline. At the usual size of 16 one unit is one pixel. Kerning pairs name glyphs by
    // index, "A" being 1 and "V" 2.
    FontFile file{
        .boxes = {{'A', 1, 9, 4, 11, 6}, {'V', 0, 10, 2, 12, 5}, {U'あ', 0, 0, 9, 9, 11}, {U'𠮷', 0, 0, 3, 3, 7}},
        .kerning = {{2, 1, 3}, {1, 2, -2}}};
};

TEST_F(SystemFontTest, AGamesFileIsFoundByTheNamesOfItsFace) {
    EXPECT_FALSE(CheckFontNameInstalled("Boxes"));
    ASSERT_EQ(Add(file.Bytes()), 1);
    EXPECT_TRUE(CheckFontNameInstalled("boxes", charSet::utf8));
    EXPECT_TRUE(CheckFontNameInstalled("四角", charSet::shiftJis));
    EXPECT_FALSE(CheckFontNameInstalled("Boxes", charSet::uhc));
    // The face has two names but may be listed only once.
    EXPECT_THAT(EnumFontName({.japaneseOnly = true}), Contains("Boxes").Times(1));

    const int font = Create("四角");
    EXPECT_TRUE(Remove());
    // The handle is already gone, so a second removal fails.
    EXPECT_FALSE(Remove());
    EXPECT_FALSE(CheckFontNameInstalled("Boxes"));
    DrawTextByFont(0, 0, "AV", white, font);
    // "A" fills columns 1 to 3. "V" starts at 6 - 2 = 4 because of the pair, and one row higher
    // because its box reaches up to 12 and not 11.
    EXPECT_EQ(TakeScreen(7, 4), (Rows{"....##.", ".#####.", ".###...", "......."})) << "a font outlives its file";
    // The 3 is the pair of "V" and "A". The variation selector adds no width.
    EXPECT_EQ(MeasureTextByFont("VA𠮷あ\U000E0100", -1, font), 5 + 3 + 6 + 7 + 11);
    EXPECT_EQ(MeasureTextByFont("鍵", -1, font), 16) << "borrowed from another face";
}

TEST_F(SystemFontTest, ACharacterThatAFaceLacksIsBorrowedFromAGamesFileFirst) {
    Add(file.Bytes());
    const int font = Create("DejaVu Sans");
    // The file gives あ an advance of 11 in 16, while 鍵 isn't in it and has to come from a
    // full-width face.
    EXPECT_LT(MeasureTextByFont("あ", -1, font), MeasureTextByFont("鍵", -1, font))
        << "as wide as each other elsewhere";
}

// As many as a file can have. The large faces for Chinese, Japanese and Korean have them.
TEST_F(SystemFontTest, AFaceOf65535GlyphsBorrowsOthers) {
    // The four boxes and the glyph for missing characters are the other 5, which makes 65535 in
    // all.
    file.emptyGlyphs = 0xFFFF - 5;
    ASSERT_EQ(Add(file.Bytes()), 1);
    const int font = Create("Boxes");
    // A plain character, one above 16 bits and one with a variation selector must each find
    // another face.
    for (const char* text : {"鍵", "𠮟", "葛\U000E0100"}) EXPECT_EQ(MeasureTextByFont(text, -1, font), 16) << text;
    EXPECT_EQ(MeasureTextByFont("A", -1, font), 6);
}

TEST_F(SystemFontTest, AWebFontIsNoneOfAGame) {
    file.isWebFont = true;
    EXPECT_EQ(Add(file.Bytes()), 0);
}

TEST_F(SystemFontTest, AFamilyGivesTheWeightThatIsAskedFor) {
    // The advance is the weight in hundreds, so a width names the face that was chosen.
    const auto add = [&](const char16_t* name, int weight, int advance) {
        Add(FontFile{.name = name,
                     .japaneseName = name,
                     .widerFamily = u"Many",
                     .weight = weight,
                     .boxes = {{'A', 0, 0, 1, 1, advance}}}
                .Bytes());
    };
    const auto advanceIn = [](const char* name, int thickness) {
        return MeasureTextByFont("A", -1, CreateFontToHandle(name, 16, thickness, 0, charSet::utf8));
    };
    add(u"Many ExtraBold", 800, 8);
    add(u"Many Medium", 500, 5);
    // No face has the plain name yet, so the wider family is searched, and 500 is closer to
    // regular text than 800.
    EXPECT_EQ(advanceIn("Many", 4), 5);
    add(u"Many", 300, 3);
    add(u"Many", 700, 7);
    // Faces whose own name matches now win over those that only share the wider family, so 300 is
    // taken although 500 is still there.
    EXPECT_EQ(advanceIn("Many", 4), 3);
    EXPECT_EQ(advanceIn("Many", 7), 7);
    // The full name leads straight to its face, whatever the wider family offers.
    EXPECT_EQ(advanceIn("Many ExtraBold", 7), 8);
}

TEST_F(SystemFontTest, AVariableFontGivesPlainAndBoldText) {
    file.name = u"Boxes Thin";
    file.widerFamily = u"Boxes";
    file.weight = 100;
    file.heaviest = 900;
    ASSERT_EQ(Add(file.Bytes()), 3);
    const auto advanceIn = [](const char* name, int thickness) {
        return MeasureTextByFont("A", -1, CreateFontToHandle(name, 16, thickness, 0, charSet::utf8));
    };
    EXPECT_EQ(advanceIn("Boxes Thin", 4), 6);
    // The heaviest weight adds 8 to the advance. Weight 400 lies 3/8 of the way from 100 to 900,
    // which gives 9, and 700 lies 6/8 of the way, which gives 12.
    EXPECT_EQ(advanceIn("Boxes", 4), 6 + 8 * 3 / 8);
    EXPECT_EQ(advanceIn("Boxes", 7), 6 + 8 * 6 / 8);
}

TEST_F(SystemFontTest, UnsmoothedTextTakesTheFacesOwnBitmapOfItsSize) {
    file.bitmap = {0xA0, 0x40, 0xA0, 0, 0, 0, 0, 0, 0, 0, 0, 0};
    Add(file.Bytes());
    DrawTextByFont(0, 0, "AV", white, Create("Boxes"));
    // "V" starts at column 6, after the whole advance of "A", where outlines alone put it at 4.
    EXPECT_EQ(TakeScreen(9, 3), (Rows{"#.#...##.", ".#....##.", "#.#......"}));
    EXPECT_EQ(MeasureTextByFont("A", -1, Create("Boxes", 2)), 6);
    // The bitmap fits one size only; at 32 the advance of 6 is doubled from the outline.
    EXPECT_EQ(MeasureTextByFont("A", -1, Create("Boxes", 0, 32)), 12);
}

TEST_F(SystemFontTest, TheUsualFacesOfOtherLanguagesGiveAFaceOfTheirLanguage) {
    const auto widthIn = [](const char* name, const char* text) {
        // A size of 100 makes small differences between faces visible in the width.
        return MeasureTextByFont(text, -1, Create(name, 2, 100));
    };
    const char* text = "Latin letters, which are never borrowed";
    for (const char* name : {"Malgun Gothic", "Microsoft YaHei", "Microsoft JhengHei"}) {
        EXPECT_NE(widthIn(name, text), widthIn("Nowhere", text)) << name;
    }
    // A digit of Arial is 0.556 of the size wide.
    EXPECT_NEAR(widthIn("Arial", "0"), 56, 1);
    EXPECT_EQ(widthIn("Arial", "\uFE0F") + widthIn("Arial", "\U000E0100"), 0) << "a variation selector alone";
}

TEST_F(SystemFontTest, EveryTypeShowsAGlyphInTheSamePlace) {
    Add(file.Bytes());
    for (const int type : {2, 18, 34, 50}) {
        const int font = Create("Boxes", type);
        // 5 + 3 + 6, the same as without smoothing.
        EXPECT_EQ(MeasureTextByFont("VA", -1, font), 14) << type;
        EXPECT_EQ(Record(font).height, 18);
        DrawTextByFont(0, 0, "A", white, font);
        // Smoothed ink is less than white here, hence the "+", but it lies on the same pixels that
        // the unsmoothed "A" covers.
        EXPECT_EQ(TakeScreen(5, 4), (Rows{".....", ".+++.", ".+++.", "....."})) << type;
    }
}

TEST_F(SystemFontTest, TheSizeIsThatOfTheEmSquare) {
    file.ascent = 15;
    file.descent = 5;
    Add(file.Bytes());
    const auto measures = [](int font) {
        const FontHandle& record = Record(font);
        // A size of 80 makes one unit 5 pixels: あ is 11 * 5 = 55 wide, and the line is 20 * 5 + 2
        // = 102 high. The 20 units of the line exceed the em of 16 by 4, which gives the baseline
        // shift of 20.
        return std::tuple(MeasureTextByFont("あ", -1, font), record.height, record.baseLineShift, record.widestGlyph);
    };
    EXPECT_EQ(measures(Create("Boxes", 0, 80)), std::tuple(55, 102, 20, 84));
    // With the height kept, the 20 units of the line share the 80 pixels. One unit is then 4
    // pixels, あ is 44 wide and nothing is left to shift.
    EXPECT_EQ(measures(CreateFontToHandleW({.keepHeight = true}, {u"Boxes", 80, 4})), std::tuple(44, 82, 0, 68));
    // Bold and italic are imitated.
    EXPECT_EQ(measures(CreateFontToHandle("Boxes", 80, 6, 0, 0, 0, true)), std::tuple(58, 102, 20, 113));
}

TEST_F(SystemFontTest, AFileThatLiesAboutItsGlyphsHarmsNothing) {
    // Only "A" lies; "V" is the honest neighbour whose picture must not change.
    file.boxes = {{'A', -9000, -9000, 9000, 9000, 30000}, {'V', 0, 10, 2, 12, 5}};
    for (const auto& [ascent, widest] : {std::pair(12, 1), {1, 0}, {0, 16}, {30000, 30000}}) {
        file.ascent = ascent;
        file.widest = widest;
        ASSERT_EQ(Add(file.Bytes()), 1);
        for (const int type : {0, 3, 35}) {
            const int font = Create("Boxes", type);
            DrawTextByFont(0, 0, "V", white, font, red);
            const Rows before = TakeScreen(32, 32);
            // The large glyph takes the cell before that of the small one.
            Record(font).cache.nextSlot = Record(font).cache.slots.size() - 1;
            EXPECT_EQ(DrawTextByFont(40, 40, "A", white, font, red), 0);
            // The huge "A" may have reached this corner. The "V" drawn next comes from the cache,
            // so a glyph that spilled out of its cell would show here.
            ClearDrawTarget();
            DrawTextByFont(0, 0, "V", white, font, red);
            EXPECT_EQ(TakeScreen(32, 32), before);
            DeleteGraphHandle(font);
        }
        Remove();
    }
}

TEST_F(SystemFontTest, ADamagedFileHarmsNothing) {
    const std::string bytes = file.Bytes();
    EXPECT_EQ(Add("no font"), 0);
    int accepted = 0;
    // Steps of 5 alternate between odd and even positions, and so between the two font types
    // below.
    for (size_t i = 0; i < bytes.size(); i += 5) {
        for (const std::string& damaged : {bytes.substr(0, i), std::string(bytes).replace(i, 1, 1, '\xF7')}) {
            accepted += Add(damaged);
            const int font = Create("Boxes", i % 2 ? 0 : 19);
            // Drawing must succeed even when the file was refused, because another face then takes
            // the place of "Boxes".
            ASSERT_EQ(DrawTextByFont(0, 0, "AV𠮷", white, font), 0) << i;
            DeleteGraphHandle(font);
            Remove();
        }
    }
    // Makes sure that many damaged files get past Add, so that their glyphs are really read.
    EXPECT_GT(accepted, 60);
}

TEST_F(SystemFontTest, AFaceWithoutOutlinesIsDrawnWithoutSmoothing) {
    ASSERT_EQ(Add("STARTFONT 2.1\nFONT dots\nSIZE 4 72 72\nFONTBOUNDINGBOX 4 4 0 -1\nSTARTPROPERTIES 6\n"
                  "FAMILY_NAME \"Dots\"\nPIXEL_SIZE 4\nFONT_ASCENT 3\nFONT_DESCENT 1\nCHARSET_REGISTRY \"ISO10646\"\n"
                  "CHARSET_ENCODING \"1\"\nENDPROPERTIES\nCHARS 2\n"
                  "STARTCHAR A\nENCODING 65\nSWIDTH 1 0\nDWIDTH 4 0\nBBX 3 2 0 0\nBITMAP\n40\nA0\nENDCHAR\n"
                  "STARTCHAR B\nENCODING 66\nSWIDTH 1 0\nDWIDTH 2 0\nBBX 1 1 0 2\nBITMAP\n80\nENDCHAR\nENDFONT\n"),
              1);
    const int font = Create("Dots", 34);
    // A smoothed type falls back to the unsmoothed one, and the type with an edge keeps it: 34
    // becomes 0 and 3 becomes 1.
    EXPECT_EQ(Record(font).Type(), 0);
    EXPECT_EQ(Record(Create("Dots", 3)).Type(), 1);
    DrawTextByFont(0, 0, "ABA", white, font);
    // The advances of 4 and 2 put the second "A" at column 6. "B" sits 2 above the baseline, which
    // with an ascent of 3 is the top row.
    EXPECT_EQ(TakeScreen(9, 4), (Rows{"....#....", ".#.....#.", "#.#...#.#", "........."}));
    win::testing::FailCall("CreateDIBSection");
    EXPECT_EQ(Create("Dots"), -1);
}

TEST_F(SystemFontTest, TheJapaneseFacesOfGamesAreThere) {
    for (const char* name : {"MS Gothic", "ＭＳ ゴシック", "Meiryo", "Yu Gothic UI"}) {
        EXPECT_TRUE(CheckFontNameInstalled(name, charSet::shiftJis)) << name;
    }
    // Two half-width letters of 8 and two full characters of 16, the last one a wide space.
    EXPECT_EQ(MeasureTextByFont("iWあ　", -1, Create("MS Gothic")), 48);
    EXPECT_EQ(MeasureTextByFont("\t", -1, Create("MS Gothic")), 8) << "a space, not the box of a missing glyph";
    EXPECT_LT(MeasureTextByFont("i", -1, Create("Meiryo")), 8);
    EXPECT_EQ(MeasureTextByFont("あ", -1, Create("Nowhere", 34)), 16);
    const auto widthIn = [](const char* name, int set) {
        return MeasureTextByFont("Ill", -1, CreateFontToHandle(name, 100, 4, 0, set));
    };
    EXPECT_EQ(widthIn("@Meiryo", charSet::utf8), widthIn("Meiryo", charSet::utf8));
    // Three letters of half the size each.
    EXPECT_EQ(widthIn("Nowhere", charSet::shiftJis), 150) << "in a face of fixed width";
    EXPECT_THAT(EnumFontName(), Not(Contains("Nowhere")));
    EXPECT_EQ(EnumFontName({.maximum = 3}).size(), 3);
}

TEST_F(SystemFontTest, AVariationSelectorChoosesAnotherGlyph) {
    const int font = Create("MS Gothic", 0, 24);
    DrawTextByFont(0, 0, "葛\U000E0100", white, font);
    const Rows first = TakeScreen(48, 24);
    DrawTextByFont(0, 0, "葛\U000E0101", white, font);
    EXPECT_NE(TakeScreen(48, 24), first);
    // The selector is part of what the cache looks up, so the two forms lie side by side.
    EXPECT_EQ(Record(font).cache.farList.size(), 2);
}

TEST_F(SystemFontTest, ACharacterThatItLacksGoesToASubstitute) {
    Add(file.Bytes());
    const int font = Create("Boxes");
    Record(font).substitutes = {{SmallFont().Create()}};
    // 6 for "A" from the file and 4 for the "L" that only the substitute has.
    EXPECT_EQ(MeasureTextByFont("AL", -1, font), 10);
}

TEST_F(SystemFontTest, SaysWhichCallOfTheSystemFailed) {
    const struct {
        const char* function;
        // The number of the call that fails first, counted from FailCall, and how many in a row
        // fail. Making a font tries CreateFontW three times, so it takes three failures to stop
        // it.
        int call, times;
        const char *name, *text, *message;  // without a text the font can't be made
    } cases[] = {
        {"CreateFontW", 1, 3, "Meiryo", nullptr, "指定のフォントの作成に失敗しました\n"},
        {"CreateFontW", 1, 3, "", nullptr, "フォントの作成に失敗しました\n"},
        {"CreateCompatibleDC", 1, 1, "", nullptr, "デバイスコンテキストの取得に失敗しました\n"},
        {"CreateCompatibleDC", 2, 1, "", "a", "テキストキャッシュサーフェスのデバイスコンテキストの取得に失敗しました"},
        {"GetGlyphOutlineW", 3, 1, "", "a", "Win32API GetGlyphOutline が失敗しました\n"},
        {"GetCharacterPlacementW", 1, 1, "", "𠮷", "Win32API GetCharacterPlacement が失敗しました\n"},
        {"ScriptShape", 1, 1, "", "葛\U000E0100",
         "Win32API ScriptShape による異体字のグリフインデックスの取得に失敗しました\n"},
    };
    for (const auto& c : cases) {
        win::testing::FailCall(c.function, c.call, c.times);
        const int font = Create(c.name);
        // Text that can't be measured gives 0, but a font that couldn't be made gives -1.
        EXPECT_EQ(MeasureTextByFont(c.text, -1, font), c.text ? 0 : -1) << c.message;
        EXPECT_THAT(TakeLog(), testing::EndsWith(c.message));
        // A failure must not stay in the cache: the same text gets its width once the call works
        // again.
        EXPECT_EQ(MeasureTextByFont(c.text, -1, font) > 0, c.text != nullptr) << "the next try";
    }
    // One failure fewer than above, so the third try succeeds.
    win::testing::FailCall("CreateFontW", 1, 2);
    EXPECT_GT(Create(""), 0);
}

// A system with few fonts.
class FewFontsTest : public FontTest {
protected:
    FewFontsTest() {
        // The configuration is found through the environment, so this has to happen before Start.
        // The constructor leaves that call to the tests, which first write their fonts.
        setenv("FONTCONFIG_FILE", (folder / "fonts.conf").c_str(), true);
        // Appends two families behind a requested name, the first one preferred.
        const auto suggest = [](const std::string& name, const std::string& first, const std::string& second) {
            return "<match><test name='family'><string>" + name + "</string></test><edit name='family' mode='append'>" +
                   "<string>" + first + "</string><string>" + second + "</string></edit></match>";
        };
        Write("fonts.conf", "<fontconfig><dir prefix='cwd'>fonts</dir>" + suggest("Comic", "Script", "cursive") +
                                suggest("Nowhere", "Signs", "Letters") + suggest("sans-serif", "Letters", "Script") +
                                "</fontconfig>");
    }

    static FontFile FileOf(const char16_t* name, char32_t character, int advance) {
        return {.name = name, .japaneseName = name, .boxes = {{character, 0, 0, 9, 9, advance}}};
    }
    static int WidthOfA(const char* name = "Nowhere") {
        return MeasureTextByFont("A", -1, CreateFontToHandle(name, 16, 4, 0, charSet::utf8));
    }
};

TEST_F(FewFontsTest, AnUnknownNameGivesPlainLetters) {
    Write("fonts/script.ttf", FileOf(u"Script", U'A', 9).Bytes());
    Write("fonts/signs.ttf", FileOf(u"Signs", U'♥', 10).Bytes());
    Write("fonts/letters.ttf", FileOf(u"Letters", U'A', 11).Bytes());
    Start();
    // The first suggestion, Signs, has no "A", so the search goes on to Letters with its advance
    // of 11.
    EXPECT_EQ(WidthOfA("Nowhere"), 11);
    // Script has an "A" and is suggested first, but its 9 must lose to the plain letters behind
    // sans-serif.
    EXPECT_EQ(WidthOfA("Comic"), 11);
}

TEST_F(FewFontsTest, WithoutAnyFontAGamesOwnFileIsEnough) {
    Start();
    EXPECT_EQ(WidthOfA(), -1);
    const std::string bytes = FileOf(u"Own", U'A', 12).Bytes();
    win::DWORD faces = 0;
    win::AddFontMemResourceEx(bytes.data(), static_cast<win::DWORD>(bytes.size()), nullptr, &faces);
    // The failure before must not be remembered: the next font finds the face that was added
    // meanwhile.
    EXPECT_EQ(WidthOfA(), 12);
}

}  // namespace
