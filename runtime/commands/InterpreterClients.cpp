// What the interpreter asks about the screen.

#include "InterpreterClients.h"

#include "ChoiceWindow.h"
#include "Game_ScreenState.h"
#include "MessageWindow.h"

bool IsTransitionRunning() { return screenState.transition.active; }

bool AreWaitsHeld() { return screenState.IsHeldByTransition(); }

void CloseAbandonedWindows() {
    if (screenState.windows.choice.waitingInterpreter.IsGone()) CloseChoiceWindow();
    if (screenState.windows.message.waitingInterpreter.IsGone()) CloseMessageWindow();
}
