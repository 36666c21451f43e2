#pragma once

#include "Picture.h"

// What is nearest to us: a blossoming branch, its petals in the wind, and the fireflies.
class Air {
public:
    Air();
    void Draw(const Moment& now) const;

private:
    void DrawPetals(const Moment& now) const;
    void DrawFireflies(const Moment& now) const;

    Picture branch_, petal_;
    Glow glow_{7};
};
