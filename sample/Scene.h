#pragma once

#include "Air.h"
#include "People.h"
#include "Quay.h"
#include "Sky.h"
#include "Village.h"
#include "Water.h"

// A village by the sea, from one evening to the next.
class Scene {
public:
    Scene() : Scene(PaintLand()) {}
    void Draw(int frame) const;  // onto the back screen

private:
    explicit Scene(const Land& land);

    int stage_;
    Sky sky_;
    Village village_;
    Water water_;
    Quay quay_;
    People people_;
    Air air_;
};
