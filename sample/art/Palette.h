#pragma once

#include <cstdint>

// The colours of the game. Pictures are painted in inks, and an ink has a colour for every time of the day: one
// painting gives the village in the evening, at night and in the morning. Maps and people are painted for plain
// day, and the screen's tone brings their night.
enum class Daytime { Evening, Night, Morning, Day };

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
inline constexpr Ink darkGrass = 'H', grass = 'h', lightGrass = 'L', darkSand = 'U', sand = 't';
inline constexpr Ink deepWater = '~', water = '-', foam = '=';
inline constexpr Ink blossom = 'I', paleBlossom = 'q', ginger = 'A', navy = 'K';
inline constexpr Ink shade = '.';                              // darkens what lies under it
inline constexpr Ink lamp = 'j', paper = 'J', litPaper = 'o';  // they shine by themselves

// The sky has nine stripes, '0' to '8' from the top down.
inline constexpr Ink highestSky = '0', lowestSky = '8';
inline constexpr Ink cloudFoot = 'w', cloudBody = 'v', cloudTop = 'u';
inline constexpr Ink snow = 'W', farRock = 'M', farShade = 'm', nearRock = 'N', nearShade = 'n';
}  // namespace ink

// Three inks of one stuff.
struct Tones {
    Ink dark, middle, light;
};
inline constexpr Tones redTiles{ink::darkRed, ink::red, ink::lightRed},
    slates{ink::darkSlate, ink::slate, ink::lightSlate}, timber{ink::darkWood, ink::wood, ink::straw},
    leaves{ink::darkLeaf, ink::leaf, ink::lightLeaf}, blossoms{ink::pink, ink::blossom, ink::paleBlossom},
    stones{ink::darkStone, ink::stone, ink::lightStone};

uint32_t ColorOf(Ink ink, Daytime time);  // 0xAARRGGBB; no alpha for ink::none
