#pragma once

#include <algorithm>

#include "QzTypes.h"

namespace qz {

inline int Width(const RECT& rect) { return rect.right - rect.left; }
inline int Height(const RECT& rect) { return rect.bottom - rect.top; }

// Clips `rect` to `bounds`. A rectangle outside them becomes an empty one on their edge.
inline void ClipRectToBounds(RECT& rect, const RECT& bounds) {
    rect.right = std::clamp(std::max(rect.right, rect.left), bounds.left, bounds.right);
    rect.bottom = std::clamp(std::max(rect.bottom, rect.top), bounds.top, bounds.bottom);
    rect.left = std::clamp(rect.left, bounds.left, bounds.right);
    rect.top = std::clamp(rect.top, bounds.top, bounds.bottom);
}

inline bool IsEmptyRect(const RECT& rect) { return rect.left >= rect.right || rect.top >= rect.bottom; }

// The bounding rectangle of both. An empty one is ignored.
inline RECT UniteRects(const RECT& a, const RECT& b) {
    if (IsEmptyRect(a) || IsEmptyRect(b)) return IsEmptyRect(a) ? b : a;
    return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right), std::max(a.bottom, b.bottom)};
}

// False for an empty rectangle too.
inline bool IsWithin(const RECT& rect, const RECT& bounds) {
    return !IsEmptyRect(rect) && rect.left >= bounds.left && rect.top >= bounds.top && rect.right <= bounds.right &&
           rect.bottom <= bounds.bottom;
}

inline bool IsWithin(POINT point, const RECT& bounds) {
    return point.x >= bounds.left && point.y >= bounds.top && point.x < bounds.right && point.y < bounds.bottom;
}

}  // namespace qz
