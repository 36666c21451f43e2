#include "ScreenCapture.h"

#include <array>

#include "QzGraphics.h"
#include "ScreenMetrics.h"

namespace {

struct Capture {
    int softImage = -1;
    int graph = -1;
    bool requested = false;
    bool capturedThisFrame = false;

    void RenewGraph() {
        if (graph >= 0) qz::DeleteGraphHandle(graph);
        graph = qz::MakeGraphFromSoftImageHandle(softImage);
    }
};

std::array<Capture, 2> captures;

Capture& CaptureOf(CaptureKind kind) { return captures[kind == CaptureKind::Screen]; }

}  // namespace

void RequestCapture(CaptureKind kind) { CaptureOf(kind).requested = true; }

bool CaptureScreen(CaptureKind kind) {
    Capture& capture = CaptureOf(kind);
    if (capture.graph >= 0 && (!capture.requested || capture.capturedThisFrame)) return false;
    if (capture.softImage < 0) capture.softImage = qz::MakeSoftImageXRGB8(ScreenWidth(), ScreenHeight());
    qz::CaptureDrawTargetToSoftImage(0, 0, ScreenWidth(), ScreenHeight(), capture.softImage);
    capture.RenewGraph();
    capture.capturedThisFrame = true;
    capture.requested = false;
    return true;
}

int CaptureGraph(CaptureKind kind) { return CaptureOf(kind).graph; }

void AllowNewCaptures() {
    for (Capture& capture : captures) capture.capturedThisFrame = false;
}

void RecreateCaptureGraphs(GraphicsReload reason) {
    for (Capture& capture : captures) {
        if (reason == GraphicsReload::ModeChanged) capture.graph = -1;
        if (capture.softImage >= 0) capture.RenewGraph();
    }
}

void DeleteCaptures() {
    for (Capture& capture : captures) {
        if (capture.graph >= 0) qz::DeleteGraphHandle(capture.graph);
        if (capture.softImage >= 0) qz::DeleteSoftImageHandle(capture.softImage);
        capture = {};
    }
}
