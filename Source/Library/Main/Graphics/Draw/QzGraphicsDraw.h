#pragma once

#include <span>

#include "QzGraphicsTypes.h"
#include "QzMaskScreen.h"

// Ways to draw that only the library itself uses.
namespace qz {

int DrawBaseImageAt(int x, int y, const BaseImage& image);
int DrawGraphMirroredF(float x, float y, int graph, bool transparent, bool mirrorX, bool mirrorY);

// These two draw nothing in software. Vertices with a `graph` below 0 have no texture.
int DrawGraphQuadBatch(std::span<const GraphQuad> quads, int graph, bool transparent);
int DrawVertexList2D(std::span<const ScreenVertex> vertices, PrimitiveType type, int graph, bool transparent = false);

// Whether a draw needs a DrawBracket around it.
inline bool NeedsDrawBracket() {
    return maskScreen.active || (drawState.blendMode == BlendMode::Subtract && !graphicsSystem.device.subtracts);
}

// Wraps a draw in the steps that the mask screen, and subtraction on devices that lack it, need before and after.
// `area` is what the draw may touch.
class DrawBracket {
public:
    explicit DrawBracket(const RECT& area);
    ~DrawBracket();
    DrawBracket(const DrawBracket&) = delete;
    DrawBracket& operator=(const DrawBracket&) = delete;

private:
    RECT area_;
    bool isMasked_;
    bool subtracts_;
};

}  // namespace qz
