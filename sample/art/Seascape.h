#pragma once

#include "Bitmap.h"

// Sky and water, each as large as the stage.

// Down to the horizon, with its mountains.
Bitmap PaintSky(Daytime time);
// Mirrors what stands above the horizon. The waves are the same again when `phase` has gone from 0 to 1.
void PaintSea(Bitmap& picture, Daytime time, double phase);

// The night over the sea, as it is seen from the cape.
Bitmap PaintOpenSea();
