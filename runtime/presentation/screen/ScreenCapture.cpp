/*
 * Keeps two copies of the draw target for pictures to show, each taken at most once between two
 * calls of AllowNewCaptures. A KeptScreen holds its pixels in a soft image and makes its graph
 * from that, or has only a render target when hardware draws and the copy is for every frame.
 * CaptureScreen creates the copy on first use, and later ones need a request.
 */
#include "ScreenCapture.h"

#include <array>

#include "QzGraphics.h"
#include "ScreenMetrics.h"

namespace {

struct Capture {
    KeptScreen screen;
    bool requested = false;
    bool capturedThisFrame = false;
};

std::array<Capture, 2> captures;

// The comparison gives the index: 0 for Map, 1 for Screen.
Capture& CaptureOf(CaptureKind kind) { return captures[kind == CaptureKind::Screen]; }

}  // namespace

void KeptScreen::Create(int width, int height) {
    // This has to come first, since it resets the size as well as the handles.
    Delete();
    width_ = width;
    height_ = height;
    softImage_ = qz::MakeSoftImageXRGB8(width, height);
    RenewGraph();
}

void KeptScreen::CreateForEveryFrame(int width, int height) {
    if (!qz::IsHardwareDrawing()) return Create(width, height);
    Delete();
    width_ = width;
    height_ = height;
    RenewGraph();
}

void KeptScreen::Capture() {
    // Without a soft image the graph is the only copy and is drawn into directly, so it keeps its
    // handle.
    if (softImage_ < 0) {
        qz::CaptureDrawTargetToGraph(0, 0, width_, height_, graph_);
        return;
    }
    qz::CaptureDrawTargetToSoftImage(0, 0, width_, height_, softImage_);
    RenewGraph();
}

void KeptScreen::Reload(GraphicsReload reason) {
    // RenewGraph would delete the old handle, which must not happen after a change of mode, so it
    // is dropped first.
    if (reason == GraphicsReload::ModeChanged) graph_ = -1;
    RenewGraph();
}

void KeptScreen::Delete() {
    if (graph_ >= 0) qz::DeleteGraphHandle(graph_);
    if (softImage_ >= 0) qz::DeleteSoftImageHandle(softImage_);
    *this = {};
}

void KeptScreen::RenewGraph() {
    if (graph_ >= 0) qz::DeleteGraphHandle(graph_);
    graph_ = softImage_ >= 0 ? qz::MakeGraphFromSoftImageHandle(softImage_)
                             : qz::CreateRenderTargetGraph(width_, height_, false);
}

void RequestCapture(CaptureKind kind) { CaptureOf(kind).requested = true; }

bool CaptureScreen(CaptureKind kind) {
    Capture& capture = CaptureOf(kind);
    const bool isFirst = capture.screen.Graph() < 0;
    // A request made after this frame's capture stays pending, and is met once AllowNewCaptures
    // has cleared the flag.
    if (!isFirst && (!capture.requested || capture.capturedThisFrame)) return false;
    if (isFirst && kind == CaptureKind::Map) {
        capture.screen.CreateForEveryFrame(ScreenWidth(), ScreenHeight());
    } else if (isFirst) {
        capture.screen.Create(ScreenWidth(), ScreenHeight());
    }
    capture.screen.Capture();
    capture.capturedThisFrame = true;
    capture.requested = false;
    return true;
}

int CaptureGraph(CaptureKind kind) { return CaptureOf(kind).screen.Graph(); }

void AllowNewCaptures() {
    for (Capture& capture : captures) capture.capturedThisFrame = false;
}

void RecreateCaptureGraphs(GraphicsReload reason) {
    for (Capture& capture : captures) capture.screen.Reload(reason);
    CaptureOf(CaptureKind::Map).capturedThisFrame = false;  // a graphics card has lost it
}

void DeleteCaptures() {
    for (Capture& capture : captures) {
        capture.screen.Delete();
        capture = {};
    }
}
