/*
 * Applies a filter to a rectangle of one graph and puts the result into another graph, into the
 * back screen, or over the source itself. The calls end in ApplyGraphFilterRect, which checks the
 * handles, brings a movie up to date, clips the area and hands the pass to the back end. If that
 * declines, SoftwareFilter does the work on copies of the pixels, so source and destination may be
 * the same graph.
 */
#include "QzGraphFilter.h"

#include <algorithm>

#include "QzGraph.h"
#include "QzGraphFilterPass.h"
#include "QzGraphicsBackEnd.h"
#include "QzGraphicsClients.h"
#include "QzImageFilter.h"
#include "QzRect.h"

namespace qz {

namespace {

RECT WholeOf(const auto& picture) { return {0, 0, picture.width, picture.height}; }

bool ReadPixels(int target, const RECT& area, BaseImage& image) {
    const RenderTarget source{.graph = target};
    BaseImage view;
    // The copy is made before the lock, so a failure here leaves nothing to unlock. After the
    // unlock only the copy is used, as the view ends there.
    if (CreateBaseImageARGB8(area.right - area.left, area.bottom - area.top, image) < 0 ||
        LockDrawTargetPixels(area, view, &source) < 0) {
        return false;
    }
    const int result = CopyBaseImageTo(0, 0, view, image);
    UnlockDrawTargetPixels();
    return result >= 0;
}

void WritePixels(const BaseImage& image, const RECT& area, int x, int y, int target) {
    // A graph takes the pixels by a transfer; the back screen is written through a locked view.
    if (target != backScreen) {
        TransferBaseImageToGraph(area, x, y, target, image);
        return;
    }
    const RenderTarget destination{.graph = target};
    const int width = area.right - area.left, height = area.bottom - area.top;
    BaseImage view;
    if (LockDrawTargetPixels({x, y, x + width, y + height}, view, &destination) < 0) return;
    CopyBaseImageRect(area.left, area.top, width, height, 0, 0, image, view);
    UnlockDrawTargetPixels();
}

// The processor's way for each filter: the pixels are read, changed and written. What can't be read changes nothing.
struct SoftwareFilter {
    const GraphFilterPass& pass;

    bool Read(BaseImage& image) const { return ReadPixels(pass.source, pass.area, image); }
    void Write(const BaseImage& image) const { WritePixels(image, WholeOf(image), pass.x, pass.y, pass.destination); }

    // Serves each filter that has no overload of its own below, since a non-template overload wins
    // over this one.
    void operator()(const auto& filter) const {
        BaseImage image;
        if (!Read(image)) return;
        FilterImage(image, filter);
        Write(image);
    }

    void operator()(const DownScaleFilter& filter) const {
        BaseImage image, empty;
        if (!Read(image)) return;
        FilterImage(image, filter);
        if (image.width == 0 || image.height == 0) return;
        // In place, the old area is cleared before the smaller result is written, or its remains
        // would show around it. The pixels were read before, so nothing is lost.
        if (pass.source == pass.destination) {
            if (CreateBaseImageARGB8(pass.Width(), pass.Height(), empty) < 0) return;
            FillBaseImage(empty, 0, 0, 0, 0);
            WritePixels(empty, WholeOf(empty), pass.area.left, pass.area.top, pass.source);
        }
        Write(image);
    }

    void operator()(const BrightClipFilter& filter) const {
        const RECT covered{pass.x, pass.y, pass.x + pass.Width(), pass.y + pass.Height()};
        BaseImage image, below;
        if (!Read(image) || !ReadPixels(pass.destination, covered, below)) return;
        FilterImage(image, filter, below);
        Write(image);
    }

    void operator()(const GradientMapFilter& filter) const {
        const GraphRecord* map = LookupGraph(filter.mapGraph);
        BaseImage image, colors;
        if (!map || !ReadPixels(filter.mapGraph, {0, 0, map->width, 1}, colors) || !Read(image)) return;
        FilterImage(image, filter, colors);
        Write(image);
    }

    void operator()(const YuvToRgbFilter& filter) const {
        // The whole source is read, not only the area, so that it starts at the same corner as the
        // chrominance samples; pass.area then picks what is written out of the result. With
        // alphaOnRight just the left half is accepted: for a source of 640 x 480 that is {0, 0,
        // 320, 480}.
        const RECT luma = WholeOf(*LookupGraph(pass.source));
        if (filter.alphaOnRight && pass.area != RECT{0, 0, luma.right / 2, luma.bottom}) return;
        const GraphRecord* chroma = LookupGraph(filter.uvGraph);
        BaseImage image, samples;
        if (!chroma || !ReadPixels(filter.uvGraph, WholeOf(*chroma), samples)) return;
        if (!ReadPixels(pass.source, luma, image)) return;
        FilterImage(image, filter, samples);
        WritePixels(image, pass.area, pass.x, pass.y, pass.destination);
    }

    // These are left to devices.
    void operator()(const BicubicFilter&) const {}
    void operator()(const Lanczos3Filter&) const {}
    void operator()(const SsaoFilter&) const {}
    void operator()(const FloatColorScaleFilter&) const {}
};

// One side of a rectangle, and where its beginning comes to.
struct Extent {
    int64_t begin, end, to;

    // What lies in both pictures, when every `divisor` pixels become one. False when that is nothing.
    bool Clip(int sourceSize, int destinationSize, int divisor) {
        // Skips what lies before the beginning of either picture. With divisor 1, take an area
        // from -10 to 90 that goes to 5, a source of 64 and a destination of 50: cut is 10, begin
        // 0, to 15, end 64 and room 35, so end becomes 35.
        const int64_t cut = std::max<int64_t>({-begin, -to, 0});
        begin += cut;
        to += cut;
        end = std::min<int64_t>(end, sourceSize);
        const int64_t room = destinationSize - to;
        // The room counts pixels of the result, so it is multiplied to get source pixels: from 0
        // to 100 with divisor 2 and room 30, 50 exceeds 30 and end becomes 60.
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
    if (graph->source->movie >= 0) UpdateMovieFrame(graph->source->movie);

    const auto* downScale = std::get_if<DownScaleFilter>(&filter);
    const int divisor = downScale ? DivisorOf(*downScale) : 1;
    Extent across{area.left, area.right, x}, down{area.top, area.bottom, y};
    if (!across.Clip(graph->width, room->cx, divisor) || !down.Clip(graph->height, room->cy, divisor)) return 0;

    const auto* yuv = std::get_if<YuvToRgbFilter>(&filter);
    if (yuv && yuv->uvGraph != -1) {
        const GraphRecord* chroma = LookupGraph(yuv->uvGraph);
        if (!chroma || !Samples(chroma->width, graph->width) || !Samples(chroma->height, graph->height)) return -1;
    }

    // Clip has brought the places within the pictures, whose sizes are int, so narrowing loses
    // nothing.
    const auto pixel = [](int64_t place) { return static_cast<int>(place); };
    const GraphFilterPass pass{
        filter,           source,
        destination,      {pixel(across.begin), pixel(down.begin), pixel(across.end), pixel(down.end)},
        pixel(across.to), pixel(down.to)};
    // An empty result, not a negative one, sends the work to the processor.
    if (!backEnd->FilterGraph(pass)) std::visit(SoftwareFilter{pass}, filter);
    return 0;
}

}  // namespace qz
