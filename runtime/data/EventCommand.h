#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <variant>
#include <vector>

#include "MoveRoute.h"

class SaveDataStream;

// Its values stand in EventCommandCode.h, so that a new command doesn't touch those who only carry lists around.
enum class EventCommandCode : int32_t;

// Blocks nest this deep: indents run from 0 to one less.
inline constexpr int indentLevels = 50;

// One line of an event script. The numbers and the texts each stand in the order of the command's layout.
struct EventCommand {
    EventCommandCode code{};
    std::vector<int32_t> numbers;
    std::vector<std::string> texts;
    MoveRouteData route;
    uint8_t indent = 0;

    // Worked out by the list that holds the line.
    uint16_t row = 0;  // of the table of layouts
    // The line that belongs to this one, -1 for none: the next division or the end of a block, from an end its start,
    // from a break its loop's start, from a jump its label.
    int32_t partner = -1;
    int32_t goesTo = -1;  // for a line that does nothing but go on at one fixed line; else -1
};

// The script of an event page or a common event: checked, unchangeable, and shared between its copies.
class EventCommandList {
public:
    // Why a line can't be run: an unknown code, too few arguments, or blocks and indents that don't nest.
    struct Fault {
        int line;
        std::string rule;
    };
    static std::variant<EventCommandList, Fault> Decode(std::vector<EventCommand> lines);

    bool empty() const { return lines_.empty(); }
    int size() const { return static_cast<int>(lines_.size()); }
    const EventCommand& operator[](int line) const { return lines_[line]; }
    auto begin() const { return lines_.begin(); }
    auto end() const { return lines_.end(); }

    // The first label of that name, or -1.
    int FindLabel(std::string_view name) const;

    // Declaring the copy leaves out the move, after which the source would see lines that it no longer keeps alive.
    EventCommandList() = default;
    EventCommandList(const EventCommandList&) = default;
    EventCommandList& operator=(const EventCommandList&) = default;

private:
    std::shared_ptr<const std::vector<EventCommand>> owner_;
    std::span<const EventCommand> lines_;
};

// For data files and saves alike. Reading fails the stream on whatever Decode refuses.
void Fields(SaveDataStream& stream, EventCommandList& list);
