#include "PictureFilters.h"

#include <optional>
#include <tuple>

#include "QzGraphFilter.h"
#include "QzGraphics.h"

namespace {

std::optional<qz::GraphFilter> FilterOf(const PictureEffect& step) {
    const auto [kind, p1, p2, p3, length] = step;
    const auto level = [](int value) { return std::clamp(value, 0, 255); };
    switch (kind) {
        case PictureEffectKind::TurnHue:
            return qz::HsbFilter{
                .hue = FloorRemainder(int64_t{p1} + 180, 360) - 180, .saturation = p2, .brightness = p3};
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

// Gives a render target the image's pixels.
void DrawCopy(const PictureImage& image, int copy) {
    const int oldTarget = qz::GetDrawTarget();
    qz::SelectDrawTarget(copy);
    // Any other mode would blend soft edges with the empty target and darken them.
    qz::ChangeDrawBlendMode(qz::BlendMode::Replace, 255);
    qz::SetBrightColor(255, 255, 255);
    qz::DrawGraphAt(0, 0, image.wholeGraph, true);
    qz::ChangeDrawBlendMode(qz::BlendMode::None, 255);
    qz::SelectDrawTarget(oldTarget);
}

bool AreCutAlike(const PictureImage& a, const PictureImage& b) {
    return std::tie(a.graphWidth, a.graphHeight, a.columns, a.rows) ==
           std::tie(b.graphWidth, b.graphHeight, b.columns, b.rows);
}

bool MakePictureFilterCopy(Game_Picture& picture) {
    const PictureImage& original = picture.source->image;
    PictureImage& copy = picture.filterCopy;
    if (original.wholeGraph == -1) return false;

    // A picture of the map comes here in every frame, so a device draws over the copy that it has.
    const bool onDevice = qz::IsHardwareDrawing();
    if (!onDevice || copy.wholeGraph == -1 || !AreCutAlike(copy, original)) {
        copy.Delete();
        copy = {.columns = original.columns, .rows = original.rows};
        copy.Cut(onDevice ? qz::CreateRenderTargetGraph(original.graphWidth, original.graphHeight, true)
                          : qz::DuplicateSoftwareGraph(original.wholeGraph));
    }
    if (copy.wholeGraph == -1) return false;
    if (onDevice) DrawCopy(original, copy.wholeGraph);
    return true;
}

void ApplyPictureFilterStep(const Game_Picture& picture, const PictureEffect& step) {
    if (const auto filter = FilterOf(step)) qz::ApplyGraphFilter(picture.filterCopy.wholeGraph, *filter);
}

}  // namespace

bool IsPictureFilter(PictureEffectKind kind) { return FilterOf({.kind = kind}).has_value(); }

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
    if (picture.filterSteps.empty() || !TakesFilters(picture) || !MakePictureFilterCopy(picture)) {
        return picture.filterCopy.Delete();
    }
    for (const PictureEffect& step : picture.filterSteps) ApplyPictureFilterStep(picture, step);
}

void ReleasePictureFilterCopy(Game_Picture& picture) {
    picture.filterCopy.Delete();
    picture.filterSteps.clear();
}
