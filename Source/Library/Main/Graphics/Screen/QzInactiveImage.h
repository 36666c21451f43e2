#pragma once

#include <optional>

#include "QzBaseImage.h"

// A picture that the window shows in place of the screen while it is inactive.
namespace qz {

void SetInactiveImage(std::optional<BaseImage> image);  // the library's end forgets it
bool HasInactiveImage();
// Whether a frame of the program's own would cover the picture just now.
bool IsInactiveImageInTheWay();

// Shows it over the whole screen; the back screen and the draw settings stay as they were. -1 without a picture or on
// failure, 0 also when the program is ending.
int PaintInactiveImage();

}  // namespace qz
