#include <benchmark/benchmark.h>

#include <cmath>

#include "GameData.h"
#include "TextMap.h"

namespace {

// A frame of a crowd that walks without a pause, one event to nine tiles. Half of them are after the player.
void UpdateMovingEvents(benchmark::State& state, int events) {
    const int columns = static_cast<int>(std::ceil(std::sqrt(events)));
    TextMap map(3 * columns, 3 * columns);
    for (int id = 0; id < events; ++id) {
        EventPage& page = map.AddEvent(id, id % columns * 3 + 1, id / columns * 3 + 1);
        page.startType = id % 2 ? StartType::ActionKey : StartType::EventTouch;
        page.route.moveType = id % 2 ? MoveType::Random : MoveType::Approach;
        page.route.moveFrequency = 0;
    }
    systemDatabase = GameData().system;
    map.Enter();
    for (auto _ : state) {
        UpdateAllCharacters(true);
        gameMap.UpdateGameMap();
    }
    state.SetLabel(std::to_string(std::ranges::count(gameMap.events, true, &Game_Event::moving)) + " are moving");
    gameMap = {};
}

// The ratio tells how the cost grows: 4 is in step with the number of events.
BENCHMARK_CAPTURE(UpdateMovingEvents, , 2'000)->Name("MovingEvents2000To500/ours");
BENCHMARK_CAPTURE(UpdateMovingEvents, , 500)->Name("MovingEvents2000To500/500");

}  // namespace
