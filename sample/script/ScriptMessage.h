#pragma once

#include "ScriptFlow.h"

// Messages and choices:
//
//     Message("Stay the night?"), Choice({"Yes", "No"}, {Case(0, {...}), Case(1, {...})}, {.cancel = 1})
namespace script {

inline Script Message(std::string text) { return line::Message{std::move(text)}; }

// For Case, besides the index of a choice.
inline constexpr int cancelled = -2, byLeftKey = 98, byRightKey = 99, byForcedClose = 100;

struct ChoiceOptions {
    int cancel = -1;  // the case that cancelling leads to; -1: it does nothing
    bool leftKey = false, rightKey = false, forcedClose = false;  // whether each has a case of its own
};

inline Script Choice(std::vector<std::string> choices, const Script& cases, const ChoiceOptions& options = {}) {
    const int bits =
        (options.cancel + 2) << 4 | options.leftKey << 8 | options.rightKey << 9 | options.forcedClose << 10;
    return {line::Choice{bits, std::move(choices)}, cases, line::EndChoice{}};
}

}  // namespace script
