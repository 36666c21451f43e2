#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "EveryFrame.h"

class SaveDataStream;

// In this file "svN" is system variable N, and positions are in game pixels.

inline constexpr int followerCount = 5;

// Red, green and blue of the screen's tone or flash.
using ScreenColor = std::array<int16_t, 3>;

// The keys for confirm, cancel and the sub key, in this order.
struct Game_KeyConfig {
    std::array<int, 3> keyboardCodes{144, 145, 146};  // sv52 to sv54: 100 + the key's index
    std::array<int, 3> padMasks{16, 32, 64};          // sv55 to sv57, where events see them as 301 to 315
};

// The music or the background sound that plays, so that it can be started again after a load.
struct SoundFileParams {
    int volume = 0;  // percent; sv95 for the music, sv97 for the background sound
    int tempo = 0;   // percent
    int loopPoint = 0;
    bool setByEvent = false;  // the volume counts even when it is 0, which otherwise stands for that of the row
};

// What the panorama or the fog shows.
struct BackdropSettings {
    static constexpr int none = -1, byText = -2;

    int number = none;           // sv66, sv61: from 0 on a row of the system database's type 13
    int speedX = 0, speedY = 0;  // sv67 and sv68, sv62 and sv63: eighths of a pixel a frame
    int parallaxDivisor = 0;     // 1 moves with the map, 2 half as fast, 0 not at all
    std::string text;            // string system variables 30 and 31
};

// A change of hue, saturation and brightness and a blur, each on its way from an origin to a target.
struct ScreenFilterSet {
    int hueMode = 0;  // 0 turns every hue, 1 gives all pixels the same
    std::array<int, 3> hsbTarget{}, hsbOrigin{};
    int hsbCounter = 0, hsbLength = 0;
    int blurTarget = 0, blurOrigin = 0;
    int blurCounter = 0, blurLength = 0;
};

inline constexpr int automaticPosition = -1;  // in place of a window's x or y

// The message window.
struct MessageSettings {
    int faceNumber = 0;                                // sv0
    int x = automaticPosition, y = automaticPosition;  // sv1, sv2
    int16_t keyWaitCursorX = 320;                      // sv5: its centre
    int16_t keyWaitCursorY = 137;                      // sv6: below y
    int speed = 120;                                   // sv9
    int openingDelay = 1;                              // sv10: frames
    std::string prefix, suffix;                        // string system variables 26 and 27
};

// The choice window.
struct ChoiceSettings {
    int x = automaticPosition, y = automaticPosition;  // sv3, sv4: the window's centre and its top
    int nextStart = 0;                                 // sv7: the line on which the cursor of the next choice begins
    uint8_t frameMode = 1;                             // sv14: 0 no frame, 1 one that fades in
    int decisionSound = -1, cursorSound = -1, cancelSound = -1;  // sv17, sv18, sv19
    int cursorBlend = 0;                                         // sv22: 0 alpha, 1 add
    static constexpr int noMargin = -999;                        // in games that are older than the margins
    int marginX = 14, marginY = 14;                              // sv26, sv27
};

// The player and the followers.
struct PartySettings {
    int16_t playerShadow = 0;                                            // sv36
    std::array<int, followerCount> followerShadows{-1, -1, -1, -1, -1};  // sv87 to sv91: -1 as the player's
    int16_t followerSpacing = 2;                                         // sv37: steps
    bool showsFollowers = true;
    std::vector<std::string> names;  // only carried through saves
};

// The colour that tints the map, on its way from an origin to a target.
struct ScreenToneState {
    ScreenColor current{}, target{}, origin{};  // -255 to 255
    int16_t counter = -1, length = -1;          // frames left, of how many; -1 while the tone stands
    EveryFrame starts;                          // not saved
};

// A colour that covers the screen and fades.
struct ScreenFlashState {
    ScreenColor color{};
    int16_t counter = -1, length = -1;  // the flash shows while the counter is above 0
};

// How the game wants its transitions.
struct TransitionSettings {
    int imageId = -1;    // a row of the system database's type 11; -1 a cross-fade
    int length = 20;     // frames
    bool holds = false;  // the player and the events stand still meanwhile
};

// The settings of a running game that are saved with it.
// The defaults that depend on the screen are those of a game of 640 x 480 with tiles of 32 until ResetSystemDefaults.
struct Game_System {
    static constexpr int soundPlayedByFile = -3;
    static constexpr size_t fontSlotCount = 5;

    // Frames and time.
    float drawRate = 1;        // the share of frames that are drawn; stays as it is when a game is loaded
    int frameSkip = 0;         // sv33: 0 to 2; stays too
    int frameCount = 0;        // sv28: wraps at 10,000,000
    int playSeconds = 0;       // sv29
    int playMilliseconds = 0;  // not saved: the milliseconds of play time beyond the seconds
    int loadResult = 0;        // sv24, not saved
    int saveNumber = -1;       // sv25, not saved

    MessageSettings messages;
    ChoiceSettings choices;

    // Text.
    int pictureTextSpeed = 1'000'000;  // sv11
    int fontSize = 22;                 // sv8
    int textShadow = 0;                // sv21
    int rubySize = 10;                 // sv23
    int fontThickness = 5;             // sv125
    std::array<std::string, fontSlotCount> fontNames;
    std::array<int, fontSlotCount> fontFlags{};  // not saved: 1 the face is installed, -1 replaced, 0 none asked for
    std::string inputBoxFace;                    // not saved: the face of the text input box
    int chosenLanguage = -1;                     // sv118, of the built-in texts: 0 Japanese, 1 English, -1 not chosen

    // Input.
    int keyRepeatDelay = 16, keyRepeatInterval = 5;  // sv15, sv16: frames
    int confirmRepeats = 0, cancelRepeats = 0;       // sv59, sv60
    Game_KeyConfig keyConfig;
    int mouseOperation = 0;                // sv73: 1 lets the mouse work messages and choices
    bool cursorVisible = true;             // sv74
    bool hatGivesDirections = true;        // sv134
    bool leftStickGivesDirections = true;  // sv135
    int textInputResult = 0;               // sv39, not saved: 0 entered, -1 cancelled
    int16_t textInputX = 150;              // sv40
    int16_t textInputY = 400;              // sv41
    int textInputSmoothing = 1;            // sv42: bit 0 smooth, bit 1 with an edge

    // Sound.
    int currentBgmId = -1, currentBgsId = -1;  // rows; -1 none; after a load also soundPlayedByFile
    std::string bgmFileName, bgsFileName;      // string system variables 33, 34
    SoundFileParams bgmFileParams, bgsFileParams;
    int bgmVolumePercent = 100, bgsVolumePercent = 100, seVolumePercent = 100;  // sv100, sv101, sv102

    // Characters.
    PartySettings party;
    bool eventsMoveFreely = false;                   // also while an event runs
    int routesRunWhileMoving = 0;                    // sv50
    int diagonalSpeedX = 100, diagonalSpeedY = 100;  // sv129, sv130: percent
    int spriteOffsetY = 0;                           // sv49

    // The map.
    int cameraLock = 0;                        // not 0: the camera is locked
    int cameraOffsetX = 0, cameraOffsetY = 0;  // sv131, sv132
    int tilesNotSaved = 0;                     // sv127
    int smoothMapZoom = 0;                     // sv122: 0 or 1
    int tileMaskMode = 0;                      // 1: tiles are drawn through the mask screen; 0 and -1: not
    int tileDrawingMode = 0;                   // sv121: only kept; tiles are drawn the same way in every mode
    int mapDrawMode = 0;                       // only kept
    BackdropSettings panorama, fog;
    int fogBlend = 0;      // sv64: 0 alpha, 1 add, 2 subtract, 3 multiply
    int fogOpacity = 255;  // sv65

    // The screen.
    ScreenToneState tone;
    ScreenFlashState flash;
    int filterOn = 0;
    ScreenFilterSet mapFilter, screenFilter;
    TransitionSettings transition;
    int sharpPictures = 0;  // sv123

    // Saves carry these along, and nothing else uses them.
    uint8_t reservedByte0 = 0, reservedByte1 = 0;
    int reservedInt = 0;
    std::array<std::string, 3> reservedImageNames;
    std::string reservedText;
};

inline Game_System gameSystem;

// Gives the settings the defaults that depend on the game's screen, its data version and Game.ini.
void ResetSystemDefaults(Game_System& system = gameSystem);

// Sets frameSkip, limited to 0 to 2, and the drawRate that goes with it, until the game ends. Game.ini keeps its own.
void SetFrameSkip(int level);

// Gives the settings that saves hold the values of a new game. The others stay.
void ResetSavedSettings(Game_System& system);

// Writes the settings. A sound that plays from a spare row is written as soundPlayedByFile.
bool WriteSystemSave(SaveDataStream& stream, const Game_System& system);

// Fields that the save is too old for stay as they are. False when the data end early; else the mouse cursor and the
// language of the built-in texts follow what was read.
bool ReadSystemSave(SaveDataStream& stream, Game_System& system);
