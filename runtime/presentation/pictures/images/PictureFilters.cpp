#include "PictureFilters.h"

#include <optional>

#include "PictureImageCache.h"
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
int DrawCopy(const PictureImage& image, bool alpha) {
    const int copy = qz::CreateRenderTargetGraph(image.graphWidth, image.graphHeight, alpha);
    if (copy == -1) return -1;

    const int oldTarget = qz::GetDrawTarget();
    qz::SelectDrawTarget(copy);
    // Any other mode would blend soft edges with the empty target and darken them.
    qz::ChangeDrawBlendMode(alpha ? qz::BlendMode::Replace : qz::BlendMode::None, 255);
    qz::SetBrightColor(255, 255, 255);
    qz::DrawGraphAt(0, 0, image.wholeGraph, true);
    qz::ChangeDrawBlendMode(qz::BlendMode::None, 255);
    qz::SelectDrawTarget(oldTarget);
    return copy;
}

// Software has no render targets with alpha: there a file is loaded a second time. A capture has no alpha.
bool MakePictureFilterCopy(Game_Picture& picture) {
    const std::string& fileName = picture.source->fileName;
    const PictureImage& original = picture.source->image;
    if (original.wholeGraph == -1) return false;

    const bool onDevice = qz::IsHardwareDrawing(), isCapture = fileName.starts_with('<');
    picture.filterCopy = {.columns = original.columns, .rows = original.rows};
    picture.filterCopy.Cut(onDevice || isCapture ? DrawCopy(original, onDevice) : LoadPictureSourceUncached(fileName));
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
