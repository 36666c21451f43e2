/*
 * Turns an ink and a time of day into a colour with alpha. ColorOf deals with shade first, then
 * looks in freeInks, whose colours are used as they stand, and then in nearInks, whose single
 * colour goes through Lit with the light of that time. An ink in neither table comes out as 0,
 * without alpha, so a new ink stays invisible until it has a row in one of them. Nothing here
 * changes at run time.
 */
#include "Palette.h"

#include <algorithm>
#include <array>

namespace {

using namespace ink;

// What lies far away takes its colours from the air, and what shines has its own.
struct FreeInk {
    Ink ink;
    // Indexed by the value of Daytime, so the order is evening, night, morning.
    std::array<uint32_t, 3> colors;  // the day has those of the morning
};
constexpr FreeInk freeInks[] = {
    {'0', {0x3A3A6E, 0x0B1030, 0x6FA3CC}},       {'1', {0x4C4179, 0x0F163A, 0x82B1D2}},
    {'2', {0x664A80, 0x141E48, 0x98C0D6}},       {'3', {0x875583, 0x1A2856, 0xB0CED8}},
    {'4', {0xAB6180, 0x223464, 0xC8D9D6}},       {'5', {0xCF7377, 0x2C4271, 0xDEE1D0}},
    {'6', {0xEA8E6E, 0x38527D, 0xEFE3C6}},       {'7', {0xF8B070, 0x466488, 0xF8DFBC}},
    {'8', {0xFDD083, 0x587892, 0xFCD6B4}},       {cloudFoot, {0xFFC28C, 0x1F2B58, 0xB9CDDC}},
    {cloudBody, {0xDB7F86, 0x2C3A6B, 0xE2E8E8}}, {cloudTop, {0xA8638A, 0x43568A, 0xFFFCF2}},
    {snow, {0xF0A890, 0x5A6E9E, 0xF4F2EA}},      {farRock, {0xC07A86, 0x34487A, 0xB9CBD6}},
    {farShade, {0x96668A, 0x2A3A69, 0x9DB7CA}},  {nearRock, {0x8D5B7E, 0x243461, 0x8DAEB4}},
    {nearShade, {0x6B4A76, 0x1C2951, 0x7198A4}}, {lamp, {0xFFC878, 0xFFEAB0, 0xF4DFC0}},
    {paper, {0xE8654E, 0xFF8E5A, 0xE28078}},     {litPaper, {0xF2A858, 0xFFD27A, 0xEFC890}},
};

// Everything near, as it looks in plain light.
struct NearInk {
    Ink ink;
    uint32_t color;
};
constexpr NearInk nearInks[] = {
    {outline, 0x2A2238},    {white, 0xFFF6DC},     {iron, 0x4A3A48},          {darkWood, 0x7A5240},
    {wood, 0xA87850},       {straw, 0xD8B07A},     {darkStone, 0x6C6878},     {stone, 0x8F8A94},
    {lightStone, 0xB4AEAE}, {paleStone, 0xD6CEC0}, {shadedPlaster, 0xC9B59A}, {plaster, 0xEFE0C2},
    {glass, 0x37405C},      {darkRed, 0x8E3B46},   {red, 0xC25A4E},           {lightRed, 0xE48A62},
    {darkSlate, 0x42506E},  {slate, 0x61779A},     {lightSlate, 0x8BA4BC},    {darkLeaf, 0x2F5148},
    {leaf, 0x4C7C52},       {lightLeaf, 0x7FA65A}, {skin, 0xF2C29A},          {darkSkin, 0xC98A72},
    {pink, 0xE86F7E},       {gold, 0xFFE08A},      {darkTeal, 0x3E6E86},      {teal, 0x5FA3A8},
    {darkMauve, 0x7A4A86},  {mauve, 0xB374A6},     {darkGrass, 0x639A56},     {grass, 0x7DB25E},
    {lightGrass, 0x9FCA6E}, {darkSand, 0xC9A472},  {sand, 0xE3C78F},          {deepWater, 0x3F82B4},
    {water, 0x5CA6CC},      {foam, 0xC4E8EC},      {blossom, 0xF29DAD},       {paleBlossom, 0xFCD0D4},
    {ginger, 0xE89C48},     {navy, 0x242848},
};

// The light on near things: a tint, and how much they take from the colour of the air. All of 256.
struct Light {
    int red, green, blue;
    uint32_t air;
    int haze;
};
// Also in the order of Daytime. The last row, for the day, leaves colours as they are: times 256 /
// 256, and no haze.
constexpr std::array<Light, 4> lights = {{
    {236, 184, 184, 0x54356A, 52},
    {92, 116, 176, 0x141C4C, 70},
    {250, 250, 248, 0xD4DCD4, 40},
    {256, 256, 256, 0, 0},
}};

// Works on each channel by itself: first the tint, then a step towards the air. White's red at
// night: 255 * 92 / 256 = 91, then 91 + (20 - 91) * 70 / 256 = 72. The result lies between the
// tinted value and the air, so it fits its byte and cannot spill into the next channel.
uint32_t Lit(uint32_t color, const Light& light) {
    uint32_t result = 0;
    const auto add = [&](int shift, int tint) {
        const int lit = static_cast<int>(color >> shift & 0xFF) * tint / 256;
        // Signed, because air - lit is often negative.
        const int air = light.air >> shift & 0xFF;
        result |= static_cast<uint32_t>(lit + (air - lit) * light.haze / 256) << shift;
    };
    add(16, light.red);
    add(8, light.green);
    add(0, light.blue);
    return result;
}

}  // namespace

uint32_t ColorOf(Ink ink, Daytime time) {
    constexpr uint32_t opaque = 0xFF000000;
    // Keeps an alpha of its own, 0x48, at each time of day, so that the ground shows through.
    if (ink == shade) return 0x481C2040;
    const int index = static_cast<int>(time);
    const auto* free = std::ranges::find(freeInks, ink, &FreeInk::ink);
    // Day is 3, one past the end of the three colours, so it is brought down to Morning.
    if (free != std::end(freeInks)) return opaque | free->colors[static_cast<int>(std::min(time, Daytime::Morning))];
    const auto* near = std::ranges::find(nearInks, ink, &NearInk::ink);
    return near == std::end(nearInks) ? 0 : opaque | Lit(near->color, lights[index]);
}
