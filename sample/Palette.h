#pragma once

#include <cstdint>

// The colours of the scene. Pictures are painted in inks, and an ink has a colour for every time of the day: one
// painting gives the village in the evening, at night and in the morning.
enum class Daytime { Evening, Night, Morning };
inline constexpr int daytimeCount = 3;

// A character each, so that a small picture can be written down as text.
using Ink = char;
namespace ink {
inline constexpr Ink none = ' ', outline = '#', white = 'i';
inline constexpr Ink iron = 'k', darkWood = 'b', wood = 'B', straw = 'y';
inline constexpr Ink darkStone = 'a', stone = 's', lightStone = 'S', paleStone = 'T';
inline constexpr Ink shadedPlaster = 'e', plaster = 'E', glass = 'd';
inline constexpr Ink darkRed = 'r', red = 'R', lightRed = 'Q';
inline constexpr Ink darkSlate = 'p', slate = 'P', lightSlate = 'O';
inline constexpr Ink darkLeaf = 'g', leaf = 'G', lightLeaf = 'l';
inline constexpr Ink skin = 'x', darkSkin = 'X', pink = 'f', gold = 'F';
inline constexpr Ink darkTeal = 'c', teal = 'C', darkMauve = 'z', mauve = 'Z';
inline constexpr Ink lamp = 'j', paper = 'J', litPaper = 'o';  // they shine by themselves

// The sky has nine stripes, '0' to '8' from the top down.
inline constexpr Ink highestSky = '0', lowestSky = '8';
inline constexpr Ink cloudFoot = 'w', cloudBody = 'v', cloudTop = 'u';
inline constexpr Ink snow = 'W', farRock = 'M', farShade = 'm', nearRock = 'N', nearShade = 'n';
}  // namespace ink

uint32_t ColorOf(Ink ink, Daytime time);  // 0xAARRGGBB; no alpha for ink::none
