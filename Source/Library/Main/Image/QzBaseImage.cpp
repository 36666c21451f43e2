#include "QzBaseImage.h"

namespace qz {

std::optional<ImageBytes> CheckedImageBytes(int64_t width, int64_t height, int bytesPerPixel, int rowUnit) {
    if (width < 1 || height < 1 || width > INT32_MAX || height > INT32_MAX) return std::nullopt;
    const int64_t pitch = (width * bytesPerPixel + rowUnit - 1) / rowUnit * rowUnit;
    if (pitch > INT32_MAX / height) return std::nullopt;
    return ImageBytes{static_cast<int>(pitch), static_cast<size_t>(pitch * height)};
}

}  // namespace qz
