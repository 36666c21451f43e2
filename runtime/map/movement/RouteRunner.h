#pragma once

#include "Game_Character.h"

struct Game_Event;

// Running a character's `moveRoute`. A call carries out any number of steps that only set something, and then at most
// one that moves or turns. Nothing happens while the character waits, glides or jumps.

// Runs an event's own route, whose steps may bump into the player.
void RunMoveRoute(Game_Event& event);
// Runs a forced route, or the one that the player follows of its own accord. While system variable 50 is on, it also
// goes on during a glide or a jump.
void RunForcedMoveRoute(Game_Character& character);

// Parks the character's own route until this one has run through, and begins it at once.
void ForceMoveRoute(Game_Character& character, MoveRouteData route);
// Ends a forced route wherever it is, and gives the character its own one back.
void EndForcedRoute(Game_Character& character);
