#pragma once

#include "Game_Character.h"

// What events can do to a character's looks. All take any numbers and limit them. Colours are in percent, from 0 to
// 200, where 100 changes nothing. Graphic and layers are set on the character, pixel moves stand in Movement.h.

// The character takes the colour at once and fades back.
void StartCharacterFlash(Game_Character& character, int red, int green, int blue, int frames);
// Takes the colour again and again, in a mode of BlinkCycle. A period of 0 ends it.
void StartCharacterPulse(Game_Character& character, int red, int green, int blue, int period, int mode);
// Swings to either side by turns, `swings` times; endlessShake never ends, 0 ends at once.
void StartCharacterShake(Game_Character& character, int pixelsX, int pixelsY, int swings, int framesPerSwing);
// Changes what is added to the opacity, -255 to 255, from its present value.
void StartCharacterOpacityOffset(Game_Character& character, int offset, int frames);

// Advances all of the character's effects by one frame.
void StepCharacterEffects(Game_Character& character);

inline constexpr int longestCharacterEffect = 1'000'000;  // frames
// Brings the numbers of all effects into their ranges.
void LimitCharacterEffects(Game_Character& character);
