#pragma once

#include <vector>

#include "Picture.h"

// The sky with sun, moon, stars and clouds, the gulls in it and the mountains before it.
class Sky {
public:
    Sky();
    void Draw(const Moment& now) const;

private:
    void DrawStars(const Moment& now) const;
    void DrawSun(const Moment& now) const;
    void DrawMoon(const Moment& now) const;
    void DrawClouds(const Moment& now) const;
    void DrawGulls(const Moment& now) const;

    Picture air_, mountains_, moon_;
    std::vector<Picture> clouds_;
    int stars_, starOrder_;  // the stars, and which comes out when
    Glow glow_{64};
};
