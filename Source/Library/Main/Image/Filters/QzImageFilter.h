#pragma once

#include "QzBaseImage.h"
#include "QzFilterTerms.h"

// The filters of graphs, on ARGB8 images in memory.
namespace qz {

void FilterImage(BaseImage& image, const GaussFilter& filter);
void FilterImage(BaseImage& image, const DownScaleFilter& filter);  // the sides may become 0
void FilterImage(BaseImage& image, const HsbFilter& filter);
void FilterImage(BaseImage& image, const BrightnessScaleFilter& filter);
void FilterImage(BaseImage& image, const InvertFilter& filter);
void FilterImage(BaseImage& image, const LevelFilter& filter);
void FilterImage(BaseImage& image, const MonoFilter& filter);
void FilterImage(BaseImage& image, const TwoColorFilter& filter);
void FilterImage(BaseImage& image, const ReplacementFilter& filter);
void FilterImage(BaseImage& image, const PremultipliedAlphaFilter& filter);
void FilterImage(BaseImage& image, const InterpolatedAlphaFilter& filter);

// `below`, as large as the image, shows where pixels are taken out and nothing is filled in.
void FilterImage(BaseImage& image, const BrightClipFilter& filter, const BaseImage& below);
// Only the top row of `map` counts.
void FilterImage(BaseImage& image, const GradientMapFilter& filter, const BaseImage& map);
// `image` holds the luminance; `chroma` has the same size, or half or a quarter of it. With alpha on the right, only
// the left half is converted.
void FilterImage(BaseImage& image, const YuvToRgbFilter& filter, const BaseImage& chroma);

}  // namespace qz
