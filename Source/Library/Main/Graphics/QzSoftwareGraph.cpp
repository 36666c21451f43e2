#include "QzSoftwareBackEnd.h"

namespace qz {

int SoftwareBackEnd::LockDrawTarget(const RenderTarget& target, const RECT& area, BaseImage& view) {
    const MemImg& image = GetSoftwareImage(target.graph);
    if (!image.base) return -1;
    view.format = *image.base->format;
    view.width = area.right - area.left;
    view.height = area.bottom - area.top;
    view.pitch = image.base->pitch;
    view.pixels = BorrowPixels(image.Row(area.top) + area.left * view.format.bytesPerPixel);
    return 0;
}

}  // namespace qz
