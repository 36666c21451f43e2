#pragma once

#include "GraphicCache.h"

// A copy of the screen that outlives the loss of the device and changes of mode, since a soft image holds its pixels.
class KeptScreen {
public:
    // Gives it a size and a graph, whose pixels mean nothing until Capture.
    void Create(int width, int height);
    // The same for a copy that is taken in every frame. A graphics card keeps that to itself, since every reading back
    // would make the frame wait; there it is black from a reload to the next Capture.
    void CreateForEveryFrame(int width, int height);
    // Copies the draw target. That may give it a new graph, and delete the old one.
    void Capture();
    // Gives it a new graph with the pixels that it had.
    void Reload(GraphicsReload reason);
    void Delete();

    int Graph() const { return graph_; }  // -1 before Create

private:
    void RenewGraph();

    int width_ = 0, height_ = 0;
    int softImage_ = -1, graph_ = -1;
};

// The two copies of the screen that pictures can show.

enum class CaptureKind { Map = 1, Screen = 2 };

void RequestCapture(CaptureKind kind);

// Copies the draw target if there is no capture of this kind yet, or if one is requested and none was taken in this
// frame. True when it did: the capture may then have a new graph in place of the old one.
bool CaptureScreen(CaptureKind kind);

// The capture's graph, which stays its own; -1 before the first one.
int CaptureGraph(CaptureKind kind);

// A new frame, in which each can be taken once; UpdateScreenTone calls it.
void AllowNewCaptures();

// Gives both new graphs with the pixels that they had, or that the next frame gives them.
void RecreateCaptureGraphs(GraphicsReload reason);

void DeleteCaptures();
