#include <utility>

#include "QzLog.h"
#include "QzMaskScreen.h"
#include "QzRect.h"
#include "QzSoftwareBackEnd.h"

// Masked drawing in software: the draws go to an image of their own, from which the pixels that the mask lets through
// are taken over.
namespace qz {

namespace {

const uint8_t* MaskAt(int x, int y) {
    return maskScreen.pixels.get() + static_cast<ptrdiff_t>(y) * maskScreen.width + x;
}

template <class Pixel>
void TakeOver(const MemImg& target, const MemImg& drawn, const RECT& area) {
    for (int y = area.top; y < area.bottom; ++y) {
        CopyUnmaskedRow(reinterpret_cast<Pixel*>(target.Row(y)) + area.left,
                        reinterpret_cast<const Pixel*>(drawn.Row(y)) + area.left, MaskAt(area.left, y), Width(area));
    }
}

// A target without a size of its own keeps the draw area of the one before it, which may be larger.
RECT WithinImage(RECT area, const MemImg& image) {
    ClipRectToBounds(area, {0, 0, image.width, image.height});
    return area;
}

}  // namespace

int SoftwareBackEnd::ReleaseMaskSurfaces() {
    maskWork_ = {};
    unmasked_ = {};
    return 0;
}

int SoftwareBackEnd::UpdateMaskTarget() {
    ExchangeSoftwareTarget(GetSoftwareImage(drawState.targets[0].graph));
    unmasked_ = maskScreen.active ? softwareScreens.target : MemImg{};
    if (!maskScreen.active) return 0;
    if (!unmasked_.base) return -1;
    const auto colorType = unmasked_.base->colorType;
    if ((!maskWork_.base || maskWork_.width < maskScreen.width || maskWork_.height < maskScreen.height ||
         maskWork_.base->colorType != colorType) &&
        MemImgCreateSimple(maskWork_, maskScreen.width, maskScreen.height, colorType) < 0) {
        return AddErrorLogTextUtf16(u"マスク用 MEMIMG の作成に失敗しました");
    }
    ExchangeSoftwareTarget(maskWork_);
    return 0;
}

int SoftwareBackEnd::BeginMaskedDraw(const RECT& drawn) {
    const RECT area = WithinImage(drawn, unmasked_);
    maskCoverage_ = MaskCoverage::Everything;
    if (!maskScreen.active || IsEmptyRect(area)) return 0;
    maskCoverage_ = FindMaskCoverage(MaskAt(area.left, area.top), maskScreen.width, Width(area), Height(area));
    if (maskCoverage_ == MaskCoverage::Nothing) unmasked_ = ExchangeSoftwareTarget(std::move(unmasked_));
    if (maskCoverage_ == MaskCoverage::Some) MemImgCopy(maskWork_, unmasked_, &area, area.left, area.top);
    return 0;
}

int SoftwareBackEnd::EndMaskedDraw(const RECT& drawn) {
    if (maskCoverage_ == MaskCoverage::Nothing) unmasked_ = ExchangeSoftwareTarget(std::move(unmasked_));
    if (maskCoverage_ != MaskCoverage::Some) return 0;
    const RECT area = WithinImage(drawn, unmasked_);
    if (unmasked_.base->format->bytesPerPixel == 2) {
        TakeOver<uint16_t>(unmasked_, maskWork_, area);
    } else {
        TakeOver<uint32_t>(unmasked_, maskWork_, area);
    }
    return 0;
}

}  // namespace qz
