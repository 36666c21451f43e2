// A game is outside input: whatever its commands say, they cost error boxes at most. HOSTILE_SEED=n in the environment
// plays other games.
#include <cstdlib>
#include <set>

#include "ErrorReport.h"
#include "EventStart.h"
#include "GameFrame.h"
#include "GameReset.h"
#include "Game_Interpreter.h"
#include "Game_ScreenState.h"
#include "Game_System.h"
#include "Game_Variables.h"
#include "HostileScripts.h"
#include "PictureList.h"
#include "Program.h"
#include "ProgramTest.h"
#include "QzGraph.h"
#include "QzGraphics.h"
#include "RandomSource.h"
#include "SaveGame.h"
#include "TestDevice.h"
#include "TileValue.h"
#include "WaveFiles.h"

namespace {

using namespace script;

// One way to play: how many commands, on what screen and with which data version. The name becomes
// the name of the test.
struct Setting {
    const char* name;
    int commands;
    int width, height, tileSize, frameRate, version, colorBits;
    bool testPlay;
};
// GoogleTest finds this by its name and argument types; without it a failure would print the bytes
// of the struct.
void PrintTo(const Setting& setting, std::ostream* out) { *out << setting.name; }

// Doubled plays only 1,000 commands, which keeps it below the 10,000 from which PlayAllCommands
// also demands that every command and a load turned up.
constexpr Setting settings[] = {
    {"Usual", 33'000, 96, 64, 32, 60, programVersion, 32, false},
    {"TestPlay", 33'000, 80, 80, 16, 60, programVersion, 32, true},
    {"OldData", 33'000, 96, 48, 48, 20, 200, 16, false},
    {"Doubled", 1'000, 320, 240, 16, 30, 230, 32, true},
};

class HostileGame : public ProgramTest {
protected:
    explicit HostileGame(const Setting& chosen) : setting(chosen) {}

    void PlayAllCommands();

    void WriteMedia() const {
        // The multiplication spreads the value over all four bytes, alpha included, so the
        // pictures mix many degrees of transparency: (0, 0) gives 0, fully transparent, and (1, 0)
        // gives 37 * 0x01030507 = 0x256FBA03.
        const auto blots = [](int x, int y) { return (x * 37 ^ y * 91) * 0x01030507u; };
        WritePicture("Data/Tiles.png", PaintPicture(8 * setting.tileSize, 2 * setting.tileSize, blots));
        WritePicture("Data/Auto.png", PaintPicture(2 * setting.tileSize, 5 * setting.tileSize, blots));
        WritePicture("Data/Sky.png", PaintPicture(setting.width, setting.height, blots));
        // The width of 30 divides evenly by both pattern counts that MakeUpGame may choose, 3 and
        // 5.
        WritePicture("Data/Hero.png", PaintPicture(30, 36, blots));
        WritePicture("Data/Dot$.png", PaintPicture(1, 1, blots));
        WritePicture("Data/BasicData/icon001.png", PaintPicture(8, 8, blots));
        Write("Data/Beep.wav", wave::File(wave::Ramp(0, 800)));
    }

    void MakeUpMap(MapData& map) {
        for (auto& layer : map.layers) {
            // Listing emptyTile twice doubles its odds. 99 lies beyond the 16 tiles that Tiles.png
            // has room for.
            for (int32_t& tile : layer) tile = hostile.OneOf({emptyTile, emptyTile, 0, 1, 2, 3, 99, AutotileValue(1)});
        }
        for (int id = 0; id < 5; ++id) {
            MapEventData& event = map.events.emplace_back(MapEventData{id, "One", id + 3, hostile.Between(3, 7)});
            for (int page = 0; page < 2; ++page) {
                // The condition reads V(id), which the made-up commands may write to, so the
                // active page can change while the game runs.
                event.pages.push_back({.conditions = {{V(id), Comparison::HasBits, page}},
                                       .graphicNumber = hostile.OneOf({-1, -1, 3, 99}),
                                       .graphicName = "Hero.png",
                                       .startType = static_cast<StartType>(hostile.Between(0, 4)),
                                       .route = hostile.Route(),
                                       .commands = hostile.Event()});
            }
        }
    }

    void MakeUpGame() {
        BasicGameData& basic = game.basic;
        std::tie(basic.screenWidth, basic.screenHeight, basic.tileSize, basic.frameRate, basic.version,
                 basic.colorBits) = std::tie(setting.width, setting.height, setting.tileSize, setting.frameRate,
                                             setting.version, setting.colorBits);
        basic.characterDirections = hostile.OneOf({4, 8});
        basic.patternCount = hostile.OneOf({3, 5});
        basic.wholeTileSteps = hostile.OneIn(2);
        basic.characterShadows = true;
        // The second tileset is left empty, without images or flags.
        game.tilesets = {{.imageNames = {"Tiles.png", "Auto.png"}, .flags = std::vector(40, 0)}, {}};
        std::ranges::copy(std::array{0x10, 0x40, 0x100}, game.tilesets[0].flags.begin() + firstChipId + 1);
        // Both databases get the same type. The default text of its second field reads type 0,
        // entry 1, field 1, which has that same default, so expanding it leads back to itself.
        game.user.types = game.changeable.types = {{"One", {{"Two", 1}, {"Text", "\\cdb[0:1:1]\\s[0]"}}, {{}, {}}}};
        for (int row = 0; row < 3; ++row) {
            using namespace systemType;
            for (const int type : {bgm, bgs, se}) game.AddSystemRow(type, {"Beep.wav"});
            for (const int type : {characterGraphics, shadows, windowImages}) game.AddSystemRow(type, {"Hero.png"});
            for (const int type : {transitions, panoramas}) game.AddSystemRow(type, {"Sky.png"});
        }
        // The copy is made before MakeUpMap runs, so both maps start from the same base and then
        // get their own tiles and events.
        game.maps.push_back(game.maps[0]);
        game.AddSystemRow(systemType::maps, {"Maps/Round.mps", 0, 1, 3, 0});
        for (MapData& map : game.maps) MakeUpMap(map);
        // The number serves both as the trigger and as the variable that the condition reads, V(0)
        // or V(2).
        for (const int trigger : {0, 0, 2, 2}) {
            game.commonEvents.push_back({hostile.OneOf({"One", "Two"}),
                                         static_cast<CommonEventTrigger>(trigger),
                                         {{V(trigger), Comparison::HasBits, 1}},
                                         hostile.Event()});
        }
    }

    // With a key held. A game may end, as it does on a map that isn't there; then a new one begins.
    void Play(int frames) {
        const SDL_Scancode key =
            hostile.OneOf({SDL_SCANCODE_RETURN, SDL_SCANCODE_RETURN, SDL_SCANCODE_ESCAPE, SDL_SCANCODE_UP,
                           SDL_SCANCODE_DOWN, SDL_SCANCODE_LEFT, SDL_SCANCODE_RIGHT});
        const bool goesOn = Hold(key, frames - 1);
        // The exchange resets the result to 0, so that one load isn't counted again after the next
        // frames.
        loads += std::exchange(gameSystem.loadResult, 0);
        // The maximum has to be noted before the pictures are cleared below.
        mostPictures = std::max(mostPictures, pictureList.pictureRecords.size());
        if (HasManyPictures()) ClearPictures(pictureList, true);
        if (goesOn) return;
        // The request to stop is still set from the game that ended and would end the new one too.
        runState.stopRequested = false;
        ASSERT_TRUE(StartNewGame());
        Frames(2);
    }

    // So many would slow down every frame that follows.
    static bool HasManyPictures() { return pictureList.pictureRecords.size() > 100; }

    // A load, a transfer or the end of a game is only requested by a command and carried out by a
    // frame. Without a frame right away, the next command would start on top of the pending
    // request.
    static bool NeedsTheFrame() {
        return HasManyPictures() || IsLoadRequested() || !GameGoesOn() || screenState.pendingTransfer.requested;
    }

    // The screen size is part of the seed, so HOSTILE_SEED=2 on a 96 by 64 screen gives 2,160.
    // Without the variable, or with text that isn't a number, the first part is 0.
    unsigned Seed() const {
        const char* chosen = std::getenv("HOSTILE_SEED");
        return (chosen ? std::atoi(chosen) : 0) * 1000 + setting.width + setting.height;
    }

    const Setting setting;
    // Seed() reads setting, so setting must stay declared before this member.
    HostileScripts hostile{Seed()};
    int loads = 0;
    size_t mostPictures = 0;
};

// On a device the library keeps a few graphs of its own, which its filters work in.
int CountGraphsOfTheGame() {
    int count = 0;
    qz::ForEachHandle<qz::GraphRecord>([&](const qz::GraphRecord& graph) { count += !graph.isLibraryOwned; });
    return count;
}

// The game is made up and written before Start, because Start reads it from the files. Commands
// then run one by one with frames played in between, and a new game at the end shows whether
// graphs were left behind.
void HostileGame::PlayAllCommands() {
    MakeUpGame();
    WriteGame();
    WriteMedia();
    ASSERT_TRUE(Start({.testPlay = setting.testPlay}));
    // Errors are expected here in great numbers, so the handler swallows them.
    SetErrorHandler([](const ErrorReport&) {});
    SetRandomSeed(0);
    // Counted right after the start, as the measure for the new game at the end.
    const int graphsOfANewGame = CountGraphsOfTheGame();

    // Each command takes the place of the main event, so that no wait holds up those that follow.
    std::set<EventCommandCode> codes;
    for (int command = 0; command < setting.commands; ++command) {
        const Script script = hostile.Command();
        // A block brings its inner and closing lines along, so those codes are collected too.
        for (const EventCommand& line : script.lines) codes.insert(line.code);
        mainInterpreter.Start(script, {gameVariables.currentMap, hostile.Between(-1, 4), hostile.Between(-1, 4)});
        StartPendingEvent(mainInterpreter);
        RunInterpreter(mainInterpreter);
        // A command that is still waiting gets its frames about three times as often as one that
        // has finished, so that its later lines have a chance to run.
        if (NeedsTheFrame() || hostile.OneIn(mainInterpreter.IsIdle() ? 80 : 25)) Play(hostile.Between(2, 5));
    }
    // These checks guard the test itself: commands that were all rejected would cost no errors
    // worth finding, and would show no pictures either.
    EXPECT_GT(mostPictures, 3u);
    if (setting.commands > 10'000) {
        EXPECT_EQ(codes.size(), CommandLayouts().size());
        EXPECT_GT(loads, 0);
    }

    ASSERT_TRUE(StartNewGame());
    // Whatever pictures, windows and maps the commands loaded must be gone once a new game begins.
    EXPECT_EQ(CountGraphsOfTheGame(), graphsOfANewGame);
    TakeErrors();
}

class HostileGameTest : public HostileGame, public testing::WithParamInterface<Setting> {
protected:
    HostileGameTest() : HostileGame(GetParam()) {}
};

TEST_P(HostileGameTest, CostsErrorBoxesAtMost) { PlayAllCommands(); }

INSTANTIATE_TEST_SUITE_P(, HostileGameTest, testing::ValuesIn(settings), [](auto& info) { return info.param.name; });

class HostileGameOnDevice : public HostileGame, public testing::WithParamInterface<std::tuple<TestDevice, int>> {
protected:
    // The name stays empty because the tests are named after the device and colour depth. With
    // 5,000 commands the check for complete coverage doesn't apply.
    HostileGameOnDevice() : HostileGame({"", 5'000, 80, 64, 16, 60, programVersion, std::get<int>(GetParam()), true}) {}
    DeviceAtHand device{std::get<TestDevice>(GetParam())};
};

TEST_P(HostileGameOnDevice, CostsErrorBoxesAtMost) {
    PlayAllCommands();
    // Asked again at the end, so that a game which lost its device along the way doesn't pass
    // unnoticed.
    EXPECT_TRUE(device.Draws());
}

// Each device plays once with 16 and once with 32 bits of colour, and the depth is appended to the
// device's name, as in "_16".
INSTANTIATE_TEST_SUITE_P(, HostileGameOnDevice, testing::Combine(fastDevices, testing::Values(16, 32)), [](auto& info) {
    return testing::PrintToString(std::get<TestDevice>(info.param)) + "_" + std::to_string(std::get<int>(info.param));
});

}  // namespace
