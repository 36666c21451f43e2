#pragma once

#include <string>
#include <vector>

class SaveDataStream;

// The mask screen limits where pictures, characters and tiles appear, each as far as it asks for that. What a game did
// to the mask is remembered, so that it can be built again when the device has lost it, and after a load.

// An image that was combined with the mask.
struct MaskPut {
    int x = 0, y = 0;       // of the top left corner, in screen pixels
    bool protects = false;  // it was combined by OR, not by AND
    std::string name;

    bool operator==(const MaskPut&) const = default;
};

// The mask as its last fill and whatever was put on it since.
struct MaskLog {
    bool on = false;
    bool filledProtected = false;
    std::vector<MaskPut> puts;
};
void Fields(SaveDataStream& stream, MaskLog& log);

const MaskLog& GetMaskLog();
// Builds the mask of a loaded game in the place of the present one.
void RestoreMaskScreens(MaskLog log);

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
