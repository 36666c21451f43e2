/*
 * Keeps the settings of the default font and the handle of the font made from them. A change to
 * the description goes through ChangeSettings to RefreshDefaultFont, which replaces the font if it
 * no longer fits; ResolveDefaultFontHandle makes the same check before it gives the handle. When
 * the font asked for can't be created, the built-in one steps in.
 */
#include "QzFontDefault.h"

#include <utility>

#include "QzChar.h"
#include "QzFontHandle.h"

namespace qz {

namespace {

struct DefaultFontSettings {
    FontDescription description = WithDefaults({});
    bool charSetGiven = false;  // else it is that of the narrow code when the first font is made
    int space = 0;
} settings;

struct {
    int handle = -1;  // becomes -1 again when the font is deleted
    bool builtIn = false;
    FontDescription askedFor;  // the font's own description may differ for good
} current;

// Whether the font in use is the one that the settings ask for. Without a name they ask for any face.
bool StillFits() {
    if (current.handle < 0) return false;
    // The built-in font ignores the settings; it fits for as long as its glyph graphs exist.
    if (current.builtIn) return HasBuiltInGlyphs();
    const FontDescription &wanted = settings.description, &had = current.askedFor;
    return (wanted.name.empty() || wanted.name == had.name) && wanted.size == had.size &&
           wanted.thickness == had.thickness && wanted.fontType == had.fontType && wanted.charSet == had.charSet &&
           (!HasEdge(wanted.fontType) || wanted.edgeSize == had.edgeSize) && wanted.italic == had.italic;
}

template <class Change>
int ChangeSettings(Change change) {
    change(settings.description);
    // Turns negative values into the defaults, so a size of -1 is stored as 16.
    settings.description = WithDefaults(settings.description);
    RefreshDefaultFont();
    return 0;
}

}  // namespace

int RefreshDefaultFont() {
    if (StillFits()) return 0;
    // Before font handles are registered a change is just stored; a later refresh makes the font.
    if (!IsHandleTypeRegistered(HandleType::Font)) return -1;
    if (current.handle >= 0) ReleaseHandle(current.handle);
    // Settles the character set once, when none was given. It must happen before askedFor is
    // copied, or StillFits would see a difference at the next check.
    if (!std::exchange(settings.charSetGiven, true)) settings.description.charSet = GetCharSetIndex();
    current.askedFor = settings.description;

    int font = CreateFontToHandleW(GetFontCreateParams(), settings.description);
    SetFontHandleSpace(settings.space, font);
    current.builtIn = font < 0;
    if (current.builtIn) font = CreateBuiltInFont();
    AdoptDefaultFont(font);
    return font < 0 ? -1 : 0;
}

void AdoptDefaultFont(int font) {
    // The handle is taken over only if the font agrees to reset it on deletion; otherwise a stale
    // handle could remain.
    if (SetHandleDeletedFlagAddress(font, &current.handle) == 0) current.handle = font;
}

int PrepareDefaultFontRebuild() {
    // Releasing the built-in font resets the handle to -1, which is then the result. Any other
    // font stays and its handle is returned.
    if (current.builtIn && current.handle >= 0) ReleaseHandle(current.handle);
    DeleteBuiltInGlyphs();
    return current.handle;
}

void ForgetDefaultFontSettings() { settings = {}; }

void KeepDefaultFontSpace() {
    if (current.handle >= 0 && !current.builtIn) settings.space = GetFontHandleSpace(current.handle);
}

int ResolveDefaultFontHandle() {
    RefreshDefaultFont();
    return current.handle;
}

int SetDefaultFontName(const char* name, int charSet) {
    return SetDefaultFontNameW(NarrowToWide(name ? name : "").c_str(), charSet);
}

int SetDefaultFontNameW(const char16_t* name, int charSet) {
    // Set first, because the refresh inside ChangeSettings would otherwise replace the character
    // set just given.
    settings.charSetGiven = true;
    return ChangeSettings([&](FontDescription& font) {
        font.name = name ? name : u"";
        font.charSet = charSet;
    });
}

int SetDefaultFontType(int fontType) {
    return ChangeSettings([&](FontDescription& font) { font.fontType = fontType; });
}

int SetDefaultFontSize(int size) {
    return ChangeSettings([&](FontDescription& font) { font.size = size; });
}

int SetDefaultFontThickness(int thickness) {
    return ChangeSettings([&](FontDescription& font) { font.thickness = thickness; });
}

int SetDefaultFontState(const FontDescription& description) {
    settings.charSetGiven = true;
    return ChangeSettings([&](FontDescription& font) {
        font = WithDefaults(description);
        // An edge size of 2 or more switches the edge on even if the type lacks it; the default of
        // 1 doesn't.
        if (font.edgeSize > 1) font.fontType |= edgeTypeBit;
    });
}

int SetDefaultFontSpace(int space) {
    // Kept for the next font that a refresh makes, while the call below changes the present one.
    settings.space = space;
    SetFontHandleSpace(space, defaultFont);
    return 0;
}

}  // namespace qz
