// Calls of common events and of the pages of map events.

#include <algorithm>

#include "BuiltinText.h"
#include "Commands.h"
#include "CommonEventData.h"
#include "Game_Map.h"
#include "Numbers.h"
#include "RunState.h"

namespace {

// The numbers that a call hands over fill the slots before the strings and go on behind them.
int NumberSlot(int argument) {
    return argument < variableId::firstCommonString ? argument : argument + variableId::commonStrings;
}

void CallCommonEvent(Game_Interpreter& interpreter, int32_t index, int32_t resultTo, std::span<const int32_t> numbers,
                     std::span<const std::string> strings) {
    constexpr size_t mostNumbers = variableId::commonSlots - variableId::commonStrings;
    numbers = numbers.first(std::min(numbers.size(), mostNumbers));
    strings = strings.first(std::min<size_t>(strings.size(), variableId::commonStrings));

    // All are read before any is written, because an event may call itself with its own variables.
    std::array<int32_t, mostNumbers> values;
    std::array<std::string, variableId::commonStrings> texts;
    std::ranges::transform(numbers, values.begin(), [](int32_t id) { return ReadVariable(id); });
    std::ranges::transform(strings, texts.begin(), ExpandText);

    EventPosition callee = runningEventPosition;
    callee.commonEventId = index;
    if (!interpreter.Call(commonEvents[index].commands, callee, resultTo)) return;
    for (int argument = 0; argument < std::ssize(numbers); ++argument) {
        WriteVariable(variableId::thisCommonSelf + NumberSlot(argument), values[argument], callee);
    }
    for (int argument = 0; argument < std::ssize(strings); ++argument) {
        const int slot = variableId::firstCommonString + argument;
        WriteStringVariable(variableId::thisCommonSelf + slot, std::move(texts[argument]), callee);
    }
}

void ReportMissingCommonEvent(int32_t index, const std::string& name = {}) {
    ReportEventError(FormatBuiltinText(text::commonEventIsMissing, index), name);
}

}  // namespace

void ExecCallCommonEventCommand(Game_Interpreter& interpreter, const CallCommonEventArguments& call) {
    if (!HasIndex(commonEvents, call.commonEvent)) return ReportMissingCommonEvent(call.commonEvent);
    CallCommonEvent(interpreter, call.commonEvent, call.resultTo, call.numbers, call.strings);
}

void ExecCallNamedCommonEventCommand(Game_Interpreter& interpreter, const CallNamedCommonEventArguments& call) {
    const std::string name = ExpandName(call.name);
    const auto event = std::ranges::find(commonEvents, name, &CommonEventData::name);
    if (event == commonEvents.end()) return ReportMissingCommonEvent(-1, name);
    const auto index = static_cast<int32_t>(event - commonEvents.begin());
    CallCommonEvent(interpreter, index, call.resultTo, call.numbers, call.strings);
}

void ExecCallMapEventCommand(Game_Interpreter& interpreter, const CallMapEventArguments& call) {
    constexpr int thisEvent = -1;
    const EventPosition& running = runningEventPosition;
    const int32_t ownId = running.mapId == gameMap.mapId ? running.eventId : -1;  // after a transfer it is gone
    const int32_t id = call.event == thisEvent ? ownId : call.event;
    const int index = FindMapEventIndex(gameMap.mapData, id);
    if (index >= 0 && HasIndex(gameMap.mapData.events[index].pages, call.page)) {
        interpreter.Call(gameMap.mapData.events[index].pages[call.page].commands, {gameMap.mapId, id});
    } else if (TestPlayMode()) {
        ReportEventError(GetBuiltinText(text::testPlayErrorTitle),
                         FormatBuiltinText(text::mapEventIsMissing, id, call.page));
    }
}

void ExecReturnCommand(Game_Interpreter& interpreter, const ReturnArguments& leave) {
    interpreter.EndList();
    if (interpreter.resultTo == 0 || interpreter.callers.empty()) return;
    const EventPosition& caller = interpreter.callers.back().position;
    if (IsStringVariable(interpreter.resultTo, caller)) {
        WriteStringVariable(interpreter.resultTo, ReadAsText(leave.result), caller);
    } else {
        WriteVariable(interpreter.resultTo, ReadVariable(leave.result), caller);
    }
}
