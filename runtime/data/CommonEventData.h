#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Condition.h"
#include "EventCommand.h"

enum class CommonEventTrigger : uint8_t {
    Called,          // only by a command
    Autorun,         // as the main event, while its conditions hold
    Parallel,        // beside it, while its conditions hold
    AlwaysParallel,  // beside it, whatever its conditions
};

// An event that belongs to no map. Its number is its place in the list.
struct CommonEventData {
    std::string name;
    CommonEventTrigger trigger = CommonEventTrigger::Called;
    std::vector<Condition> conditions;
    EventCommandList commands;
};
inline std::vector<CommonEventData> commonEvents;
inline constexpr size_t mostCommonEvents = 10'000;

void Fields(SaveDataStream& stream, CommonEventData& event);
