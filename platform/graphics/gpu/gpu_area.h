#pragma once

#include <algorithm>

#include "types.h"

// Arithmetic on areas, for the device and the interfaces above it.
namespace win::gpu {

inline int Width(const RECT& area) { return area.right - area.left; }
inline int Height(const RECT& area) { return area.bottom - area.top; }
inline bool IsEmpty(const RECT& area) { return area.left >= area.right || area.top >= area.bottom; }

inline RECT Overlap(const RECT& one, const RECT& other) {
    return {std::max(one.left, other.left), std::max(one.top, other.top), std::min(one.right, other.right),
            std::min(one.bottom, other.bottom)};
}

// False for an empty area.
inline bool LiesWithin(const RECT& area, const RECT& bounds) { return !IsEmpty(area) && Overlap(area, bounds) == area; }

inline RECT MovedTo(const RECT& area, POINT corner) {
    return {corner.x, corner.y, corner.x + Width(area), corner.y + Height(area)};
}

}  // namespace win::gpu
