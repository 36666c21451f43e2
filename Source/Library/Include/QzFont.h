#pragma once

#include <cstdint>
#include <string>
#include <vector>

// Text. A font is one face at one size under a handle, which DeleteGraphHandle deletes; `defaultFont` stands for the
// library's own. Positions are the top left of the first line, colours come from PackScreenColor, and a line feed
// begins a new line. Every function that returns an int returns 0, a handle or the value asked for, and -1 on failure.
namespace qz {

inline constexpr int defaultFont = -2;

// How glyphs are made. The larger kinds of smoothing draw the outline 4, 8 or 16 times as large and reduce it.
enum FontType : int {
    QZ_FONTTYPE_NORMAL = 0,
    QZ_FONTTYPE_EDGE = 1,
    QZ_FONTTYPE_ANTIALIASING = 2,
    QZ_FONTTYPE_ANTIALIASING_EDGE = 3,
    QZ_FONTTYPE_ANTIALIASING_4X4 = 18,
    QZ_FONTTYPE_ANTIALIASING_EDGE_4X4 = 19,
    QZ_FONTTYPE_ANTIALIASING_8X8 = 34,
    QZ_FONTTYPE_ANTIALIASING_EDGE_8X8 = 35,
    QZ_FONTTYPE_ANTIALIASING_16X16 = 50,
    QZ_FONTTYPE_ANTIALIASING_EDGE_16X16 = 51,
};

// The script of a font, which is also the char code of the narrow text that it is given.
namespace charSet {
inline constexpr int current = -1;  // that of the narrow code, if the face has it
inline constexpr int any = 0;       // text in the narrow code
inline constexpr int shiftJis = 1;
inline constexpr int uhc = 2;
inline constexpr int big5 = 3;
inline constexpr int gb2312 = 4;
inline constexpr int windows1252 = 5;
inline constexpr int iso8859_15 = 6;
inline constexpr int utf8 = 7;
}  // namespace charSet

// Making fonts.

// Without a name the font has the system's default face; a face that isn't installed gives a similar one. Negative
// values mean size 16, thickness 6, the normal type and an edge of 1. Thickness runs from 1 to 9 and is bold from 6 on.
// `handle` lets the new font reuse the handle value of a deleted one.
int CreateFontToHandle(const char* name, int size, int thickness, int fontType = -1, int charSet = charSet::current,
                       int edgeSize = -1, bool italic = false, int handle = -1);
int SetFontCacheGlyphCount(int count);  // how many glyphs later fonts cache; 0: as many as suit their size
// Lets the caches of later fonts grow beyond that, up to this count, when they draw so many glyphs. Such a font
// measures a text without rendering it. 0: caches don't grow.
int SetFontCacheGrowthLimit(int count);
int ResetFonts();  // deletes every font and makes the default one again

// The first character of `text` is drawn as this graph from now on, (x, y) away from the pen. Up to 256 for a font.
// A lost graphics device takes them along.
int AddImageGlyph(int font, const char* text, int graph, int x, int y, int advance);
int AddImageGlyphW(int font, const char16_t* text, int graph, int x, int y, int advance);

// The properties of a font.

struct FontDescription {
    std::u16string name;
    int size = -1;
    int thickness = -1;
    int fontType = -1;
    int charSet = charSet::current;
    int edgeSize = -1;
    bool italic = false;

    bool operator==(const FontDescription&) const = default;
};
int GetFontHandleState(int font, FontDescription& description);

bool IsValidFontHandle(int font);
int IsFontHandleTextureCached(int font);  // 1 when a graphics device draws its glyphs, 0 when software does
int GetFontHandleSize(int font);
int GetFontHandleSpace(int font);
int SetFontHandleSpace(int space, int font);      // pixels added after every character
int SetFontHandleLineSpace(int space, int font);  // from the top of a line to that of the next
int GetFontHandleCharCode(int font);              // of its narrow text; `defaultFont` is refused
int SetFontHandleCharCode(int code, int font);
// `*flag` becomes 0 now and 1 when the font is deleted; null cancels that.
int SetFontHandleLostFlag(int font, int* flag);

// The default font. Its settings may be given before the library starts; -1 means the same as in CreateFontToHandle.

int ResolveDefaultFontHandle();  // the handle that `defaultFont` stands for just now
int SetDefaultFontName(const char* name, int charSet = charSet::current);
int SetDefaultFontNameW(const char16_t* name, int charSet = charSet::current);
int SetDefaultFontType(int fontType);
int SetDefaultFontSize(int size);
int SetDefaultFontThickness(int thickness);
int SetDefaultFontSpace(int space);
int SetDefaultFontState(const FontDescription& description);  // an edge size above 1 makes the type one with an edge

// Installed faces.

// Whether the system has a family of that name in the character set; a negative one means any.
bool CheckFontNameInstalled(const char* name, int charSet = -1);

struct FontNameFilter {
    std::string face;           // only this family
    int charSet = -1;           // only those in this character set
    bool japaneseOnly = false;  // only Japanese outline fonts
    int maximum = 0;            // 0: all
};
std::vector<std::string> EnumFontName(const FontNameFilter& filter = {});

// Drawing. Narrow text is in the font's char code. Lengths count units, and a negative one means up to the terminator.
// Vertical text runs downward, rotated by 90 degrees, in columns from right to left.

int DrawTextByFont(int x, int y, const char* text, uint32_t color, int font, uint32_t edgeColor = 0,
                   bool vertical = false);
int DrawTextByFontW(int x, int y, const char16_t* text, int length, uint32_t color, int font, uint32_t edgeColor = 0,
                    bool vertical = false);
int DrawTextDefaultFont(int x, int y, const char* text, uint32_t color, uint32_t edgeColor = 0);
int DrawFormatText(int x, int y, uint32_t color, const char* format, ...);  // in the default font

int DrawScaledTextByFontF(float x, float y, double scaleX, double scaleY, const char* text, uint32_t color, int font,
                          uint32_t edgeColor = 0, bool vertical = false);
int DrawScaledTextByFontWF(float x, float y, double scaleX, double scaleY, const char16_t* text, int length,
                           uint32_t color, int font, uint32_t edgeColor = 0, bool vertical = false);
int DrawScaledTextByFontW(int x, int y, double scaleX, double scaleY, const char16_t* text, int length, uint32_t color,
                          int font, uint32_t edgeColor = 0, bool vertical = false);

// The point (centerX, centerY) of the unscaled text comes to (x, y). The angle is in radians, clockwise.
int DrawRotatedTextByFont(int x, int y, double scaleX, double scaleY, double centerX, double centerY, double angle,
                          uint32_t color, int font, uint32_t edgeColor, bool vertical, const char* text);
int DrawRotatedTextByFontW(int x, int y, double scaleX, double scaleY, double centerX, double centerY, double angle,
                           uint32_t color, int font, uint32_t edgeColor, bool vertical, const char16_t* text,
                           int length);

// Measuring. Each gives the width in pixels of the longest line.

int MeasureTextByFont(const char* text, int length, int font, bool vertical = false);
int MeasureTextDefaultFont(const char* text, int length, bool vertical = false);
// A length of 0 reaches to the terminator, but no further than a `maxLength` that isn't negative.
int MeasureTextByFontW(const char16_t* text, int length, int maxLength, int font, bool vertical = false);
int MeasureScaledTextByFontW(double scaleX, const char16_t* text, int length, int maxLength, int font,
                             bool vertical = false);

}  // namespace qz
