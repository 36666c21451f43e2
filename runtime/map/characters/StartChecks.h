#pragma once

#include <initializer_list>

#include "MapData.h"

// The events that the player starts. Each check asks those that it finds to start, and tells whether it found any. They
// find nothing while the main event runs.

using StartTypes = std::initializer_list<StartType>;

// Every event of these types that the player stands on.
bool CheckSameTileStart(StartTypes types);
// Every player-touch event that the player has walked onto without being seen. Solid ones were touched when the step
// began, and event-touch ones ask by themselves.
bool CheckBelatedStart();
// The first solid event of these types in front of the player, or else behind a counter there.
bool CheckFrontStart(StartTypes types);
// Every solid touch event that the player would bump into at this half tile. `direction` is that of a pixel move.
bool CheckTouchStart(int x, int y, int direction);
