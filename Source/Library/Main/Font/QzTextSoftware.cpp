#include <cmath>

#include "QzColorFormat.h"
#include "QzGraphicsTypes.h"
#include "QzMath.h"
#include "QzMemImgTexels.h"
#include "QzRect.h"
#include "QzTextDraw.h"

// Text by the software renderer. It is written into a work image, which is then copied like any graph. Plain text
// mostly takes a shorter way: the picture of each glyph is copied.
namespace qz {

namespace {

// Of scaled text only so many pixels across and down are drawn, however small they come out.
constexpr int longestDrawnSide = 16384;

// Where there is no ink nothing changes, even when colours are multiplied.
constexpr SpanCopyRules textRules{.emptyStaysOut = true};

SpanPainter MakeTextPainter(const MemImg& workImage) {
    return SpanPainter(softwareScreens.target, workImage, true, nullptr, textRules);
}

// `pixels` are those of the top left of `area`.
inline void Copy(const SpanPainter& painter, const RECT& area, const void* pixels, ptrdiff_t pitch, int pixelBytes) {
    const MemImg& target = softwareScreens.target;
    const RECT visible = VisiblePart(target, area.left, area.top, area.right, area.bottom);
    if (!painter || IsEmptyRect(visible)) return;
    const ptrdiff_t skipped = (visible.top - area.top) * pitch + (visible.left - area.left) * pixelBytes;
    painter.Paint({.destination = target.Pixel(visible.left, visible.top),
                   .destinationPitch = target.base->pitch,
                   .source = static_cast<const uint8_t*>(pixels) + skipped,
                   .sourcePitch = pitch,
                   .width = Width(visible),
                   .height = Height(visible)});
}

void CopyGlyphPictures(FontHandle& font, TextCharacters text, const TextPlacement& place, TextColors colors) {
    const SpanPainter painter = MakeTextPainter(softwareScreens.workWithAlpha);
    LayoutFontText(font, text, place, [&](const PlacedCharacter& placed) {
        if (!placed.HasInk()) return;
        FontCacheGlyph& glyph = *placed.glyph;
        const uint32_t* picture = FindGlyphPicture(glyph, colors);
        if (!picture) [[unlikely]] {
            picture = PaintGlyphPicture(*placed.font, glyph, colors, softwareScreens.workWithAlpha.base->colorType);
            if (!picture) return;
        }
        Copy(painter, InkOf(placed, place), picture, glyph.width * sizeof *picture, sizeof *picture);
    });
}

// Between unscaled text and the draw target.
class TextTransform {
public:
    TextTransform(const TextPlacement& place, const RECT& lines)
        : place_(place),
          center_{place.rotated ? lines.left + place.centerX : 0, place.centerY},
          turn_(SinCosDouble(place.angle)) {}

    PointD ToTarget(double u, double v) const {
        const double x = (u - center_.x) * place_.scaleX, y = (v - center_.y) * place_.scaleY;
        return {place_.x + x * turn_.cosine - y * turn_.sine, place_.y + x * turn_.sine + y * turn_.cosine};
    }

    // Around all that comes to lie in an area of the target.
    RECT ToText(const RECT& area) const {
        RECT bounds;
        for (const int x : {area.left, area.right}) {
            for (const int y : {area.top, area.bottom}) {
                const double across = x - place_.x, down = y - place_.y;
                const int u = WholePixels((across * turn_.cosine + down * turn_.sine) / place_.scaleX + center_.x);
                const int v = WholePixels((down * turn_.cosine - across * turn_.sine) / place_.scaleY + center_.y);
                bounds = UniteRects(bounds, {u - 1, v - 1, u + 2, v + 2});
            }
        }
        return bounds;
    }

private:
    const TextPlacement& place_;
    PointD center_;
    SineCosine<double> turn_;
};

// A view of a work image that shows a part of the unscaled text.
MemImg RenderTextToWorkImage(FontHandle& font, TextCharacters text, bool vertical, TextColors colors,
                             const RECT& part) {
    const MemImg& work = IsSmooth(font.Type()) ? softwareScreens.workWithAlpha : softwareScreens.work;
    const uint32_t colorBits = ~work.base->format->unused.mask;
    uint32_t& key = work.base->transparentColor;
    const auto isTextColor = [&](uint32_t color) {
        return color == (colors.body & colorBits) || color == (colors.edge & colorBits);
    };
    for (key = 0; !work.base->hasAlpha && isTextColor(key);) ++key;

    MemImg view;
    MemImgMakeView(view, work, 0, 0, Width(part), Height(part));
    MemImgFill(view, nullptr, key);
    WriteTextToImage(font, text, {.x = -1.0 * part.left, .y = -1.0 * part.top, .vertical = vertical}, colors, view,
                     {0, 0, view.width, view.height}, true);
    return view;
}

POINT PixelAt(PointD point) { return {WholePixels(std::floor(point.x)), WholePixels(std::floor(point.y))}; }

void CopyPart(const MemImg& view, const RECT& part, const TextPlacement& place, const TextTransform& transform) {
    if (place.angle != 0) {
        const POINT middle = PixelAt(transform.ToTarget(part.left + view.width / 2.0, part.top + view.height / 2.0));
        const TexelPainter painter(softwareScreens.target, view, true, nullptr, textRules);
        painter.PaintRotated(middle.x, middle.y, static_cast<float>(place.angle), static_cast<float>(place.scaleX),
                             static_cast<float>(place.scaleY));
        return;
    }
    const POINT from = PixelAt(transform.ToTarget(part.left, part.top));
    const POINT to = PixelAt(transform.ToTarget(part.right, part.bottom));
    const RECT area{from.x, from.y, to.x, to.y};
    if (Width(area) == view.width && Height(area) == view.height) {
        Copy(MakeTextPainter(view), area, view.pixels, view.base->pitch, view.base->pixelBytes);
    } else {
        MemImgBlitScaled(softwareScreens.target, view, area, true);
    }
}

// Text that is larger than the work images goes through them in parts, and only as far as it can be seen. Inlined,
// it would slow down the shorter way.
[[gnu::noinline]] void DrawThroughWorkImage(FontHandle& font, TextCharacters text, const TextPlacement& place,
                                            TextColors colors) {
    if (place.scaleX == 0 || place.scaleY == 0) return;
    const TextBounds bounds = FindTextBounds(font, text, place.vertical);
    const TextTransform transform(place, bounds.lines);
    const int width = softwareScreens.work.width, height = softwareScreens.work.height;
    RECT drawn = bounds.all;
    if (Width(drawn) > width || Height(drawn) > height) ClipRectToBounds(drawn, transform.ToText(drawState.area));
    ClipRectToBounds(drawn, {drawn.left, drawn.top, drawn.left + longestDrawnSide, drawn.top + longestDrawnSide});
    for (int top = drawn.top; top < drawn.bottom; top += height) {
        for (int left = drawn.left; left < drawn.right; left += width) {
            const RECT part{left, top, std::min(left + width, drawn.right), std::min(top + height, drawn.bottom)};
            CopyPart(RenderTextToWorkImage(font, text, place.vertical, colors, part), part, place, transform);
        }
    }
}

// Where glyphs overlap, text that isn't opaque must meet the target only once.
bool CanCopyGlyphByGlyph(TextCharacters text, const TextPlacement& place) {
    if (place.vertical || place.rotated || place.scaleX != 1 || place.scaleY != 1) return false;
    return text.size() == 1 || drawState.blendMode == BlendMode::None ||
           (drawState.blendMode == BlendMode::Alpha && drawState.blendParameter == 255);
}

}  // namespace

void DrawGlyphsInSoftware(FontHandle& font, TextCharacters text, const TextPlacement& place, TextColors colors) {
    if (!softwareScreens.workWithAlpha.base) return;
    const bool brightened = drawState.brightColor != fullBrightness;
    if (brightened) MemImgSetBright(fullBrightness);
    (CanCopyGlyphByGlyph(text, place) ? CopyGlyphPictures : DrawThroughWorkImage)(font, text, place, colors);
    if (brightened) MemImgSetBright(drawState.brightColor);
}

}  // namespace qz
