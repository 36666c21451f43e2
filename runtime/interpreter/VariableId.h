#pragma once

#include <cstdint>

// Where the ranges of variable IDs begin. docs/variables.md describes them.
namespace variableId {

inline constexpr int32_t first = 1'000'000;      // smaller numbers stand for themselves
inline constexpr int32_t rangeSize = 100'000;    // of every range that doesn't say otherwise
inline constexpr int32_t eventSelf = 1'000'000;  // + event x selfSlots + slot
inline constexpr int32_t thisEventSelf = 1'100'000;
inline constexpr int32_t oldCommonSelf = 1'500'000;  // refused
inline constexpr int32_t thisCommonSelf = 1'600'000;
inline constexpr int32_t normal = 2'000'000;  // + bank x rangeSize + number; banks 1 to 9 are the spare variables
inline constexpr int32_t string = 3'000'000;
inline constexpr int32_t random = 8'000'000;  // + n: 0 to n, for n up to 999,999
inline constexpr int32_t system = 9'000'000;
inline constexpr int32_t character = 9'100'000;  // + character x characterItems + item; the party's ids are negative
inline constexpr int32_t thisCharacter = 9'190'000;
inline constexpr int32_t systemString = 9'900'000;
inline constexpr int32_t commonSelf = 15'000'000;       // + common event x commonSlots + slot, up to 15,999,999
inline constexpr int32_t userDatabase = 1'000'000'000;  // + type x 1,000,000 + data x 100 + item
inline constexpr int32_t changeableDatabase = 1'100'000'000;
inline constexpr int32_t systemDatabase = 1'300'000'000;

inline constexpr int selfSlots = 10;
inline constexpr int characterItems = 10;
inline constexpr int commonSlots = 100;
inline constexpr int firstCommonString = 5, commonStrings = 5;  // the slots of a common event that hold strings
inline constexpr int banks = 10;

constexpr bool InRange(int32_t id, int32_t start) { return id >= start && id < start + rangeSize; }
constexpr bool IsCommonStringSlot(int slot) {
    return slot >= firstCommonString && slot < firstCommonString + commonStrings;
}

}  // namespace variableId
