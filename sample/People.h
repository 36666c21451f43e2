#pragma once

#include <vector>

#include "Picture.h"

// Those who pass by on the quay, and those who stay.
class People {
public:
    People();
    void Draw(const Moment& now) const;

private:
    struct Walker {
        std::vector<Picture> steps;
        int feet;            // the row they walk on
        double start;        // in seconds
        int speed;           // in pixels a second, negative to the left
        bool light = false;  // carries one
    };

    void DrawWalker(const Moment& now, const Walker& walker) const;
    void DrawFisher(const Moment& now) const;

    Picture fisher_;
    std::vector<Picture> cat_;
    std::vector<Walker> walkers_;
    Glow glow_{24};
};
