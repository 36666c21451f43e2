/*
 * Owns the software renderer's screens and hands parts of the shared draw state to it.
 * CreateSoftwareScreens has to run before drawing, as it makes the back screen and the work images
 * and sets the first target. Later, SetDrawTarget and ExchangeSoftwareTarget replace that target.
 */
#include "QzSoftwareBackEnd.h"

#include <utility>

#include "QzGraph.h"
#include "QzLog.h"

namespace qz {

SoftwareBackEnd softwareBackEnd;
SoftwareScreens softwareScreens;

int CreateSoftwareScreens() {
    SoftwareScreens& screens = softwareScreens;
    const int width = screenSettings.width, height = screenSettings.height;
    if (MemImgCreateSimple(screens.back, width, height) != 0) {
        return AddErrorLogTextUtf16(u"仮画面用の MEMIMG の作成に失敗しました\n");
    }
    if (MemImgCreateSimple(screens.work, width, height) != 0 ||
        MemImgCreate(screens.workWithAlpha, width, height, {.alpha = true}) != 0) {
        return AddErrorLogTextUtf16(u"補助用の MEMIMG の作成に失敗しました\n");
    }
    // Filled before it becomes the target, so drawing starts on the background colour.
    MemImgFill(screens.back, nullptr, MemImgPackPixel(screens.back, drawState.background));
    screens.target = screens.back;
    return 0;
}

void ReleaseSoftwareScreens() { softwareScreens = {}; }

MemImg ExchangeSoftwareTarget(MemImg target) { return std::exchange(softwareScreens.target, std::move(target)); }

int SoftwareBackEnd::SetBlendMode() {
    MemImgSetBright(drawState.brightColor);
    return 0;
}

int SoftwareBackEnd::SetBlendGraph(const GraphRecord* graph) {
    const BlendGraphSetting& setting = drawState.blendGraph;
    if (graph && setting.kind == BlendGraphKind::Border) {
        // The table depends on position and range, so it is built anew whenever a border blend
        // graph is set.
        MemImgBuildBlendGraphTable(setting.borderPosition, setting.borderRange);
    }
    return 0;
}

int SoftwareBackEnd::SetDrawTarget(const RenderTarget&) {
    // Reads the new target from drawState, which must therefore be updated before this call.
    softwareScreens.target = GetSoftwareImage(drawState.targets[0].graph);
    return 0;
}

const MemImg& GetSoftwareImage(int target) {
    const GraphRecord* graph = LookupGraph(target);
    // A handle that finds no graph, such as that of the screen, stands for the back screen.
    return graph ? graph->image : softwareScreens.back;
}

}  // namespace qz
