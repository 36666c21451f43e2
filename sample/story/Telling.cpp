#include "Telling.h"

#include "Strings.h"

namespace {

const Text names[figureCount] = {
    {"{name}", "{name}"},       {"Mina", "ミナ"},  {"Grandpa Tobias", "トビアスじいさん"}, {"Old Finn", "漁師のフィン"},
    {"Rosa", "パン屋のローザ"}, {"Pip", "ピップ"}, {"Mina's father", "ミナのお父さん"},    {"Biscuit", "ビスケ"},
    {"Duchess", "マダム"},
};

std::string Coded(std::string text) {
    text = ReplaceAll(text, "{name}", "\\s[" + std::to_string(heroName - S(0)) + "]");
    return ReplaceAll(ReplaceAll(text, "{", ColorCode(Stress)), "}", ColorCode(Plain));
}

// The lines that `make` gives for either language, which it is handed as a member of Text.
Script InBothLanguages(auto make) {
    return If(language, Is::Equal, English, make(&Text::english), make(&Text::japanese));
}

// The first line tells the common event "Message window" whose face to show.
Text Spoken(Figure speaker, const Text& text) {
    const int number = static_cast<int>(speaker);
    const auto heading = [&](const std::string& name) {
        return "@" + std::to_string(number + 1) + "\n\\ax[112]\\bx[112]\\>" + ColorCode(Speaker) + name +
               ColorCode(Plain) + "\\<\n";
    };
    return {heading(names[number].english) + text.english, heading(names[number].japanese) + text.japanese};
}

Text Narrated(const Text& text) {
    const std::string heading = "@0\n\\ax[16]\\bx[16]\\ay[13]";
    return {heading + text.english, heading + text.japanese};
}

Script Show(const Text& text) {
    return InBothLanguages([&](auto tongue) { return Message(Coded(text.*tongue)); });
}

Script ShowChoice(const Text& question, const std::vector<Option>& options, int cancel) {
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
    for (int index = static_cast<int>(options.size()) - 1; index >= 0; --index) {
        outcomes = If(answer, Is::Equal, index, options[index].outcome, outcomes);
    }
    return {asking, outcomes};
}

// Its lower edge lies just above the message window.
Script ShowChoiceOverMessage(const Text& question, const std::vector<Option>& options, int cancel) {
    constexpr int bottom = 322, lineHeight = 26;
    return {Set(setting::choiceX, 440), Set(setting::choiceY, bottom - lineHeight * static_cast<int>(options.size())),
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

Script Frame(Pictures picture, int width, int height, const Look& look) {
    return ShowShape(picture, "Window/Frame.png", width, height, look);
}

std::string IconCode(Icon icon) { return "\\iS[" + std::to_string(static_cast<int>(icon)) + "]"; }

std::string ColorCode(TextColor color) { return "\\c[" + std::to_string(color) + "]"; }

Script Receive(Icon icon, const std::string& english, const std::string& japanese) {
    return {Play(Cue::Found), Tell("\n{name} got " + IconCode(icon) + " {" + english + "}!",
                                   "\n{name}は " + IconCode(icon) + " {" + japanese + "} を手に入れた！")};
}

Script Join(Figure follower, int place, const Text& name) {
    const std::string heart = "\n" + IconCode(Icon::Heart);
    return {
        line::SetPartyMember{place, SheetOf(follower)}, Play(Cue::Friend),
        Tell(heart + " {" + name.english + "} comes along!", heart + " {" + name.japanese + "} がなかまになった！")};
}

Script CrossFade(int frames, const Script& changes) {
    return {line::SetTransition{.image = -1, .frames = frames}, ChangeOver(changes)};
}

EventPage Person(std::vector<Condition> when, Figure figure, int direction, Habit habit, const Script& talk) {
    MoveRouteData route{.options = MoveRouteData::WalkAnime};
    if (habit == Habit::LooksAround)
        route = Patrol({{Go::Wait, 170}, Go::FaceLeft, {Go::Wait, 70}, Go::FaceRight, {Go::Wait, 70}, Go::FaceDown});
    if (habit == Habit::Paces)
        route = Patrol({Go::MoveRight,
                        Go::MoveRight,
                        {Go::Wait, 70},
                        Go::MoveLeft,
                        Go::MoveLeft,
                        {Go::Wait, 50},
                        Go::FaceDown,
                        {Go::Wait, 60}});
    route.animSpeed = 2;
    return {.conditions = std::move(when),
            .graphicName = SheetOf(figure),
            .direction = static_cast<uint8_t>(direction),
            .route = route,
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

void AddEvent(MapData& map, std::string name, int x, int y, std::vector<EventPage> pages) {
    map.events.push_back({static_cast<int>(map.events.size()), std::move(name), x, y, std::move(pages)});
}
