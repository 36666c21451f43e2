#pragma once

#include "GraphicCache.h"

// The filters of Game_System. While they are on, a frame is drawn on a screen of their own.

enum class FilterPass {
    Begin = 0,     // before anything is drawn: chooses the draw target
    MapLayer = 1,  // after the map and its tone
    Screen = 2,    // after everything: the frame comes to the back screen
};
void ApplyScreenFilter(FilterPass pass);

// One frame of the filters' changes; UpdateScreenTone calls it.
void UpdateScreenFilters();

// Makes the filters' screen unless it exists. The first pass calls it while the filters are on.
void CreateFilterScreen();

// Gives the filters' screen up; it is made again when it is needed.
void ReleaseFilterScreen(GraphicsReload reason = GraphicsReload::DeviceLost);
