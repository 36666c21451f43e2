#pragma once

#include <cstdint>
#include <vector>

#include "Game_Interpreter.h"

// The conditions of event pages, and the starting of main and parallel events.

struct EventPage;

// Whether every enabled condition of the page holds for that event of the variables' current map.
bool CheckPageConditions(const EventPage& page, int32_t eventId);

// Brings the map's pages up to date. Then gives an idle interpreter the first autorun common event whose condition
// holds or, without one, the first map event that asked to start.
void StartPendingEvent(Game_Interpreter& interpreter);

// A common event that runs beside the main interpreter, again and again.
struct ParallelCommonEvent {
    int32_t index = 0;
    std::vector<Game_Interpreter> interpreters;  // none or one
};
void Fields(SaveDataStream& stream, ParallelCommonEvent& event);

// Gives the event its interpreter, if it has none and its start type is a parallel one.
void StartParallelCommonEvent(ParallelCommonEvent& event);
// Runs the event for one frame. The condition is asked before each round; a round once begun runs to its end.
void RunParallelCommonEvent(ParallelCommonEvent& event);
