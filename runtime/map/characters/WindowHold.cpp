#include "WindowHold.h"

#include <ranges>

#include "EventCommandCode.h"
#include "Game_Map.h"
#include "Game_Player.h"
#include "Game_ScreenState.h"

namespace {

bool MayShowWindow(EventCommandCode code) {
    using enum EventCommandCode;
    return code == Message || code == Choice || code == TextInput || code == CallCommonEvent ||
           code == CallNamedCommonEvent || code == CallMapEvent;
}

// Whether the next lines of a script may show a window before they wait.
bool MayTalkOn(const Game_Interpreter& interpreter) {
    std::vector<const RunningList*> lists{&interpreter};
    for (const RunningList& caller : interpreter.callers | std::views::reverse) lists.push_back(&caller);
    for (const RunningList* list : lists) {
        int outermost = indentLevels;
        for (int line = list->position.line; line < list->commands.size(); ++line) {
            const EventCommand& command = list->commands[line];
            outermost = std::min<int>(outermost, command.indent);
            if (MayShowWindow(command.code)) return true;
            if (command.code == EventCommandCode::Wait && command.indent == outermost) return false;
        }
    }
    return false;
}

bool WaitsForWindow(const std::vector<Game_Interpreter>& interpreters) {
    return !interpreters.empty() && interpreters.front().Waits() == WaitKind::Window;
}

}  // namespace

bool IsHeldByWindow() {
    if (screenState.windows.windowBusy || !gamePlayer.sawWindow) return screenState.windows.windowBusy;
    return std::ranges::any_of(gameMap.parallelCommonEvents,
                               [](const auto& event) { return WaitsForWindow(event.interpreters); }) ||
           std::ranges::any_of(gameMap.events, [](const Game_Event& event) {
               return WaitsForWindow(event.interpreters) && MayTalkOn(event.interpreters.front());
           });
}
