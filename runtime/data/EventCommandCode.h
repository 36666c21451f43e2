#pragma once

#include <span>
#include <string_view>

#include "EventCommand.h"

enum class EventCommandCode : int32_t {
#define COMMAND(name, code, ...) name = code,
#include "layouts/All.inc"
};

// What a line with this code must carry.
struct CommandLayout {
    enum class Kind { Number, Value, Numbers, Text, Texts, Route };
    struct Argument {
        Kind kind;
        std::string_view name;
    };
    EventCommandCode code;
    std::string_view name;
    std::vector<Argument> arguments;

    int Count(Kind kind) const;
};

// In the order of the table: EventCommand::row is an index.
std::span<const CommandLayout> CommandLayouts();
