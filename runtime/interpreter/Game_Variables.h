#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "EventPosition.h"
#include "VariableId.h"

class SaveDataStream;

// The variables that a game stores. Lists grow when they are written; what was never written is 0 or empty.
struct Game_Variables {
    using EventSelf = std::array<int32_t, variableId::selfSlots>;
    struct CommonSelf {
        std::array<int32_t, variableId::commonSlots> numbers{};
        std::array<std::string, variableId::commonStrings> strings;
    };

    std::array<std::vector<int32_t>, variableId::banks> numbers;  // the normal variables, then the spare ones
    std::vector<std::string> strings;
    std::map<std::pair<int32_t, int32_t>, EventSelf> eventSelves;  // by map and event
    std::vector<CommonSelf> commonSelves;

    int32_t currentMap = -1;  // whose events the IDs of self variables name
};
extern Game_Variables gameVariables;

void Fields(SaveDataStream& stream, Game_Variables& variables);

// A stored string is cut at this many bytes, so that a script can't eat the memory by doubling one.
inline constexpr size_t longestString = 1 << 20;

// In all of these `owner` is the event that the ranges of "this event" and "this common event" mean.

// What an ID stands for: itself below 1,000,000. An ID that names no number is reported and gives 0.
inline int32_t ReadVariable(int32_t id, const EventPosition& owner = runningEventPosition);
// As ReadVariable, but the self variables of events are those of this map, unless it is below 0.
int32_t ReadVariableOnMap(int32_t id, int32_t mapId);
// Stores the number, and asks the map to choose its events' pages anew. An ID that takes no number is reported.
inline void WriteVariable(int32_t id, int32_t value, const EventPosition& owner = runningEventPosition);

bool IsStringVariable(int32_t id, const EventPosition& owner = runningEventPosition);
// The string that an ID names; noString, without a report, when it names a number or nothing.
std::string ReadStringVariable(int32_t id, const EventPosition& owner = runningEventPosition);
// Stores the text. An ID that takes no string is reported.
void WriteStringVariable(int32_t id, std::string text, const EventPosition& owner = runningEventPosition);

// The ID of a cell, given that of its database's first; 0 when a number is too large or too small to have one.
int32_t DatabaseCellId(int32_t database, int32_t type, int32_t data, int32_t item);

// Set by every write of a number. The map takes it over as its own request to choose its events' pages anew.
extern bool variablesChanged;

// What follows lets the normal variables, which scripts use most, be reached in a few instructions.

int32_t ReadAnyVariable(int32_t id, const EventPosition& owner);
void WriteAnyVariable(int32_t id, int32_t value, const EventPosition& owner);

inline int32_t ReadVariable(int32_t id, const EventPosition& owner) {
    const uint32_t index = static_cast<uint32_t>(id) - variableId::normal;
    const std::vector<int32_t>& normal = gameVariables.numbers[0];
    if (id >= variableId::first && index >= normal.size()) return ReadAnyVariable(id, owner);
    return id < variableId::first ? id : normal[index];
}

inline void WriteVariable(int32_t id, int32_t value, const EventPosition& owner) {
    const uint32_t index = static_cast<uint32_t>(id) - variableId::normal;
    std::vector<int32_t>& normal = gameVariables.numbers[0];
    if (index >= normal.size()) return WriteAnyVariable(id, value, owner);
    normal[index] = value;
    variablesChanged = true;
}
