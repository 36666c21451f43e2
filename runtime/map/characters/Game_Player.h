#pragma once

#include <array>

#include "Game_Character.h"
#include "Game_System.h"

// The character that the keys move, and the followers who repeat its steps.
struct Game_Player : Game_Character {
    Game_Player();

    // Gathers the followers on the player and makes them forget its way.
    void RefreshParty();
    void PushFollowerStep(int stepDirection);
    void UpdateFollowers();

    struct PixelMove {
        int32_t x = 0, y = 0;
    };

    std::array<Game_Character, followerCount> followers;
    bool followersLockstep = false;  // they all take the player's step at once, in place of trailing
    int lockstepDirection = Direction::None;
    std::vector<int32_t> moveHistory;  // directions of the last steps, newest first
    std::vector<PixelMove> trail;      // the last pixel moves, newest first
    bool followersPending = false;     // a step was taken in this frame
    bool trailPushed = false;          // a pixel move was made in this frame
    bool stepStarted = false;          // a step is under way that no main event that runs has begun
    bool sawWindow = false;            // a message or a choice was on the screen in the last frame
};

extern Game_Player gamePlayer;

// For the end of a main event: starts what the player has arrived on meanwhile, by a step that the event interrupted.
void StartEventsArrivedOn();
// The frame of the party; UpdateGameMap moves the events. Keys become steps and start events, the followers and the
// camera follow.
void UpdateAllCharacters(bool inputAllowed);

// The player, a follower or an event of the current map; null if there is none with this id.
Game_Character* FindCharacter(int id);
