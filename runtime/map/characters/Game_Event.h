#pragma once

#include "Game_Character.h"
#include "Game_Interpreter.h"
#include "MapData.h"

// An event of the map as a character. The last of its pages whose conditions hold gives it its looks, its way of
// moving and its commands.
struct Game_Event : Game_Character {
    static constexpr int noPage = -1;
    static constexpr int notErasing = -1;

    Game_Event();  // one without pages
    // Stands where `data` says, and has no active page until RefreshPage.
    Game_Event(int map, MapEventData data);

    // Makes the last page whose conditions hold the active one.
    void RefreshPage();
    void RefreshLooks() override;
    // One frame of the event: a fading erase, its steps, its own start checks and a parallel page.
    void UpdateEvent(bool pageRuns);

    // Asks to be started if it is an autorun event, or an event-touch one that the player stands on.
    void CheckEventTouch();
    // Asks to be started if it is a solid event-touch one that would bump into the player at this position.
    void CheckEventTouchAt(int atX, int atY);
    // Whether the player can stand where it stands.
    bool IsWalkOverEvent() const;
    // Asks to be started as the main event, unless it has no commands or is being erased.
    void RequestStart();
    // Fades out and then stays without a page until the map is set up again.
    void StartErase(int frames);
    // Takes up the start type, the area and the commands of `currentPage`, and leaves the looks alone.
    void AdoptCurrentPage();

    int mapId = -1;
    MapEventData eventData;
    int currentPage = noPage;
    int shownPage = noPage;  // the page whose looks and settings it has

    // Of the current page.
    StartType trigger = StartType::ActionKey;
    int widenX = 0, widenY = 0;  // half tiles added on each side of the area in which it starts
    EventCommandList commands;
    std::vector<Game_Interpreter> interpreters;  // one for a parallel page

    bool startRequested = false;
    int eraseCount = notErasing, eraseDuration = notErasing;
    int eraseStartOpacity = 0;
};

// The step of an event that moves of its own accord: it may bump into the player. The character must be a Game_Event.
void EventMove(Game_Character& event, int direction, bool turnFirst);
