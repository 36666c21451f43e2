#pragma once

#include "QzModelTypes.h"

// The vertices of models on the device. Each function that returns an int returns 0, also in software and when there is
// nothing to do, or -1 for a handle that isn't valid and for what the device refuses. The functions that create may run
// on a loader thread.
namespace qz {

// Packs the lists into groups and gives the base's models their own buffers. It also refuses replicas that no draw
// could show. After a failure the base has no groups.
int CreateModelBaseVertexBuffers(int base, int setUpFlag = 1);
int ReleaseModelBaseVertexBuffers(int base);  // those of its models too

// For the lists with shapes.
int CreateModelInstanceVertexBuffers(int model);
int ReleaseModelInstanceVertexBuffers(int model);

void FreeTriangleListWorkArrays(ModelTriangleList& list);

}  // namespace qz
