#include "QzSoftwareBackEnd.h"

#include "QzGraph.h"

namespace qz {

SoftwareBackEnd softwareBackEnd;
GraphicsBackEnd* backEnd = &softwareBackEnd;

int SoftwareBackEnd::SetBlendMode() {
    MemImgSetBright(drawState.brightColor);
    return 0;
}

int SoftwareBackEnd::SetBlendGraph(const GraphRecord* graph) {
    if (graph) MemImgBuildBlendGraphTable(drawState.blendGraph.borderPosition, drawState.blendGraph.borderRange);
    return 0;
}

int SoftwareBackEnd::SetDrawTarget(const RenderTarget&) {
    softwareScreens.target = GetSoftwareImage(drawState.targets[0].graph);
    return 0;
}

const MemImg& GetSoftwareImage(int target) {
    const GraphRecord* graph = LookupGraph(target);
    return graph ? graph->image : softwareScreens.back;
}

}  // namespace qz
