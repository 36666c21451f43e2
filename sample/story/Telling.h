#pragma once

#include <string>
#include <vector>

#include "Figures.h"
#include "GameData.h"
#include "ScriptMap.h"
#include "ScriptMessage.h"
#include "ScriptPicture.h"
#include "ScriptScreen.h"
#include "ScriptSound.h"
#include "ScriptVariable.h"
#include "Sounds.h"
#include "State.h"
#include "Trinkets.h"

// The words in which the story is told. Each stands for a line or a few of a script.

using namespace script;
using enum Figure;

inline constexpr int additive = 1;  // a blend

struct Text {
    std::string english, japanese;
};

// A message, with the speaker's face and name or without. It has room for three lines. Both texts may call the player
// {name}, and may stress words {like this}.
Script Say(Figure speaker, const std::string& english, const std::string& japanese);
Script Tell(const std::string& english, const std::string& japanese);

struct Option {
    Text label;
    Script outcome;
};
// Cancelling chooses the option `cancel`, or does nothing.
Script Choose(const std::vector<Option>& options, int cancel = -1);
// The same under a message, which stays on the screen.
Script Ask(Figure speaker, const Text& question, const std::vector<Option>& options, int cancel = -1);
Script Ask(const Text& question, const std::vector<Option>& options, int cancel = -1);

Script Write(Pictures picture, const Text& text, const Look& look);
Script ShowTranslated(Pictures picture, const Text& file, const Look& look);
Script Frame(Pictures picture, int width, int height, const Look& look);

std::string IconCode(Icon icon);
std::string ColorCode(TextColor color);

Script Receive(Icon icon, const std::string& english, const std::string& japanese);
Script Welcome(const Text& follower);

inline Script Play(Music music, int fade = 0) { return Play(SoundType::Bgm, static_cast<int>(music), fade); }
inline Script Play(Ambience ambience, int fade = 0) { return Play(SoundType::Bgs, static_cast<int>(ambience), fade); }
inline Script Play(Cue cue) { return Play(SoundType::Se, static_cast<int>(cue)); }

inline Script Hop(int character) { return Walk(character, {{Go::Jump, 0, 0}}); }
// Hides the changes behind a cross-fade of so many frames.
Script CrossFade(int frames, const Script& changes);

inline Condition From(Chapter first) { return {chapter, Is::GreaterOrEqual, first}; }

// What people do while nobody speaks to them. One who paces keeps to the tiles from `left` to `right` of a row.
MoveRouteData Stands();
MoveRouteData LooksAround();
MoveRouteData Paces(int left, int right, int y);

// Pages. The last one whose conditions hold is the active one.
EventPage Person(std::vector<Condition> when, Figure figure, int direction, MoveRouteData habit, const Script& talk);
EventPage Thing(std::vector<Condition> when, std::string sheet,
                const Script& look);                                             // without a sheet, part of the map
EventPage Flier(std::string sheet, int speed, int wingSpeed, RouteSteps round);  // by day, over all that is in its way
EventPage Threshold(std::vector<Condition> when, const Script& step);
inline EventPage Gone(std::vector<Condition> when) { return Thing(std::move(when), "", {}); }

// Gives the event the map's next id.
void AddEvent(MapData& map, std::string name, int x, int y, std::vector<EventPage> pages);
