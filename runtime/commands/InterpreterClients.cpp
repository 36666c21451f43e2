// What the interpreter asks of the screen.

#include "InterpreterClients.h"

#include <ranges>

#include "ChoiceWindow.h"
#include "EventCommandCode.h"
#include "Game_ScreenState.h"
#include "MessageWindow.h"
#include "PictureSettings.h"
#include "PicturesAhead.h"
#include "Transition.h"

namespace {

bool ShowsFile(const EventCommand& command) {
    if (command.code != EventCommandCode::Picture) return false;
    const auto operation = static_cast<PictureOperation>(command.numbers.front());
    return operation == PictureOperation::Show || operation == PictureOperation::ShowCorners;
}

}  // namespace

bool IsTransitionRunning() { return screenState.transition.active; }

bool AreWaitsHeld() { return screenState.IsHeldByTransition(); }

void CloseAbandonedWindows() {
    if (screenState.windows.choice.waitingInterpreter.IsGone()) CloseChoiceWindow();
    if (screenState.windows.message.waitingInterpreter.IsGone()) CloseMessageWindow();
}

void CancelAbandonedTransition() {
    if (screenState.transition.preparedBy.IsCutShort()) CancelPreparedTransition();
}

void LoadAhead(const Game_Interpreter& interpreter) {
    int linesLeft = 100;
    std::vector<const std::string*> names;
    const auto look = [&](const RunningList& list) {
        for (int line = list.position.line; line < list.commands.size() && linesLeft > 0; ++line, --linesLeft) {
            const EventCommand& command = list.commands[line];
            if (ShowsFile(command)) names.push_back(&command.texts.front());
        }
    };
    look(interpreter);
    std::ranges::for_each(interpreter.callers | std::views::reverse, look);
    LoadPicturesAhead(names);
}
