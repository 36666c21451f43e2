#pragma once

#include "QzBaseImage.h"
#include "QzGraphBlend.h"

namespace qz {

// The blends of graphs, on ARGB8 images of one size in memory. The result takes the place of `image`. What a blend
// leaves undefined becomes 0: a channel that is mixed from an unknown one, and a pixel whose added alphas are 0.
void BlendBaseImagesSoftware(BaseImage& image, const BaseImage& blendImage, const GraphBlend& blend);

}  // namespace qz
