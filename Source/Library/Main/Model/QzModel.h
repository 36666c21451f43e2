#pragma once

#include "QzModelTypes.h"

// The handles of 3D models, which exist only with a graphics device. Main thread only. Each function that returns an
// int returns 0, or -1 for a handle or a number that isn't valid, unless it says otherwise. QzGraphicsClients.h has
// those that the graphics call.
namespace qz {

int InitializeModelSystem();  // always 0; in software it does nothing
int TerminateModelSystem();   // 0, in any state
bool IsModelSystemStarted();

inline ModelBase* LookupModelBase(int base) { return FindLoadedRecord<ModelBase>(base); }
inline Model* LookupModel(int model) { return FindLoadedRecord<Model>(model); }

int DetachModelAnimation(int model, int slot);

// Frees a polygon buffer: the model's when `frame` and `mesh` are negative, a frame's when only `mesh` is, else a
// mesh's. A mesh is counted in its frame when that is valid, and else in the model. Meshes have no buffers for `flagB`.
int FreeModelPolygonBuffer(int model, int frame, bool flagA, bool flagB, int mesh);
int FreeModelChainedBlock(int model, int frame, int mesh);

}  // namespace qz
