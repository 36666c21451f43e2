#pragma once

#include "Direction.h"
#include "Game_Character.h"
#include "MapQuestions.h"
#include "RouteStepCode.h"
#include "ScriptFlow.h"

// Routes, transfers and questions about the map:
//
//     Walk(thisEventId, {Go::MoveLeft, {Go::Wait, 30}, {Go::Jump, 0, 2}}), Transfer(1, 10, 8, Direction::Up)
namespace script {

using Go = RouteStepCode;

// A step, from its code alone or with arguments.
struct RouteStep : MoveRouteStep {
    template <class... Numbers>
    RouteStep(RouteStepCode step, Numbers... numbers) : MoveRouteStep{static_cast<uint8_t>(step), {numbers...}, {}} {}
};
using RouteSteps = std::initializer_list<RouteStep>;

// Flags are those of MoveRouteData.
inline MoveRouteData Route(RouteSteps steps, int flags = 0) {
    return {.flags = static_cast<uint8_t>(flags), .steps = {steps.begin(), steps.end()}};
}

// For a page whose event walks these steps again and again, without a pause.
inline MoveRouteData Patrol(RouteSteps steps) {
    MoveRouteData route = Route(steps, MoveRouteData::Repeat);
    route.moveType = MoveType::Route;
    route.moveFrequency = 0;
    route.options = MoveRouteData::WalkAnime;
    return route;
}

// The first waits for the last step, the second doesn't. Both leave out steps that are blocked.
inline Script Walk(int32_t character, RouteSteps steps) {
    return line::MoveRoute{character, Route(steps, MoveRouteData::SkipBlocked | MoveRouteData::WaitUntilEnd)};
}
inline Script StartWalk(int32_t character, RouteSteps steps) {
    return line::MoveRoute{character, Route(steps, MoveRouteData::SkipBlocked)};
}

// Positions are in tiles. Transition 0 is none, 1 the one that is set, 2 the same through black.
inline Script Transfer(int32_t map, int32_t x, int32_t y, int32_t direction = 0, int32_t transition = 0) {
    return line::Transfer{map, x, y, false, direction, transition};
}
inline Script Place(int32_t character, int32_t x, int32_t y) { return line::PlaceCharacter{character, x, y, false}; }

inline Script Query(int32_t resultTo, int32_t character, CharacterQuestion question) {
    return line::QueryCharacter{resultTo, character, static_cast<int32_t>(question)};
}
inline Script Query(int32_t resultTo, int32_t x, int32_t y, PlaceQuestion question) {
    return line::QueryPlace{resultTo, x, y, false, static_cast<int32_t>(question)};
}

}  // namespace script
