/*
 * Turns the draw state and the formats of the images into settings and one function that paints
 * rows of pixels. A constructor checks whether the formats go together, picks the operation from
 * the blend mode, settles transparency and alpha, and chooses the function last. Returning before
 * that leaves the function null, which is what makes a painter false. Paint passes rows straight
 * to the function, or in converted pieces when there is a palette, alpha to drop or a blend image.
 */
#include "QzMemImgSpan.h"

#include <algorithm>

#include "QzColorFormat.h"
#include "QzGraphics.h"
#include "QzPixelRows.h"
#include "QzProcessorLoop.h"
#include "QzRect.h"

namespace qz {

namespace {

constexpr uint32_t white = 0xFFFFFF;

// Whether there is a pixel for each one of the source.
bool Covers(const MemImg& blendImage, const MemImg& source) {
    return blendImage.base->pixelBytes == 1 && blendImage.width >= source.width && blendImage.height >= source.height;
}

}  // namespace

// Each side is clamped by itself, so a rectangle outside the area shrinks to nothing: 120 to 150
// in an area of 0 to 100 becomes 100 to 100. The sides have 64 bits so that callers can add
// margins without overflow.
RECT VisiblePart(const MemImg& destination, int64_t left, int64_t top, int64_t right, int64_t bottom) {
    RECT area = MemImgGetDrawState().drawArea;
    ClipRectToBounds(area, {0, 0, destination.width, destination.height});
    const auto clip = [](int64_t value, int least, int most) {
        return static_cast<int>(std::clamp<int64_t>(value, least, most));
    };
    return {clip(left, area.left, area.right), clip(top, area.top, area.bottom), clip(right, area.left, area.right),
            clip(bottom, area.top, area.bottom)};
}

// Channels are scaled one by one and rounded down, and bits that belong to none are kept. With a
// `fullBright` of 256, even a brightness of 255 takes a little away: 255 becomes 254. Full white
// returns before that, so the colour stays exact.
uint32_t BrightenedColor(const MemImg& destination, uint32_t color, int fullBright) {
    const uint32_t bright = MemImgGetDrawState().bright & white;
    if (bright == white) return color;
    const ColorFormat& format = MemImgGetColorFormat(destination.base->colorType, false, false);
    uint32_t result = color & format.unused.mask;
    const auto add = [&](const ColorChannel& channel, uint32_t brightness) {
        result |= channel.Of(color) * (brightness & 255) / fullBright << channel.shift;
    };
    add(format.red, bright >> 16);
    add(format.green, bright >> 8);
    add(format.blue, bright);
    return result;
}

// The other constructors start with this one, because ChooseOperation needs pixelBytes_. The flag
// is cleared even if the painter turns out to draw nothing.
SpanPainter::SpanPainter(const MemImg& destination)
    : pixelBytes_(destination.base->colorType == MemImgColorType::RGB16 ? 2 : 4) {
    destination.base->transStreamValid = false;
}

SpanPainter::SpanPainter(const MemImg& destination, const MemImg& source, bool transparent, const MemImg* blendImage,
                         const SpanCopyRules& rules)
    : SpanPainter(destination) {
    const MemImgBase &to = *destination.base, &from = *source.base;
    if (to.colorType != from.colorType || !HasColors(to.colorType) || to.hasPalette) return;
    // Colours of 2 bytes with alpha between them can't be written as one row, so such a
    // destination is refused whatever the rules say.
    if (to.hasAlpha && !(rules.ontoAlpha && pixelBytes_ == 4)) return;
    if (blendImage && !Covers(*blendImage, source)) return;
    // This has to come before `modified` is worked out, because the blend mode may set `inverted`.
    if (!ChooseOperation(from.hasPalette)) return;

    const uint32_t bright = MemImgGetDrawState().bright & white;
    settings_.brightened = bright != white;
    // Counting from the lowest byte gives blue, green and red, the order that the loops expect.
    for (int i = 0; i < 3; ++i) settings_.bright[i] = static_cast<uint8_t>(bright >> (8 * i));
    const bool modified = settings_.brightened || settings_.inverted || blendImage;

    sourceBytes_ = from.pixelBytes;
    settings_.transparent = transparent && from.usesTransparentColor;
    bool weighsAlpha = from.hasAlpha;
    if (from.hasPalette) {
        TakePalette(from);
    } else if (from.hasAlpha) {
        settings_.drawsEmpty = operation_ == SpanOperation::Multiply && !rules.emptyStaysOut;
        if (rules.alphaAsItStands && operation_ == SpanOperation::Copy && !blendImage && !settings_.transparent) {
            weighsAlpha = false;
            // A 32-bit source with alpha has pixels of the destination's size and can be read
            // directly. A 16-bit one takes 4 bytes a pixel, so its colours must be picked out
            // first.
            dropsAlpha_ = sourceBytes_ != pixelBytes_;
        }
    } else {
        settings_.key = from.transparentColor;
        // No pixel of 2 bytes equals such a key, but the loops cut it to 16 bits, and then 0x1F81F
        // would match 0xF81F.
        if (sourceBytes_ == 2 && settings_.key > 0xFFFF) settings_.transparent = false;
    }
    ChooseFunction(weighsAlpha, modified);
}

// Brightness is not set here, so callers pass colours that went through BrightenedColor.
SpanPainter::SpanPainter(const MemImg& destination, std::optional<uint32_t> color) : SpanPainter(destination) {
    const MemImgBase& to = *destination.base;
    if (!HasColors(to.colorType) || to.hasPalette || !ChooseOperation(false)) return;
    settings_.solid = color.has_value();
    settings_.color = color.value_or(0);
    ChooseFunction(false, settings_.inverted != 0);
}

// False when nothing is to be drawn. `writesAtZero`: subtracting nothing still changes the lowest bits.
bool SpanPainter::ChooseOperation(bool writesAtZero) {
    const MemImgDrawState& state = MemImgGetDrawState();
    const int parameter = state.blendParameter;
    settings_.parameter = static_cast<uint8_t>(parameter);
    switch (state.blendMode) {
        case BlendMode::None:
            operation_ = SpanOperation::Copy;
            return true;
        case BlendMode::Alpha:
            // At full strength a move is a copy, and at 0 the destination would stay as it is.
            operation_ = parameter == 255 ? SpanOperation::Copy : SpanOperation::Move;
            return parameter != 0;
        case BlendMode::Add:
            operation_ = SpanOperation::Add;
            return parameter != 0;
        case BlendMode::Subtract:
            operation_ = SpanOperation::Subtract;
            return parameter != 0 || writesAtZero;
        case BlendMode::Multiply:
            operation_ = SpanOperation::Multiply;
            return true;
        case BlendMode::InvertedAlpha:
            operation_ = SpanOperation::Move;
            settings_.inverted = pixelBytes_ == 2 ? 0xFFFF : white;
            return true;
        case BlendMode::MultiplyByParameter:
            operation_ = SpanOperation::MoveToProduct;
            return true;
        default:
            return false;
    }
}

void SpanPainter::ChooseFunction(bool alpha, bool modified) {
    const bool converts = hasPalette_ || dropsAlpha_;
    // Whatever changes, skips or converts a pixel rules out copying bytes.
    justCopies_ = operation_ == SpanOperation::Copy && !alpha && !modified && !settings_.transparent &&
                  !settings_.solid && !converts;
    const bool avx512 = newestLoopGeneration >= 4 && __builtin_cpu_supports("avx512bw");
    const bool avx2 = newestLoopGeneration >= 3 && __builtin_cpu_supports("avx2");
    // The widest registers are asked for first. Both the processor and newestLoopGeneration must
    // allow a set, and the plain one is left when neither of the others is.
    const SpanFunctionSet& set = avx512 ? avx512SpanFunctions : avx2 ? avx2SpanFunctions : plainSpanFunctions;
    function_ = (pixelBytes_ == 2 ? set.rgb16 : set.rgb32)[static_cast<size_t>(operation_)][alpha][modified];
}

// Indices are turned into pixels before they are drawn. The transparent one becomes a colour that no other has.
void SpanPainter::TakePalette(const MemImgBase& source) {
    hasPalette_ = true;
    std::ranges::copy(source.palette, palette_);
    // For a palette, transparentColor is an index, and no pixel can have one beyond the table.
    if (source.transparentColor >= std::size(palette_)) settings_.transparent = false;
    if (!settings_.transparent) return;
    while (std::ranges::find(source.palette, settings_.key) != source.palette.end()) ++settings_.key;
    // The search began at 0 and stopped at the first value that no entry has: 3, if the palette
    // holds 0, 1 and 2 but not 3. Other entries with the colour that the transparent one had are
    // still drawn.
    palette_[source.transparentColor] = settings_.key;
}

void SpanPainter::Paint(const SpanRows& rows) const {
    if (hasPalette_ || dropsAlpha_ || rows.weights) {
        PaintConverted(rows);
    } else {
        function_(settings_, rows);
    }
}

void SpanPainter::PaintConverted(const SpanRows& rows) const {
    // Rows are cut so that the buffers have a fixed size: 600 pixels become 256, 256 and 88. A
    // piece is one row high, so it needs no pitch.
    constexpr int atOnce = 256;
    uint8_t pixels[atOnce * 4], weights[atOnce];
    // The table is fetched at each call, while the settings stay as they were when the painter was
    // made.
    const auto& blendGraph = MemImgGetBlendGraphTable();
    for (int y = 0; y < rows.height; ++y) {
        for (int x = 0; x < rows.width; x += atOnce) {
            SpanRows part{.destination = rows.destination + y * rows.destinationPitch + x * pixelBytes_,
                          .source = rows.source + y * rows.sourcePitch + x * sourceBytes_,
                          .width = std::min(atOnce, rows.width - x)};
            if (hasPalette_) {
                MapIndexRow(palette_, pixels, pixelBytes_, part.source, part.width);
                part.source = pixels;
            } else if (dropsAlpha_) {
                MoveBitsRow({.moves = {{.mask = 0xFFFF}}}, pixels, pixelBytes_, part.source, sourceBytes_, part.width);
                part.source = pixels;
            }
            if (rows.weights) {
                const uint8_t* values = rows.weights + y * rows.weightPitch + x;
                std::transform(values, values + part.width, weights, [&](uint8_t value) { return blendGraph[value]; });
                part.weights = weights;
            }
            function_(settings_, part);
        }
    }
}

}  // namespace qz
