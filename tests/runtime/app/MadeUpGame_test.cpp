// Made-up games that save in the midst of things: the loaded game must go on like the one that was saved. A game that
// doesn't is cut down to what still shows it, and told. MADE_UP_GAMES=1000 MADE_UP_SEED=7 in the environment plays that
// many, from that seed on.
#include <cstdlib>
#include <functional>
#include <map>
#include <utility>

#include "CharacterSave.h"
#include "ErrorReport.h"
#include "Game_SaveSnapshot.h"
#include "MapSave.h"
#include "PictureSave.h"
#include "Program.h"
#include "ProgramTest.h"
#include "QzBaseImage.h"
#include "QzGraph.h"
#include "QzGraphics.h"
#include "RandomSource.h"
#include "SaveDataStream.h"
#include "SaveGame.h"
#include "ScreenMetrics.h"
#include "ScriptFlow.h"
#include "ScriptMap.h"
#include "ScriptPicture.h"
#include "ScriptVariable.h"
#include "SoundManager.h"
#include "Strings.h"
#include "Transition.h"
#include "UsualScripts.h"
#include "WaveFiles.h"
#include "testing.h"

namespace {

using namespace script;

int FromEnvironment(const char* name, int usual) {
    const char* chosen = std::getenv(name);
    return chosen ? std::atoi(chosen) : usual;
}

std::string Told(const MoveRouteData& route) {
    std::string text = FormatText("{type %d, flags %d", static_cast<int>(route.moveType), route.flags);
    for (const MoveRouteStep& step : route.steps) {
        text += ", step " + std::to_string(step.code) + testing::PrintToString(step.arguments);
    }
    return text + "}";
}

// The lines as script::line would have them, without arguments that are 0 or empty.
std::string Told(const EventCommandList& script) {
    using Kind = CommandLayout::Kind;
    std::string text;
    for (const EventCommand& line : script) {
        std::string arguments;
        auto number = line.numbers.begin();
        auto words = line.texts.begin();
        const auto add = [&](std::string_view name, const auto& value) {
            arguments += (arguments.empty() ? "." : ", .") + std::string(name) + " = " + testing::PrintToString(value);
        };
        for (const auto& [kind, name] : CommandLayouts()[line.row].arguments) {
            if (kind == Kind::Route) add(name, Told(line.route));
            if (kind == Kind::Numbers) add(name, std::vector(number, line.numbers.end()));
            if (kind == Kind::Texts) add(name, std::vector(words, line.texts.end()));
            if ((kind == Kind::Number || kind == Kind::Value) && *number++ != 0) add(name, number[-1]);
            if (kind == Kind::Text && !words++->empty()) add(name, words[-1]);
        }
        text += std::string(4 * (line.indent + 1), ' ') + std::string(CommandLayouts()[line.row].name) + "{" +
                arguments + "}\n";
    }
    return text;
}

using Bytes = std::vector<uint8_t>;

Bytes Stored(const auto& write) {
    SaveDataStream stream = SaveDataStream::Writer();
    write(stream);
    return stream.TakeBytes();
}

// What a game shows, plays and holds after a frame.
using Moment = std::map<std::string, Bytes>;

std::string NamePartsThatDiffer(const Moment& one, const Moment& other) {
    std::string names;
    for (const auto& [name, bytes] : one) {
        if (other.contains(name) && other.at(name) != bytes) names += " " + name;
    }
    return names;
}

// Only its hash: hundreds of screens are compared.
Bytes Screen() {
    qz::BaseImage image;
    qz::CreateBaseImageXRGB8(ScreenWidth(), ScreenHeight(), image);
    qz::CopyDrawTargetToBaseImage(0, 0, image.width, image.height, image, 0, 0);
    const std::string_view pixels(reinterpret_cast<const char*>(image.Row(0)), image.Row(image.height) - image.Row(0));
    const size_t hash = std::hash<std::string_view>()(pixels);
    return {reinterpret_cast<const uint8_t*>(&hash), reinterpret_cast<const uint8_t*>(&hash + 1)};
}

Bytes Playing(SoundType type) {
    const SoundTrack& track = soundManager.Track(type);
    const std::string file = ReadStringVariable(SysS(type == SoundType::Bgm ? 33 : 34));
    if (file.empty()) return {};
    const std::string told = FormatText("%s at %d percent, tempo %d", file.c_str(), track.volume, track.tempo);
    return {told.begin(), told.end()};
}

// A transition ends with a load, since the screen that it fades away isn't saved.
bool Fades() { return screenState.transition.prepared || screenState.transition.active; }

// A loaded game shows its message and its choice anew.
bool AsksThePlayer() {
    const auto asks = [](const Game_Interpreter& interpreter) { return interpreter.Waits() == WaitKind::Window; };
    const auto anyAsks = [&](const auto& event) { return std::ranges::any_of(event.interpreters, asks); };
    return asks(mainInterpreter) || std::ranges::any_of(gameMap.events, anyAsks) ||
           std::ranges::any_of(gameMap.parallelCommonEvents, anyAsks);
}

Moment Now() {
    Game_SaveSnapshot game;
    game.system.playSeconds = 0;  // it is saved without its milliseconds
    // What is told of a track below is what counts.
    game.system.bgmFileParams = game.system.bgsFileParams = {};
    for (const auto& picture : game.pictures.pictureRecords) {
        if (picture->erased && picture->isString) *picture->textObject = {};  // it will never be seen again
    }
    Moment now{
        {"music", Playing(SoundType::Bgm)},
        {"ambience", Playing(SoundType::Bgs)},
        {"map", Stored([&](auto& stream) { WriteMapSave(stream, game.map, true); })},
        {"settings", Stored([&](auto& stream) { WriteSystemSave(stream, game.system); })},
        {"variables", Stored([&](auto& stream) { Fields(stream, game.variables); })},
        {"party", Stored([&](auto& stream) { WritePartySave(stream, game.player); })},
        {"pictures", Stored([&](auto& stream) { WritePictureListSave(stream, game.pictures); })},
        {"database", Stored([&](auto& stream) { Fields(stream, game.database); })},
        {"main event", Stored([&](auto& stream) { Fields(stream, game.interpreter); })},
    };
    if (!Fades()) now["screen"] = Screen();
    for (Game_Event& event : game.map.events) {
        now["event " + std::to_string(event.id)] = Stored([&](auto& stream) { CharacterFields(stream, event); });
    }
    return now;
}

class MadeUpGameTest : public ProgramTest {
protected:
    static constexpr int autosave = 1, calledEvent = 2, eventsOfAMap = 5;
    static constexpr int framesUntilSave = 300, framesAfterwards = 60;
    static constexpr const char *save = "Made.sav", *loaded = "Loaded.sav";

    void WriteMedia() {
        WritePicture("Data/Sky.png",
                     PaintPicture(320, 256, [](int x, int y) { return 0xFF2040C0 + x / 2 + (y << 8); }));
        WritePicture("Data/Chips.png", PaintPicture(256, 32, [](int x, int) { return 0xFF802020 + x; }));
        Write("Data/Song.wav", wave::File(wave::Ramp(0, 8000)));
        Write("Data/Rain.wav", wave::File(wave::Ramp(0, 800)));
    }

    void MakeUp(unsigned seed);
    void MakeUpSettings(Chance& chance);
    void MakeUpMap(int map, UsualScripts& author);
    void MakeUpCommonEvents(UsualScripts& author);
    void MakeUpKeys(Chance& chance);

    // False once the game has ended or shown an error box, as a loop without a wait does.
    bool PlayFrame(int frame) {
        if (held != keys[frame]) {
            if (held != SDL_SCANCODE_UNKNOWN) SetKey(held, false);
            if (keys[frame] != SDL_SCANCODE_UNKNOWN) SetKey(keys[frame], true);
            held = keys[frame];
        }
        SetRandomSeed(frame);  // it isn't saved
        // Never late, so that each frame is drawn.
        win::testing::SetClock(frame * 1000 / (game.basic.frameRate + 1));
        return Frames(1) && TakeErrors().empty();
    }

    // What comes of the frames from this one on. False from `see` ends it.
    void Film(int from, const std::function<bool(Moment)>& see) {
        for (int frame = from; see(Now()) && frame < from + framesAfterwards && PlayFrame(frame + 1);) ++frame;
    }

    std::string FindDifference();
    void CutDown();
    std::string Tell() const;
    std::vector<EventCommandList*> Scripts();

    const GameData plain = game;
    std::vector<SDL_Scancode> keys;  // the one that is held in each frame
    SDL_Scancode held = SDL_SCANCODE_UNKNOWN;
    int saves = 0;
};

void MadeUpGameTest::MakeUpKeys(Chance& chance) {
    constexpr int longestHold = 25;
    keys.clear();
    while (keys.size() <= framesUntilSave + framesAfterwards) {
        keys.insert(keys.end(), chance.Between(1, 20), SDL_SCANCODE_UNKNOWN);
        const SDL_Scancode key = chance.OneOf({SDL_SCANCODE_Z, SDL_SCANCODE_RETURN, SDL_SCANCODE_X, SDL_SCANCODE_UP,
                                               SDL_SCANCODE_DOWN, SDL_SCANCODE_LEFT, SDL_SCANCODE_RIGHT});
        keys.insert(keys.end(), chance.Between(1, longestHold), key);
    }
}

void MadeUpGameTest::MakeUpSettings(Chance& chance) {
    game.basic.screenWidth = 320;
    game.basic.screenHeight = 256;
    game.basic.wholeTileSteps = chance.OneIn(2);
    game.basic.moveDirections = chance.OneOf({4, 8});
    game.basic.tallBodies = chance.OneIn(4);
    game.basic.characterDirections = chance.OneOf({4, 4, 8});
    game.basic.patternCount = chance.OneOf({3, 3, 5});
    game.basic.loopingAnimation = chance.OneIn(4);
    game.basic.version = chance.OneOf({320, 320, 320, 310, 225, 210});
    game.basic.frameRate = chance.OneOf({60, 60, 30});
    game.tilesets.push_back({.imageNames = {"Chips.png"}});
    game.changeable.types = {{"Bag", {{"Count", 0}, {"Label", ""}}, {}}};
    for (const char* name : {"Song.wav", "Rain.wav"}) {
        for (const int type : {systemType::bgm, systemType::bgs, systemType::se}) game.AddSystemRow(type, {name});
        for (const int type : {systemType::transitions, systemType::panoramas}) game.AddSystemRow(type, {"Sky.png"});
    }
}

void MadeUpGameTest::MakeUpMap(int map, UsualScripts& author) {
    auto& cells = game.system.types[systemType::maps].rows[map].cells;
    cells[1] = author.Between(-2, 1);  // its music
    cells[2] = author.Between(-2, 1);
    cells[3] = author.OneOf({0, 0, 1, 2, 3});  // it loops
    cells[4] = author.Between(-1, 1);          // its panorama
    for (int id = 0; id < eventsOfAMap; ++id) {
        const bool parallel = id == 0;
        AddEvent(map, author.Between(0, 19), author.Between(0, 14),
                 parallel ? StartType::Parallel
                          : author.OneOf({StartType::ActionKey, StartType::PlayerTouch, StartType::EventTouch}),
                 parallel ? Script{author.Background(5), Wait(1000)} : author.Scene(2));
        std::vector<EventPage>& pages = game.maps[map].events[id].pages;
        pages[0].route = author.Patrol();
        if (author.OneIn(2)) pages.push_back(pages[0]);
        pages.back().conditions = {{V(UsualScripts::firstSwitch + id), Comparison::Equal, author.Between(0, 1)}};
    }
}

void MadeUpGameTest::MakeUpCommonEvents(UsualScripts& author) {
    // A transition isn't saved, and neither is chance: it is the same now for the rest of the frame.
    const Script saves{line::EndTransition{}, line::Save{.file = save}, Set(Sys(106), 1)};
    const bool savesOnMap = author.OneIn(4), savesBeside = savesOnMap || author.OneIn(2);
    // It waits for the end of messages and choices, which a loaded game shows anew.
    const Script untilSilent = Loop({If(Sys(12), Is::Equal, 0, If(Sys(20), Is::Equal, -1, Break())), Wait(1)});
    game.commonEvents.push_back({"Autosave", CommonEventTrigger::Parallel});
    if (savesBeside) {
        const Script script{Wait(author.Between(1, 150)), Repeat(9, {untilSilent, saves, author.Command(), Wait(7)}),
                            author.Background(5), Wait(1000)};
        if (savesOnMap) {
            for (int map = 0; map < 2; ++map) AddEvent(map, 3, 3, StartType::Parallel, script);
        } else {
            game.commonEvents[autosave].commands = script;
        }
    }
    game.commonEvents.push_back(
        {.name = "Called",
         .commands = Script{Add(CSelf(0), 2), Append(CSelf(5), "!"), ShowText(4, "\\cself[5]", {.x = CSelf(1)}),
                            Wait(CSelf(0)), Return(CSelf(0))}});
    AddOpening({line::SetPartyMember{2, "Hero.png"}, author.Scene(author.Between(0, 8)),
                savesBeside ? Script() : Script{untilSilent, saves}, author.Scene(8)});
    game.commonEvents.push_back(
        {"Parallel", CommonEventTrigger::Parallel, {}, Script{author.Background(8), Wait(author.OneOf({1, 1000}))}});
    game.commonEvents.push_back({"Display", CommonEventTrigger::Parallel, {}, author.Display()});
}

void MadeUpGameTest::MakeUp(unsigned seed) {
    UsualScripts author(seed, calledEvent);
    game = plain;
    MakeUpSettings(author);
    for (int map = 0; map < 2; ++map) MakeUpMap(map, author);
    MakeUpCommonEvents(author);
    MakeUpKeys(author);
}

std::vector<EventCommandList*> MadeUpGameTest::Scripts() {
    std::vector<EventCommandList*> scripts;
    for (size_t event = autosave + 1; event < game.commonEvents.size(); ++event)
        scripts.push_back(&game.commonEvents[event].commands);
    for (MapData& map : game.maps) {
        for (MapEventData& event : map.events) {
            for (EventPage& page : event.pages) scripts.push_back(&page.commands);
        }
    }
    return scripts;
}

// "" when the loaded game goes on like the one that was saved, or when none was.
std::string MadeUpGameTest::FindDifference() {
    std::filesystem::remove(save);
    WriteGame();
    EXPECT_TRUE(Start());
    held = SDL_SCANCODE_UNKNOWN;
    int savedIn = 0;
    const auto hasSaved = [&] {  // at a moment that a save holds, and without a press, which a load keeps from the game
        const bool pressed = savedIn > 0 && keys[savedIn] != keys[savedIn - 1];
        if (pressed || Fades() || AsksThePlayer()) std::filesystem::remove(save);
        return SaveExists(save);
    };
    while (savedIn < framesUntilSave && PlayFrame(savedIn) && !hasSaved()) ++savedIn;
    if (!SaveExists(save)) return EndProgram(), "";
    ++saves;
    std::filesystem::rename(save, loaded);
    std::vector<Moment> played;
    Film(savedIn, [&](Moment now) { return played.push_back(std::move(now)), true; });

    // The player presses the same keys again, and the press that the saved game was in the midst of too.
    if (savedIn % 2 == 0) {
        EndProgram();
        EXPECT_TRUE(Start());
        held = SDL_SCANCODE_UNKNOWN;
    }
    for (int frame = std::max(savedIn - 30, 0); frame < savedIn; ++frame) PlayFrame(frame);
    EndTransition();  // one that runs now would go on over the loaded game
    RequestLoad(loaded);
    PlayFrame(savedIn);
    size_t frame = 0;
    std::string parts;
    Film(savedIn, [&](const Moment& now) {
        parts = frame == played.size() ? " it goes on" : NamePartsThatDiffer(played[frame++], now);
        return parts.empty();
    });
    EndProgram();
    if (parts.empty() && frame < played.size()) parts = " it ends";
    return parts.empty() ? "" : FormatText("%d frames after the save:", static_cast<int>(frame - 1)) + parts;
}

// Leaves out what the difference doesn't need: whole scripts first, then smaller and smaller parts.
void MadeUpGameTest::CutDown() {
    for (EventCommandList* script : Scripts()) {
        for (int part = script->size(); part > 0; part /= 2) {
            for (int first = 0; first < script->size();) {
                const EventCommandList whole = *script;
                for (int end = std::min(first + part, whole.size()); end <= whole.size(); ++end) {
                    std::vector<EventCommand> lines(whole.begin(), whole.begin() + first);
                    lines.insert(lines.end(), whole.begin() + end, whole.end());
                    const auto shorter = EventCommandList::Decode(lines);
                    if (!std::holds_alternative<EventCommandList>(shorter)) continue;  // a block's end is further on
                    *script = std::get<EventCommandList>(shorter);
                    break;
                }
                if (script->size() < whole.size() && !FindDifference().empty()) continue;
                *script = whole;
                first += part;
            }
        }
    }
}

std::string MadeUpGameTest::Tell() const {
    std::string text;
    for (const CommonEventData& event : game.commonEvents) {
        if (!event.commands.empty()) text += event.name + ":\n" + Told(event.commands);
    }
    for (int map = 0; map < std::ssize(game.maps); ++map) {
        for (const MapEventData& event : game.maps[map].events) {
            for (const EventPage& page : event.pages) {
                if (page.commands.empty()) continue;
                text +=
                    FormatText("Map %d, event %d, started by %d:\n", map, event.id, static_cast<int>(page.startType)) +
                    Told(page.commands);
            }
        }
    }
    return text;
}

TEST_F(MadeUpGameTest, GoesOnAfterALoadAsIfItHadNeverStopped) {
    WriteMedia();
    const int first = FromEnvironment("MADE_UP_SEED", 46), games = FromEnvironment("MADE_UP_GAMES", 4);
    for (int seed = first; seed < first + games; ++seed) {
        MakeUp(seed);
        const std::string difference = FindDifference();
        if (difference.empty()) continue;
        CutDown();
        ADD_FAILURE() << "Game " << seed << " differs " << difference << "\n" << Tell();
    }
    EXPECT_GE(saves, games / 2);
}

}  // namespace
