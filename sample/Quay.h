#pragma once

#include <array>

#include "Picture.h"
#include "QuayPainting.h"

// The near shore: planks and grass in tiles, with lamps, and lanterns on a rope between them.
class Quay {
public:
    Quay();
    void Draw(const Moment& now) const;       // all that others walk in front of
    void DrawFront(const Moment& now) const;  // bushes, and the light on everything

private:
    void DrawGround(Daytime time) const;
    void DrawLanterns(const Moment& now) const;

    std::array<std::array<int, tileNames.size()>, daytimeCount> tiles_;
    Picture lamp_, lantern_, barrel_, bush_;
    Glow glow_{40}, lanternGlow_{12};
};
