#include <cstdarg>

#include "QzChar.h"
#include "QzColor.h"
#include "QzDrawPath.h"
#include "QzLog.h"
#include "QzTextDraw.h"

// The public functions that draw and measure text.
namespace qz {

namespace {

uint32_t Brightened(uint32_t color) {
    const uint32_t bright = drawState.brightColor;
    if (bright == fullBrightness) return color;
    int red, green, blue;
    UnpackScreenColor(color, red, green, blue);
    return PackScreenColor(red * (bright >> 16) / 255, green * (bright >> 8 & 0xFF) / 255,
                           blue * (bright & 0xFF) / 255);
}

// What the draw may touch.
RECT BoundsOnTarget(FontHandle& font, TextCharacters text, const TextPlacement& place) {
    if (place.rotated) return drawState.area;
    const RECT all = FindTextBounds(font, text, place.vertical).all;
    const auto onTarget = [&](int x, int y) {
        return POINT{WholePixels(place.x + x * place.scaleX), WholePixels(place.y + y * place.scaleY)};
    };
    return BoundsOf(triangleMargin, onTarget(all.left - textureRing, all.top - textureRing),
                    onTarget(all.right + textureRing, all.bottom + textureRing));
}

bool CanLayOut(const FontHandle& font) { return !font.cache.inTexture || backEnd->IsDeviceCreated(); }

int DrawCharacters(FontHandle& font, TextCharacters text, const TextPlacement& place, TextColors colors) {
    const bool inSoftware = !font.cache.inTexture;
    if (inSoftware ? graphicsSystem.api != GraphicsApi::Software : !CanLayOut(font) || CreateFontCacheGraph(font) < 0) {
        return -1;
    }
    if (drawState.areaEmpty) return 0;
    colors = {Brightened(colors.body), Brightened(colors.edge)};
    const auto draw = [&] {
        if (inSoftware) DrawGlyphsInSoftware(font, text, place, colors);
        if (!inSoftware || !font.imageGlyphs.empty() || !font.substitutes.empty()) {
            DrawGlyphGraphs(font, text, place, colors);
        }
        return 0;
    };
    return DrawInBracket([&] { return BoundsOnTarget(font, text, place); }, draw);
}

int DrawNarrow(const char* text, int font, const TextPlacement& place, TextColors colors) {
    if (!text) return 0;
    WaitWhileInactive();
    FontHandle* record = GetFontHandleRecord(font);
    if (!record) return *text ? -1 : 0;
    return DrawCharacters(*record, DecodeText(text, -1, CharCodeOf(*record)), place, colors);
}

int DrawWide(const char16_t* text, int length, int font, const TextPlacement& place, TextColors colors) {
    if (!text || length == 0 || !*text) return 0;
    WaitWhileInactive();
    FontHandle* record = GetFontHandleRecord(font);
    if (!record) return AddErrorLogTextUtf16(u"フォントハンドル値が異常です\n");
    return DrawCharacters(*record, DecodeText(text, length, charCode::wide), place, colors);
}

// `code` below 0: the font's own.
int Measure(const void* text, int length, int code, int font, const TextPlacement& place) {
    FontHandle* record = GetFontHandleRecord(font);
    if (!record || !CanLayOut(*record)) return -1;
    const TextCharacters characters = DecodeText(text, length, code < 0 ? CharCodeOf(*record) : code);
    return WholePixels(MeasureFontText(*record, characters, place).length);
}

TextPlacement Plain(double x, double y, bool vertical) { return {.x = x, .y = y, .vertical = vertical}; }

TextPlacement Scaled(TextPlacement place, double scaleX, double scaleY) {
    place.scaled = true;
    place.scaleX = scaleX;
    place.scaleY = scaleY;
    return place;
}

TextPlacement BetweenPixels(TextPlacement place) {
    place.wholePixels = false;
    return place;
}

TextPlacement Rotated(TextPlacement place, double centerX, double centerY, double angle) {
    place.rotated = true;
    place.centerX = centerX;
    place.centerY = centerY;
    place.angle = angle;
    return place;
}

}  // namespace

int DrawTextByFont(int x, int y, const char* text, uint32_t color, int font, uint32_t edgeColor, bool vertical) {
    return DrawNarrow(text, font, Plain(x, y, vertical), {color, edgeColor});
}

int DrawTextByFontW(int x, int y, const char16_t* text, int length, uint32_t color, int font, uint32_t edgeColor,
                    bool vertical) {
    return DrawWide(text, length, font, Plain(x, y, vertical), {color, edgeColor});
}

int DrawTextDefaultFont(int x, int y, const char* text, uint32_t color, uint32_t edgeColor) {
    return DrawTextByFont(x, y, text, color, defaultFont, edgeColor);
}

int DrawFormatText(int x, int y, uint32_t color, const char* format, ...) {
    const int code = GetFontHandleCharCode(ResolveDefaultFontHandle());
    if (code < 0) return -1;
    va_list arguments;
    va_start(arguments, format);
    const std::string text = CharVformat(format, arguments, code);
    va_end(arguments);
    return DrawTextDefaultFont(x, y, text.c_str(), color);
}

int DrawScaledTextByFontF(float x, float y, double scaleX, double scaleY, const char* text, uint32_t color, int font,
                          uint32_t edgeColor, bool vertical) {
    return DrawNarrow(text, font, BetweenPixels(Scaled(Plain(x, y, vertical), scaleX, scaleY)), {color, edgeColor});
}

int DrawScaledTextByFontWF(float x, float y, double scaleX, double scaleY, const char16_t* text, int length,
                           uint32_t color, int font, uint32_t edgeColor, bool vertical) {
    const TextPlacement place = BetweenPixels(Scaled(Plain(x, y, vertical), scaleX, scaleY));
    return DrawWide(text, length, font, place, {color, edgeColor});
}

int DrawScaledTextByFontW(int x, int y, double scaleX, double scaleY, const char16_t* text, int length, uint32_t color,
                          int font, uint32_t edgeColor, bool vertical) {
    return DrawWide(text, length, font, Scaled(Plain(x, y, vertical), scaleX, scaleY), {color, edgeColor});
}

int DrawRotatedTextByFont(int x, int y, double scaleX, double scaleY, double centerX, double centerY, double angle,
                          uint32_t color, int font, uint32_t edgeColor, bool vertical, const char* text) {
    const TextPlacement place = Rotated(Scaled(Plain(x, y, vertical), scaleX, scaleY), centerX, centerY, angle);
    return DrawNarrow(text, font, place, {color, edgeColor});
}

int DrawRotatedTextByFontW(int x, int y, double scaleX, double scaleY, double centerX, double centerY, double angle,
                           uint32_t color, int font, uint32_t edgeColor, bool vertical, const char16_t* text,
                           int length) {
    const TextPlacement place = Rotated(Scaled(Plain(x, y, vertical), scaleX, scaleY), centerX, centerY, angle);
    return DrawWide(text, length, font, place, {color, edgeColor});
}

int MeasureTextByFont(const char* text, int length, int font, bool vertical) {
    return Measure(text, length, -1, font, {.vertical = vertical});
}

int MeasureTextDefaultFont(const char* text, int length, bool vertical) {
    return MeasureTextByFont(text, length, defaultFont, vertical);
}

int MeasureTextByFontW(const char16_t* text, int length, int maxLength, int font, bool vertical) {
    return MeasureScaledTextByFontW(1, text, length, maxLength, font, vertical);
}

int MeasureScaledTextByFontW(double scaleX, const char16_t* text, int length, int maxLength, int font, bool vertical) {
    return Measure(text, length == 0 ? maxLength : length, charCode::wide, font,
                   Scaled({.vertical = vertical}, scaleX, 1));
}

}  // namespace qz
