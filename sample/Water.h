#pragma once

#include "Picture.h"

// The bay, which mirrors whatever stands above it, with a boat and the mist.
class Water {
public:
    explicit Water(const Canvas& land);
    void Draw(const Moment& now) const;

private:
    void DrawMirror(const Moment& now) const;
    void DrawGlitter(const Moment& now) const;
    void DrawBoat(const Moment& now) const;
    void DrawMist(const Moment& now) const;

    Picture boat_;
    int mirror_, mist_;
    Glow glow_{12};
};
