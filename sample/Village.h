#pragma once

#include "Picture.h"
#include "VillagePainting.h"

// The village with its mill, its smoke and its lights.
class Village {
public:
    explicit Village(const Land& land);
    void Draw(const Moment& now) const;

private:
    void DrawSmoke(const Moment& now) const;
    void DrawWindows(const Moment& now) const;
    void DrawBeacon(const Moment& now) const;

    Picture land_, sails_;
    int windowLight_, windowOrder_;  // the light of all windows, and which is lit when
    int beam_;
    Glow glow_{24};
};
