/*
 * Creates fonts from the system and from made images, and checks what their handles report, how
 * wide their text is and what is left after rebuilds, resets and changed settings. The tests on
 * FontHandleTest call Start themselves, some only after they have prepared default settings or
 * failing system calls. Those on LibraryTest bring up the whole library instead. Text widths often
 * serve as proof of which font was really made.
 */
#include "FontTest.h"
#include "LibraryTest.h"
#include "QzFontDefault.h"

namespace {

using namespace qz;
using FontHandleTest = FontTest;

// A handle without a state fails the test here, but the caller still gets a blank description and
// goes on.
FontDescription StateOf(int font) {
    FontDescription description;
    EXPECT_EQ(GetFontHandleState(font, description), 0);
    return description;
}

TEST_F(FontHandleTest, TakesDefaultsAndWhatTheSystemCanGive) {
    Start();
    const struct {
        FontDescription asked, got;
        // The code is the one that follows from the character set. Where -1 is asked for, a
        // default steps in, such as size 16 and thickness 6. Type 34 has no edge, so an edge of 5
        // comes back as 0, while type 35 keeps it. A name of 300 characters is cut to 31.
        int code;
    } cases[] = {
        {{u"", -1, -1, -1, 0, -1}, {u"ＭＳ ゴシック", 16, 6, 0, 0, 0}, charCode::utf8},
        {{u"Meiryo", 9, 3, 1, 5, -1, true}, {u"Meiryo", 9, 3, 1, 5, 1, true}, charCode::windows1252},
        {{u"Meiryo", 9, 3, 34, 8, 5}, {u"Meiryo", 9, 3, 34, 7, 0}, charCode::utf8},
        {{u"Nowhere", 9, 3, 35, -1, 5}, {u"Nowhere", 9, 3, 35, 0, 5}, charCode::utf8},
        {{std::u16string(300, 'x'), 9, 3, 0, 1}, {std::u16string(31, 'x'), 9, 3, 0, 1, 0}, charCode::shiftJis},
    };
    for (const auto& c : cases) {
        const int font = CreateFontToHandleW({}, c.asked);
        // The distance from the start of the array is the index of the failing case, which works
        // because c is a reference.
        EXPECT_EQ(StateOf(font), c.got) << &c - cases;
        EXPECT_EQ(GetFontHandleCharCode(font), c.code);
    }
    // In Shift-JIS the first two bytes are one full character and the third is a half-width one:
    // 20 + 10 = 30.
    EXPECT_EQ(MeasureTextByFont("\x82\xA0\xB1", -1, CreateFontToHandle(nullptr, 20, 5, 0, charSet::shiftJis)), 30);
    for (const int size : {3000, INT32_MAX}) EXPECT_EQ(CreateFontToHandle(nullptr, size, 5, 34), -1);
    // On a screen of 8 bits a smoothed type falls back to the unsmoothed one and keeps its edge,
    // so 3 becomes 1.
    screenSettings.colorBits = 8;
    EXPECT_EQ(StateOf(CreateFontToHandle(nullptr, 9, 3, 3)).fontType, 1);
}

TEST_F(FontHandleTest, IsRebuiltUnderItsHandleWithItsSettings) {
    Start();
    const int system = CreateFontToHandle("Meiryo", 20, 4, 35, charSet::current, 2), image = SmallFont().Create(1);
    const int formerDefault = ResolveDefaultFontHandle();
    // Spaces and character codes are no part of the description that a font is made from, so a
    // rebuild has to carry them over separately.
    SetFontHandleSpace(3, system);
    SetFontHandleLineSpace(40, system);
    SetFontHandleCharCode(charCode::shiftJis, image);
    int lost = -1;
    SetFontHandleLostFlag(system, &lost);
    const auto measures = [&] {
        return std::tuple(StateOf(system), MeasureTextByFont("あi", -1, system), Record(system).lineSpace,
                          Record(system).height, MeasureTextByFont("LT", -1, image), GetFontHandleCharCode(image));
    };
    const auto before = measures();
    // Setting the flag has already cleared it from -1 to 0; the rebuild then raises it to 1.
    EXPECT_EQ(lost, 0);

    EXPECT_EQ(RebuildAllFontHandles(), 0);
    EXPECT_EQ(lost, 1);
    EXPECT_EQ(measures(), before);
    EXPECT_EQ(ResolveDefaultFontHandle(), formerDefault);

    ResetFonts();
    EXPECT_FALSE(IsValidFontHandle(system));
    EXPECT_TRUE(IsValidFontHandle(defaultFont));
    // The reset has freed the number, so a new font can ask for exactly that handle.
    EXPECT_EQ(CreateFontToHandle(nullptr, 8, 1, 0, 0, 0, false, system), system);
    EndFontSystem();
    EXPECT_EQ(RebuildAllFontHandles(), -1);
    EXPECT_FALSE(IsValidFontHandle(defaultFont));
}

TEST_F(FontHandleTest, DescribesItselfInTheLog) {
    Start();
    const int system = CreateFontToHandle("Meiryo", 20, 4, 19), image = SmallFont().Create(2);
    DumpFontHandleInfo(Record(system));
    // The line break matches because TakeLog drops carriage returns.
    EXPECT_THAT(TakeLog(),
                testing::EndsWith(" IsFontFile:false FontName:Meiryo FontType:QZ_FONTTYPE_ANTIALIASING_EDGE_4X4 "
                                  "Size:20 Thickness:4 Height:24\n"));
    DumpHandlesOfType(HandleType::Font);
    // Size 5, thickness 4 and height 6 are the numbers that MadeFont::Bytes writes. The image was
    // made last, so its line ends the list.
    EXPECT_THAT(TakeLog(), testing::EndsWith(CharFormat(
                               "Handle:0x%08x IsFontFile:true  FontName:Made FontType:QZ_FONTTYPE_EDGE Size:5 "
                               "Thickness:4 Height:6\n",
                               image)));
}

TEST_F(FontHandleTest, TheDefaultFontFollowsItsSettingsAndOnlyThen) {
    // Both settings are made before the font system starts and must survive its start.
    SetDefaultFontSize(30);
    SetDefaultFontSpace(2);
    Start();
    EXPECT_EQ(StateOf(defaultFont), (FontDescription{u"ＭＳ ゴシック", 30, 6, 0, charSet::utf8, 0}));
    // Two half-width letters of 15, each with a space of 2.
    EXPECT_EQ(MeasureTextDefaultFont("ab", -1), 34);
    EXPECT_EQ(GetFontHandleCharCode(defaultFont), -1);

    // Longer than the 31 characters that are kept. Comparing the stored name with the uncut one
    // would find a change on every call.
    const std::string longName(40, 'x');
    const std::function<int()> changes[] = {
        [&] { return SetDefaultFontName(longName.c_str(), charSet::utf8); },
        [&] { return SetDefaultFontName(longName.c_str(), charSet::shiftJis); },
        [] { return SetDefaultFontSize(-1); },
        [] { return SetDefaultFontThickness(2); },
        [] { return SetDefaultFontType(34); },
        [] {
            return SetDefaultFontState({u"Meiryo", 12, -1, 0, 0, 2, true});
        },
    };
    // Every change is made twice. The first must drop the old font, and the second, which changes
    // nothing, must keep the new one.
    for (const auto& change : changes) {
        const int before = ResolveDefaultFontHandle();
        change();
        const int after = ResolveDefaultFontHandle();
        change();
        EXPECT_FALSE(IsValidFontHandle(before)) << &change - changes;
        EXPECT_EQ(ResolveDefaultFontHandle(), after) << &change - changes;
    }
    // The edge of 2 turns the requested type 0 into 1, and the thickness of -1 into 6.
    EXPECT_EQ(StateOf(defaultFont), (FontDescription{u"Meiryo", 12, 6, 1, 0, 2, true}));
    EXPECT_EQ(GetFontHandleSpace(defaultFont), 2);

    EndFontSystem();
    InitializeFontSystem();
    EXPECT_EQ(std::pair(GetFontHandleSize(defaultFont), GetFontHandleSpace(defaultFont)), std::pair(16, 0));
}

TEST_F(FontHandleTest, TheBuiltInFontStepsInWhenTheSystemHasNone) {
    // Makes the system refuse a long run of fonts, enough for the rebuilds below too.
    win::testing::FailCall("CreateFontW", 1, 1000);
    Start();
    EXPECT_EQ(StateOf(defaultFont), (FontDescription{u"ＭＳ ゴシック", 16, 0, 0, 1, 0}));
    EXPECT_EQ(std::pair(Record(defaultFont).height, Record(defaultFont).cache.cell), std::pair(18, 40));
    SetDefaultFontSize(20);
    DeleteAllGraphHandles();
    RebuildAllFontHandles();
    // At size 20 a system font would need 20 for あ alone, so the built-in font keeps its own size
    // whatever is asked for.
    EXPECT_EQ(MeasureTextDefaultFont("Tあ~", -1), 16);
    DrawTextDefaultFont(0, 0, "T", white);
    EXPECT_EQ(TakeScreen(8, 3), (Rows{"#######.", "#######.", "...#...."}));
    EXPECT_EQ(handleTypes[static_cast<int>(HandleType::Font)].count, 1);

    win::testing::Reset();
    ResetFonts();
    SetDefaultFontSize(24);
    // The system gives fonts again, so the width follows the size.
    EXPECT_EQ(MeasureTextDefaultFont("あ", -1), 24);
    EndFontSystem();
    EXPECT_EQ(GetGraphHandleCount(), 0);
}

TEST_F(FontHandleTest, ReadsBothVersionsOfAFontImageAndSurvivesDamagedOnes) {
    Start();
    MadeFont made = SmallFont();
    const std::vector<uint8_t> bytes = made.Bytes();
    made.version = 0;
    // Both advances of 4 in full, without the pair that moves "T" closer.
    EXPECT_EQ(MeasureTextByFont("LT", -1, made.Create()), 8) << "it has no kerning";
    made.codePage = charCode::utf32le;
    EXPECT_EQ(MeasureTextByFont("LT", -1, made.Create()), 8) << "narrow text is made of bytes";
    made.version = 2;
    EXPECT_EQ(made.Create(), -1);

    // Tells whether a font could be made. Two wanted glyphs are fewer than the four characters
    // drawn, which puts the cache under pressure as well.
    const auto use = [](std::span<const uint8_t> image) {
        const int font = CreateFontFromImage({.wantedGlyphCount = 2}, image, 1);
        DrawTextByFont(0, 0, "LT 𠮷", white, font);
        return DeleteGraphHandle(font) == 0;
    };
    size_t usable = 0;
    // Each position is tried twice, once as the end of a shortened image and once as a changed
    // byte. Only the changed ones are counted.
    for (size_t i = 0; i < bytes.size(); ++i) {
        std::vector<uint8_t> damaged(bytes.begin(), bytes.begin() + i);
        use(damaged);
        damaged = bytes;
        damaged[i] ^= 0x81;
        usable += use(damaged);
    }
    // More than half must still load, or the drawing code would hardly be reached. At least nine
    // must be refused, which shows that the checks work.
    EXPECT_GT(usable, bytes.size() / 2);
    EXPECT_LT(usable, bytes.size() - 8);
}

TEST_F(LibraryTest, KeepsTheDefaultFontOverAChangeOfTheScreenMode) {
    ASSERT_EQ(InitializeLibrary(), 0);
    SetDefaultFontState({u"Meiryo", 21, 3, 34, charSet::utf8});
    // Set on the handle itself and not through the default settings, so the new font has to take
    // it over from the old one.
    SetFontHandleSpace(4, defaultFont);
    const FontDescription before = StateOf(defaultFont);
    ASSERT_EQ(RequestScreenMode(320, 240, 16, 0), 0);
    EXPECT_EQ(StateOf(defaultFont), before);
    EXPECT_EQ(GetFontHandleSpace(defaultFont), 4);
}

TEST_F(LibraryTest, MakesFontsOnLoaderThreads) {
    ASSERT_EQ(InitializeLibrary(), 0);
    // Destroyed before the fixture is torn down, and it releases the fonts as it goes.
    const GlyphDevice device;
    SetUseAsyncLoadFlag(true);
    const int font = CreateFontToHandle(nullptr, 20, 5), tooLarge = CreateFontToHandle(nullptr, 99999, 5);
    const int image = CreateFontFromImage({}, SmallFont().Bytes(), 0, -1, true);
    // A handle is given before the font is made, so the failure shows only later, when the handle
    // turns invalid.
    EXPECT_GT(tooLarge, 0);
    // Measuring has to wait for the loader to get 20 + 10.
    EXPECT_EQ(MeasureTextByFont("あa", -1, font), 30);
    EXPECT_EQ(IsFontHandleTextureCached(image), 1);
    EXPECT_FALSE(IsValidFontHandle(tooLarge));
}

}  // namespace
