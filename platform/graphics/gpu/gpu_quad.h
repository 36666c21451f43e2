#pragma once

#include "gpu_draw.h"

// The draw of an area of a texture onto an area of a target, which copies and presents are made of.
namespace win::gpu {

struct Quad {
    struct Corner {
        float x, y, u, v;
        float bounds[4];  // that no sample may leave
    };

    State state;                    // all but the target
    std::array<Corner, 4> corners;  // a strip

    Elements Vertices() const { return {{reinterpret_cast<const uint8_t*>(&corners), sizeof corners}, sizeof(Corner)}; }
};

// Called once, before any quad is made. False when the driver refuses the shaders.
bool MakeQuadShaders();

// The quad samples the first level, with the nearest texels. With the bottom of `to` above its top it is drawn upside
// down.
Quad MakeQuad(std::shared_ptr<Texture> source, const RECT& from, SIZE target, const RECT& to);

// Draws it over black into the window that the context paints. Rows count from the bottom there.
void DrawInWindow(const Quad& quad);

}  // namespace win::gpu
