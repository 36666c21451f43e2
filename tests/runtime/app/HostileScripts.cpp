/*
 * Makes up random commands, texts, numbers and move routes, some plausible and some far out of
 * range. Command picks a layout and Line fills its arguments through Number and Text; commands
 * that open a block get bodies from Lines, which calls Command again one level deeper. Line also
 * sets hostility_, which the number and text makers read until the next Line changes it. The
 * scripts depend on the order of the random draws, so adding or moving a draw changes the games
 * that a seed stands for.
 */
#include "HostileScripts.h"

#include <algorithm>
#include <climits>
#include <map>

#include "ScriptFlow.h"
#include "ScriptVariable.h"
#include "Strings.h"

using namespace script;
using Code = EventCommandCode;

namespace {

// What makes sense for an argument, by "Command.argument" or its name alone. The first row that fits counts.
struct Sense {
    // Each name has a space on both sides, the first and last included, because Lists searches for
    // the name with its spaces.
    std::string_view names;
    int least, most;  // the wrong way round: a variable's ID
};
// Order decides: PictureEffect.target comes before the plain target, so that one argument gets 0
// to 3 while the target of other commands gets a variable's ID. The last row must stay last, since
// SenseOf falls back on it.
constexpr Sense senses[] = {
    {" wait relative halfTiles on mapLinked tiled hold frozen all ", 0, 1},
    {" Picture.operation comparison anchor question place ", 0, 6},
    {" PictureEffect.target ", 0, 3},
    {" Sound.type map database ", 0, 2},
    {" target resultTo source FillVariables.first ", 1, 0},
    {" Calculate.operation blur x y width height speed direction item ", 0, 15},
    {" kind ", 0, 27},
    {" tileId ", 0, 40},
    {" character event ", -4, 4},
    {" first picture p1 ", -2, 5},
    {" last ", 0, 6},
    {" row image patterns ", -1, 2},
    {" pattern divX divY ", 1, 3},
    {" zoomX zoomY opacity red green blue volume tempo hue p3 corners ", 0, 255},
    {" angle options flags ", 0, 2047},
    {" all others ", 0, 3},
};

// The added spaces keep a name from matching inside a longer one: "x" isn't found in "divX", nor
// "pattern" in "patterns".
bool Lists(std::string_view names, std::string_view name) {
    return names.find(" " + std::string(name) + " ") != names.npos;
}

const Sense& SenseOf(std::string_view command, std::string_view argument) {
    static std::map<std::pair<const char*, const char*>, const Sense*> known;
    // The key is the address of each name, not its characters, so the names must live as long as
    // the program and keep their place. A new entry starts as null and is filled in through this
    // reference.
    const Sense*& sense = known[{command.data(), argument.data()}];
    if (sense) return *sense;
    const std::string fullName = std::string(command) + "." + std::string(argument);
    // The search stops before the last row, and find_if returns that end when nothing fits, so the
    // result then points at the row for all others and is never past the table.
    sense = std::find_if(senses, std::end(senses) - 1, [&](const Sense& candidate) {
        return Lists(candidate.names, fullName) || Lists(candidate.names, argument);
    });
    return *sense;
}

// They begin the game anew or take long, and would leave little to the others.
bool IsRare(Code code) {
    return code == Code::ReturnToTitle || code == Code::EndGame || code == Code::Save || code == Code::Load ||
           code == Code::Screenshot || code == Code::ColorFilter || code == Code::BlurFilter ||
           code == Code::Transfer || code == Code::PrepareTransition;
}

}  // namespace

int32_t HostileScripts::VariableId() {
    const int number = Between(0, 11);
    // Repeated entries raise the odds of plain variables and system variables. The whole list is
    // evaluated before one entry is picked, so the draws for the other entries are spent as well.
    return OneOf({V(number), V(number), V(number, 9), S(number), Self(number), CSelf(number), SelfOf(Between(0, 5), 1),
                  Sys(Between(0, 140)), Sys(Between(0, 140)), Sys(Between(0, 140)), SysS(Between(0, 65)),
                  ItemOf(Between(-8, 5), Between(0, 9)), variableId::thisCharacter + number, RandomUpTo(number),
                  variableId::commonSelf + Between(0, 900), Udb(0, number, Between(0, 2)),
                  Cdb(Between(0, 1), number, Between(0, 2)), Sdb(Between(1, 14), Between(0, 2), Between(0, 3))});
}

int32_t HostileScripts::HostileNumber() {
    // Each of these is where a range of IDs begins. Adding -1, 0 or 1 below lands just before the
    // border, on it or just behind it, where a wrong comparison would show.
    const int32_t endOfRange = OneOf({variableId::first, variableId::oldCommonSelf, V(0, 1), S(0), RandomUpTo(0),
                                      Sys(0), SysS(0), variableId::commonSelf, Udb(0, 0, 0), Sdb(100, 0, 0)});
    return OneOf<int32_t>({INT_MIN, INT_MIN + 1, INT_MAX, -1'000'000, 999'999, -999'999, -1, 0, 256, 1001,
                           OneOf({-32'769, 32'767, 32'768, 65'536, -100'000, 100'000, 1 << 29, -(1 << 29)}),
                           Between(-300, 300), endOfRange + Between(-1, 1), static_cast<int32_t>(random_()),
                           VariableId(), VariableId(), V(Between(0, 11))});
}

// One number in hostility_ is wild; the rest follow the table of senses.
int32_t HostileScripts::Number(std::string_view command, std::string_view argument) {
    if (OneIn(hostility_)) {
        // Ranges that are wide and not too wide make thousands of pictures, which takes its time.
        const int32_t number = HostileNumber();
        // This holds for sizes from 1,000 to 199,999 of either sign: 1,001 is wide, while 999 and
        // 200,000 are not. Of the wide ones, one in fifty gets through and the others are replaced
        // by a sensible number.
        const bool wide = (argument == "first" || argument == "last") && number / 1000 != 0 && number / 200'000 == 0;
        if (!wide || OneIn(50)) return number;
    }
    // Wild values stored in variables reach later commands through arguments that name those
    // variables.
    if (command == "SetNumber" && argument == "number" && OneIn(2)) return HostileNumber();
    const Sense& sense = SenseOf(command, argument);
    return sense.least > sense.most ? VariableId() : Between(sense.least, sense.most);
}

std::string HostileScripts::ControlCode() {
    // One argument in eight is another control code, which may nest again. A code holds at most
    // one such argument, so the nesting soon ends by chance.
    const auto inside = [this] {
        return OneIn(8) ? ControlCode() : std::to_string(OneIn(hostility_) ? HostileNumber() : Between(0, 30));
    };
    switch (Between(0, 5)) {
        case 0:
            return OneOf({"\\\\", "\\A-", "\\E", "\\N", "\\sh+", "<C>", "<R>", "\\>", "\\<", "\\.", "\\!", "\\^"});
        case 1:
            // Among these are the first two bytes of a three-byte UTF-8 character, a byte that
            // UTF-8 never uses, and printf directives, which must come out as plain text.
            return OneOf(
                {"Hi ", "文字", "\n", "\n", "\r", "@1\n", "\\", "]", "\1", "\1\3", "\xE3\x81", "\xFF", "%s%n"});
        case 2:
            if (OneIn(3)) return "\\r[" + inside() + ",ルビ]";
            // The pieces join into one tag: "\\img[<CUT/X", 7 and "/Y2/0>Hero.png]" ask for a cell
            // of a picture divided into 0 parts.
            return OneOf({"\\img[<CUT/Y0-9/X", "\\img[<CUT/X", "\\img[<ANIME/X"}) + inside() +
                   OneOf({"-9/Y0-9>Hero.png]", "/Y2/0>Hero.png]", "/Y2/3>Hero.png]"});
        case 3:
            return OneOf({"\\v[", "\\v9[", "\\s[", "\\self[", "\\cself[", "\\sys[", "\\sysS[", "\\pic[",
                          "\\udb[0:", "\\cdb[0:1:", "\\sdb[", "\\sdb[0:"}) +
                   inside() + "]";
        // Both 4 and 5 end up here, so these codes are twice as likely as each case above.
        default:
            // One in twelve lacks its closing bracket, so the parser meets the end of the text or
            // runs on into the next code.
            return OneOf({"\\c[", "\\f[", "\\f+[", "\\font[", "\\wE[", "\\cE[", "\\cS[", "\\-[", "\\space[", "\\m[",
                          "\\mx[", "\\my[", "\\ax[", "\\ay[", "\\bx[", "\\i[", "\\iS[", "\\isize[", "\\sp["}) +
                   inside() + (OneIn(12) ? "" : "]");
    }
}

std::string HostileScripts::Text(std::string_view command, std::string_view argument) {
    if (command == "Save" || command == "Load") return OneOf({"", "", "Save/Named.sav", "../Out", "Save", "\\s[0]"});
    const bool isName = Lists(" file source graphic name label ", argument);
    // Arguments that aren't names get made-up text three times out of four at least. Names get it
    // only at the rate of hostility_, except that Picture adds one in four, so that most files can
    // be found.
    if (OneIn(hostility_) || (!isName && !OneIn(4)) || (command == "Picture" && OneIn(4))) {
        std::string text;
        for (int codes = Between(0, 8); codes > 0; --codes) text += ControlCode();
        return text;
    }
    if (argument == "name" || argument == "label") return OneOf({"One", "Two", "", "\\s[1]"});
    const char* name =
        command.starts_with("Sound")
            ? OneOf({"", "", "", "Beep.wav", "Beep.wav\n#\n#\n#", "Hero.png", "Missing.ogg", "Song.mid", "INITIALIZE"})
            : OneOf({"Hero.png",
                     "Hero.png",
                     "Hero.png",
                     "Sky.png",
                     "Dot$.png",
                     "Sky.png\n#\n#\n#",
                     "<SCREENSHOT>",
                     "<MAP_SCREENSHOT>",
                     "<SQUARE>",
                     "<CIRCLE>FRAME",
                     "<TRI-UP>",
                     "<LINE>",
                     "<GRADX-900-009>",
                     "<CUT/X2-#/Y0-9>Hero.png",
                     "Missing.png",
                     "Beep.wav",
                     "Missing.ogv",
                     "../Hero.png",
                     "/",
                     "",
                     "PictureWatch:#"});
    // The number is drawn once, so every # in a name gets the same value: with 256,
    // "Sky.png\n#\n#\n#" has 256 on each of its three lines.
    return ReplaceAll(name, "#", std::to_string(HostileNumber()));
}

MoveRouteData HostileScripts::Route() {
    constexpr int lastStepCode = 60;
    // One byte in eight may be anything up to 255, which goes beyond the largest value given for
    // it.
    const auto byte = [&](int most) { return static_cast<uint8_t>(Between(0, OneIn(8) ? UINT8_MAX : most)); };
    MoveRouteData route{static_cast<MoveType>(byte(3)), byte(6), byte(6), byte(1), byte(63), byte(7)};
    route.steps.resize(Between(0, 8));
    for (MoveRouteStep& step : route.steps) {
        step.code = byte(lastStepCode);
        // The number of arguments is drawn without regard to the code, so a step may have too few
        // or too many.
        step.arguments.resize(Between(0, 3));
        for (int32_t& argument : step.arguments) argument = OneIn(2) ? HostileNumber() : Between(-2, 6);
    }
    return route;
}

EventCommand HostileScripts::Line(const CommandLayout& layout) {
    using Kind = CommandLayout::Kind;
    // Drawn anew for each line, so some lines are wild in every second argument and others
    // sensible almost throughout. The latter get past the first checks and reach deeper code.
    hostility_ = OneOf({2, 5, 5, 12, 40});
    EventCommand line{layout.code};
    for (const auto& [kind, name] : layout.arguments) {
        const bool isText = kind == Kind::Text || kind == Kind::Texts;
        if (kind == Kind::Route) line.route = Route();
        // A list gets 0 to 12 entries and a single argument one; a route gets none here, as it was
        // set above.
        int count = kind == Kind::Numbers || kind == Kind::Texts ? Between(0, 12) : kind != Kind::Route;
        // For text this loop uses up the whole count and the next one does nothing; for numbers it
        // stops at once and leaves the count to the next.
        for (; count > 0 && isText; --count) line.texts.push_back(Text(layout.name, name));
        for (; count > 0; --count) line.numbers.push_back(Number(layout.name, name));
    }
    return line;
}

Script HostileScripts::Lines(int depth, bool inLoop) {
    Script lines;
    // The deeper the block, the fewer the lines: at depth 3 the range is 0 to 0, which ends the
    // recursion.
    for (int count = Between(0, 3 - depth); count > 0; --count) lines += Command(depth, inLoop);
    return Indented(lines);
}

Script HostileScripts::Command(int depth, bool inLoop) {
    const auto layouts = CommandLayouts();
    // Every layout has the same chance here, which is how a long run comes to cover all the codes.
    const CommandLayout* layout = &layouts[random_() % layouts.size()];
    if (OneIn(5)) {
        // These have the most ways through them.
        const Code code = OneOf({Code::Picture, Code::PictureEffect, Code::SetNumber, Code::MoveRoute, Code::Sound});
        layout = &*std::ranges::find(layouts, code, &CommandLayout::code);
    }
    // A rare command is kept one time in twelve, a transfer one time in three; otherwise another
    // is drawn for the same place, with the same depth and loop state.
    if (IsRare(layout->code) && !OneIn(layout->code == Code::Transfer ? 3 : 12)) return Command(depth, inLoop);

    const Script line(Line(*layout));
    switch (layout->code) {
        case Code::If:
        case Code::IfString:
            return {line, Lines(depth + 1, inLoop), line::Else{}, Lines(depth + 1, inLoop), line::EndIf{}};
        case Code::Choice:
            return {OneIn(2) ? line::Message{Text("Message", "text")} : Script{}, line,
                    line::Case{Number("Case", "result")}, Lines(depth + 1, inLoop), line::EndChoice{}};
        case Code::Loop:
        case Code::Repeat:
            // The wait comes first, so that even a loop without end hands over to the next frame
            // in each round.
            return {line, Indented(Wait(1)), Lines(depth + 1, true), line::EndLoop{}};
        case Code::Label:
            // A jump back to the label would also make a loop, so it gets a wait too.
            return {line, Wait(1)};
        case Code::Break:
        case Code::Continue:
            // Outside a loop these are wrapped in one of their own, so they have something to
            // leave or continue.
            return inLoop ? line : Repeat(2, line);
        default:
            // What divides or closes a block comes with that block.
            return std::holds_alternative<EventCommandList>(EventCommandList::Decode(line.lines))
                       ? line
                       : Command(depth, inLoop);
    }
}

// The wait at the front gives every event at least one pause, even if it starts over as soon as it
// ends. Commands that would end or replace the game are dropped with their whole block and not
// drawn again, so an event may consist of the wait alone.
Script HostileScripts::Event() {
    Script script = Wait(1);
    for (int count = Between(1, 6); count > 0; --count) {
        const Script command = Command();
        const auto endsGame = [](const EventCommand& line) { return IsRare(line.code) && line.code != Code::Save; };
        if (std::ranges::none_of(command.lines, endsGame)) script += command;
    }
    return script;
}
