// Draws the steps of a filter's plan. Work graphs take what lies between the steps, and whatever the last one can't
// draw straight into the destination.
#include <algorithm>

#include "QzDeviceBuffers.h"
#include "QzFilterPlan.h"
#include "QzFilterResources.h"
#include "QzGraph.h"
#include "QzRect.h"

namespace qz {

namespace {

// Where a picture lies on the device.
struct Texels {
    DeviceTexture* texture = nullptr;  // null: the screen
    RECT area;
};

RECT Moved(const RECT& area, int x, int y) { return {area.left + x, area.top + y, area.right + x, area.bottom + y}; }
FilterRow AreaRow(const RECT& area) { return RowOf(area.left, area.top, area.right, area.bottom); }

// False when one couldn't be made again after the device was lost.
bool HasTextures(int handle) {
    // A handle that isn't a graph, such as the screen's or a shadow map's, passes without a check.
    const GraphRecord* graph = LookupGraph(handle);
    const auto isThere = [](const TexturePart& part) { return part.texture != nullptr; };
    return !graph || std::ranges::all_of(graph->source->parts, isThere);
}

// Nothing for a picture that reaches over several textures.
std::optional<Texels> FindTexels(const FilterPicture& picture) {
    const GraphRecord* graph = LookupGraph(picture.handle);
    if (!graph) return Texels{FindSurface({.graph = picture.handle}).texture, picture.area};
    for (const TexturePart& part : graph->source->parts) {
        // The area counts from the graph's corner, while a part lies somewhere in the whole image,
        // so the difference of the two corners is added. A graph at x 300 over a part at x 256
        // moves an area of 0 to 100 to 44 to 144, which must then lie inside the part.
        const RECT area = Moved(picture.area, graph->x - part.x, graph->y - part.y);
        if (IsWithin(area, {0, 0, part.width, part.height})) return Texels{TextureOf(part), area};
    }
    return std::nullopt;
}

// Of graphs only render targets can take a draw. Whatever isn't a graph counts as drawable.
bool IsDrawable(int handle) {
    const GraphRecord* graph = LookupGraph(handle);
    return !graph || graph->source->format.isRenderTarget;
}

// Draws one plan, once. Both references must outlive it. Its work graphs stay taken until it is
// destroyed, so no two pictures of one run share a graph.
class FilterRun {
public:
    FilterRun(DeviceBackEnd& device, const FilterPlan& plan) : device_(device), plan_(plan) {}

    // -1 when a texture or a work graph is missing. A step that can't be drawn leaves the destination as it was, and
    // gives 0.
    int Run() {
        if (plan_.steps.empty() || IsEmptyRect(plan_.destination.area) || !device_.IsDeviceCreated()) return 0;
        if (!HasTextures(plan_.destination.handle)) return -1;
        // Waiting vertices may still have to land on a picture that a step reads, and the back end
        // expects an empty batch for the calls below.
        device_.FlushDrawBatch();
        FilterPicture picture = plan_.source;
        for (const FilterStep& step : plan_.steps) {
            const ShaderRecord* shader = GetFilterShader(device_, step.shader);
            if (!shader) return 0;
            const auto source = MakeReadable(picture), second = MakeReadable(step.second),
                       third = MakeReadable(step.third);
            if (!source || !second || !third) return -1;
            const std::array<const DeviceTexture*, 3> textures{source->texture, second->texture, third->texture};
            // Chosen after the three textures are known, because a step mustn't draw on a texture
            // that it reads.
            const auto output = SelectGraphFilterPassTargets(textures, &step == &plan_.steps.back());
            if (!output) return -1;

            // The shader's rows: the source's area, the second picture's area, then the step's
            // settings from row 2 on. The third picture's area isn't passed.
            std::vector constants{AreaRow(source->area), AreaRow(second->area)};
            constants.insert(constants.end(), step.settings.begin(), step.settings.end());
            const Texels target = *FindTexels(*output);
            // Only the first step reads the plan's source. Later ones read a work graph, whose
            // pixels begin at its corner.
            const POINT start = &step == &plan_.steps.front() ? plan_.start : POINT();
            // The rectangle has the destination's size, not the source's. With a source at texel
            // 44, a start of 10 and a destination 100 wide, it reaches from 54 to 154.
            const RECT from = Moved(OutputAtOrigin(), source->area.left + start.x, source->area.top + start.y);
            if (device_.DrawFilterPass(
                    {*shader, constants, textures, step.readsDepth, step.linear, from, {target.texture}, target.area}) <
                0)
                return 0;
            picture = *output;
        }
        FinishGraphFilterPasses(picture);
        return 0;
    }

private:
    RECT OutputAtOrigin() const { return {0, 0, Width(plan_.destination.area), Height(plan_.destination.area)}; }

    // A work graph of the picture's size and precision, with its pixels if they are wanted.
    std::optional<FilterPicture> StandInFor(const FilterPicture& picture, bool withPixels) {
        // The work graph may be larger than this, so the picture's area is kept beside the handle.
        const SIZE size{Width(picture.area), Height(picture.area)};
        const FilterPicture work{workGraphs_.Take(size, picture.handle), {0, 0, size.cx, size.cy}};
        if (work.handle < 0 || (withPixels && Copy(picture, work) < 0)) return std::nullopt;
        return work;
    }

    int Copy(const FilterPicture& source, const FilterPicture& destination) {
        const auto from = FindTexels(source), to = FindTexels(destination);
        // The device copies when the source lies in one texture and the destination can be drawn
        // on. Otherwise the library's own copy has to join or split the textures.
        if (from && IsDrawable(destination.handle)) {
            return device_.CopySurface({from->texture}, from->area, {to->texture}, to->area.left, to->area.top);
        }
        return CopyGraphArea({.graph = source.handle}, source.area, destination.area.left, destination.area.top,
                             destination.handle);
    }

    // The picture in one texture that is up to date. A step that needs no such picture gets a null texture.
    std::optional<Texels> MakeReadable(const FilterPicture& picture) {
        if (picture.handle == -1) return Texels();
        if (!HasTextures(picture.handle)) return std::nullopt;
        if (const auto texels = FindTexels(picture)) {
            // A texture that is also a draw target may have newer samples than the pixels a shader
            // reads, so it is resolved first.
            const auto isDrawnTo = [&](const RenderTarget& target) {
                return FindSurface(target).texture == texels->texture;
            };
            if (std::ranges::any_of(drawState.targets, isDrawnTo)) device_.ResolveSurface({texels->texture});
            return texels;
        }
        // A shader reads one texture, so a picture spread over several is first gathered in a work
        // graph.
        const auto copy = StandInFor(picture, true);
        return copy ? FindTexels(*copy) : std::nullopt;
    }

    std::optional<FilterPicture> SelectGraphFilterPassTargets(std::span<const DeviceTexture* const> read, bool isLast) {
        const FilterPicture& destination = plan_.destination;
        if (isLast && IsDrawable(destination.handle)) {
            const DeviceTexture* written = FindTexels(destination)->texture;
            // A null texture is the screen, which no step reads. It is tested first because `read`
            // also holds nulls for pictures that a step doesn't use, and those would match it.
            if (!written || std::ranges::count(read, written) == 0) return destination;
        }
        // The old pixels are needed only where the last step skips some: the whole area is copied
        // back later, and the gaps must show what was there before.
        return StandInFor(destination, isLast && plan_.leavesPixelsOut);
    }

    void FinishGraphFilterPasses(const FilterPicture& output) {
        const FilterPicture& destination = plan_.destination;
        // Clearing comes before the copy. When source and destination are the same graph, the
        // reverse order would wipe out the result.
        if (plan_.clearsSource) ClearGraphRect(plan_.source.handle, plan_.source.area);
        // The handles differ only when the last step drew on a work graph.
        if (output.handle != destination.handle) Copy(output, destination);
        if (IsGraphRenderTexture(destination.handle)) device_.ResolveSurface({FindTexels(destination)->texture});
    }

    DeviceBackEnd& device_;
    const FilterPlan& plan_;
    FilterWorkGraphs workGraphs_;
};

// The type of the pass picks the overload of PrepareGraphFilterPasses. Nothing, unlike 0 or -1,
// tells the caller that no run was tried because shaders are unavailable.
template <class Pass>
std::optional<int> RunWithShaders(DeviceBackEnd& device, const Pass& pass) {
    if (!graphicsSystem.device.shaders) return std::nullopt;
    const FilterPlan plan = PrepareGraphFilterPasses(pass);
    return FilterRun(device, plan).Run();
}

}  // namespace

std::optional<int> DeviceBackEnd::FilterGraph(const GraphFilterPass& pass) { return RunWithShaders(*this, pass); }
std::optional<int> DeviceBackEnd::BlendGraphs(const GraphBlendPass& pass) { return RunWithShaders(*this, pass); }

}  // namespace qz
