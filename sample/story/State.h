#pragma once

#include "ScriptVariable.h"

// What the game remembers, and the numbers that its scripts share.

// How far the story has come.
enum Chapter {
    AtTheTitle,
    Arriving,
    SeeTheKeeper,
    OpenTheChest,
    FindTheDog,
    GetAFish,
    FeedTheDog,
    GoToTheCape,
    NextMorning
};
inline constexpr int32_t chapter = script::V(0);

// The light that brought the boat home.
enum Guide { Undecided, GreatLamp, SkyLanterns };
inline constexpr int32_t guide = script::V(1);

inline constexpr int32_t chestIsOpen = script::V(2), hasBun = script::V(3), answer = script::V(4);
inline constexpr int32_t heroName = script::S(0);

// It stands in the user database, which saves leave out: a game goes on in the language that the title was set to.
enum Language { English, Japanese };
inline constexpr int32_t language = script::Udb(0, 0, 0);

inline constexpr int saveSlot = 1;

enum MapNumber { VillageMap, HouseMap, CapeMap };

// The rows of the text colours. The program knows the first, and that of ruby.
enum TextColor { Plain, Stress, Speaker, Faint, SeaBlue, Rose, Ruby = 13 };

// Picture numbers, from the back to the front.
namespace picture {
inline constexpr int firstLight = 1, moon = 38, ownLight = 39, lastLight = 39;
inline constexpr int firstOfScene = 40, view = 40, water = 41, sails = 42, boat = 43, beams = 44, glow = 45;
inline constexpr int firstDrifting = 50, lastDrifting = 119;  // petals and lanterns
inline constexpr int logo = 120, subtitle = 121, keysBand = 122, keys = 123, curtain = 124, lastOfScene = 124;
inline constexpr int goalFrame = 130, goal = 131, nameFrame = 132, nameLine = 133, namePrompt = 134;
inline constexpr int messageFrame = 140, faceBackdrop = 141, face = 142;
}  // namespace picture

// The system variables that the game uses.
namespace setting {
using script::Sys;
inline constexpr int32_t face = Sys(0), messageX = Sys(1), messageY = Sys(2), choiceX = Sys(3), choiceY = Sys(4),
                         waitCursorX = Sys(5), waitCursorDrop = Sys(6), firstChoice = Sys(7), textSize = Sys(8),
                         messageSpeed = Sys(9), messageIsOpen = Sys(12), eventRuns = Sys(13), decideSound = Sys(17),
                         cursorSound = Sys(18), cancelSound = Sys(19), textShadow = Sys(21), rubySize = Sys(23),
                         wasLoaded = Sys(24), choiceMarginX = Sys(26), choiceMarginY = Sys(27), followerGap = Sys(37),
                         inputX = Sys(40), inputY = Sys(41), fog = Sys(61), fogOpacity = Sys(65), mouseWorks = Sys(73),
                         wasSaved = Sys(136);
}  // namespace setting
