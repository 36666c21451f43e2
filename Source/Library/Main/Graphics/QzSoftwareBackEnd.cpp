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
    const GraphRecord* graph = LookupGraph(drawState.targets[0].graph);
    softwareScreens.target = graph ? graph->image : softwareScreens.back;
    return 0;
}

}  // namespace qz
