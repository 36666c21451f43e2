#pragma once

#include <optional>
#include <vector>

#include "QzGraphicsBackEnd.h"

namespace qz {

// The pixels of a ring, in rows of the draw area from the top down. Half of the thickness lies outside of the radius.
std::vector<PixelRun> MakeCircleRing(POINT center, int radius, int thickness);
// Nothing when the hole would have no size.
std::optional<std::vector<PixelRun>> MakeEllipseRing(POINT center, int radiusX, int radiusY, int thickness);

}  // namespace qz
