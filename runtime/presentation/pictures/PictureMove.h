#pragma once

#include "Game_Picture.h"

// Moving and erasing one picture, at once: GivePictureCommand sees to delays. A picture that is fading out goes on as
// it does, whatever these ask.

// Moves the whole picture. One on free corners keeps its shape, and its centre goes to the position.
void MovePicture(Game_Picture& picture, const PictureSettings& settings);
// Moves each corner by itself. A text or a shape has none, and moves to the first.
void MovePictureExtended(Game_Picture& picture, const PictureSettings& settings);
// Fades the picture out, or takes it away at once.
void ErasePicture(Game_Picture& picture, const PictureSettings& settings);

// The steps that showing shares with them.

// Ends the running move where the picture will be in this frame, so that the next one starts there. Only the opacity
// keeps its old start.
void CollapsePictureMove(Game_Picture& picture);
// Gives a picture that isn't on free corners those of the box that it fills now, or would fill without its zoom.
void TakeCornersOfBox(Game_Picture& picture, bool zoomed);
void AimPictureAtPoint(Game_Picture& picture, int x, int y, bool relative);
void AimPictureAtCorners(Game_Picture& picture, const PictureCorners& corners, bool relative);
// Pattern, opacity, blend, angle and colour, unless they are to be kept.
void AimPictureAtLook(Game_Picture& picture, const PictureSettings& settings);
// False, after a report, when the image has no cell for the pattern: the frames then stay as they were.
bool StartPictureMove(Game_Picture& picture, int frames);
void MeasurePictureText(Game_Picture& picture);

// Ends the way of the running move, but neither its fading nor its change of colour. A picture that is erased stands
// still there.
void HoldPictureAtTarget(Game_Picture& picture);
