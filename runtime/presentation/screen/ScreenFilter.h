#pragma once

#include <array>
#include <optional>

#include "GraphicCache.h"
#include "QzGraphFilter.h"

struct ScreenFilterSet;

// The filters of Game_System. While they are on, a frame is drawn on a screen of their own.

// Both switch the filters on, and go from what `set` shows now to the new values over so many frames.
void StartHsbFilter(ScreenFilterSet& set, const std::array<int, 3>& hsb, bool sameHue, int frames);
void StartBlurFilter(ScreenFilterSet& set, int blur, int frames);

void RemoveScreenFilters();

// What is done to the picture in this frame, if anything.
std::optional<qz::HsbFilter> CurrentHsbFilter(const ScreenFilterSet& set);
std::optional<qz::GaussFilter> CurrentBlurFilter(const ScreenFilterSet& set);

enum class FilterPass {
    Begin = 0,     // before anything is drawn: chooses the draw target
    MapLayer = 1,  // after the map and its tone
    Screen = 2,    // after all but a transition: the frame comes to the back screen
};
void ApplyScreenFilter(FilterPass pass);

// Makes the last frame the draw target, to be captured as it was before the filters of the whole screen. Those of the
// map aren't applied again while it is shown.
void SelectFrameToFreeze();

// One frame of the filters' changes; UpdateScreenTone calls it.
void UpdateScreenFilters();

// Makes the filters' screen unless it exists. The first pass calls it while the filters are on.
void CreateFilterScreen();

// Gives the filters' screens up; they are made again when they are needed.
void ReleaseFilterScreen(GraphicsReload reason = GraphicsReload::DeviceLost);
