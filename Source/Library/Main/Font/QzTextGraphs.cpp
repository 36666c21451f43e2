#include <array>
#include <numbers>

#include "QzColor.h"
#include "QzGraphicsDraw.h"
#include "QzGraphicsState.h"
#include "QzMath.h"
#include "QzRect.h"
#include "QzTextDraw.h"

// Glyphs as graphs: white cells of a texture, or the graphs of image glyphs, coloured by the brightness.
namespace qz {

TextDrawPart textDrawPart = TextDrawPart::EdgeAndBody;

namespace {

// Where the top left, top right, bottom right and bottom left of a glyph come to.
using Corners = std::array<PointF, 4>;

PointF At(double x, double y) { return {static_cast<float>(x), static_cast<float>(y)}; }

void DrawOnCorners(const Corners& corners, int graph) {
    const auto& [a, b, c, d] = corners;
    DrawGraphQuadF(a.x, a.y, b.x, b.y, c.x, c.y, d.x, d.y, graph, true);
}

template <class Draw>
void DrawWithin(RECT area, Draw draw) {
    const RECT old = drawState.area;
    ClipRectToBounds(area, old);
    SetDrawClipRect(area.left, area.top, area.right, area.bottom);
    draw();
    SetDrawClipRect(old.left, old.top, old.right, old.bottom);
}

// One glyph in one of its forms. Cells are drawn with their empty ring, unless they meet the pixels exactly.
class GlyphDraw {
public:
    GlyphDraw(const PlacedCharacter& placed, const TextPlacement& place)
        : placed_(placed),
          place_(place),
          glyph_(*placed.glyph),
          cache_(placed.font->cache),
          base_(placed.Base(place)),
          ring_(glyph_.isImageGlyph ? 0 : textureRing),
          width_(glyph_.width + 2 * ring_),
          height_(glyph_.height + 2 * ring_),
          exact_(place.wholePixels && !place.scaled),
          toPixelCenter_(cache_.inTexture && !graphicsSystem.device.pixelCentersAligned ? -0.5 : 0) {}

    // `graph` is that of the image glyph, of the cache or of its edges.
    void Draw(int graph) const {
        if (place_.rotated) return DrawRotated(graph);
        if (place_.vertical) return DrawVertical(graph);
        if (!exact_) return DrawBetweenPixels(graph);
        const RECT ink = InkOf(placed_, place_);
        if (glyph_.isImageGlyph) {
            DrawGraphAt(ink.left, ink.top, graph, true);
        } else {
            DrawGraphPart(ink.left, ink.top, glyph_.cell.x + ring_, glyph_.cell.y + ring_, glyph_.width, glyph_.height,
                          graph, true);
        }
    }

private:
    void DrawBetweenPixels(int graph) const {
        const double left = base_.x + placed_.pen + (glyph_.x - ring_) * place_.scaleX;
        const double top = base_.y + placed_.line + (glyph_.y - ring_) * place_.scaleY;
        const auto [x1, y1] = At(left, top);
        const auto [x2, y2] = At(left + width_ * place_.scaleX, top + height_ * place_.scaleY);
        const auto [cellX, cellY] = glyph_.cell;
        if (glyph_.isImageGlyph) {
            place_.scaled ? DrawGraphStretchedF(x1, y1, x2, y2, graph, true) : DrawGraphAtF(x1, y1, graph, true);
        } else if (place_.scaled) {
            DrawGraphPartStretchedF(x1, y1, x2, y2, cellX, cellY, width_, height_, graph, true);
        } else {
            DrawGraphPartF(x1, y1, cellX, cellY, width_, height_, graph, true);
        }
    }

    // The top row of what is turned by a quarter becomes its right column.
    Corners TurnedCorners(double right, double top, double length, double breadth) const {
        right += toPixelCenter_;
        top += toPixelCenter_;
        return {At(right, top), At(right, top + length), At(right - breadth, top + length), At(right - breadth, top)};
    }

    void DrawVertical(int graph) const {
        if (exact_) return DrawVerticalExactly(graph);
        const double right = base_.x - placed_.line + (placed_.font->height - glyph_.y + ring_) * place_.scaleX;
        const double top = base_.y + placed_.pen + (glyph_.x - ring_) * place_.scaleY;
        const double length = width_ * place_.scaleY, breadth = height_ * place_.scaleX;
        const Corners corners = TurnedCorners(right, top, length, breadth);
        if (glyph_.isImageGlyph) return DrawOnCorners(corners, graph);

        const int cell = CreateDerivedGraph(glyph_.cell.x, glyph_.cell.y, width_, height_, graph);
        const RECT around{WholePixels(right - WholePixels(breadth)) - 1, WholePixels(top) - 1, WholePixels(right) + 1,
                          WholePixels(top + length) + 1};
        DrawWithin(place_.wholePixels ? around : drawState.area, [&] { DrawOnCorners(corners, cell); });
        DeleteGraphHandle(cell);
    }

    // The whole cache is drawn, so that the cell comes to lie where alone drawing is allowed.
    void DrawVerticalExactly(int graph) const {
        const RECT ink = InkOf(placed_, place_);
        if (glyph_.isImageGlyph) return DrawOnCorners(TurnedCorners(ink.right, ink.top, width_, height_), graph);
        int width = 0, height = 0;
        QueryGraphSize(graph, &width, &height);
        const Corners corners =
            TurnedCorners(ink.right + glyph_.cell.y + ring_, ink.top - glyph_.cell.x - ring_, width, height);
        DrawWithin({ink.left - 1, ink.top, ink.right + 1, ink.bottom}, [&] { DrawOnCorners(corners, graph); });
    }

    // Vertical text is horizontal text turned by a quarter more.
    Corners RotatedCorners() const {
        const auto turn = SinCosFloat(static_cast<float>(place_.angle + (place_.vertical ? std::numbers::pi / 2 : 0)));
        const double along = place_.ScaleAlong(), across = place_.ScaleAcross();
        const double centerAlong = place_.vertical ? place_.centerY : place_.centerX;
        const double centerAcross = place_.vertical ? placed_.font->height - place_.centerX : place_.centerY;
        const double left = placed_.pen + (glyph_.x - ring_ - centerAlong) * along;
        const double top = placed_.line + (glyph_.y - ring_ - centerAcross) * across;
        const double right = left + width_ * along, bottom = top + height_ * across;
        const double shift = place_.wholePixels ? toPixelCenter_ : 0;
        const auto corner = [&](double x, double y) {
            return At(base_.x + shift + x * turn.cosine - y * turn.sine,
                      base_.y + shift + x * turn.sine + y * turn.cosine);
        };
        return {corner(left, top), corner(right, top), corner(right, bottom), corner(left, bottom)};
    }

    void DrawRotated(int graph) const {
        const Corners corners = RotatedCorners();
        if (glyph_.isImageGlyph) return DrawOnCorners(corners, graph);
        const int left = glyph_.cell.x + (graph == cache_.edgeGraph ? cache_.width : 0), top = glyph_.cell.y;
        const auto corner = [&](PointF point, int u, int v) {
            return GraphQuad::Corner{point.x, point.y, static_cast<float>(u) / cache_.textureSize.cx,
                                     static_cast<float>(v) / cache_.textureSize.cy};
        };
        const GraphQuad quad{corner(corners[0], left, top), corner(corners[1], left + width_, top),
                             corner(corners[3], left, top + height_), corner(corners[2], left + width_, top + height_)};
        DrawGraphQuadBatch({&quad, 1}, cache_.graph, true);
    }

    const PlacedCharacter& placed_;
    const TextPlacement& place_;
    const FontCacheGlyph& glyph_;
    const FontGlyphCache& cache_;
    const PointD base_;
    const int ring_;
    const int width_, height_;  // with the ring
    const bool exact_;
    const double toPixelCenter_;
};

// For as long as it lives the brightness is the text's own, and no blend image weighs the glyphs.
class TextDrawState {
public:
    TextDrawState() {
        SetDrawingText(true);
        SelectBlendGraph(-1);
    }
    ~TextDrawState() {
        ChangeDrawBlendMode(blendMode_, drawState.blendParameter);
        SetBlendGraphState(blendGraph_);
        SetBrightColor(bright_ >> 16, bright_ >> 8 & 0xFF, bright_ & 0xFF);
        SetDrawingText(false);
    }
    TextDrawState(const TextDrawState&) = delete;
    TextDrawState& operator=(const TextDrawState&) = delete;

    // Inverted, the white cells of a cache would be black in every colour, so the colour is inverted in their stead.
    void TintWith(uint32_t color, bool isCell) const {
        const bool inverts = isCell && blendMode_ == BlendMode::InvertedAlpha;
        ChangeDrawBlendMode(inverts ? BlendMode::Alpha : blendMode_, drawState.blendParameter);
        int red, green, blue;
        UnpackScreenColor(color, red, green, blue);
        inverts ? SetBrightColor(255 - red, 255 - green, 255 - blue) : SetBrightColor(red, green, blue);
    }

private:
    const BlendMode blendMode_ = drawState.blendMode;
    const uint32_t bright_ = drawState.brightColor;
    const BlendGraphSetting blendGraph_ = drawState.blendGraph;
};

}  // namespace

void DrawGlyphGraphs(FontHandle& font, TextCharacters text, const TextPlacement& place, TextColors colors) {
    const TextDrawState state;
    LayoutFontText(font, text, place, [&](const PlacedCharacter& placed) {
        const FontGlyphCache& cache = placed.font->cache;
        if (!placed.HasInk() || !(placed.glyph->isImageGlyph || cache.inTexture)) return;
        const GlyphDraw draw(placed, place);
        const bool isCell = !placed.glyph->isImageGlyph;
        if (textDrawPart != TextDrawPart::Body && isCell && cache.edgeGraph >= 0) {
            state.TintWith(colors.edge, isCell);
            draw.Draw(cache.edgeGraph);
        }
        if (textDrawPart != TextDrawPart::Edge) {
            state.TintWith(colors.body, isCell);
            draw.Draw(isCell ? cache.graph : placed.glyph->graph);
        }
    });
}

}  // namespace qz
