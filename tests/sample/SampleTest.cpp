#include "SampleTest.h"

#include <deque>
#include <map>

#include "ArchiveWriter.h"
#include "Game_Map.h"
#include "Game_Player.h"
#include "Game_ScreenState.h"
#include "Game_Variables.h"
#include "MessageWindow.h"
#include "Passability.h"
#include "Program.h"
#include "RandomSource.h"
#include "TextInput.h"

namespace fs = std::filesystem;

namespace {

constexpr int patience = 5000;  // rounds of waiting for one thing
constexpr int tile = 2;         // half tiles
constexpr int32_t choiceUnderCursor = script::Sys(20);

const std::map<int, SDL_Scancode> arrows = {{Direction::Down, SDL_SCANCODE_DOWN},
                                            {Direction::Left, SDL_SCANCODE_LEFT},
                                            {Direction::Right, SDL_SCANCODE_RIGHT},
                                            {Direction::Up, SDL_SCANCODE_UP}};

// The stick stands for the arrows, a little askew as in any hand, and the first button for every other key.
void WorkPad(player::Pad& pad, SDL_Scancode key, bool down) {
    const auto arrow = std::ranges::find(arrows, key, [](const auto& row) { return row.second; });
    if (arrow == arrows.end()) return pad.SetButton(SDL_CONTROLLER_BUTTON_A, down);
    const auto axis = [&](int delta) { return !down ? 0 : delta == 0 ? 8'000 : delta * 30'000; };
    pad.SetAxis(SDL_CONTROLLER_AXIS_LEFTX, axis(DeltaX(arrow->first)));
    pad.SetAxis(SDL_CONTROLLER_AXIS_LEFTY, axis(DeltaY(arrow->first)));
}

void Until(const std::string& what, auto done, auto act) {
    for (int round = 0; !done(); ++round) {
        if (round == patience) throw std::runtime_error("no end of " + what);
        act();
    }
}

bool IsThreshold(int x, int y) {
    return std::ranges::any_of(gameMap.events, [&](const Game_Event& event) {
        return event.x == x && event.y == y && event.trigger == StartType::PlayerTouch;
    });
}

// The first step of the shortest way on which the player bumps into the event or comes to stand on it.
int FirstStepTo(const Game_Event& event) {
    using Position = std::pair<int, int>;
    std::map<Position, int> firstSteps = {{{gamePlayer.x, gamePlayer.y}, Direction::None}};
    for (std::deque<Position> open = {{gamePlayer.x, gamePlayer.y}}; !open.empty(); open.pop_front()) {
        const auto [x, y] = open.front();
        for (const auto& [direction, key] : arrows) {
            const Position next{x + tile * DeltaX(direction), y + tile * DeltaY(direction)};
            const int first = firstSteps[{x, y}] == Direction::None ? direction : firstSteps[{x, y}];
            if (next == Position{event.x, event.y}) return first;
            if (!IsCharacterPassable(gamePlayer, x, y, direction) || IsThreshold(next.first, next.second)) continue;
            if (firstSteps.emplace(next, first).second) open.push_back(next);
        }
    }
    return Direction::None;
}

}  // namespace

void SampleTest::CopyGame(const fs::path& to) {
    fs::create_directories(to);
    fs::copy(SAMPLE_GAME "/Data", to / "Data", fs::copy_options::recursive);
}

void SampleTest::PackGame(const fs::path& to) {
    packer::ArchiveWriter archive;
    for (const auto& entry : fs::recursive_directory_iterator(SAMPLE_GAME "/Data")) {
        if (!entry.is_regular_file()) continue;
        const std::string bytes = Read(entry);
        const bool compressed = bytes.size() < 20'000;  // the writer is slow
        archive.Add(fs::relative(entry, SAMPLE_GAME "/Data"), {bytes.begin(), bytes.end()}, compressed, compressed);
    }
    Write(to / "Data.vorn", archive.Write());
}

void SampleTest::StartGame(const fs::path& gameFolder) {
    if (!StartProgram("Z:" + gameFolder.string() + "/", {.testPlay = true})) throw std::runtime_error("no start");
    KeepErrors();
    SetRandomSeed(1);
    ReadOn();
}

void SampleTest::Step(int frames) {
    while (frames-- > 0) {
        gameSystem.drawRate = framesPlayed % drawEvery == 0;
        if (!RunFrame()) throw std::runtime_error("the program has ended");
        ++framesPlayed;
        if (afterFrame) afterFrame();
    }
}

void SampleTest::Tap(SDL_Scancode key) {
    for (const bool down : {true, false}) {
        pad ? WorkPad(*pad, key, down) : SetKey(key, down);
        Step();
    }
}

TestPicture SampleTest::Look() {
    const int before = std::exchange(drawEvery, 1);
    Step(3);
    drawEvery = before;
    return TakePicture();
}

bool SampleTest::IsChoosing() { return ReadVariable(choiceUnderCursor) >= 0; }

bool SampleTest::IsFree() {
    return gameMap.Loaded() && mainInterpreter.IsIdle() && ReadVariable(chapter) != AtTheTitle;
}

void SampleTest::ReadOn(const std::string& words) {
    const auto found = [&] {
        return !words.empty() && screenState.windows.message.text.find(words) != std::string::npos;
    };
    const auto waits = [] { return screenState.windows.message.open && messageWindow.cursorShown; };
    Step(2);
    Until(
        "reading", [&] { return IsFree() || IsChoosing() || IsTextInputOpen() || (waits() && found()); },
        [&] { waits() ? Tap(SDL_SCANCODE_Z) : Step(); });
}

void SampleTest::Pick(int choice) {
    Step(10);
    Until(
        "choosing", [&] { return ReadVariable(choiceUnderCursor) == choice; }, [&] { Tap(SDL_SCANCODE_DOWN); });
    Tap(SDL_SCANCODE_RETURN);
}

void SampleTest::TypeName(const char* name) {
    Step(2);
    player::Type(name);
    Step(2);
}

bool SampleTest::Approach(const std::string& name) {
    const auto event =
        std::ranges::find(gameMap.events, name, [](const Game_Event& each) { return each.eventData.name; });
    if (event == gameMap.events.end()) return false;
    bool lost = false;
    Until(
        "the way to " + name, [&] { return lost || !IsFree(); },
        [&] {
            if (gamePlayer.moving) return Step();
            const int direction = FirstStepTo(*event);
            lost = direction == Direction::None;
            if (lost) return;
            const bool beside = std::abs(event->x - gamePlayer.x) + std::abs(event->y - gamePlayer.y) == tile;
            const bool faces = beside && gamePlayer.direction == direction && event->trigger == StartType::ActionKey;
            Tap(faces ? SDL_SCANCODE_Z : arrows.at(direction));
        });
    return !lost;
}

void SampleTest::Visit(const std::string& name, const std::string& words) {
    if (!Approach(name)) throw std::runtime_error("no way to " + name);
    ReadOn(words);
}

void SampleTest::PlayStory(Language tongue, Guide choice, const std::function<void(const std::string&)>& look) {
    const auto words = [&](const char* english, const char* japanese) {
        return tongue == English ? english : japanese;
    };
    if (tongue == Japanese) Pick(2);
    ReadOn();
    look("title");
    Pick(0);
    ReadOn();
    Pick(pad ? 0 : 1);
    if (!pad) {
        ReadOn();
        TypeName(words("Ash", "あかり"));
        Tap(SDL_SCANCODE_RETURN);
    }
    ReadOn();
    Visit("Village sign", words("welcomes", "ようこそ"));
    look("sign");
    ReadOn();
    Visit("Rosa");
    Pick(0);
    ReadOn();

    Visit("Keeper's door");
    Visit("Tobias");
    Visit("Chest", words("cherry tree", "さくらの木"));
    look("chest");
    ReadOn();
    for (const char* name : {"Door", "Biscuit", "Finn", "Biscuit", "Pip"}) Visit(name);
    Step(40);
    look("night");

    Visit("East road");
    Visit("Lighthouse door", words("key turns", "まわった"));
    look("cape");
    ReadOn();
    look("kittens");
    Pick(choice == GreatLamp ? 0 : 1);
    ReadOn(words("A sail", "帆が見える"));
    look("homecoming");
    ReadOn();
    Visit("Captain");
}
