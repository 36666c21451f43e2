#include "StartChecks.h"

#include "Game_Map.h"
#include "Game_Player.h"
#include "Passability.h"

namespace {

// The grid positions at which an event is within reach, both ends included.
struct Reach {
    int left, right, top, bottom;

    bool Finds(const Game_Event& event, StartTypes types) const {
        return gameMap.AxisX().IsWithin(event.x, left - event.widenX, right + event.widenX) &&
               gameMap.AxisY().IsWithin(event.y, top - event.widenY, bottom + event.widenY + event.tall) &&
               std::ranges::count(types, event.trigger) > 0 && !event.Jumping();
    }
    bool FindsSolid(const Game_Event& event, StartTypes types) const {
        return Finds(event, types) && !event.IsWalkOverEvent();
    }
};

bool IsSideways(int direction) { return direction == Direction::Left || direction == Direction::Right; }

// What the player's body would overlap at (x, y). Between two cells it is wider across the way that it looks.
Reach BodyAt(int x, int y, int direction, bool withRowAbove) {
    const bool lengthways = direction == Direction::Up || direction == Direction::Down;
    return {x - 1, x + 1 + (lengthways && gamePlayer.pixelOffsetX > 0), y - withRowAbove,
            y + (IsSideways(direction) && gamePlayer.pixelOffsetY > 0)};
}

bool StartFirstSolid(const Reach& reach, StartTypes types) {
    const auto found =
        std::ranges::find_if(gameMap.events, [&](const Game_Event& event) { return reach.FindsSolid(event, types); });
    if (found != gameMap.events.end()) found->RequestStart();
    return found != gameMap.events.end();
}

template <class Test>
bool StartAll(Test test) {
    if (!mainInterpreter.IsIdle()) return false;
    bool found = false;
    for (Game_Event& event : gameMap.events) {
        if (!test(event)) continue;
        event.RequestStart();
        found = true;
    }
    return found;
}

}  // namespace

bool CheckSameTileStart(StartTypes types) {
    const int x = gamePlayer.x, y = gamePlayer.y;
    const Reach overlapping = BodyAt(x, y, Direction::None, gamePlayer.tall), exactly{x, x, overlapping.top, y};
    return StartAll([&](const Game_Event& event) {
        return (event.trigger == StartType::EventTouch ? overlapping : exactly).Finds(event, types);
    });
}

bool CheckBelatedStart() {
    const int x = gamePlayer.x, y = gamePlayer.y;
    const Reach exactly{x, x, y - gamePlayer.tall, y};
    return StartAll([&](const Game_Event& event) {
        return exactly.Finds(event, {StartType::PlayerTouch}) && event.IsWalkOverEvent();
    });
}

bool CheckFrontStart(StartTypes types) {
    if (!mainInterpreter.IsIdle()) return false;
    const Game_Player& player = gamePlayer;
    const int dx = DeltaX(player.direction), dy = DeltaY(player.direction);
    const int rows = dy < 0 && player.tall ? 2 : player.stepSize;
    const int x = player.x + dx * player.stepSize + (dx < 0 && player.pixelOffsetX > 0);
    const int y = player.y + dy * rows + (dy < 0 && player.pixelOffsetY > 0);
    if (StartFirstSolid(BodyAt(x, y, player.direction, player.tall && dy == 0), types)) return true;
    if (!IsCounterTileAt(x, y)) return false;

    // A body fills the lower half of its tile, so whoever stands on the tile below a counter is a row further off.
    Reach beyond = BodyAt(x + 2 * dx, y + 2 * dy, Direction::None, false);
    beyond.bottom += dy > 0 && player.stepSize == 1;
    return StartFirstSolid(beyond, types);
}

bool CheckTouchStart(int x, int y, int direction) {
    const Reach reach = BodyAt(x, y, direction, gamePlayer.tall);
    return StartAll([&](const Game_Event& event) {
        return reach.FindsSolid(event, {StartType::PlayerTouch, StartType::EventTouch});
    });
}
