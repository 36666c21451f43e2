/*
 * Builds a small game in memory, writes it to the test's folder and runs the real program on it.
 * The constructor fills `game`, a test may then add events, WriteGame puts it all on disk, and
 * Start reads it from there, so later changes to `game` don't reach the program. After that, time
 * passes only through Frames, and keys travel through SDL's queue.
 */
#include "ProgramTest.h"

#include <SDL.h>

#include "ErrorReport.h"
#include "Program.h"
#include "QzWindow.h"
#include "ScriptVariable.h"
#include "TileValue.h"
#include "testing.h"

using namespace script;

namespace {

constexpr int tile = 32;

MapData FlatMap(int chip) {
    MapData map{.header = {.width = 20, .height = 15}};
    // All layers are filled as empty first; then the lowest one gets the chip on each of its 300
    // cells.
    for (auto& layer : map.layers) layer.assign(20 * 15, emptyTile);
    map.layers[0].assign(20 * 15, chip);
    return map;
}

}  // namespace

ProgramTest::ProgramTest() {
    win::testing::SetProcessorCount(1);  // no thread of the library then sleeps the clock onward
    game.basic.title = "Little Game";
    game.basic.uiLanguage = UiLanguage::English;
    game.basic.usesMidi = false;
    game.basic.characterShadows = false;
    game.tilesets = {{.imageNames = {"Tiles.png"}}};
    game.maps = {FlatMap(0), FlatMap(1)};
    game.AddSystemRow(systemType::maps, {"Maps/Grass.mps"});
    game.AddSystemRow(systemType::maps, {"Maps/Sand.mps"});
    game.AddSystemRow(systemType::textColors, {255, 255, 255});
    // The event runs while the variable is 0 and ends by setting it to 1, so it runs once, and a
    // test can wait for that value to know that the hero has been placed.
    game.commonEvents = {{"Start",
                          CommonEventTrigger::Autorun,
                          {{V(startedVariable), Comparison::Equal, 0}},
                          Script{line::SetPartyMember{1, "Hero.png"}, line::Transfer{.map = 0, .x = 5, .y = 5},
                                 Set(V(startedVariable), 1)}}};
}

void ProgramTest::TearDown() {
    EndProgram();
    GameTest::TearDown();
}

// The event's own variable 99 is the guard: it is set before the script begins, so the condition
// no longer holds afterwards. Being appended, the event leaves "Start" at index 0.
void ProgramTest::AddOpening(const Script& script) {
    game.commonEvents.push_back({"Opening",
                                 CommonEventTrigger::Autorun,
                                 {{CSelf(99), Comparison::Equal, 0}},
                                 Script{Set(CSelf(99), 1), script}});
}

// Ids count up from 0 on each map, in the order of the calls. A map other than 0 or 1 throws,
// unless the test has added more.
void ProgramTest::AddEvent(int map, int x, int y, StartType start, const Script& script) {
    std::vector<MapEventData>& events = game.maps.at(map).events;
    events.push_back({.id = static_cast<int>(events.size()),
                      .x = x,
                      .y = y,
                      .pages = {{.graphicName = "Hero.png", .startType = start, .commands = script}}});
}

void ProgramTest::WriteGame() {
    WritePicture("Data/Tiles.png",
                 PaintPicture(8 * tile, tile, [](int x, int) { return x < tile ? 0xFF208020 : 0xFFC0B080; }));
    // Three columns by four rows of 32 pixels. The integer division comes first, so the rows have
    // blue values of 0, 60, 120 and 180, and a pixel's colour tells which row is drawn.
    WritePicture("Data/Hero.png",
                 PaintPicture(3 * tile, 4 * tile, [](int, int y) { return 0xFFFF0000 + y / tile * 60; }));
    ASSERT_TRUE(WriteGameData(game));
}

bool ProgramTest::Start(const CommandLine& commandLine, Errors errors) {
    // A folder /tmp/x is handed over as Z:/tmp/x/, with a drive and a closing slash.
    const bool started = StartProgram("Z:" + folder.string() + "/", commandLine);
    if (errors == Errors::Kept) KeepErrors();
    return started;
}

bool ProgramTest::Frames(int count) {
    while (count-- > 0) {
        if (!RunFrame()) return false;
    }
    return true;
}

void ProgramTest::SetKey(SDL_Scancode key, bool down) {
    SDL_Event event{};
    event.key = {.type = down ? SDL_KEYDOWN : SDL_KEYUP,
                 .windowID = SDL_GetWindowID(win::testing::NativeWindow(qz::GetMainWindowHandle())),
                 .state = static_cast<Uint8>(down ? SDL_PRESSED : SDL_RELEASED),
                 .keysym = {key, SDL_GetKeyFromScancode(key)}};
    SDL_PushEvent(&event);
}

// The release is queued even if the program has ended meanwhile. It gets a frame of its own, so
// Hold with 1 frame runs two, and a following press starts from a key that is up.
bool ProgramTest::Hold(SDL_Scancode key, int frames) {
    SetKey(key, true);
    const bool goesOn = Frames(frames);
    SetKey(key, false);
    return goesOn && Frames(1);
}
