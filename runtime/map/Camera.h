#pragma once

// The map's display origin keeps the player in the middle of the screen, shifted by the game's camera offsets.

// Goes along with a move of the player from this exact position, once it has passed the middle. A locked camera stays.
void FollowPlayerWithCamera(int fromRealX, int fromRealY);

// Puts the player in the middle, as far as the map's edges allow, and ends a scroll.
void CenterCameraOnPlayer();

// Takes the player back onto a looping map that it has walked off, in a way that can't be seen.
void WrapPlayerAroundMap();
