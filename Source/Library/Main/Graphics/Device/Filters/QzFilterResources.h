#pragma once

#include <vector>

#include "QzFilterPlan.h"

// The shaders and graphs of filters on a device. Each is made when it is first needed, and again after anybody has
// deleted it. A failure is tried again the next time.
namespace qz {

// Null when the back end's packs lack it or the device refuses it, which is logged.
const ShaderRecord* GetFilterShader(DeviceBackEnd& device, const FilterShaderName& name);

// These give -1 on failure.
int GetGammaGraph(const LevelFilter& filter);  // 256 x 1 pixels, which now hold the filter's curve
int GetSsaoRandomGraph();                      // 4 x 4 floats from -1 to 1

// Forgets them all, before the device gets its first state.
void ResetGraphFilterShaderTable();

// Lends one filter its work graphs: render targets with alpha, whose sides are powers of two. Their contents are
// undefined.
class FilterWorkGraphs {
public:
    // A work graph that this filter hasn't taken yet, of at least that size and as precise as the picture `like`. -1
    // when it can't be made, which is logged.
    int Take(SIZE size, int like);

private:
    std::vector<int> taken_;
};

}  // namespace qz
