#pragma once

#include "QzModelMesh.h"

// The light of toons on Direct3D 9's fixed pipeline, which the processor works out.
namespace qz {

// The sets of coordinates that it writes: where to look in the two gradations, or in the diffuse one and the sphere.
inline constexpr int toonShadeSet = 1, toonHighlightSet = 2, toonSphereSet = 2;

// The start of a vertex that is drawn from memory. It may have more sets.
struct D3D9WorkVertex {
    Vector position, normal;
    uint32_t diffuse, specular;
    std::array<std::array<float, 4>, 3> sets;
};

// Gives the list's work vertices their colours and those sets, by the lights and the view on the device. `world` is
// what their positions and normals have yet to go through.
void LightToonVerticesD3D9(ModelTriangleList& list, int stride, const MeshLook& look, const Matrix& world);

// The colour with its largest channel brought to 1; white for black and for greys.
Vector ScaleColourToUnitMax(const Vector& color);

uint32_t D3D9_PackColor(const ColorF& color);  // as 0xAARRGGBB, each channel kept within its byte

}  // namespace qz
