#pragma once

#include <string>

// The mask screen limits where pictures, characters and tiles appear, each as far as it asks for that. What a game did
// to the mask is remembered, so that it can be built again when the device has lost it.

// True from the first fill or put on.
bool IsMaskScreenOn();

// While the mask screen is on: `mode` 0 draws past it from now on, 1 through it, and others change nothing.
void SetMaskedDrawing(int mode);

// `protect`: nothing can be drawn through the mask; else everything.
void FillMaskScreen(bool protect);

// Combines an image with the mask: `combineType` 0 by AND, so that its black becomes drawable, 1 by OR, so that its
// white is protected; others do nothing. (x, y) is its top left corner or its centre, in game pixels.
void PutMaskImage(int x, int y, int combineType, bool centered, const std::string& name);

// Forgets the images and makes everything drawable.
void ClearMaskScreens();

// Builds the mask again, after the device was lost or the mode has changed.
void RecreateMaskScreens();

// Takes the mask screen away, as it is before the first game starts.
void CloseMaskScreens();
