/*
 * Builds the script lines that calculate, handle strings and wait for a key, and works out the
 * variable IDs of database cells. Set, Add and Subtract are all a single Calculate; an ID from
 * Udb, Cdb or Sdb is a plain number that can be passed as their target.
 */
#pragma once

#include "Operation.h"
#include "Script.h"

// Numbers, strings, databases and keys.
namespace script {

inline Script Calculate(int32_t target, int32_t left, Operation operation, int32_t right) {
    return line::Calculate{target, left, static_cast<int32_t>(operation), right};
}
// Goes out as value + 0, since the line takes two operands.
inline Script Set(int32_t target, int32_t value) { return Calculate(target, value, Operation::Add, 0); }
inline Script Add(int32_t target, int32_t value) { return Calculate(target, target, Operation::Add, value); }
inline Script Subtract(int32_t target, int32_t value) { return Calculate(target, target, Operation::Subtract, value); }

inline Script SetText(int32_t target, std::string text) { return line::StringOperation{target, 0, std::move(text)}; }
inline Script Append(int32_t target, std::string text) { return line::StringOperation{target, 1, std::move(text)}; }

// The variable IDs of cells of the user, the changeable and the system database.
constexpr int32_t CellOffset(int type, int data, int item) { return type * 1'000'000 + data * 100 + item; }
// Udb(2, 3, 4) is 2'000'304 above the base. An item over 99 would run into the next data, and data
// over 9'999 into the next type.
constexpr int32_t Udb(int type, int data, int item) { return variableId::userDatabase + CellOffset(type, data, item); }
constexpr int32_t Cdb(int type, int data, int item) {
    return variableId::changeableDatabase + CellOffset(type, data, item);
}
constexpr int32_t Sdb(int type, int data, int item) {
    return variableId::systemDatabase + CellOffset(type, data, item);
}

// What line::KeyInput gives, besides directions.
inline constexpr int confirmKey = 10, cancelKey = 11, subKey = 12;

inline Script WaitForKey(int32_t target) {
    return line::KeyInput{.target = target, .wait = 1, .directions = 4, .confirm = 1, .cancel = 1};
}

}  // namespace script
