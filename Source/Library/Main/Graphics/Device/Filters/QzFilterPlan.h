#pragma once

#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "QzDeviceBackEnd.h"
#include "QzGraphPass.h"

// What a device has to draw for a filter or a blend. The top of each source in Shaders/Filters says what its settings
// mean.
namespace qz {

// A rectangle of a graph or a shadow map.
struct FilterPicture {
    int handle = -1;
    RECT area;
};

// A file of the archive of filters, or a slot of the table of channel mixes.
using FilterShaderName = std::variant<std::string, size_t>;

struct FilterStep {
    FilterShaderName shader;
    std::vector<FilterRow> settings = {};
    bool linear = false;
    FilterPicture second = {}, third = {};
    bool readsDepth = false;  // the depths of the second picture, in place of its colours
};

struct FilterPlan {
    FilterPicture source;  // all that the first step may read; each further one reads what the one before wrote
    POINT start;           // the place in it for the destination's top left pixel
    FilterPicture destination;
    std::vector<FilterStep> steps = {};  // none: there is nothing to do, or it can't be done
    bool leavesPixelsOut = false;        // the filter skips some pixels, which keep the destination's values
    bool clearsSource = false;           // before the destination is written
};

FilterPlan PrepareGraphFilterPasses(const GraphFilterPass& pass);
FilterPlan PrepareGraphFilterPasses(const GraphBlendPass& pass);

// Helpers of PrepareGraphFilterPasses.
FilterPlan PlanWithoutSteps(const GraphPass& pass);
inline FilterPicture WholePicture(int handle) { return {handle, AreaOfPicture(handle)}; }
std::string FilterFileName(const std::string& stem, bool premultiplied = false);

template <class... Numbers>
FilterRow RowOf(Numbers... numbers) {
    return {static_cast<float>(numbers)...};
}

}  // namespace qz
