#include <array>

#include "QzFontDefault.h"
#include "QzFontImage.h"
#include "QzGraphLoad.h"

// The font of last resort: the measures of a font image without glyphs, and a graph for each character.
namespace qz {

namespace {

// Size 16, height 18, ascent 15, cells of 40.
constexpr uint8_t fontImage[] = {
    0x46, 0x4E, 0x54, 0x46, 0x01, 0x00, 0x00, 0x00, 0x49, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00,
    0x00, 0x00, 0x00, 0x00, 0x00, 0x84, 0x01, 0x00, 0x00, 0x31, 0x00, 0x00, 0x00, 0x02, 0x2D, 0xFF, 0x33, 0xFF, 0x20,
    0x00, 0xB4, 0x30, 0xB7, 0x30, 0xC3, 0x30, 0xAF, 0x30, 0x00, 0x00, 0x02, 0x75, 0x07, 0x00, 0x10, 0x00, 0x12, 0x00,
    0x00, 0x00, 0x00, 0x00, 0x28, 0x00, 0x01, 0x00, 0xFF, 0xFF, 0x0F, 0x00, 0x02, 0x75, 0x03, 0x00};

// From the space on. Each is five columns of eight dots: a byte a column, the top dot in its lowest bit.
constexpr int dotColumns = 5;
constexpr uint64_t dots[] = {
    0x0000000000, 0x00005F0000, 0x0007000700, 0x147F147F14,  // space ! " #
    0x242A7F2A12, 0x2313086462, 0x3649552250, 0x0004030000,  // $ % & '
    0x001C224100, 0x0041221C00, 0x14083E0814, 0x08083E0808,  // ( ) * +
    0x00A0600000, 0x0808080808, 0x0060600000, 0x2010080402,  // , - . /
    0x3E5149453E, 0x00427F4000, 0x4261514946, 0x2241494936,  // 0 1 2 3
    0x1814127F10, 0x2745454539, 0x3C4A494930, 0x0171090503,  // 4 5 6 7
    0x3649494936, 0x064949291E, 0x0036360000, 0x00A6660000,  // 8 9 : ;
    0x0814224100, 0x1414141414, 0x0041221408, 0x0201510906,  // < = > ?
    0x3E415D551E, 0x7C1211127C, 0x7F49494936, 0x3E41414122,  // @ A B C
    0x7F4141221C, 0x7F49494941, 0x7F09090901, 0x3E4149497A,  // D E F G
    0x7F0808087F, 0x00417F4100, 0x2040413F01, 0x7F08142241,  // H I J K
    0x7F40404040, 0x7F020C027F, 0x7F0408107F, 0x3E4141413E,  // L M N O
    0x7F09090906, 0x3E4151215E, 0x7F09192946, 0x2649494932,  // P Q R S
    0x01017F0101, 0x3F4040403F, 0x1F2040201F, 0x3F4038403F,  // T U V W
    0x6314081463, 0x0304780403, 0x6151494543, 0x007F414100,  // X Y Z [
    0x0204081020, 0x0041417F00, 0x0402010204, 0x8080808080,  // backslash ] ^ _
    0x0001020400, 0x2054545478, 0x7F48444438, 0x3844444428,  // ` a b c
    0x384444487F, 0x3854545418, 0x047E050102, 0x18A4A4A47C,  // d e f g
    0x7F08040478, 0x00447D4000, 0x4080847D00, 0x7F10284400,  // h i j k
    0x00417F4000, 0x7C04780478, 0x7C08040478, 0x3844444438,  // l m n o
    0xFC24242418, 0x18242424FC, 0x7C08040408, 0x4854545424,  // p q r s
    0x043F444020, 0x3C4040207C, 0x1C2040201C, 0x3C4030403C,  // t u v w
    0x4428102844, 0x1CA0A0A07C, 0x4464544C44, 0x0008364100,  // x y z {
    0x00007F0000, 0x0041360800, 0x0804081008, 0x0000000000,  // | } ~ delete
};

constexpr int glyphWidth = 8, glyphHeight = 16, columns = 16, rows = 8;

std::array<int, columns * rows> graphs{};  // each becomes -1 when it is deleted

POINT CornerOf(int code) { return {code % columns * glyphWidth, code / columns * glyphHeight}; }

// A dot is two pixels high, and two wide in the first and the last column.
void PaintGlyph(BaseImage& sheet, int code) {
    constexpr int columnAt[] = {0, 0, 1, 2, 3, 4, 4};
    const auto [left, top] = CornerOf(code);
    for (int x = 0; x < std::ssize(columnAt); ++x) {
        const uint64_t column = dots[code - ' '] >> 8 * (dotColumns - 1 - columnAt[x]);
        for (int y = 0; y < glyphHeight; ++y) {
            if (column >> y / 2 & 1) SetBaseImagePixel(sheet, left + x, top + y, 255, 255, 255, 255);
        }
    }
}

void MakeGlyphGraphs() {
    DeleteBuiltInGlyphs();
    BaseImage image;
    if (CreateBaseImageARGB8(columns * glyphWidth, rows * glyphHeight, image) < 0) return;
    FillBaseImage(image, 255, 255, 255, 0);
    for (int code = ' '; code < std::ssize(graphs); ++code) PaintGlyph(image, code);

    const int sheet = MakeGraphFromPicture({.isProtected = true, .colorKeyTransparency = false}, image, nullptr);
    for (int code = 0; code < std::ssize(graphs); ++code) {
        graphs[code] = CreateDerivedGraph(CornerOf(code).x, CornerOf(code).y, glyphWidth, glyphHeight, sheet);
        SetHandleDeletedFlagAddress(graphs[code], &graphs[code]);
    }
    DeleteGraphHandle(sheet);
}

}  // namespace

int CreateBuiltInFont() {
    const int font = CreateFontFromImage(GetFontCreateParams(), fontImage, 0);
    if (!HasBuiltInGlyphs()) MakeGlyphGraphs();
    for (char16_t code = 0; code < graphs.size(); ++code) {
        const char16_t text[] = {code, 0};
        AddImageGlyphW(font, text, graphs[code], 0, 0, glyphWidth);
    }
    return font;
}

bool HasBuiltInGlyphs() { return graphs[0] > 0; }

void DeleteBuiltInGlyphs() {
    for (const int graph : graphs) {
        if (graph > 0) DeleteGraphHandle(graph);
    }
}

}  // namespace qz
