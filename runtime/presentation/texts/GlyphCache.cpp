/*
 * Chooses the typefaces of the text slots and hands out font handles, which are made on first use
 * and kept in a map. SelectDefaultFont has to run first, since it sets the faces that MakeFont
 * reads; SetFontName changes a single slot later on. The map's key holds the slot and not the
 * face, so both of them end with FlushGlyphCache, after which handles given out earlier must not
 * be used.
 */
#include "GlyphCache.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "BasicGameData.h"
#include "BuiltinText.h"
#include "DebugWindow.h"
#include "ErrorReport.h"
#include "Game_System.h"
#include "Numbers.h"
#include "QzFont.h"
#include "QzGraphics.h"
#include "RunState.h"
#include "ScreenMetrics.h"

Game_GlyphCache glyphCache;

namespace {

constexpr size_t mostFonts = 100;
constexpr int glyphsOfANewFont = 16, glyphsThatEveryFontMayKeep = 170;
constexpr int defaultFontSize = 10, defaultFontThickness = 5;

struct LanguageFaces {
    int lastLanguage;  // the row is for those behind the row before, up to this one
    std::vector<const char*> candidates;
    const char* lastResort;
};
const LanguageFaces languageFaces[] = {
    {1, {"Yu Gothic UI", "Meiryo"}, "MS Gothic"},
    {2, {"Malgun Gothic", "Batang", "Gulim"}, "Malgun Gothic"},
    {3, {"Microsoft JhengHei", "微軟正黑體", "PMingLiu", "新細明體"}, "Microsoft JhengHei"},
    {4,
     {"Microsoft YaHei", "黑体", "SimHei", "KaiTi", "楷体", "SimSun", "宋体", "SimSun-ExtB", "中易宋体"},
     "Microsoft YaHei"},
    {5, {"Arial", "Segoe UI", "Times New Roman", "MS Serif", "System"}, "Arial"},
    {7, {"Segoe UI", "Times New Roman", "MS Serif"}, "Arial"},
};

void ChooseDefaultFace() {
    for (const auto& [lastLanguage, candidates, lastResort] : languageFaces) {
        // Only the last two digits count: 103 takes the row for 3, and 6 takes the row that ends
        // at 7. Above 7 no row fits, and defaultFace stays as it was.
        if (basicGameData.language % 100 > lastLanguage) continue;
        const auto face = std::ranges::find_if(candidates, [](auto name) { return qz::CheckFontNameInstalled(name); });
        glyphCache.defaultFace = face == candidates.end() ? lastResort : *face;
        return;
    }
}

const std::string& OwnFaceOf(int slot) {
    const bool named = slot < textFontSlots && !basicGameData.fontNames[slot].empty();
    return named ? basicGameData.fontNames[slot] : glyphCache.defaultFace;
}

// An author hears of a face that is named and not there.
bool CheckFace(const std::string& face) {
    if (face.empty()) return false;
    if (qz::CheckFontNameInstalled(face.c_str(), qz::charSet::utf8)) return true;
    AddTestPlayHint(FormatBuiltinText(text::hintUnknownFont, face));
    return false;
}

int FontTypeOf(int edgeSize, FontSmoothing smoothing) {
    using namespace qz;
    if (smoothing == FontSmoothing::Plain) return edgeSize > 0 ? QZ_FONTTYPE_EDGE : QZ_FONTTYPE_NORMAL;
    return edgeSize > 0 ? QZ_FONTTYPE_ANTIALIASING_EDGE_8X8 : QZ_FONTTYPE_ANTIALIASING_8X8;
}

// As many as two screens full of text have, so that a frame never pushes out glyphs that it still needs.
int MostGlyphsOfAFont(int size) {
    const int side = std::max(size, 1);
    // On a screen of 640 by 480, size 20 gives 2 * 32 * 24 = 1536 glyphs, while size 128 gives
    // only 30 and is raised to 170.
    return std::max(2 * (ScreenWidth() / side) * (ScreenHeight() / side), glyphsThatEveryFontMayKeep);
}

// Once, since where one font can't be made, none can.
void ReportFace(const std::string& face) {
    static bool reported = false;
    if (!std::exchange(reported, true)) ShowErrorBox(face, "This font was not generable.");
}

// Then room doesn't help, and a flush for each font would make all of them anew in every frame.
bool HasFailedForGood() {
    return std::ranges::any_of(glyphCache.fonts, [](const auto& entry) { return entry.second == qz::defaultFont; });
}

// Tries again with room made, then with the default face, and at last takes the library's own font.
int MakeFont(int slot, int size, int thickness, int edgeSize, FontSmoothing smoothing) {
    // The face is looked up at each call, so the last try uses the default face that is put into
    // the slot below.
    const auto create = [&] {
        qz::SetFontCacheGlyphCount(glyphsOfANewFont);
        qz::SetFontCacheGrowthLimit(MostGlyphsOfAFont(size));
        return qz::CreateFontToHandle(glyphCache.faces[slot].c_str(), size, thickness, FontTypeOf(edgeSize, smoothing),
                                      qz::charSet::utf8, edgeSize);
    };
    // The first try must also give a font that can be drawn with; after the flush any handle will
    // do.
    if (const int font = create(); font > 0 && CanDrawWith(font)) return font;
    if (!HasFailedForGood()) FlushGlyphCache();
    if (const int font = create(); font > 0) return font;
    ReportFace(glyphCache.faces[slot]);
    // The slot keeps the default face from here on, so sizes that are asked for later start with
    // it.
    glyphCache.faces[slot] = glyphCache.defaultFace;
    const int font = create();
    return font > 0 ? font : qz::defaultFont;
}

}  // namespace

void SelectDefaultFont() {
    // The default face comes first, because OwnFaceOf falls back on it for slots without a name.
    ChooseDefaultFace();
    gameSystem.inputBoxFace = glyphCache.defaultFace;
    for (int slot = 0; slot < textFontSlots; ++slot) glyphCache.faces[slot] = OwnFaceOf(slot);
    if (TestPlayMode()) std::ranges::for_each(basicGameData.fontNames, CheckFace);

    qz::SetDefaultFontSize(defaultFontSize);
    qz::SetDefaultFontThickness(defaultFontThickness);
    qz::SetDefaultFontType(qz::QZ_FONTTYPE_ANTIALIASING_8X8);
    qz::SetDefaultFontName(glyphCache.defaultFace.c_str(), qz::charSet::utf8);
    FlushGlyphCache();

    const TextSmoothing setting = basicGameData.textSmoothing;
    glyphCache.smoothing = setting == TextSmoothing::AntiAliased ? FontSmoothing::AntiAliased : FontSmoothing::Plain;
    glyphCache.renderScale = setting == TextSmoothing::PlainDoubled ? 200 : 100;
}

void SetFontName(int slot, std::string face) {
    if (!HasIndex(gameSystem.fontNames, slot)) return;
    const bool installed = CheckFace(face);
    // 1 stands for an installed face, 0 for an empty name and -1 for a name that isn't installed.
    gameSystem.fontFlags[slot] = installed ? 1 : face.empty() ? 0 : -1;
    (slot == inputBoxFontSlot ? gameSystem.inputBoxFace : glyphCache.faces[slot]) = installed ? face : OwnFaceOf(slot);
    gameSystem.fontNames[slot] = std::move(face);
    FlushGlyphCache();
}

bool CanDrawWith(int font) {
    return !qz::IsHardwareDrawing() || (qz::IsValidFontHandle(font) && qz::IsFontHandleTextureCached(font) != 0);
}

int GetCachedFont(int slot, int size, int thickness, int edgeSize, FontSmoothing smoothing) {
    // Flushing before the lookup keeps the handle that is returned alive, while those given out
    // earlier are gone.
    if (glyphCache.fonts.size() > mostFonts) FlushGlyphCache();
    // Resolved before the key is built, so that a request for the game's setting and one for that
    // same smoothing share a font.
    if (smoothing == FontSmoothing::GameSetting) smoothing = glyphCache.smoothing;
    const std::array key{slot, edgeSize, static_cast<int>(smoothing), size};
    if (const auto known = glyphCache.fonts.find(key); known != glyphCache.fonts.end()) return known->second;
    // MakeFont may flush the map, so the entry is looked for by its key afterwards. A font that
    // failed is stored too, or each frame would try to make it again.
    const int font = MakeFont(slot, size, thickness, edgeSize, smoothing);
    return glyphCache.fonts[key] = font;
}

void FlushGlyphCache() {
    qz::ResetFonts();
    // The map is emptied together with the fonts, or a lookup would return a deleted handle.
    glyphCache.fonts.clear();
}

int GetTextThickness() { return gameSystem.fontThickness; }
