#include "QzColor.h"
#include "QzGraphicsBackEnd.h"
#include "QzGraphicsDraw.h"
#include "QzRect.h"

// What happens around a draw: the mask screen, and subtraction on devices that can't subtract.
namespace qz {

namespace {

// Inverts the colours: that is what a white box does in subtract mode on a device that can't subtract.
void InvertArea(const RECT& area) {
    const uint32_t bright = drawState.brightColor;
    SetBrightColor(255, 255, 255);
    ChangeDrawBlendMode(BlendMode::Subtract, 255);
    backEnd->FillBox(area, PackScreenColor(255, 255, 255));
    SetBrightColor(bright >> 16, bright >> 8 & 0xFF, bright & 0xFF);
}

}  // namespace

// On a device that can't subtract, the target is inverted, the draw is added, and the target is inverted back.
DrawBracket::DrawBracket(const RECT& area)
    : area_(area),
      isMasked_(maskScreen.active),
      subtracts_(drawState.blendMode == BlendMode::Subtract && !graphicsSystem.device.subtracts) {
    ClipRectToBounds(area_, drawState.area);
    if (isMasked_) BeginMaskedDraw(area_);
    if (!subtracts_) return;
    const int parameter = drawState.blendParameter;
    InvertArea(area_);
    ChangeDrawBlendMode(BlendMode::InvertedAdd, parameter);
}

DrawBracket::~DrawBracket() {
    if (subtracts_) {
        const int parameter = drawState.blendParameter;
        InvertArea(area_);
        ChangeDrawBlendMode(BlendMode::Subtract, parameter);
    }
    if (isMasked_) EndMaskedDraw();
}

}  // namespace qz
