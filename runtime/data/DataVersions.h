#pragma once

#include "BasicGameData.h"

// The versions of game data from which something behaves as it does today. Older games keep the older behaviour, which
// docs/files.md describes.
namespace dataVersion {

inline constexpr int emptyFirstLines = 203;        // empty lines at the start of a text take room
inline constexpr int fullVolumes = 211;            // sounds are louder, and MIDI is softer
inline constexpr int diagonalFlight = 220;         // characters flee from the player diagonally too
inline constexpr int smallFonts = 220;             // fonts go down to size 4
inline constexpr int freshHeightAtPenY = 220;      // setting the pen's y begins a line without a height
inline constexpr int tallerChoiceFrame = 228;      // with tiles of 40
inline constexpr int choiceMargins = 230;          // the choice window has margins that a game can set
inline constexpr int turnedTexts = 230;            // text pictures have an angle
inline constexpr int revealedRuby = 230;           // the base of a ruby text is revealed character by character
inline constexpr int twoScales = 230;              // turned images are zoomed along each axis by itself
inline constexpr int exactMouseHit = 230;          // the mouse is on a turned picture only inside its corners
inline constexpr int routeOperandsResolved = 230;  // "this event" in a forced route is settled when the route is given
inline constexpr int standPatternAtOnce = 306;     // a route step that sets the standing pattern shows it too
inline constexpr int tonedPictures = 306;          // pictures with numbers below 0 take the screen's tone
inline constexpr int plainCorners = 312;    // a picture that is shown on free corners is neither zoomed nor turned
inline constexpr int delayOfCommand = 315;  // a message opens with the delay that was set when its command ran
inline constexpr int poseOfNewPage = 317;   // a new page always gives the event its direction and pattern

}  // namespace dataVersion

// Whether the game was made with this version or a later one.
inline bool GameDataHas(int version) { return basicGameData.version >= version; }
