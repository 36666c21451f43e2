#include "QzFontWin.h"

#include <algorithm>

#include "QzLog.h"
#include "QzMath.h"
#include "QzWindowSystem.h"

namespace qz {

namespace {

constexpr const char16_t* usualFace = u"ＭＳ ゴシック";
constexpr const char16_t* noContextText = u"デバイスコンテキストの取得に失敗しました\n";
constexpr int weightPerThickness = 100, thickest = 10;

void Delete(win::HGDIOBJ& object) {
    if (object) WinApi().DeleteObject(object);
    object = nullptr;
}

// The face as asked for, or else with fewer and fewer of the wishes. Null on failure.
win::HFONT CreateSystemFont(const FontDescription& font, int height) {
    struct Wish {
        const char16_t* face;
        win::BYTE charSet;
        bool italic;
    };
    const win::BYTE charSet = WindowsCharSetOf(font.charSet);
    const char16_t* name = font.name.c_str();
    const Wish named[] = {{name, charSet, font.italic},
                          {name, win::DEFAULT_CHARSET, font.italic},
                          {name, win::SHIFTJIS_CHARSET, font.italic}};
    const Wish unnamed[] = {{usualFace, charSet, font.italic},
                            {usualFace, win::DEFAULT_CHARSET, false},
                            {nullptr, win::DEFAULT_CHARSET, false}};
    const int weight = std::min(font.thickness, thickest) * weightPerThickness;
    for (const Wish& wish : font.name.empty() ? unnamed : named) {
        const win::HFONT made = WinCreateFont(height, 0, 0, 0, weight, wish.italic, 0, 0, wish.charSet, 0, 0,
                                              win::NONANTIALIASED_QUALITY, win::FIXED_PITCH, wish.face);
        if (made) return made;
    }
    AddLogTextUtf16(font.name.empty() ? u"フォントの作成に失敗しました\n" : u"指定のフォントの作成に失敗しました\n");
    return nullptr;
}

// Replaces the record's system font by one of this height, and selects that into a new `context`.
int MakeAndSelect(FontHandle& font, int64_t height, std::optional<FontContext>& context) {
    win::HFONT& made = font.platform->font;
    context.reset();
    Delete(made);
    made = CreateSystemFont(font.description, static_cast<int>(std::min<int64_t>(height, INT32_MAX)));
    if (!made) return -1;
    win::LOGFONTW description;
    if (WinGetObject(made, sizeof description, &description)) font.description.name = description.lfFaceName;
    return context.emplace(made) ? 0 : AddErrorLogTextUtf16(noContextText);
}

bool HasOutlines(const FontContext& context) {
    win::GLYPHMETRICS metrics;
    const win::MAT2 identity;
    return WinGetGlyphOutline(context.Get(), u' ', win::GGO_BITMAP, &metrics, 0, nullptr, &identity) != win::GDI_ERROR;
}

// The line height that makes the em square `size` pixels high. Nothing when the line has no leading.
std::optional<int> HeightForEmSquare(int64_t size, const win::TEXTMETRICW& metrics) {
    const int leading = metrics.tmInternalLeading + metrics.tmExternalLeading;
    if (leading <= 0 || leading >= metrics.tmHeight) return std::nullopt;
    return TruncateToInt(-(static_cast<float>(size) / (static_cast<float>(leading) / metrics.tmHeight - 1)));
}

// `firstHeight` is the line's height before the em square was brought to the size that was asked for.
void StoreMeasures(FontHandle& font, const win::TEXTMETRICW& metrics, int firstHeight) {
    constexpr int widthMargin = 4, italicPercentage = 135;
    const int times = SupersamplingOf(font.Type());
    const int percentage = font.description.italic ? italicPercentage : 100;
    font.baseLineShift = (metrics.tmHeight - firstHeight) / times;
    font.widestGlyph = (metrics.tmMaxCharWidth * percentage / times + widthMargin * percentage) / 100;
    font.height = metrics.tmHeight / times + 1;
    font.ascent = metrics.tmAscent / times + (metrics.tmAscent % times >= times / 2);
}

std::vector<win::WCRANGE> ReadRanges(win::HDC context) {
    const auto read = WinApi().GetFontUnicodeRanges;
    const size_t bytes = read ? read(context, nullptr) : 0;
    if (bytes < sizeof(win::GLYPHSET)) return {};
    std::vector<win::GLYPHSET> set(bytes / sizeof(win::GLYPHSET) + 1);
    read(context, set.data());
    const auto* ranges = reinterpret_cast<const win::WCRANGE*>(&set[1]);
    return {ranges, ranges + set[0].cRanges};
}

// Where two pairs name the same characters, the later one counts.
std::vector<KerningPair> ReadKerningPairs(win::HDC context, int times) {
    std::vector<win::KERNINGPAIR> fetched(WinGetKerningPairs(context, 0, nullptr));
    if (!fetched.empty()) fetched.resize(WinGetKerningPairs(context, fetched.size(), fetched.data()));
    std::vector<KerningPair> pairs(fetched.size());
    std::transform(fetched.rbegin(), fetched.rend(), pairs.begin(), [&](const win::KERNINGPAIR& pair) {
        return KerningPair{pair.wFirst, pair.wSecond, (pair.iKernAmount + times / 4) / times};
    });
    SortKerningPairs(pairs);
    return pairs;
}

// "@" before the name of a face asks for its variant for vertical text.
bool IsInstalledIn(std::u16string_view face, int charSet) {
    if (face.starts_with(u'@')) face.remove_prefix(1);
    return std::ranges::count(EnumFontNamesOfFace(face, charSet), face) > 0;
}

}  // namespace

FontContext::FontContext(win::HFONT font) : context_(WinApi().CreateCompatibleDC(nullptr)) {
    if (context_) oldFont_ = WinApi().SelectObject(context_, font);
    if (oldFont_) WinGetTextMetrics(context_, &metrics_);
}

FontContext::~FontContext() {
    if (oldFont_) WinApi().SelectObject(context_, oldFont_);
    if (oldBitmap_) WinApi().SelectObject(context_, oldBitmap_);
    if (context_) WinApi().DeleteDC(context_);
}

void FontContext::DrawOn(win::HBITMAP bitmap) {
    oldBitmap_ = WinApi().SelectObject(context_, bitmap);
    WinApi().SetTextColor(context_, win::RGB(255, 255, 255));
    WinApi().SetBkColor(context_, win::RGB(0, 0, 0));
    WinApi().SetBkMode(context_, win::OPAQUE);
}

void FontWinStateDeleter::operator()(FontWinState* state) const {
    state->batch.reset();
    Delete(state->font);
    Delete(state->bitmap);
    delete state;
}

win::BYTE WindowsCharSetOf(int charSet) {
    constexpr win::BYTE sets[] = {win::DEFAULT_CHARSET,     win::SHIFTJIS_CHARSET, win::HANGUL_CHARSET,
                                  win::CHINESEBIG5_CHARSET, win::GB2312_CHARSET,   win::ANSI_CHARSET,
                                  win::ANSI_CHARSET,        win::DEFAULT_CHARSET};
    return charSet >= 0 && charSet < std::ssize(sets) ? sets[charSet] : win::DEFAULT_CHARSET;
}

int CreatePlatformFont(const FontCreateParams& params, FontHandle& font, bool checkName) {
    if (IsMainWindowDestroyed()) return -1;
    FontDescription& description = font.description;
    if (checkName && !description.name.empty() && !IsInstalledIn(description.name, description.charSet)) {
        description.charSet = charSet::any;
    }
    font.platform.reset(new FontWinState);
    const int64_t size = int64_t{description.size} * SupersamplingOf(font.Type());
    std::optional<FontContext> context;
    if (MakeAndSelect(font, size, context) < 0) return -1;

    font.platform->isBitmapFont = !HasOutlines(*context);
    if (font.platform->isBitmapFont && IsSmooth(font.Type())) {
        context.reset();
        description.fontType &= edgeTypeBit;
        return CreatePlatformFont(params, font, false);
    }
    const int firstHeight = context->Metrics().tmHeight;
    const auto corrected = params.keepHeight ? std::nullopt : HeightForEmSquare(size, context->Metrics());
    if (corrected && MakeAndSelect(font, *corrected, context) < 0) return -1;

    StoreMeasures(font, context->Metrics(), firstHeight);
    font.platform->ranges = ReadRanges(context->Get());
    font.kerning = ReadKerningPairs(context->Get(), SupersamplingOf(font.Type()));
    return 0;
}

int SetupPlatformTextSurface(FontHandle& font) {
    FontWinState& state = *font.platform;
    if (!state.isBitmapFont) return 0;
    const FontContext context(state.font);
    if (!context) return AddErrorLogTextUtf16(noContextText);

    const int cell = font.cache.cell;
    struct {
        win::BITMAPINFOHEADER header;
        win::DWORD colors[256];
    } info{{.biWidth = cell, .biHeight = -cell, .biBitCount = 8, .biSizeImage = static_cast<win::DWORD>(cell * cell)}};
    for (int i = 0; i < std::ssize(info.colors); ++i) info.colors[i] = win::RGB(i, 0, i);
    state.bitmap = WinApi().CreateDIBSection(context.Get(), reinterpret_cast<const win::BITMAPINFO*>(&info),
                                             win::DIB_PAL_COLORS, &state.bitmapPixels, nullptr, 0);
    if (!state.bitmap) return AddErrorLogTextUtf16(u"フォントキャッシュ用の DIB の作成に失敗しました in CFont");
    win::BITMAP description;
    WinGetObject(state.bitmap, sizeof description, &description);
    state.bitmapPitch = description.bmWidthBytes;
    return 0;
}

}  // namespace qz
