#pragma once

#include <string>

#include "Palette.h"
#include "Stage.h"

// The large pictures: the harbour of the title and of the ending, the sea behind the cape, the lamp room,
// and the logo.

// Over the harbour lies a band of its water, in several frames below each other.
inline constexpr int waterFrames = 8, waterHeight = 60;

// "Pictures/<part><time>.png", for the parts "Harbour", "Water", "Sails" and "Boat", by evening, night and morning.
std::string HarbourPicture(const std::string& part, Daytime time);

// The screen's tone at night. The panorama is painted so much lighter.
inline constexpr int nightRed = -140, nightGreen = -120, nightBlue = -50;

// The middle of the moon over the open sea. No panorama is brighter than the tone lets it be, so a picture covers it.
inline constexpr Spot moonOverSea{78, 36};

void WriteHarbour();
void WriteLampRoom();
void WriteLogos();
