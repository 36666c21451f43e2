#include "EventCommand.h"

#include <algorithm>
#include <map>

#include "EventCommandCode.h"
#include "SaveDataStream.h"

namespace {

using Kind = CommandLayout::Kind;
using BrokenRule = std::optional<std::string>;  // nothing when all is well

enum class Block { None, Condition, Choice, Loop };
enum class Role { Plain, Opens, Divides, Closes };
struct Nesting {
    Role role = Role::Plain;
    Block block = Block::None;
};

// For each row of the command table.
constexpr Nesting nestings[] = {
#define COMMAND(name, code, arguments) {arguments},
#define OPENS(block) Role::Opens, Block::block
#define DIVIDES(block) Role::Divides, Block::block
#define CLOSES(block) Role::Closes, Block::block
#include "layouts/All.inc"
};

// A code that stands twice in the table doesn't compile.
std::optional<uint16_t> RowOf(EventCommandCode code) {
    enum Row : uint16_t {
#define COMMAND(name, ...) name,
#include "layouts/All.inc"
    };
    switch (code) {
#define COMMAND(name, ...)       \
    case EventCommandCode::name: \
        return Row::name;
#include "layouts/All.inc"
    }
    return std::nullopt;
}

std::string NameOf(const EventCommand& command) { return std::string(CommandLayouts()[command.row].name); }

// Finds the command's row in the table, and checks that the command has the arguments which that row asks for.
BrokenRule CheckLayout(EventCommand& command) {
    const auto row = RowOf(command.code);
    if (!row) return FormatBuiltinText(text::ruleCommandCode, static_cast<int>(command.code));
    command.row = *row;
    const CommandLayout& layout = CommandLayouts()[*row];
    const int numbers = ClampToInt(std::ssize(command.numbers)), texts = ClampToInt(std::ssize(command.texts));
    const int numbersNeeded = layout.Count(Kind::Number) + layout.Count(Kind::Value);
    const int textsNeeded = layout.Count(Kind::Text);
    if (numbers < numbersNeeded)
        return FormatBuiltinText(text::ruleNumberCount, NameOf(command), numbersNeeded, numbers);
    if (texts < textsNeeded) return FormatBuiltinText(text::ruleTextCount, NameOf(command), textsNeeded, texts);
    return std::nullopt;
}

BrokenRule CheckIndent(const EventCommand& command, int depth) {
    if (depth >= indentLevels) return FormatBuiltinText(text::ruleDepth, indentLevels - 1);
    if (command.indent != depth) return FormatBuiltinText(text::ruleIndent, NameOf(command), depth, command.indent);
    return std::nullopt;
}

// Follows the blocks of a list line by line and gives their lines their partners.
class BlockMatcher {
public:
    explicit BlockMatcher(std::vector<EventCommand>& lines) : lines_(lines) {}

    BrokenRule Match(int line) {
        EventCommand& command = lines_[line];
        const auto [role, block] = nestings[command.row];
        command.partner = -1;
        if (role == Role::Divides || role == Role::Closes) return Continue(line, role, block);
        if (BrokenRule rule = CheckIndent(command, Depth())) return rule;
        if (role == Role::Opens) open_.push_back({block, line, line});
        const bool leavesRound = command.code == EventCommandCode::Break || command.code == EventCommandCode::Continue;
        return leavesRound ? JoinLoop(command) : std::nullopt;
    }

    // Where the innermost block begins that is still open.
    std::optional<int> OpenLine() const { return open_.empty() ? std::nullopt : std::optional(open_.back().start); }

private:
    struct OpenBlock {
        Block block;
        int start, lastDivision;
    };

    int Depth() const { return static_cast<int>(open_.size()); }

    BrokenRule Continue(int line, Role role, Block block) {
        if (open_.empty() || open_.back().block != block) {
            return FormatBuiltinText(text::ruleOutsideBlock, NameOf(lines_[line]));
        }
        if (BrokenRule rule = CheckIndent(lines_[line], Depth() - 1)) return rule;
        OpenBlock& open = open_.back();
        const bool secondElse = role == Role::Divides && block == Block::Condition && open.lastDivision != open.start;
        if (secondElse) return GetBuiltinText(text::ruleSecondElse);
        lines_[open.lastDivision].partner = line;
        open.lastDivision = line;
        if (role == Role::Closes) {
            lines_[line].partner = open.start;
            open_.pop_back();
        }
        return std::nullopt;
    }

    BrokenRule JoinLoop(EventCommand& command) const {
        const auto loop = std::ranges::find(open_.rbegin(), open_.rend(), Block::Loop, &OpenBlock::block);
        if (loop == open_.rend()) return FormatBuiltinText(text::ruleOutsideBlock, NameOf(command));
        command.partner = loop->start;
        return std::nullopt;
    }

    std::vector<EventCommand>& lines_;
    std::vector<OpenBlock> open_;
};

// A jump whose label has no control code needs no search when it runs.
void MatchLabels(std::vector<EventCommand>& lines) {
    std::map<std::string_view, int> labels;
    for (int line = 0; line < std::ssize(lines); ++line) {
        if (lines[line].code == EventCommandCode::Label) labels.emplace(lines[line].texts[0], line);
    }
    for (EventCommand& command : lines) {
        if (command.code != EventCommandCode::Jump || command.texts[0].find('\\') != std::string::npos) continue;
        if (const auto label = labels.find(command.texts[0]); label != labels.end()) command.partner = label->second;
    }
}

int32_t FixedSuccessor(const std::vector<EventCommand>& lines, int line) {
    using enum EventCommandCode;
    const int32_t partner = lines[line].partner;
    switch (lines[line].code) {
        case EndIf:
        case EndChoice:
        case Loop:
        case Label:
            return line + 1;
        case Else:  // only reached from the end of the first branch: a condition that fails goes behind it
            return partner + 1;
        case EndLoop:
            return lines[partner].code == Loop ? partner + 1 : -1;
        case Break:
            return lines[partner].partner + 1;
        case Continue:
            return lines[partner].partner;
        case Jump:
            return partner;
        default:
            return -1;
    }
}

void LineFields(SaveDataStream& stream, EventCommand& command) {
    stream.Int32(command.code);
    stream.Byte(command.indent);
    stream.Int32List(command.numbers);
    stream.Text32List(command.texts);
    bool hasRoute = command.route != MoveRouteData{};
    stream.Byte(hasRoute);
    if (hasRoute) Fields(stream, command.route);
}

}  // namespace

auto EventCommandList::Decode(std::vector<EventCommand> lines) -> std::variant<EventCommandList, Fault> {
    BlockMatcher blocks(lines);
    for (int line = 0; line < std::ssize(lines); ++line) {
        if (BrokenRule rule = CheckLayout(lines[line])) return Fault{line, *rule};
        if (BrokenRule rule = blocks.Match(line)) return Fault{line, *rule};
    }
    if (const auto line = blocks.OpenLine()) {
        return Fault{*line, FormatBuiltinText(text::ruleOpenBlock, NameOf(lines[*line]))};
    }
    MatchLabels(lines);
    for (int line = 0; line < std::ssize(lines); ++line) lines[line].goesTo = FixedSuccessor(lines, line);
    EventCommandList list;
    list.owner_ = std::make_shared<const std::vector<EventCommand>>(std::move(lines));
    list.lines_ = *list.owner_;
    return list;
}

int EventCommandList::FindLabel(std::string_view name) const {
    const auto label = std::ranges::find_if(lines_, [name](const EventCommand& command) {
        return command.code == EventCommandCode::Label && command.texts[0] == name;
    });
    return label == lines_.end() ? -1 : static_cast<int>(label - lines_.begin());
}

void Fields(SaveDataStream& stream, EventCommandList& list) {
    std::vector<EventCommand> lines;
    if (!stream.IsReading()) lines.assign(list.begin(), list.end());
    stream.List32(lines, text::placeLine, [&stream](EventCommand& command) { LineFields(stream, command); });
    if (!stream.IsReading() || !stream.Good()) return;
    const auto decoded = EventCommandList::Decode(std::move(lines));
    if (const auto* fault = std::get_if<EventCommandList::Fault>(&decoded)) {
        stream.Refuse(fault->rule);
        stream.NamePlace(text::placeLine, fault->line);
    } else {
        list = std::get<EventCommandList>(decoded);
    }
}
