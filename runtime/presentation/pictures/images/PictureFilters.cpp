#include "PictureFilters.h"

#include <optional>
#include <span>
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

// Gives a render target the graph's pixels.
void DrawCopy(int graph, int copy) {
    const int oldTarget = qz::GetDrawTarget();
    qz::SelectDrawTarget(copy);
    // Any other mode would blend soft edges with the empty target and darken them.
    qz::ChangeDrawBlendMode(qz::BlendMode::Replace, 255);
    qz::SetBrightColor(255, 255, 255);
    qz::DrawGraphAt(0, 0, graph, true);
    qz::ChangeDrawBlendMode(qz::BlendMode::None, 255);
    qz::SelectDrawTarget(oldTarget);
}

bool AreCutAlike(const PictureImage& a, const PictureImage& b) {
    return std::tie(a.graphWidth, a.graphHeight, a.columns, a.rows) ==
           std::tie(b.graphWidth, b.graphHeight, b.columns, b.rows);
}

PictureImage MakeRenderTargets(const PictureImage& original) {
    PictureImage copy{.graphWidth = original.graphWidth,
                      .graphHeight = original.graphHeight,
                      .columns = original.columns,
                      .rows = original.rows};
    copy.Cut(qz::CreateRenderTargetGraph(copy.graphWidth, copy.graphHeight, true));
    if (copy.wholeGraph != -1) return copy;
    // A target has a largest size, which a strip of many cells may exceed. So each of them gets its own.
    for (size_t cell = 0; cell < original.cellGraphs.size(); ++cell) {
        copy.cellGraphs.push_back(qz::CreateRenderTargetGraph(copy.CellWidth(), copy.CellHeight(), true));
        if (copy.cellGraphs.back() != -1) continue;
        copy.Delete();
        break;
    }
    return copy;
}

// The graphs that hold the image's pixels: the whole one or the cells.
std::span<const int> GraphsOf(const PictureImage& image, bool whole) {
    return whole ? std::span(&image.wholeGraph, 1) : std::span(image.cellGraphs);
}

bool MakePictureFilterCopy(Game_Picture& picture) {
    const PictureImage& original = picture.source->image;
    PictureImage& copy = picture.filterCopy;
    if (original.wholeGraph == -1) return false;

    if (!qz::IsHardwareDrawing()) {
        copy.Delete();
        copy = {.columns = original.columns, .rows = original.rows};
        copy.Cut(qz::DuplicateSoftwareGraph(original.wholeGraph));
        return copy.wholeGraph != -1;
    }
    // A picture of the map comes here in every frame, so a device draws over the copy that it has.
    if (copy.cellGraphs.empty() || !AreCutAlike(copy, original)) {
        copy.Delete();
        copy = MakeRenderTargets(original);
    }
    const bool whole = copy.wholeGraph != -1;
    const auto from = GraphsOf(original, whole), to = GraphsOf(copy, whole);
    for (size_t index = 0; index < to.size(); ++index) DrawCopy(from[index], to[index]);
    return !copy.cellGraphs.empty();
}

void ApplyPictureFilterStep(const Game_Picture& picture, const PictureEffect& step) {
    const auto filter = FilterOf(step);
    if (!filter) return;
    const PictureImage& copy = picture.filterCopy;
    for (const int graph : GraphsOf(copy, copy.wholeGraph != -1)) qz::ApplyGraphFilter(graph, *filter);
}

}  // namespace

bool IsPictureFilter(PictureEffectKind kind) { return FilterOf({.kind = kind}).has_value(); }

void AddPictureFilterStep(Game_Picture& picture, const PictureEffect& step) {
    if (!TakesFilters(picture)) return;
    picture.filterSteps.push_back(step);
    if (picture.filterCopy.cellGraphs.empty()) {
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
