#include "QzGraphFilter.h"

#include <algorithm>

#include "QzGraph.h"
#include "QzGraphFilterPass.h"
#include "QzGraphicsBackEnd.h"
#include "QzImageFilter.h"
#include "QzRect.h"

namespace qz {

namespace {

RECT WholeOf(const auto& picture) { return {0, 0, picture.width, picture.height}; }

int ReadPixels(int target, const RECT& area, BaseImage& image) {
    const RenderTarget source{.graph = target};
    BaseImage view;
    if (CreateBaseImageARGB8(area.right - area.left, area.bottom - area.top, image) < 0 ||
        LockDrawTargetPixels(area, view, &source) < 0) {
        return -1;
    }
    const int result = CopyBaseImageTo(0, 0, view, image);
    UnlockDrawTargetPixels();
    return result;
}

int WritePixels(const BaseImage& image, const RECT& area, int x, int y, int target) {
    if (target != backScreen) return TransferBaseImageToGraph(area, x, y, target, image);
    const RenderTarget destination{.graph = target};
    const int width = area.right - area.left, height = area.bottom - area.top;
    BaseImage view;
    if (LockDrawTargetPixels({x, y, x + width, y + height}, view, &destination) < 0) return -1;
    const int result = CopyBaseImageRect(area.left, area.top, width, height, 0, 0, image, view);
    UnlockDrawTargetPixels();
    return result;
}

// The processor's way for each filter: the pixels are read, changed and written.
struct SoftwareFilter {
    const GraphFilterPass& pass;

    int Read(BaseImage& image) const { return ReadPixels(pass.source, pass.area, image); }
    int Write(const BaseImage& image) const {
        return WritePixels(image, WholeOf(image), pass.x, pass.y, pass.destination);
    }

    int operator()(const auto& filter) const {
        BaseImage image;
        if (Read(image) < 0) return -1;
        FilterImage(image, filter);
        return Write(image);
    }

    int operator()(const DownScaleFilter& filter) const {
        BaseImage image, empty;
        if (Read(image) < 0) return -1;
        FilterImage(image, filter);
        if (pass.source == pass.destination) {
            if (CreateBaseImageARGB8(pass.Width(), pass.Height(), empty) < 0) return -1;
            FillBaseImage(empty, 0, 0, 0, 0);
            WritePixels(empty, WholeOf(empty), pass.area.left, pass.area.top, pass.source);
        }
        return Write(image);
    }

    int operator()(const BrightClipFilter& filter) const {
        const RECT covered{pass.x, pass.y, pass.x + pass.Width(), pass.y + pass.Height()};
        BaseImage image, below;
        if (Read(image) < 0 || ReadPixels(pass.destination, covered, below) < 0) return -1;
        FilterImage(image, filter, below);
        return Write(image);
    }

    int operator()(const GradientMapFilter& filter) const {
        const GraphRecord* map = LookupGraph(filter.mapGraph);
        BaseImage image, colors;
        if (!map || ReadPixels(filter.mapGraph, {0, 0, map->width, 1}, colors) < 0 || Read(image) < 0) return -1;
        FilterImage(image, filter, colors);
        return Write(image);
    }

    int operator()(const YuvToRgbFilter& filter) const {
        const GraphRecord &luma = *LookupGraph(pass.source), *chroma = LookupGraph(filter.uvGraph);
        if (!chroma || (filter.alphaOnRight && pass.area != RECT{0, 0, luma.width / 2, luma.height})) return -1;
        BaseImage image, samples;
        if (ReadPixels(filter.uvGraph, WholeOf(*chroma), samples) < 0 ||
            ReadPixels(pass.source, WholeOf(luma), image) < 0) {
            return -1;
        }
        FilterImage(image, filter, samples);
        return WritePixels(image, pass.area, pass.x, pass.y, pass.destination);
    }

    int operator()(const BicubicFilter&) const { return 0; }
    int operator()(const Lanczos3Filter&) const { return 0; }
    int operator()(const SsaoFilter&) const { return 0; }
    int operator()(const FloatColorScaleFilter&) const { return 0; }
};

// One side of a rectangle, and where its beginning comes to.
struct Extent {
    int64_t begin, end, to;

    // What lies in both pictures, when every `divisor` pixels become one. False when that is nothing.
    bool Clip(int sourceSize, int destinationSize, int divisor) {
        const int64_t cut = std::max<int64_t>({-begin, -to, 0});
        begin += cut;
        to += cut;
        end = std::min<int64_t>(end, sourceSize);
        const int64_t room = destinationSize - to;
        if ((end - begin) / divisor > room) end = begin + room * divisor;
        return begin < end && room > 0;
    }
};

// A chrominance graph may have fewer samples than the luminance graph has pixels.
bool Samples(int samples, int pixels) { return samples == pixels || samples == pixels / 2 || samples == pixels / 4; }

}  // namespace

int ApplyGraphFilter(int graph, const GraphFilter& filter) { return ApplyGraphFilterTo(graph, graph, filter); }

int ApplyGraphFilterTo(int source, int destination, const GraphFilter& filter) {
    const GraphRecord* graph = LookupGraph(source);
    if (!graph) return -1;
    return ApplyGraphFilterRect(source, destination, WholeOf(*graph), 0, 0, filter);
}

int ApplyGraphFilterRect(int source, int destination, const RECT& area, int x, int y, const GraphFilter& filter) {
    const GraphRecord* graph = LookupGraph(source);
    const auto room = FindTargetSize({.graph = destination});
    if (!graph || !room || destination == frontScreen || IsEmptyRect(area)) return -1;

    const auto* downScale = std::get_if<DownScaleFilter>(&filter);
    const int divisor = downScale ? DivisorOf(*downScale) : 1;
    Extent across{area.left, area.right, x}, down{area.top, area.bottom, y};
    if (!across.Clip(graph->width, room->cx, divisor) || !down.Clip(graph->height, room->cy, divisor)) return 0;

    const auto* yuv = std::get_if<YuvToRgbFilter>(&filter);
    if (yuv && yuv->uvGraph != -1) {
        const GraphRecord* chroma = LookupGraph(yuv->uvGraph);
        if (!chroma || !Samples(chroma->width, graph->width) || !Samples(chroma->height, graph->height)) return -1;
    }

    const auto pixel = [](int64_t place) { return static_cast<int>(place); };
    const GraphFilterPass pass{
        filter,           source,
        destination,      {pixel(across.begin), pixel(down.begin), pixel(across.end), pixel(down.end)},
        pixel(across.to), pixel(down.to)};
    // Whether a filter could do its work stays between it and its picture.
    if (!backEnd->FilterGraph(pass)) std::visit(SoftwareFilter{pass}, filter);
    return 0;
}

}  // namespace qz
