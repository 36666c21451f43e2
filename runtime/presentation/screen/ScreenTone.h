#pragma once

#include <array>

// The tone that tints the map and the flash that covers the screen. Colours are red, green and blue.

// Changes the tone to `target`, -255 to 255 each, over so many frames.
void StartScreenTone(const std::array<int, 3>& target, int frames);
// For a new place: a change at once, or the last step of one, is seen from this frame on, and not from the next.
void HastenScreenTone();

// Covers the screen with `color`, 0 to 255 each, and lets that fade over so many frames.
void StartScreenFlash(const std::array<int, 3>& color, int frames);

// One frame of the tone, the flash and the filters. It also lets each capture be taken again.
void UpdateScreenTone();

enum class TonePass {
    Brightness,  // before what is tinted: what is drawn from now on is darkened by the parts below 0
    Additive,    // after it: the parts above 0 are added to the whole screen; leaves the blend mode at Add
    Reset,       // what is drawn from now on has its own brightness
};
void ApplyScreenTone(TonePass pass);

void DrawScreenFlash();
