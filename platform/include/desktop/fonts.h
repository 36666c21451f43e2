#pragma once

#include "gdi.h"

// Fonts: finding a face by its name, its measures, and the pictures of its glyphs.
namespace win {

// Copies a font file's bytes, and lets this process list and use its faces until they are removed again. Null for a
// file without any, and for a packed web font; `faceCount` gets their number.
HANDLE AddFontMemResourceEx(const void* file, DWORD size, void* reserved, DWORD* faceCount);
BOOL RemoveFontMemResourceEx(HANDLE fonts);

constexpr BYTE ANSI_CHARSET = 0, DEFAULT_CHARSET = 1, SHIFTJIS_CHARSET = 128, HANGUL_CHARSET = 129,
               GB2312_CHARSET = 134, CHINESEBIG5_CHARSET = 136;
constexpr BYTE NONANTIALIASED_QUALITY = 3, FIXED_PITCH = 1;
constexpr int LF_FACESIZE = 32, LF_FULLFACESIZE = 64;

struct LOGFONTW {
    LONG lfHeight = 0;  // of a line; negative: of the em square
    LONG lfWidth = 0, lfEscapement = 0, lfOrientation = 0;
    LONG lfWeight = 0;  // bold from 600 on
    BYTE lfItalic = 0, lfUnderline = 0, lfStrikeOut = 0;
    BYTE lfCharSet = 0;
    BYTE lfOutPrecision = 0, lfClipPrecision = 0, lfQuality = 0, lfPitchAndFamily = 0;
    char16_t lfFaceName[LF_FACESIZE] = {};
};

// A face that isn't there gives another one of the character set. Null only when the system has no font at all, and
// for a height beyond reason. GetObjectW tells the values as they were given here.
using HFONT = HGDIOBJ;
HFONT CreateFontW(int height, int width, int escapement, int orientation, int weight, DWORD italic, DWORD underline,
                  DWORD strikeOut, DWORD charSet, DWORD outPrecision, DWORD clipPrecision, DWORD quality,
                  DWORD pitchAndFamily, const char16_t* face);

struct TEXTMETRICW {
    LONG tmHeight = 0, tmAscent = 0, tmDescent = 0;
    LONG tmInternalLeading = 0;  // what the height has beyond the em square
    LONG tmExternalLeading = 0;  // the gap between lines
    LONG tmMaxCharWidth = 0;
};

struct ENUMLOGFONTEXW {
    LOGFONTW elfLogFont;
    char16_t elfFullName[LF_FULLFACESIZE] = {};
    char16_t elfScript[LF_FACESIZE] = {};
};
constexpr DWORD RASTER_FONTTYPE = 1, TRUETYPE_FONTTYPE = 4;

// Calls back for each family and each of its character sets, until the call gives 0. A face name and a character set
// in `filter` narrow the list.
using FONTENUMPROCW = int (*)(const ENUMLOGFONTEXW* font, const TEXTMETRICW* metrics, DWORD type, LPARAM parameter);
int EnumFontFamiliesExW(HDC context, const LOGFONTW* filter, FONTENUMPROCW callback, LPARAM parameter, DWORD flags);

// All that follows is about the font that is selected in the context.

BOOL GetTextMetricsW(HDC context, TEXTMETRICW* metrics);

struct GLYPHMETRICS {
    UINT gmBlackBoxX = 0, gmBlackBoxY = 0;
    POINT gmptGlyphOrigin;  // its top left from the pen on the base line, upward
    int16_t gmCellIncX = 0, gmCellIncY = 0;
};
struct MAT2 {
    LONG eM11 = 0x10000, eM12 = 0, eM21 = 0, eM22 = 0x10000;  // in 65536ths
};
// One bit a pixel, the highest first; or a byte with a level up to 16 or 64. Rows are a multiple of 4 bytes long.
constexpr UINT GGO_BITMAP = 1, GGO_GRAY4_BITMAP = 5, GGO_GRAY8_BITMAP = 6, GGO_GLYPH_INDEX = 0x80;
constexpr DWORD GDI_ERROR = 0xFFFFFFFF;
// Gives the picture's size in bytes, also without a buffer. A character that the face lacks comes from another one.
// GDI_ERROR for a font without outlines.
DWORD GetGlyphOutlineW(HDC context, UINT character, UINT format, GLYPHMETRICS* metrics, DWORD size, void* buffer,
                       const MAT2* transform);

struct WCRANGE {
    char16_t wcLow;
    WORD cGlyphs;
};
struct GLYPHSET {
    DWORD cbThis, flAccel, cGlyphsSupported, cRanges;  // the ranges follow
};
DWORD GetFontUnicodeRanges(HDC context, GLYPHSET* set);  // gives the set's size in bytes, also for a null one

struct KERNINGPAIR {
    WORD wFirst = 0, wSecond = 0;
    int iKernAmount = 0;
};
DWORD GetKerningPairsW(HDC context, DWORD count, KERNINGPAIR* pairs);  // gives their number, also for null

// Maps characters to the indices of their glyphs. 0 on failure. An index has 32 bits: large faces use up all 16, and
// glyphs borrowed from other faces come after their own.
struct GCP_RESULTSW {
    UINT* lpGlyphs = nullptr;
    UINT nGlyphs = 0;  // the room, and then how many there are
};
constexpr DWORD GCP_GLYPHSHAPE = 0x10;
DWORD GetCharacterPlacementW(HDC context, const char16_t* text, int length, int maximumExtent, GCP_RESULTSW* results,
                             DWORD flags);

struct SCRIPT_ANALYSIS {
    WORD eScript = 0, s = 0;
};
struct SCRIPT_ITEM {
    int iCharPos = 0;
    SCRIPT_ANALYSIS a;
};
// This and ScriptShape give a negative result on failure.
HRESULT ScriptItemize(const char16_t* text, int length, int maximumItems, const void* control, const void* state,
                      SCRIPT_ITEM* items, int* itemCount);
// A character and its variation selector give one glyph.
HRESULT ScriptShape(HDC context, void** cache, const char16_t* text, int length, int maximumGlyphs,
                    SCRIPT_ANALYSIS* analysis, UINT* glyphs, WORD* clusters, void* attributes, int* glyphCount);

// Text on the bitmap that is selected in the context, whose pixels take the red part of the colours.
constexpr int TRANSPARENT = 1, OPAQUE = 2;
COLORREF SetTextColor(HDC context, COLORREF color);  // each gives what was set before
COLORREF SetBkColor(HDC context, COLORREF color);
int SetBkMode(HDC context, int mode);
BOOL GetTextExtentPoint32W(HDC context, const char16_t* text, int length, SIZE* extent);
BOOL TextOutW(HDC context, int x, int y, const char16_t* text, int length);

}  // namespace win
