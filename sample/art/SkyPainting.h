/*
 * Declares the painters of sky pieces that Seascape.cpp puts together.
 */
#pragma once

#include "Canvas.h"

Canvas PaintAir();
Canvas PaintMountains();
Canvas PaintMoon();
Canvas PaintCloud(int width, int seed);
