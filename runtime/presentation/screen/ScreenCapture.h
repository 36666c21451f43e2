#pragma once

#include "GraphicCache.h"

// The two copies of the screen that pictures can show. They outlive the loss of the device and changes of mode.

enum class CaptureKind { Map = 1, Screen = 2 };

void RequestCapture(CaptureKind kind);

// Copies the draw target if there is no capture of this kind yet, or if one is requested and none was taken in this
// frame. True when it did: the capture then has a new graph, and the old one is deleted.
bool CaptureScreen(CaptureKind kind);

// The capture's graph, which stays its own; -1 before the first one.
int CaptureGraph(CaptureKind kind);

// A new frame, in which each can be taken once; UpdateScreenTone calls it.
void AllowNewCaptures();

// Gives both new graphs with the pixels that they had.
void RecreateCaptureGraphs(GraphicsReload reason);

void DeleteCaptures();
