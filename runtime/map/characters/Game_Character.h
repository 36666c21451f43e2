#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Countdown.h"
#include "Direction.h"
#include "MoveRoute.h"
#include "Oscillation.h"

// Ids from 0 are those of the map's events.
inline constexpr int thisEventId = -1;
inline constexpr int playerId = -2;
inline constexpr int firstFollowerId = -3;  // and downward

inline constexpr int mostChipLayers = 5;
inline constexpr int largestSpriteOffset = 100'000;  // pixels of altitude or of a shake
inline constexpr uint8_t noShadow = 255;

// The layout of a chip sheet, which its file name tells.
struct ChipKind {
    enum : int { Single = -1 /* "$" */, Plain, WithStandingCell /* "T" */, WithStandingCycle /* "TX" */ };
};

// What a position counts.
enum class PlaceUnit { Tiles, HalfTiles };

// A figure on the map: the player, a follower or an event. Its grid position counts half tiles and changes at once
// with a step; its exact position counts quarter pixels and glides after it. Ticks are sixtieths of a second.
// Steps and turns stand in Movement.h, routes in RouteRunner.h, effects in CharacterEffects.h.
struct Game_Character {
    Game_Character();
    Game_Character(const Game_Character&) = default;
    Game_Character(Game_Character&&) = default;
    Game_Character& operator=(const Game_Character&) = default;
    Game_Character& operator=(Game_Character&&) = default;
    virtual ~Game_Character() = default;

    // Only an event has pages: it takes the looks and settings of the one whose conditions hold, and keeps its
    // commands.
    virtual void RefreshLooks() {}

    // Takes step size, body height and the patterns from the game's basic settings.
    void ApplyCharacterGameSettings();

    // The bottom centre of the sprite in game pixels. With `wrap`, a character before the screen's origin on a looping
    // map counts as standing one lap further.
    int GetScreenX(bool wrap) const;
    int GetScreenY(bool wrap) const;
    int GetScreenGroundY() const;  // without jump and altitude

    // Whether it is gliding toward its grid position.
    bool IsGliding() const;
    // Notes that in `moving`, by which the sprite is animated, and gives it.
    bool UpdateMovingFlag();
    // One frame: jump or glide, effects, animation, and a forced route unless this is the player.
    void StepCharacter();
    void StepTowardGrid();

    // Puts the character there at once. A position off the map is reported, and the nearest one on it is taken.
    void PlaceCharacter(int toX, int toY, PlaceUnit unit);
    // The only way to change `x` and `y`: the map keeps track of where its events stand.
    void SetGridPosition(int toX, int toY);
    // Puts the exact position where the glide would end.
    void EndGlide();
    // Must follow any change of the exact position or the shake by half a tile or more: see Game_Map::eventSpots.
    void NoteSpot() const;

    void SetAltitude(int pixels);
    void SetCharacterGraphic(const std::string& name);
    void SetCharacterChipLayer(const std::string& name, int layer);  // layer 1 to 5; an empty name removes it
    void ClearChipLayers();

    bool HasGraphic() const { return graphicNumber != -1 || !graphicName.empty(); }
    bool InParty() const { return isPlayer || isFollower; }
    bool Jumping() const { return jumpCount > 0; }
    // Whether it has rested long enough for its next step of its own accord, and no event holds it.
    bool OwnMoveIsDue() const;
    int SpeedIndex() const;  // moveSpeed, limited to the game's table of speeds
    // The exact position at which it stands still.
    int TargetRealX() const;
    int TargetRealY() const;
    // What the running opacity change adds to `opacity` now.
    int OpacityOffset() const { return opacityOffset.Current()[0]; }
    // Called by the character's owner at the end of its frame.
    void ForgetPixelMoves();

    int id = playerId;
    int eventIndex = -1;  // its place in the map's `events`, if it has one
    bool isPlayer = false, isFollower = false;
    bool erased = false;

    // Position and body.
    int x = 0, y = 0;
    int realX = 0, realY = 0;
    int pixelOffsetX = 0, pixelOffsetY = 0;  // right of and below the grid position, less than half a tile
    int altitude = 0;                        // pixels
    int stepSize = 1;                        // half tiles
    bool tall = false;                       // the body covers the row above too
    bool through = false;

    // Movement.
    int direction = Direction::Down;
    int pageDirection = Direction::Down;         // the last one taken from a page
    int directionBeforeStart = Direction::None;  // where a started event turns back to
    int lastMoveDirection = Direction::None;
    bool directionFix = false;
    bool turnedToPlayer = false;
    bool slideAlongWalls = false, slideThisStep = false;           // a blocked diagonal step tries its straight parts
    bool moving = false, movingPrev = false, movingPrev2 = false;  // now, one and two frames ago
    MoveType moveType = MoveType::None;                            // how it moves of its own accord
    int moveSpeed = 3, moveFrequency = 6;
    int stopCount = 0;                // ticks of rest
    int jumpCount = 0, jumpPeak = 0;  // ticks left, and half the jump's length

    // Routes. While a forced one runs, the character's own is parked in `savedMoveRoute`.
    bool forcedRouteActive = false;
    int waitCount = 0;
    int routeIndex = 0, savedRouteIndex = 0;
    MoveRouteData moveRoute, savedMoveRoute;

    // Pixel moves of this frame.
    bool pixelMoved = false, crossedCell = false;
    int pixelMoveX = 0, pixelMoveY = 0;    // asked for
    int frameDeltaX = 0, frameDeltaY = 0;  // made
    int prevDeltaX = 0, prevDeltaY = 0, prevDeltaX2 = 0, prevDeltaY2 = 0;

    // Animation.
    int pattern = 1, standPattern = 1, cycleBasePattern = 1;
    int animSpeed = 2, animPhase = 0;
    int animMode = 0;  // 1 walks on the spot
    double animCount = 0;
    bool walkAnime = true, stepAnime = false;  // animates while it moves, while it stands

    // Looks.
    std::string graphicName;
    int graphicNumber = -1;  // from 0, a chip of the tileset in place of the file
    int chipKind = ChipKind::Plain;
    bool eightDirectionChip = false;
    bool abovePriority = false;
    int opacity = 255, blendMode = 0;
    int fixedCell = 0;                    // from 1, this cell of the sheet whatever the character does
    int maskMode = 0;                     // 0 ignores the mask screen, 1 draws through it
    uint8_t shadowNumber = 0;             // a row of the shadow images, or noShadow
    std::vector<std::string> layerNames;  // sheets drawn over the graphic
    bool layersChanged = false;           // cleared by the sprite, which also keeps the next three
    int shadowLoaded = -1;
    int cellWidth = 0, cellHeight = 0;

    // Effects, counted in frames. Colours are 0xRRGGBB, each part in percent from 0 to 200.
    int flashColor = 0, pulseColor = 0;
    Countdown flash{.total = 1};
    BlinkCycle pulse;
    ShakeMotion shake{.swingFrames = 1};
    int shakeOffsetX = 0, shakeOffsetY = 0;
    TimedValues<1> opacityOffset;

    std::vector<int32_t> reservedInts;  // only carried through saves
};
