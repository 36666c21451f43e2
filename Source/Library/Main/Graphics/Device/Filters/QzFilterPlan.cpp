/*
 * Turns a request for a filter into a list of shader steps, without drawing them.
 * PrepareGraphFilterPasses first fills in the pictures, then lets std::visit pick the Planner
 * overload for the filter, which adds steps in drawing order and sometimes changes the pictures or
 * flags. An overload that can't do its work returns before it adds a step, and the empty list then
 * means that nothing is drawn. The order of the settings is a contract with each shader, so rows
 * can't be moved here alone.
 */
#include "QzFilterPlan.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "QzFilterResources.h"
#include "QzFilterTerms.h"
#include "QzGraph.h"
#include "QzGraphicsCamera.h"
#include "QzPixelMath.h"
#include "QzRect.h"

namespace qz {

namespace {

// Red, green, blue and alpha from 0 to 1, out of a pixel with alpha in its top byte: 0x80FF0000
// gives 1, 0, 0 and about 0.5.
FilterRow ColorRow(uint32_t pixel) {
    const auto channel = [pixel](int shift) { return (pixel >> shift & 0xFF) / 255.0f; };
    return {channel(16), channel(8), channel(0), channel(24)};
}

// A spiral up a half ball. Most of its points lie near the middle, where what hides them counts most. Steps of 27 mix
// near and far points along the spiral.
FilterRow SsaoPoint(int index, int count) {
    // About 2.4 radians, or 137.5 degrees. Turning by it from point to point keeps the points from
    // lining up in spokes.
    constexpr float goldenAngle = 2 * std::numbers::pi_v<float> / (std::numbers::phi_v<float> + 1);
    // The heights are the middles of equal bands: of 64 points the first lies at about 0.008 and
    // the last at 0.992. `across` completes each to a direction of length 1.
    const float height = (index + 0.5f) / count, across = std::sqrt(1 - height * height);
    // 27 and 64 have no common factor, so 64 points get 64 different shares. The square draws them
    // inward: index 1 has a share of 0.42 and a length of about 0.26, in a range from 0.1 to just
    // under 1.
    const float share = static_cast<float>(index * 27 % count) / count, length = 0.1f + 0.9f * share * share;
    const float angle = index * goldenAngle;
    return {length * across * std::cos(angle), length * across * std::sin(angle), length * height, 1};
}

// The channel that counts as blue, and the one that counts as green, numbered from red.
std::pair<int, int> BlueAndGreenOf(int graph) {
    // The handle must name a graph. One channel serves as both, two channels give 0 and 1, and
    // more give 2 and 1.
    const int channels = LookupGraph(graph)->source->format.channelCount;
    return {channels == 1 || channels == 2 ? 0 : 2, channels == 1 ? 0 : 1};
}

// The colour for Y, U and V of 0, and what each of them adds at its highest.
std::vector<FilterRow> YuvRows(YuvRange range) {
    const auto colorOf = [range](int y, int u, int v) {
        const auto [red, green, blue] = ChromaTermsOf(u, v, range);
        // Dividing by the unit brings a sum of 32768 * 255 to 1, the scale on which shaders handle
        // colours.
        const float luma = static_cast<float>(LumaTermOf(y, range)), unit = 32768 * 255;
        return RowOf((luma + red) / unit, (luma + green) / unit, (luma + blue) / unit);
    };
    std::vector rows{colorOf(0, 0, 0), colorOf(255, 0, 0), colorOf(0, 255, 0), colorOf(0, 0, 255)};
    // Row 0 stays as the base, and the others keep only what they add to it. The colour for the
    // highest Y with U and V of 0 is thus row 0 plus row 1.
    for (size_t i = 1; i < rows.size(); ++i) std::ranges::transform(rows[i], rows[0], rows[i].begin(), std::minus());
    return rows;
}

// Has one overload for each kind of filter, so a new kind in the variant doesn't compile until it
// gets one. The overloads are const but write to the plan through the reference.
struct Planner {
    const GraphFilterPass& pass;
    FilterPlan& plan;

    // The reference points into the vector of steps, so it is good only until the next call, which
    // may move them.
    FilterStep& Add(const std::string& stem, bool premultiplied = false, std::vector<FilterRow> settings = {}) const {
        return plan.steps.emplace_back(FilterFileName(stem, premultiplied), std::move(settings));
    }

    void operator()(const GaussFilter& filter) const {
        const auto [pairs, weights] = TermsOf(filter);
        const char* name = pairs == 3 ? "Gauss_08Pixel_PS" : pairs == 7 ? "Gauss_16Pixel_PS" : "Gauss_32Pixel_PS";
        // The blur is split into a pass along the rows and one along the columns. The second reads
        // what the first wrote.
        for (const FilterRow direction : {RowOf(1, 0), RowOf(0, 1)}) {
            FilterStep& step = Add(name, false, {direction});
            // There is one weight more than there are pairs, four to a row: 3 pairs fill one row
            // and 7 fill two.
            for (int i = 0; i <= pairs; i += 4)
                step.settings.push_back({weights[i], weights[i + 1], weights[i + 2], weights[i + 3]});
            step.linear = true;
        }
    }

    void operator()(const DownScaleFilter& filter) const {
        const int divisor = DivisorOf(filter);
        // The division drops the rest: with a divisor of 4, 640 x 480 becomes 160 x 120, and a
        // width of 3 becomes 0. An empty destination makes the run end without drawing.
        plan.destination.area = {pass.x, pass.y, pass.x + pass.Width() / divisor, pass.y + pass.Height() / divisor};
        // The result in place is smaller than the picture it came from, whose old pixels would
        // otherwise stay around it.
        plan.clearsSource = pass.source == pass.destination;
        Add("DownScaleX" + std::to_string(divisor)).linear = true;
    }

    void operator()(const HsbFilter& filter) const {
        const HsbTerms terms = TermsOf(filter);
        const auto add = [&](const char* name) {
            Add(name, filter.premultiplied, {RowOf(terms.hueMove, terms.saturationFactor, terms.brightness)});
        };
        // Replacing the hue takes one step, as does any change on Direct3D 11. Elsewhere the work
        // is split in two, and both steps get the same row.
        if (filter.hueChange == HueChange::Replace) return add("Hsb_HSB_HLOCK");
        if (graphicsSystem.api == GraphicsApi::Direct3D11) return add("Hsb_HSB_BASE");
        add("Hsb_RGB_TO_HSB");
        add("Hsb_HSB_TO_RGB");
    }

    void operator()(const BrightnessScaleFilter& filter) const {
        const auto [minimum, factor] = TermsOf(filter);
        Add("BrightnessScale", filter.premultiplied, {RowOf(minimum, factor)});
    }

    void operator()(const InvertFilter& filter) const { Add("Invert", filter.premultiplied); }

    void operator()(const LevelFilter& filter) const {
        const auto [minimum, maximum, outputMinimum, outputMaximum] = TermsOf(filter);
        // The graph is shared by all level filters and now holds this filter's curve, so the plan
        // has to be drawn before another one is prepared.
        const FilterPicture curve = WholePicture(GetGammaGraph(filter));
        if (IsEmptyRect(curve.area)) return;
        Add("Level", filter.premultiplied, {RowOf(minimum, maximum, outputMinimum, outputMaximum)}).second = curve;
    }

    void operator()(const MonoFilter& filter) const {
        const auto [red, green, blue] = TintOf(filter);
        Add("Mono", false, {RowOf(red, green, blue)});
    }

    void operator()(const BrightClipFilter& filter) const {
        // Without a fill colour the shader drops pixels, and the run must then keep what the
        // destination has there.
        plan.leavesPixelsOut = !filter.fill;
        Add(std::string("BrightClip") + (filter.fill ? "Fill" : "") + (filter.brighter ? "Greater" : "Less"),
            filter.premultiplied,
            {RowOf(ClampByte(filter.threshold)), ColorRow(filter.fill ? PixelOf(*filter.fill) : 0)});
    }

    void operator()(const TwoColorFilter& filter) const {
        Add("TwoColor", filter.premultiplied,
            {RowOf(ClampByte(filter.threshold)), ColorRow(PixelOf(filter.low)), ColorRow(PixelOf(filter.high))});
    }

    void operator()(const GradientMapFilter& filter) const {
        const GraphRecord* map = LookupGraph(filter.mapGraph);
        if (!map) return;
        // Only the map's top row is used, whatever its height.
        Add(filter.reverse ? "GradientMapRev" : "GradientMap", filter.premultiplied).second = {filter.mapGraph,
                                                                                               {0, 0, map->width, 1}};
    }

    void operator()(const ReplacementFilter& filter) const {
        Add("Replacement", filter.premultiplied, {ColorRow(filter.from), ColorRow(filter.to)});
    }

    void operator()(const PremultipliedAlphaFilter&) const { Add("PremultipliedAlpha"); }
    void operator()(const InterpolatedAlphaFilter&) const { Add("InterpolatedAlpha"); }

    void operator()(const YuvToRgbFilter& filter) const {
        // The shader gets the whole source, since the alpha may lie outside the pass's area.
        // `start` keeps the area's corner instead.
        plan.source = WholePicture(pass.source);
        plan.start = {pass.area.left, pass.area.top};
        const RECT& luma = plan.source.area;
        // With the alpha on the right, the area must be exactly the left half: 0 to 640 for a
        // source 1280 wide.
        if (!LookupGraph(pass.source) || (filter.alphaOnRight && pass.area != RECT{0, 0, luma.right / 2, luma.bottom}))
            return;

        const bool hasChromaGraph = filter.uvGraph != -1;
        // These two rows suit a source that holds Y, U and V in its first three channels. A
        // separate chroma graph replaces both below.
        FilterStep& step =
            Add(std::string(hasChromaGraph ? "Y2uv1ToRgb" : "Y2uv2ToRgb") + (filter.alphaOnRight ? "_RRA" : ""), false,
                {RowOf(0, 1, 2), RowOf(0, 0)});
        if (hasChromaGraph) {
            step.second = WholePicture(filter.uvGraph);
            const RECT& chroma = step.second.area;
            const auto [u, v] = BlueAndGreenOf(filter.uvGraph);
            // A luma graph of one channel with a chroma graph of two gives channels 0, 0 and 1.
            step.settings = {RowOf(BlueAndGreenOf(pass.source).first, u, v),
                             RowOf(ChromaShift(luma.right, chroma.right), ChromaShift(luma.bottom, chroma.bottom))};
        }
        std::ranges::copy(YuvRows(filter.videoRange ? YuvRange::Video : YuvRange::Full),
                          std::back_inserter(step.settings));
    }

    // All of the source comes to the destination's corner, wherever the caller wanted it.
    void Scale(const char* name, int width, int height) const {
        if (width < 1 || height < 1) return;
        plan.source = WholePicture(pass.source);
        plan.destination = WholePicture(pass.destination);
        // A destination smaller than the requested size crops the result. The ratio below still
        // uses the requested size: 400 texels over 1000 pixels give 0.4, even if only 800 pixels
        // fit.
        ClipRectToBounds(plan.destination.area, {0, 0, width, height});
        const RECT& from = plan.source.area;
        Add(name, false, {RowOf(static_cast<double>(from.right) / width, static_cast<double>(from.bottom) / height)});
    }
    void operator()(const BicubicFilter& filter) const { Scale("Bicubic", filter.width, filter.height); }
    void operator()(const Lanczos3Filter& filter) const { Scale("Lanczos3", filter.width, filter.height); }

    void operator()(const SsaoFilter& filter) const {
        constexpr int points = 64, leastDepthBits = 24;
        constexpr float edgeDepth = 0.1f;
        if (graphicsSystem.api != GraphicsApi::Direct3D11) return;
        const GraphRecord* graph = LookupGraph(filter.depthGraph);
        if (!graph || graph->source->format.depthBits < leastDepthBits) return;
        const FilterPicture scene = WholePicture(filter.depthGraph), turns = WholePicture(GetSsaoRandomGraph());
        const Matrix projection = MatrixDoubleToFloat(GetCameraState().projection);
        const auto inverse = InvertMatrix(projection);
        if (!inverse || IsEmptyRect(turns.area)) return;

        // The scene is handed over whole, while the steps draw from a corner of their own. This
        // row lets the shaders find the matching pixel.
        const FilterRow corner = RowOf(pass.area.left, pass.area.top);
        std::vector settings{corner, filter.occlusion};
        // After the corner and the occlusion come four rows for each matrix, then the 64 points:
        // 74 rows in all. The transposed matrices put a column into each row.
        for (const Matrix& matrix : {projection, *inverse}) {
            for (const auto& column : TransposeMatrix(matrix).m) settings.push_back(std::to_array(column));
        }
        for (int i = 0; i < points; ++i) settings.push_back(SsaoPoint(i, points));
        FilterRow tint = ColorRow(PixelOf({filter.color}));
        // The tint's alpha isn't needed, so its place carries the strength of the mix.
        tint[3] = filter.mixStrength;
        // The second step smooths the first one's result, and the third mixes it with the scene.
        // The first two read the scene's depths, the last its colours.
        plan.steps = {{.shader = FilterFileName("SSAO"),
                       .settings = settings,
                       .second = scene,
                       .third = turns,
                       .readsDepth = true},
                      {.shader = FilterFileName("SSAO_Blur"),
                       .settings = {corner, {edgeDepth}},
                       .second = scene,
                       .readsDepth = true},
                      {.shader = FilterFileName("SSAO_MIX"), .settings = {corner, tint}, .second = scene}};
    }

    void operator()(const FloatColorScaleFilter& filter) const {
        if (graphicsSystem.api == GraphicsApi::Direct3D11) Add("FloatColorScale", false, {filter.scale, filter.offset});
    }
};

}  // namespace

FilterPlan PrepareGraphFilterPasses(const GraphFilterPass& pass) {
    // The pictures must be filled in before the visit, since some overloads replace or shrink
    // them.
    FilterPlan plan = PlanWithoutSteps(pass);
    std::visit(Planner{pass, plan}, pass.filter);
    return plan;
}

FilterPlan PlanWithoutSteps(const GraphPass& pass) {
    return {.source = {pass.source, pass.area},
            .destination = {pass.destination, {pass.x, pass.y, pass.x + pass.Width(), pass.y + pass.Height()}}};
}

// "Invert" becomes "Invert.pso", or "Invert_PMA.pso" for premultiplied alpha.
std::string FilterFileName(const std::string& stem, bool premultiplied) {
    return stem + (premultiplied ? "_PMA.pso" : ".pso");
}

}  // namespace qz
