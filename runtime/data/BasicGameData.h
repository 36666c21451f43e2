#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "RunState.h"
#include "UiLanguage.h"

class SaveDataStream;

enum class TextSmoothing : uint8_t { AntiAliased, Plain, PlainDoubled };  // the last is plain at a render scale of 200

// The game's basic settings, "Game.dat". Once it is loaded every value lies in the range that is named here.
struct BasicGameData {
    std::string title;             // also tells this game's saves from those of others
    std::string titleSuffix;       // stands behind it in the window's caption
    int version = programVersion;  // of the game data; older data keep older behaviour

    int screenWidth = 640, screenHeight = 480;  // in game pixels, 16 to 4096; 320 x 240 is shown doubled
    int zoom = 1;                               // of the window at the start, 1 to 3
    int colorBits = 32;                         // or 16
    int frameRate = 60;                         // 1 to 60
    int pictureSampling = 1;                    // 0 nearest, 1 bilinear

    int tileSize = 32;            // 16, 32, 40 or 48
    int characterDirections = 4;  // 8: the character sheets have diagonal rows
    int moveDirections = 8;       // or 4
    int patternCount = 3;         // pictures of a walk in each direction; or 5
    bool wholeTileSteps = false;  // else characters step by half tiles
    bool tallBodies = false;
    bool loopingAnimation = false;
    bool characterShadows = true;
    static constexpr int speedCount = 7;
    using Speeds = std::array<int, speedCount>;      // each 1 to 32,767
    Speeds playerSpeeds = {1, 2, 4, 8, 16, 32, 64};  // also those of the followers
    Speeds eventSpeeds = {1, 2, 4, 8, 16, 32, 64};

    int locale = 1;    // of the texts of old saves; at least 1
    int language = 0;  // modulo 100 it chooses the default font face
    UiLanguage uiLanguage = UiLanguage::Japanese;
    TextSmoothing textSmoothing = TextSmoothing::AntiAliased;
    int characterSpacing = 0, lineSpacing = 0;  // -128 to 127
    std::array<std::string, 4> fontNames;       // empty: the default face

    bool usesMidi = true;

    // How many variables there are of each kind, 0 to 100,000: normal ones, nine sets of spare ones, and strings.
    static constexpr int mostVariables = 100'000;
    std::array<int, 10> variableCounts = {1000, 100, 100, 100, 100, 100, 100, 100, 100, 100};
    int stringVariableCount = 100;
};
inline BasicGameData basicGameData;

void Fields(SaveDataStream& stream, BasicGameData& game);
