/*
 * Creates font records behind handles and answers questions about them. A description gets its
 * defaults, CreateFontHandle reserves a handle, and InitFontHandle fills the record, at once or in
 * a loading job: first the platform's font, then the glyph cache. The getters and setters go
 * through WithFont, which turns a bad handle into -1. Deleting a record frees its cache graph and
 * raises the caller's lost flag.
 */
#include "QzFontHandle.h"

#include <algorithm>
#include <utility>

#include "QzASyncLoad.h"
#include "QzChar.h"
#include "QzFontImage.h"
#include "QzFontPlatform.h"
#include "QzGlyphCache.h"
#include "QzGraphics.h"
#include "QzLog.h"
#include "QzWindowSystem.h"

namespace qz {

namespace {

constexpr int usualSize = 16, usualThickness = 6, usualEdgeSize = 1;
constexpr size_t longestFaceName = 255;

// By character set.
constexpr int codePages[] = {-1,
                             charCode::shiftJis,
                             charCode::uhc,
                             charCode::big5,
                             charCode::gb2312,
                             charCode::windows1252,
                             charCode::iso8859_15,
                             charCode::utf8};

FontCreateParams createParams;

int InitFontHandle(const FontCreateParams& params, FontHandle& font, const FontDescription& asked) {
    // A reference into the record, so the corrections below are what GetFontHandleState later
    // reports.
    FontDescription& description = font.description = WithDefaults(asked);
    // Tested before the character set is replaced below. An index outside the table, such as 8 or
    // -1, leaves the code page at -1, and CharCodeOf then falls back to the narrow code.
    const bool checkName = description.charSet < 0 || description.charSet >= std::ssize(codePages);
    font.codePage = checkName ? -1 : codePages[description.charSet];
    if (checkName) description.charSet = GetCharSetIndex();
    // Without an edge the size is zero, whatever was asked for.
    if (!HasEdge(description.fontType)) description.edgeSize = 0;
    if (GetScreenColorBits() == 8) description.fontType &= ~smoothTypeBit;
    // The cache is set up only after the platform's font has succeeded.
    return CreatePlatformFont(params, font, checkName) < 0 ? -1 : SetupFontGlyphCache(params, font);
}

const char16_t* NameOfFontType(int fontType) {
#define TYPE_NAME(type) \
    case type:          \
        return u"" #type;
    switch (fontType) {
        TYPE_NAME(QZ_FONTTYPE_NORMAL)
        TYPE_NAME(QZ_FONTTYPE_EDGE)
        TYPE_NAME(QZ_FONTTYPE_ANTIALIASING)
        TYPE_NAME(QZ_FONTTYPE_ANTIALIASING_EDGE)
        TYPE_NAME(QZ_FONTTYPE_ANTIALIASING_4X4)
        TYPE_NAME(QZ_FONTTYPE_ANTIALIASING_EDGE_4X4)
        TYPE_NAME(QZ_FONTTYPE_ANTIALIASING_8X8)
        TYPE_NAME(QZ_FONTTYPE_ANTIALIASING_EDGE_8X8)
        TYPE_NAME(QZ_FONTTYPE_ANTIALIASING_16X16)
        TYPE_NAME(QZ_FONTTYPE_ANTIALIASING_EDGE_16X16)
    }
#undef TYPE_NAME
    // Reached by any combination of type bits that has no name above.
    return u"Null";
}

// The key for both sorting and searching; the two must agree or the binary search in FindKerning
// fails.
std::pair<char32_t, char32_t> CodesOf(const KerningPair& pair) { return {pair.first, pair.second}; }

// -1 for a bad handle, else what `use` gives, or 0 when it gives nothing.
template <class Use>
int WithFont(int font, Use use) {
    FontHandle* record = GetFontHandleRecord(font);
    if (!record) return -1;
    // Decided at compile time, as a call that gives void can't be returned as an int. This lets
    // the setters below be plain assignments.
    if constexpr (std::is_void_v<decltype(use(*record))>) {
        use(*record);
        return 0;
    } else {
        return use(*record);
    }
}

}  // namespace

FontHandle::FontHandle() = default;

FontHandle::~FontHandle() {
    DeleteFontCacheGraph(cache);
    // The flag is the caller's variable, so it must stay valid until the font is gone or another
    // flag, or null, is set.
    if (lostFlag) *lostFlag = 1;
}

FontCreateParams GetFontCreateParams() { return createParams; }

int SetFontCacheGlyphCount(int count) {
    // Goes into the parameters that CreateFontToHandle and GetFontCreateParams hand on from now
    // on.
    createParams.wantedGlyphCount = count;
    return 0;
}

int SetFontCacheGrowthLimit(int count) {
    createParams.largestGlyphCount = count;
    return 0;
}

// Negative means not given, while 0 is kept as a value. Applying it twice changes nothing, which
// matters because the default font's settings pass through here and again through InitFontHandle.
FontDescription WithDefaults(FontDescription description) {
    if (description.name.size() > longestFaceName) description.name.resize(longestFaceName);
    if (description.size < 0) description.size = usualSize;
    if (description.thickness < 0) description.thickness = usualThickness;
    if (description.fontType < 0) description.fontType = QZ_FONTTYPE_NORMAL;
    if (description.edgeSize < 0) description.edgeSize = usualEdgeSize;
    return description;
}

// Gives the handle, or -1 after releasing it. With `asynchronous` a valid handle only means that
// the job was accepted; init may still fail later.
int CreateFontHandle(int wantedHandle, bool asynchronous, std::function<int(FontHandle&)> init) {
    WaitWhileInactive();
    const int handle = NewHandle(HandleType::Font, false, wantedHandle);
    FontHandle* font = FindHandleRecord<FontHandle>(handle);
    if (!font) return -1;
    // Holds init by value, since the job can run after this function has returned.
    const auto load = [font, init] {
        // By the time a job fails the caller already has the handle, so the failure is marked in
        // the record instead.
        font->deleteRequested = init(*font) < 0;
        return font->deleteRequested ? -1 : 0;
    };
    // The direct path calls init itself and not `load`, because a failure can be dealt with here
    // by releasing the handle.
    if ((asynchronous ? AddAsyncLoadJob(handle, load) : init(*font)) >= 0) return handle;
    ReleaseHandle(handle);
    return -1;
}

int CreateFontToHandleW(const FontCreateParams& params, const FontDescription& description, int wantedHandle,
                        bool asynchronous) {
    // Copies the parameters and the description into the function, as the caller's references may
    // be gone when a job runs it.
    return CreateFontHandle(wantedHandle, asynchronous,
                            [=](FontHandle& font) { return InitFontHandle(params, font, description); });
}

int CreateFontToHandle(const char* name, int size, int thickness, int fontType, int charSet, int edgeSize, bool italic,
                       int handle) {
    return CreateFontToHandleW(createParams,
                               {NarrowToWide(name ? name : ""), size, thickness, fontType, charSet, edgeSize, italic},
                               handle, GetUseAsyncLoadFlag());
}

// The order that FindKerning relies on; call it whenever pairs have been added. Being stable, it
// leaves the first of two equal pairs in front, and that is the one found.
void SortKerningPairs(std::vector<KerningPair>& pairs) { std::ranges::stable_sort(pairs, {}, CodesOf); }

// Needs font.kerning sorted by SortKerningPairs.
int FindKerning(const FontHandle& font, char32_t first, char32_t second) {
    const auto found = std::ranges::lower_bound(font.kerning, std::pair(first, second), {}, CodesOf);
    // The search gives the first pair not below the one wanted, which may be another: with AV and
    // AY stored, AW lands on AY and gives 0.
    return found != font.kerning.end() && found->first == first && found->second == second ? found->amount : 0;
}

int CharCodeOf(const FontHandle& font) {
    // An override goes first, then the font's code page, then the library's narrow code. A
    // negative override therefore cancels an earlier one.
    if (font.charCodeOverride >= 0) return font.charCodeOverride;
    return font.codePage >= 0 ? font.codePage : GetNarrowCharCode();
}

// The default font gives -1 without a lookup, the same as a bad handle.
int GetFontHandleCharCode(int font) { return font == defaultFont ? -1 : WithFont(font, CharCodeOf); }

bool IsValidFontHandle(int font) { return GetFontHandleRecord(font) != nullptr; }

int IsFontHandleTextureCached(int font) {
    return WithFont(font, [](FontHandle& record) { return record.cache.inTexture ? 1 : 0; });
}

int GetFontHandleSize(int font) {
    return WithFont(font, [](FontHandle& record) { return record.description.size; });
}

int GetFontHandleSpace(int font) {
    return WithFont(font, [](FontHandle& record) { return record.space; });
}

int GetFontHandleState(int font, FontDescription& description) {
    // With a bad handle the caller's description stays untouched.
    return WithFont(font, [&](FontHandle& record) { description = record.description; });
}

int SetFontHandleCharCode(int code, int font) {
    return WithFont(font, [&](FontHandle& record) { record.charCodeOverride = code; });
}

int SetFontHandleSpace(int space, int font) {
    return WithFont(font, [&](FontHandle& record) { record.space = space; });
}

int SetFontHandleLineSpace(int space, int font) {
    return WithFont(font, [&](FontHandle& record) { record.lineSpace = space; });
}

int SetFontHandleLostFlag(int font, int* flag) {
    return WithFont(font, [&](FontHandle& record) {
        // Replaces an earlier flag, which is then no longer written. The new one starts at 0 and
        // becomes 1 in the destructor.
        record.lostFlag = flag;
        if (flag) *flag = 0;
    });
}

int RemoveSubstituteFont(int font, int substitute) {
    return WithFont(font, [&](FontHandle& record) {
        // Removes the first match alone, so a font entered twice needs two calls. A substitute
        // that isn't there gives -1, like a bad handle.
        const auto found = std::ranges::find(record.substitutes, substitute, &SubstituteFont::font);
        if (found == record.substitutes.end()) return -1;
        record.substitutes.erase(found);
        return 0;
    });
}

int DumpFontHandleInfo(const FontHandle& font) {
    const FontDescription& description = font.description;
    // A font made from an image reports the image's height, not the record's own. The space in
    // "true " keeps the columns of the log aligned.
    return AddLogFormatUtf16(u"Handle:0x%08x IsFontFile:%s FontName:%s FontType:%s Size:%d Thickness:%d Height:%d",
                             font.handle, font.image ? u"true " : u"false", description.name.c_str(),
                             NameOfFontType(font.Type()), description.size, description.thickness,
                             font.image ? font.image->height : font.height);
}

}  // namespace qz
