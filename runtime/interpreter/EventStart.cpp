#include "EventStart.h"

#include <algorithm>

#include "BuiltinText.h"
#include "CommonEventData.h"
#include "DebugWindow.h"
#include "Game_Variables.h"
#include "InterpreterClients.h"
#include "MapData.h"
#include "SaveDataStream.h"

namespace {

bool AllHold(const std::vector<Condition>& conditions, const EventPosition& owner) {
    // An error in a condition names its owner, and leaves a command that is running its place.
    const EventPosition running = std::exchange(runningEventPosition, owner);
    const bool hold = std::ranges::all_of(conditions, [](const Condition& condition) {
        if (!condition.enabled) return true;
        const int32_t left = ReadVariable(condition.variable);
        return Holds(left, condition.comparison, ReadVariable(condition.value));
    });
    runningEventPosition = running;
    return hold;
}

bool IsParallel(int32_t index) {
    if (!HasIndex(commonEvents, index)) return false;
    const CommonEventTrigger trigger = commonEvents[index].trigger;
    return trigger == CommonEventTrigger::Parallel || trigger == CommonEventTrigger::AlwaysParallel;
}

bool StartCommonEventIfDue(Game_Interpreter& interpreter, int32_t index) {
    const CommonEventData& event = commonEvents[index];
    const EventPosition owner{.mapId = gameVariables.currentMap, .commonEventId = index};
    if (event.commands.empty()) return false;
    if (event.trigger != CommonEventTrigger::AlwaysParallel && !AllHold(event.conditions, owner)) return false;
    interpreter.Start(event.commands, owner);
    return true;
}

}  // namespace

bool CheckPageConditions(const EventPage& page, int32_t eventId) {
    return AllHold(page.conditions, {.mapId = gameVariables.currentMap, .eventId = eventId});
}

void StartPendingEvent(Game_Interpreter& interpreter) {
    RefreshPagesIfRequested();
    CloseAbandonedWindows();  // a page that changes takes its interpreter with it
    if (interpreter.Waits() == WaitKind::Window) CancelAbandonedTransition();  // the player must see what is asked
    if (!interpreter.IsIdle()) return;
    for (int32_t index = 0; index < std::ssize(commonEvents); ++index) {
        const bool autorun = commonEvents[index].trigger == CommonEventTrigger::Autorun;
        if (autorun && StartCommonEventIfDue(interpreter, index)) return;
    }
    if (gameVariables.currentMap < 0) AddTestPlayHint(GetBuiltinText(text::hintNoAutorun));
    StartRequestedMapEvent(interpreter);
    if (interpreter.IsIdle()) CancelAbandonedTransition();  // else this event may be the one that starts it
}

void Fields(SaveDataStream& stream, ParallelCommonEvent& event) {
    stream.Int32(event.index);
    stream.Records(event.interpreters);
    stream.Require(event.interpreters.size() <= 1);
}

void StartParallelCommonEvent(ParallelCommonEvent& event) {
    if (event.interpreters.empty() && IsParallel(event.index)) event.interpreters.emplace_back();
}

void RunParallelCommonEvent(ParallelCommonEvent& event) {
    for (Game_Interpreter& interpreter : event.interpreters) {
        if (interpreter.IsIdle() && IsParallel(event.index)) StartCommonEventIfDue(interpreter, event.index);
        RunInterpreter(interpreter);
    }
}
