/*
 * Turns lines in English and Japanese into the commands of an event, and builds the pages, routes
 * and events that carry them. Spoken text gets a face number and a name, narrated text a height in
 * the window. Both then pass through Coded, which turns braces into control codes, and
 * InBothLanguages, which puts either version into the script and lets the game pick one as it
 * runs. A choice leaves its result in the variable answer, and the outcome is run from there.
 * AddEvent numbers the events of a map in the order of adding, and scripts elsewhere rely on those
 * numbers.
 */
#include "Telling.h"

#include <algorithm>

#include "Strings.h"

namespace {

constexpr int linesInWindow = 4, lineHeight = 26;

const RouteStep rest{Go::Wait, 70};

// Spoken uses the number of a Figure as the index, so the order must be that of the enum. The
// first entry stays {name} until Coded puts in the code for the player's name.
const Text names[figureCount] = {
    {"{name}", "{name}"},       {"Mina", "ミナ"},  {"Grandpa Tobias", "トビアスじいさん"}, {"Old Finn", "漁師のフィン"},
    {"Rosa", "パン屋のローザ"}, {"Pip", "ピップ"}, {"Mina's father", "ミナのお父さん"},    {"Biscuit", "ビスケ"},
    {"Duchess", "マダム"},
};

std::string Coded(std::string text) {
    // The name goes first, or the next step would take its braces for stressed text. "{name}, the
    // {chest}" becomes "\s[0], the \c[1]chest\c[0]". Stressed parts can't be nested: the first
    // closing brace goes back to the plain colour.
    text = ReplaceAll(text, "{name}", "\\s[" + std::to_string(heroName - S(0)) + "]");
    return ReplaceAll(ReplaceAll(text, "{", ColorCode(Stress)), "}", ColorCode(Plain));
}

// The lines that `make` gives for either language, which it is handed as a member of Text.
Script InBothLanguages(auto make) {
    // make runs twice while the script is built, and both results go into it. The choice between
    // them falls in the game, so one script serves both languages.
    return If(language, Is::Equal, English, make(&Text::english), make(&Text::japanese));
}

// The first line tells the common event "Message window" whose face to show.
Text Spoken(Figure speaker, const Text& text) {
    const int number = static_cast<int>(speaker);
    // The number after @ is one more than the figure's, because 0 means that nobody speaks.
    // MessageWindow reads it through setting::face.
    const auto heading = [&](const std::string& name) {
        return "@" + std::to_string(number + 1) + "\n\\ax[112]\\bx[112]\\>" + ColorCode(Speaker) + name +
               ColorCode(Plain) + "\\<\n";
    };
    return {heading(names[number].english) + text.english, heading(names[number].japanese) + text.japanese};
}

// Half way down the window.
Text Narrated(const Text& text) {
    const auto placed = [](const std::string& lines) {
        // Half of the unused lines go above the text. One line starts at 3 * 26 / 2 - 2 = 37, two
        // lines at 24, three at 11 and four at -2. More than four don't fit the reckoning.
        const int top = (linesInWindow - 1 - static_cast<int>(std::ranges::count(lines, '\n'))) * lineHeight / 2 - 2;
        return "@0\n\\ax[12]\\bx[12]\\ay[" + std::to_string(top) + "]" + lines;
    };
    return {placed(text.english), placed(text.japanese)};
}

Script Show(const Text& text) {
    return InBothLanguages([&](auto tongue) { return Message(Coded(text.*tongue)); });
}

Script ShowChoice(const Text& question, const std::vector<Option>& options, int cancel) {
    // The cases of the choice only note the index in answer. The outcomes follow once, outside the
    // two languages; inside, each would be in the script twice.
    const Script asking = InBothLanguages([&](auto tongue) {
        std::vector<std::string> labels;
        Script cases;
        for (int index = 0; const Option& option : options) {
            labels.push_back(Coded(option.label.*tongue));
            cases += Case(index, Set(answer, index));
            ++index;
        }
        const Script choice = Choice(labels, cases, {.cancel = cancel});
        return (question.*tongue).empty() ? choice : Script{Message(Coded(question.*tongue)), choice};
    });
    Script outcomes;
    // Built from the last option back, so that each check becomes the else of the one before it.
    // Only one outcome can run, even if it asks a question of its own and so changes answer.
    for (int index = static_cast<int>(options.size()) - 1; index >= 0; --index) {
        outcomes = If(answer, Is::Equal, index, options[index].outcome, outcomes);
    }
    return {asking, outcomes};
}

// Its lower edge lies just above the message window.
Script ShowChoiceOverMessage(const Text& question, const std::vector<Option>& options, int cancel) {
    constexpr int bottom = 314;
    // More options start higher, so that the lower edge stays put: two start at 314 - 52 = 262,
    // three at 236.
    return {Set(setting::choiceX, 420), Set(setting::choiceY, bottom - lineHeight * static_cast<int>(options.size())),
            ShowChoice(question, options, cancel)};
}

EventPage Still(std::vector<Condition> when, StartType start, const Script& script) {
    return {.conditions = std::move(when), .shadow = noShadow, .startType = start, .commands = script};
}

}  // namespace

Script Say(Figure speaker, const std::string& english, const std::string& japanese) {
    return Show(Spoken(speaker, {english, japanese}));
}

Script Tell(const std::string& english, const std::string& japanese) { return Show(Narrated({english, japanese})); }

Script Choose(const std::vector<Option>& options, int cancel) { return ShowChoice({}, options, cancel); }

Script Ask(Figure speaker, const Text& question, const std::vector<Option>& options, int cancel) {
    return ShowChoiceOverMessage(Spoken(speaker, question), options, cancel);
}

Script Ask(const Text& question, const std::vector<Option>& options, int cancel) {
    return ShowChoiceOverMessage(Narrated(question), options, cancel);
}

Script Write(Pictures picture, const Text& text, const Look& look) {
    return InBothLanguages([&](auto tongue) { return ShowText(picture, Coded(text.*tongue), look); });
}

Script ShowTranslated(Pictures picture, const Text& file, const Look& look) {
    return InBothLanguages([&](auto tongue) { return ShowImage(picture, file.*tongue, look); });
}

Script Frame(Pictures picture, int width, int height, const Look& look) {
    return ShowShape(picture, "Window/Frame.png", width, height, look);
}

std::string IconCode(Icon icon) { return "\\iS[" + std::to_string(static_cast<int>(icon)) + "]"; }

std::string ColorCode(TextColor color) { return "\\c[" + std::to_string(color) + "]"; }

Script Receive(Icon icon, const std::string& english, const std::string& japanese) {
    return {Play(Cue::Found), Tell("{name} got " + IconCode(icon) + " {" + english + "}!",
                                   "{name}は " + IconCode(icon) + " {" + japanese + "} を手に入れた！")};
}

Script Welcome(const Text& follower) {
    const std::string heart = IconCode(Icon::Heart);
    return {Play(Cue::Friend), Tell(heart + " {" + follower.english + "} comes along!",
                                    heart + " {" + follower.japanese + "} がなかまになった！")};
}

Script CrossFade(int frames, const Script& changes) {
    // Where GoTo names a transition picture, this gives -1 and sets the length instead. What is in
    // changes happens together, in the order given.
    return {line::SetTransition{.image = -1, .frames = frames}, ChangeOver(changes)};
}

MoveRouteData Stands() { return {.options = MoveRouteData::WalkAnime}; }

MoveRouteData LooksAround() { return Patrol({rest, rest, Go::FaceLeft, rest, Go::FaceRight, rest, Go::FaceDown}); }

MoveRouteData Paces(int left, int right, int y) {
    MoveRouteData route = Patrol({Go::FaceDown, rest});
    // Added to the flags that Patrol has set, not put in their place.
    route.flags |= MoveRouteData::SkipBlocked;
    for (const int x : {right, left}) {
        // One step for each tile between the ends: from 3 to 7 that is four steps towards 7, a
        // rest, four steps towards 3 and a rest. left must not be greater than right, since the
        // difference is used as a count.
        route.steps.insert(route.steps.end(), right - left, RouteStep{Go::ApproachPosition, x, y});
        route.steps.push_back(rest);
    }
    return route;
}

EventPage Person(std::vector<Condition> when, Figure figure, int direction, MoveRouteData habit, const Script& talk) {
    // habit is a copy, so the caller's route keeps its own speed.
    habit.animSpeed = 2;
    return {.conditions = std::move(when),
            .graphicName = SheetOf(figure),
            .direction = static_cast<uint8_t>(direction),
            .route = habit,
            .commands = talk};
}

EventPage Thing(std::vector<Condition> when, std::string sheet, const Script& look) {
    EventPage page = Still(std::move(when), StartType::ActionKey, look);
    page.graphicName = std::move(sheet);
    return page;
}

EventPage Threshold(std::vector<Condition> when, const Script& step) {
    return Still(std::move(when), StartType::PlayerTouch, step);
}

EventPage Flier(std::string sheet, int speed, int wingSpeed, RouteSteps round) {
    // Fliers are there in every chapter but GoToTheCape, when it is night, and looking at one does
    // nothing.
    EventPage page = Thing({{chapter, Is::NotEqual, GoToTheCape}}, std::move(sheet), {});
    page.route = Patrol(round);
    page.route.moveSpeed = static_cast<uint8_t>(speed);
    page.route.animSpeed = static_cast<uint8_t>(wingSpeed);
    page.route.options |= MoveRouteData::StepAnime | MoveRouteData::Through | MoveRouteData::AbovePriority;
    return page;
}

void AddEvent(MapData& map, std::string name, int x, int y, std::vector<EventPage> pages) {
    // The number is the count of events before this one is added, so the first gets 0. minaEvent
    // and keeperEvent rest on that; an event added ahead of theirs would shift them.
    map.events.push_back({static_cast<int>(map.events.size()), std::move(name), x, y, std::move(pages)});
}
