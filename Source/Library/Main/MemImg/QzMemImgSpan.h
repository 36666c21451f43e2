#pragma once

#include <array>
#include <optional>

#include "QzMemImg.h"
#include "QzMemImgSpanFunctions.h"

namespace qz {

// The part of a rectangle that a draw may touch: within the draw area and within the image.
RECT VisiblePart(const MemImg& destination, int64_t left, int64_t top, int64_t right, int64_t bottom);

// The colour under the draw state's brightness, which is full at `fullBright`.
uint32_t BrightenedColor(const MemImg& destination, uint32_t color, int fullBright);

// The rules in which the kinds of blits differ.
struct SpanCopyRules {
    bool ontoAlpha = false;        // 32-bit destinations may have alpha, which is ignored
    bool emptyStaysOut = false;    // pixels of alpha 0 don't turn black when multiplied
    bool alphaAsItStands = false;  // without transparency and a blend image, a copy doesn't apply alpha
};

// Draws rows of pixels under the draw state as it was when the painter was made. Blits, triangles and shapes only work
// out which source pixels go where. A painter that converts to false would change nothing, and must not be used.
class SpanPainter {
public:
    // Paints from a source: its rows hold the source's pixels, and the blend image's as weights.
    SpanPainter(const MemImg& destination, const MemImg& source, bool transparent, const MemImg* blendImage,
                const SpanCopyRules& rules = {});
    // Paints one colour: its rows need only a destination. Without a colour, the rows' source holds one for each pixel.
    SpanPainter(const MemImg& destination, std::optional<uint32_t> color);

    explicit operator bool() const { return function_ != nullptr; }
    // Painting is the same as copying the source's bytes.
    bool JustCopies() const { return justCopies_; }
    void Paint(const SpanRows& rows) const;

private:
    explicit SpanPainter(const MemImg& destination);
    bool ChooseOperation(bool writesAtZero);
    void ChooseFunction(bool alpha, bool modified);
    void TakePalette(const MemImgBase& source);
    void PaintConverted(const SpanRows& rows) const;

    SpanSettings settings_;
    SpanOperation operation_ = SpanOperation::Copy;
    SpanFunction function_ = nullptr;
    bool justCopies_ = false;
    bool hasPalette_ = false, dropsAlpha_ = false;  // the source's pixels are converted first
    int pixelBytes_;                                // of a colour on the destination
    int sourceBytes_ = 0;                           // a pixel
    uint32_t palette_[256];
};

}  // namespace qz
