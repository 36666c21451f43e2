#pragma once

#include "QzGraphicsTypes.h"

// Where the corners of a turned graph come to lie on a device. Each API has its own rules for meeting the pixels, and
// gets its own coordinates: on Direct3D 9 whole numbers are the middles of pixels.
namespace qz {

struct GraphTurn {
    PointF center;
    double scale = 1, angle = 0;
    bool mirrorX = false, mirrorY = false;
    bool alignToPixels = false;
    bool wholePosition = false;  // the caller gave whole numbers; only Direct3D 9 asks
};

class GraphRotation {
public:
    GraphRotation(GraphicsApi api, const GraphRecord& graph, const GraphTurn& turn);

    // `maySnap`: upright edges that would fall badly between pixels are moved by half a pixel.
    QuadF Place(const GraphTile& tile, bool maySnap) const;

private:
    enum class Snap { Never, WholeEdges, Always };

    void AlignForDirect3D11(const GraphRecord& graph, const GraphTurn& turn);
    void AlignForDirect3D9(const GraphRecord& graph, const GraphTurn& turn);

    PointF center_, half_, scale_;
    float sine_ = 0, cosine_ = 1;
    Snap snapX_ = Snap::Never, snapY_ = Snap::Never;
};

}  // namespace qz
