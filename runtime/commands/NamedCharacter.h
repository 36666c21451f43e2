#pragma once

#include "Game_Character.h"

// The character that a command names: -1 the running event, -2 the player, -3 to -7 the followers, from 0 the events.
// Null when it isn't on the current map. The only error is -1 where no map event runs: scripts may well ask for events
// that this map doesn't have.
Game_Character* NamedCharacter(int id);
