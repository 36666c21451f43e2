#pragma once

#include "Game_Character.h"

// The character that a command names: -1 the running event, -2 the player, -3 to -7 the followers, from 0 the events.
// Null when there is none, which is reported for the running event alone: scripts may well ask for events that this
// map doesn't have.
Game_Character* NamedCharacter(int id);
