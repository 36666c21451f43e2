#pragma once

// What the presentation needs of the map, which lies above it.

// The current map as pictures see it, in game pixels.
struct MapView {
    int mapId = -1;
    int displayX = 0, displayY = 0;  // the screen's top left on the map, in quarters of a pixel
    int width = 0, height = 0;
    bool loopsX = false, loopsY = false;
};
MapView GetMapView();
