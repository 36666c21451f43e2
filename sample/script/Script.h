#pragma once

#include <initializer_list>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "EventCommandCode.h"
#include "VariableId.h"

// Event scripts written in C++, a line a command, for the sample game and the tests:
//
//     page.commands = Script{If(V(0), Is::Equal, 1, {line::Wait{.frames = 30}}, {Loop({...})})};
//
// Every command of the table is a record in script::line, its arguments 0 or empty unless named. Shorter forms and
// blocks stand in a header for each family; ScriptFlow.h has If, Loop and their like.
namespace script {

// Lines with their indents. Lists of them nest freely, so a function can give several lines as one.
struct Script {
    std::vector<EventCommand> lines;

    Script() = default;
    Script(std::initializer_list<Script> parts) {
        for (const Script& part : parts) *this += part;
    }
    explicit Script(EventCommand command) { lines.push_back(std::move(command)); }

    Script& operator+=(const Script& more) {
        lines.insert(lines.end(), more.lines.begin(), more.lines.end());
        return *this;
    }

    operator EventCommandList() const {
        const auto decoded = EventCommandList::Decode(lines);
        if (const auto* fault = std::get_if<EventCommandList::Fault>(&decoded)) throw std::logic_error(fault->rule);
        return std::get<EventCommandList>(decoded);
    }
};

// The body of a block.
inline Script Indented(Script body) {
    for (EventCommand& command : body.lines) ++command.indent;
    return body;
}

namespace line {
#define COMMAND(name, code, arguments)     \
    struct name {                          \
        arguments operator Script() const; \
    };
#define NUMBER(name) int32_t name = 0;
#define VALUE(name) int32_t name = 0;
#define NUMBERS(name) std::vector<int32_t> name;
#define TEXT(name) std::string name;
#define TEXTS(name) std::vector<std::string> name;
#define ROUTE(name) MoveRouteData name;
#include "layouts/All.inc"

#define COMMAND(name, code, arguments)             \
    inline name::operator Script() const {         \
        EventCommand made{EventCommandCode::name}; \
        arguments return Script(std::move(made));  \
    }
#define NUMBER(name) made.numbers.push_back(name);
#define VALUE(name) made.numbers.push_back(name);
#define NUMBERS(name) made.numbers.insert(made.numbers.end(), name.begin(), name.end());
#define TEXT(name) made.texts.push_back(name);
#define TEXTS(name) made.texts.insert(made.texts.end(), name.begin(), name.end());
#define ROUTE(name) made.route = name;
#include "layouts/All.inc"
}  // namespace line

// Variable IDs, named as in the control codes of texts.
constexpr int32_t V(int number, int bank = 0) { return variableId::normal + bank * variableId::rangeSize + number; }
constexpr int32_t S(int number) { return variableId::string + number; }
constexpr int32_t Self(int slot) { return variableId::thisEventSelf + slot; }
constexpr int32_t SelfOf(int event, int slot) { return variableId::eventSelf + event * variableId::selfSlots + slot; }
constexpr int32_t CSelf(int slot) { return variableId::thisCommonSelf + slot; }
constexpr int32_t Sys(int number) { return variableId::system + number; }
constexpr int32_t SysS(int number) { return variableId::systemString + number; }
constexpr int32_t RandomUpTo(int highest) { return variableId::random + highest; }
constexpr int32_t ItemOf(int character, int item) {
    return variableId::character + character * variableId::characterItems + item;
}

}  // namespace script
