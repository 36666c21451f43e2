/*
 * Builds the control flow of event scripts from the records in script::line. A block puts its
 * opening line, its body and its closing line into one Script, and Indented moves the body in by
 * one step. Blocks can therefore be nested freely: a Wait in an If in a Loop is moved in twice.
 */
#pragma once

#include "Condition.h"
#include "Script.h"

// Branches, loops, waits and calls.
namespace script {

using Is = Comparison;

// The rest of a block that a condition opens.
inline Script Branches(const Script& then, const Script& otherwise) {
    // An empty otherwise writes no Else, so leaving it out and passing an empty Script give the
    // same lines.
    if (otherwise.lines.empty()) return {Indented(then), line::EndIf{}};
    return {Indented(then), line::Else{}, Indented(otherwise), line::EndIf{}};
}
inline Script If(int32_t left, Is comparison, int32_t right, const Script& then, const Script& otherwise = {}) {
    // The record is filled by position, so this relies on the order of its fields.
    return {line::If{left, static_cast<int32_t>(comparison), right}, Branches(then, otherwise)};
}
inline Script IfSame(std::string left, std::string right, const Script& then, const Script& otherwise = {}) {
    return {line::IfString{.left = std::move(left), .right = std::move(right)}, Branches(then, otherwise)};
}

// Between a choice and line::EndChoice: what follows from the choice of that index, counted from 0.
inline Script Case(int index, const Script& body) { return {line::Case{index + 2}, Indented(body)}; }

inline Script Loop(const Script& body) { return {line::Loop{}, Indented(body), line::EndLoop{}}; }
inline Script Repeat(int32_t times, const Script& body) {
    return {line::Repeat{times}, Indented(body), line::EndLoop{}};
}
inline Script Break() { return line::Break{}; }
inline Script Continue() { return line::Continue{}; }
inline Script Label(std::string name) { return line::Label{std::move(name)}; }
inline Script Jump(std::string label) { return line::Jump{std::move(label)}; }

inline Script Wait(int32_t frames) { return line::Wait{frames}; }
inline Script EndEvent() { return line::EndEvent{}; }

// In the record resultTo stands before the lists, but here it comes last, so that most calls can
// omit it.
inline Script Call(int32_t commonEvent, std::vector<int32_t> numbers = {}, std::vector<std::string> strings = {},
                   int32_t resultTo = 0) {
    return line::CallCommonEvent{commonEvent, resultTo, std::move(numbers), std::move(strings)};
}
inline Script Call(std::string name, std::vector<int32_t> numbers = {}, std::vector<std::string> strings = {},
                   int32_t resultTo = 0) {
    return line::CallNamedCommonEvent{std::move(name), resultTo, std::move(numbers), std::move(strings)};
}
inline Script Return(int32_t result) { return line::Return{result}; }

}  // namespace script
