#include "PictureFilters.h"

#include <optional>

#include "QzGraphFilter.h"
#include "QzGraphics.h"

namespace {

std::optional<qz::GraphFilter> FilterOf(const PictureEffect& step) {
    const auto [kind, p1, p2, p3, length] = step;
    const auto level = [](int value) { return std::clamp(value, 0, 255); };
    switch (kind) {
        case PictureEffectKind::TurnHue:
            return qz::HsbFilter{.hue = (p1 % 360 + 180) % 360 - 180, .saturation = p2, .brightness = p3};
        case PictureEffectKind::SetHue:
            return qz::HsbFilter{.hueChange = qz::HueChange::Replace, .hue = p1, .saturation = p2, .brightness = p3};
        case PictureEffectKind::Blur:
            return qz::GaussFilter{.pixelWidth = p1 <= 7 ? 8 : (p1 <= 11 ? 16 : 32),
                                   .strength = ClampToInt(std::clamp(p1, 0, 16) * (int64_t{p1} + 1) * 10)};
        case PictureEffectKind::Invert:
            return qz::InvertFilter{};
        case PictureEffectKind::Level:
            return qz::LevelFilter{
                .minimum = level(p1), .maximum = level(p2), .outputMinimum = level(p3), .outputMaximum = level(length)};
        default:
            return std::nullopt;
    }
}

bool TakesFilters(const Game_Picture& picture) {
    return picture.source && !picture.isMovie && picture.shapeKind == PictureShape::WindowFrame;
}

// A render target with the image's pixels, or -1.
int DrawCopy(const PictureImage& image) {
    const int copy = qz::CreateRenderTargetGraph(image.graphWidth, image.graphHeight, true);
    if (copy == -1) return -1;

    const int oldTarget = qz::GetDrawTarget();
    qz::SelectDrawTarget(copy);
    // Any other mode would blend soft edges with the empty target and darken them.
    qz::ChangeDrawBlendMode(qz::BlendMode::Replace, 255);
    qz::SetBrightColor(255, 255, 255);
    qz::DrawGraphAt(0, 0, image.wholeGraph, true);
    qz::ChangeDrawBlendMode(qz::BlendMode::None, 255);
    qz::SelectDrawTarget(oldTarget);
    return copy;
}

bool MakePictureFilterCopy(Game_Picture& picture) {
    const PictureImage& original = picture.source->image;
    if (original.wholeGraph == -1) return false;

    picture.filterCopy = {.columns = original.columns, .rows = original.rows};
    picture.filterCopy.Cut(qz::IsHardwareDrawing() ? DrawCopy(original)
                                                   : qz::DuplicateSoftwareGraph(original.wholeGraph));
    return picture.filterCopy.wholeGraph != -1;
}

void ApplyPictureFilterStep(const Game_Picture& picture, const PictureEffect& step) {
    if (const auto filter = FilterOf(step)) qz::ApplyGraphFilter(picture.filterCopy.wholeGraph, *filter);
}

}  // namespace

void AddPictureFilterStep(Game_Picture& picture, const PictureEffect& step) {
    if (!TakesFilters(picture)) return;
    picture.filterSteps.push_back(step);
    if (picture.filterCopy.wholeGraph == -1) {
        RerunPictureFilters(picture);
    } else {
        ApplyPictureFilterStep(picture, step);
    }
}

void RerunPictureFilters(Game_Picture& picture) {
    picture.filterCopy.Delete();
    if (picture.filterSteps.empty() || !TakesFilters(picture) || !MakePictureFilterCopy(picture)) return;
    for (const PictureEffect& step : picture.filterSteps) ApplyPictureFilterStep(picture, step);
}

void ReleasePictureFilterCopy(Game_Picture& picture) {
    picture.filterCopy.Delete();
    picture.filterSteps.clear();
}
