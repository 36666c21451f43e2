#pragma once

// Shapes move the vertices of a model's meshes, each by its rate.
namespace qz {

// Works out the frames whose shapes have changed, and writes their vertices. 0, or -1 when the handle isn't valid.
int UpdateModelShapes(int model);
void FreeModelWorkBuffer();

}  // namespace qz
