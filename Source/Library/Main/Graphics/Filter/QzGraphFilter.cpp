/*
 * Applies one filter to a part of a graph and writes the result to the same or another graph.
 * ApplyGraphFilterRect checks and clips the request, offers it to the back end, and otherwise lets
 * std::visit pick the matching operator of SoftwareFilter. Most of these read a copy of the
 * pixels, change it and write it back; two can work directly on a software graph's memory.
 * DuplicateSoftwareGraph stands apart and copies a graph into a new one.
 */
#include "QzGraphFilter.h"

#include "QzGraph.h"
#include "QzGraphPass.h"
#include "QzGraphicsBackEnd.h"
#include "QzImageFilter.h"
#include "QzRect.h"

namespace qz {

namespace {

RECT WholeOf(const auto& picture) { return {0, 0, picture.width, picture.height}; }

// The processor's way for each filter: the pixels are read, changed and written. What can't be read changes nothing.
struct SoftwareFilter {
    const GraphFilterPass& pass;

    bool Read(BaseImage& image) const { return ReadGraphRectToBaseImage(pass.source, pass.area, image); }
    void Write(const BaseImage& image) const {
        WriteBaseImageToTarget(image, WholeOf(image), pass.x, pass.y, pass.destination);
    }

    void FilterCopy(const auto& filter) const {
        BaseImage image;
        if (!Read(image)) return;
        FilterImage(image, filter);
        Write(image);
    }

    // Changes the pixels where they lie, if they stay there and are a software graph's of 32 bits without alpha. The
    // filter must not let their fourth byte, which means nothing, work on the colours.
    void FilterInPlace(const auto& filter) const {
        // The source may be a shadow map, which has no graph record; the null pointer then leads
        // to the copying way.
        const GraphRecord* graph = LookupGraph(pass.source);
        MemImgBase* pixels = graph ? graph->image.base.get() : nullptr;
        const bool stays = pass.source == pass.destination && pass.x == pass.area.left && pass.y == pass.area.top;
        const bool fits =
            pixels && pixels->colorType == MemImgColorType::RGB32 && !pixels->hasAlpha && !pixels->hasPalette;
        const RenderTarget target{.graph = pass.source};
        BaseImage view;
        // The lock is tried last, only once the pixels are known to stay and fit. If it fails,
        // nothing is held and the copy takes over.
        if (!stays || !fits || LockDrawTargetPixels(pass.area, view, &target) < 0) return FilterCopy(filter);
        FilterImage(view, filter);
        UnlockDrawTargetPixels();
        pixels->transStreamValid = pixels->usesTransparentColor = false;  // as after any other filter
    }

    // The overloads for a named filter are not templates and win over this one, so it serves the
    // filters that have none of their own.
    void operator()(const auto& filter) const { FilterCopy(filter); }

    // A game may run these two over its whole screen in every frame.
    void operator()(const GaussFilter& filter) const { FilterInPlace(filter); }
    void operator()(const HsbFilter& filter) const {
        // Premultiplied colours depend on alpha, so here the meaningless fourth byte would count.
        filter.premultiplied ? FilterCopy(filter) : FilterInPlace(filter);
    }

    void operator()(const DownScaleFilter& filter) const {
        BaseImage image;
        if (!Read(image)) return;
        FilterImage(image, filter);
        // Scaling down can leave no pixels at all, and then the source must not be cleared either.
        if (image.width == 0 || image.height == 0) return;
        // The result is smaller than the area it came from, so without this the old pixels would
        // remain around it. The image was read before, so clearing loses nothing.
        if (pass.source == pass.destination) ClearGraphRect(pass.source, pass.area);
        Write(image);
    }

    void operator()(const BrightClipFilter& filter) const {
        // This is where the result will land. The destination's pixels there are read before
        // anything is written, because the filter needs them as its second image.
        const RECT covered{pass.x, pass.y, pass.x + pass.Width(), pass.y + pass.Height()};
        BaseImage image, below;
        if (!Read(image) || !ReadGraphRectToBaseImage(pass.destination, covered, below)) return;
        FilterImage(image, filter, below);
        Write(image);
    }

    void operator()(const GradientMapFilter& filter) const {
        const GraphRecord* map = LookupGraph(filter.mapGraph);
        BaseImage image, colors;
        // Only the top row of the map is read, as a table of colours as long as the map is wide.
        if (!map || !ReadGraphRectToBaseImage(filter.mapGraph, {0, 0, map->width, 1}, colors) || !Read(image)) return;
        FilterImage(image, filter, colors);
        Write(image);
    }

    void operator()(const YuvToRgbFilter& filter) const {
        const RECT luma = AreaOfPicture(pass.source);
        // With alpha in the right half, only the whole left half can be filtered: a source of 640
        // by 480 needs the area 0, 0, 320, 480.
        if (filter.alphaOnRight && pass.area != RECT{0, 0, luma.right / 2, luma.bottom}) return;
        const GraphRecord* chroma = LookupGraph(filter.uvGraph);
        BaseImage image, samples;
        if (!chroma || !ReadGraphRectToBaseImage(filter.uvGraph, WholeOf(*chroma), samples)) return;
        // The whole picture is read, not just the area, so that its pixels keep their places
        // relative to the chrominance samples. The area is cut out when writing.
        if (!ReadGraphRectToBaseImage(pass.source, luma, image)) return;
        FilterImage(image, filter, samples);
        WriteBaseImageToTarget(image, pass.area, pass.x, pass.y, pass.destination);
    }

    // These are left to devices.
    void operator()(const BicubicFilter&) const {}
    void operator()(const Lanczos3Filter&) const {}
    void operator()(const SsaoFilter&) const {}
    void operator()(const FloatColorScaleFilter&) const {}
};

// Whether a side of a chrominance graph fits that of its luminance graph: it may have half or a quarter of the length.
bool Samples(int samples, int pixels) { return samples == pixels || samples == pixels / 2 || samples == pixels / 4; }

}  // namespace

int ApplyGraphFilter(int graph, const GraphFilter& filter) { return ApplyGraphFilterTo(graph, graph, filter); }

int ApplyGraphFilterTo(int source, int destination, const GraphFilter& filter) {
    return ApplyGraphFilterRect(source, destination, AreaOfPicture(source), 0, 0, filter);
}

int ApplyGraphFilterRect(int source, int destination, const RECT& area, int x, int y, const GraphFilter& filter) {
    if (!CanRunGraphPass(source, destination, area)) return -1;
    const auto* downScale = std::get_if<DownScaleFilter>(&filter);
    // A downscale writes fewer pixels than it reads, so the clipping has to know by how much
    // before it compares with the destination's room.
    const auto clipped = BeginGraphPass({source, destination, area, x, y}, downScale ? DivisorOf(*downScale) : 1);
    if (!clipped) return 0;

    const auto* yuv = std::get_if<YuvToRgbFilter>(&filter);
    if (yuv && yuv->uvGraph != -1) {
        const RECT luma = AreaOfPicture(source);
        const GraphRecord* chroma = LookupGraph(yuv->uvGraph);
        // The sizes are compared with the whole source, not with the clipped area. A width of 640
        // accepts 640, 320 or 160, and odd lengths round down, so 641 accepts 320.
        if (!chroma || !Samples(chroma->width, luma.right) || !Samples(chroma->height, luma.bottom)) return -1;
    }

    const GraphFilterPass pass{*clipped, filter};
    if (const auto result = backEnd->FilterGraph(pass)) return *result;
    // `pass` lives on the stack and SoftwareFilter only refers to it, which is enough because the
    // visit ends within this statement.
    std::visit(SoftwareFilter{pass}, filter);
    return 0;
}

int DuplicateSoftwareGraph(int graph) {
    const GraphRecord* original = LookupGraph(graph);
    if (!original) return -1;
    const GraphFormat& format = original->source->format;
    // Only plain software graphs go on, since the copy below works on the images in memory.
    if (format.isTexture || format.isBlendImage || format.hasPalette) return -1;

    const GraphCreateSettings settings{.transparentColor = original->source->transparentColor,
                                       .colorBits = format.colorBits,
                                       .alphaChannel = format.hasAlpha};
    GraphRecord* copy = LookupGraph(MakeGraphWithSettings(settings, original->width, original->height));
    if (!copy) return -1;
    // The settings carry the transparent colour itself but not whether it is in use, so that
    // switch is copied by hand.
    copy->image.base->usesTransparentColor = original->image.base->usesTransparentColor;
    MemImgCopy(copy->image, original->image, nullptr, 0, 0);
    return copy->handle;
}

}  // namespace qz
