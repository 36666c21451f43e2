// The commands that show messages and choices.

#include <algorithm>

#include "ChoiceWindow.h"
#include "Commands.h"
#include "ControlCodes.h"
#include "Game_ScreenState.h"
#include "Game_System.h"
#include "IniSettings.h"
#include "QzSystem.h"
#include "TextConvert.h"

namespace {

// The bits of a choice's `options`.
constexpr int cancelResultShift = 4, cancelResultMask = 0xF;
constexpr int leftKeyBit = 1 << 8, rightKeyBit = 1 << 9, forcedCloseBit = 1 << 10;

bool AreWindowsInUse() { return !screenState.windows.message.text.empty() || !screenState.windows.choice.text.empty(); }

std::string ExpandMessage(const std::string& text) {
    return ExpandControlCodes(
        runningEventPosition, text,
        {.atLine = true, .prefix = gameSystem.messages.prefix, .suffix = gameSystem.messages.suffix});
}

// False when there is nothing to choose from.
bool SetupChoices(Game_Interpreter& interpreter, const ChoiceArguments& arguments) {
    WindowState::Choice choice{
        .count = static_cast<int>(std::min<size_t>(arguments.choices.size(), maxChoices)),
        .cancelIndex = (arguments.options >> cancelResultShift & cancelResultMask) - choiceBranchOffset,
        .leftCloses = (arguments.options & leftKeyBit) != 0,
        .rightCloses = (arguments.options & rightKeyBit) != 0,
        .forcedCloseHasBranch = (arguments.options & forcedCloseBit) != 0,
    };
    auto& texts = screenState.windows.choiceTexts;
    texts = {};
    for (int i = 0; i < choice.count; ++i) {
        texts[i] = ExpandText(arguments.choices[i]);
        choice.text += texts[i] + '\n';
    }
    if (std::ranges::all_of(texts, &std::string::empty)) {
        interpreter.branchState[arguments.command.indent] = choice.cancelIndex + choiceBranchOffset;
        return false;
    }
    choice.waitingInterpreter = interpreter.WaitForWindow();
    screenState.windows.choice = std::move(choice);
    return true;
}

}  // namespace

void ExecMessageCommand(Game_Interpreter& interpreter, const MessageArguments& arguments) {
    if (AreWindowsInUse()) return interpreter.RetryNextFrame();
    std::string text = ExpandMessage(arguments.text);
    if (iniSettings.useClipboard && iniSettings.copyMessages) qz::SetClipboardText(Utf8ToWide(PlainTextOf(text)));

    WindowState::Message& message = screenState.windows.message;
    message.text = text.empty() ? " " : std::move(text);
    message.openingDelay = gameSystem.messages.openingDelay;
    message.forcedClose = false;
    message.waitingInterpreter = interpreter.WaitForWindow();
    if (interpreter.NextIs(EventCommandCode::Choice)) interpreter.RunNextCommand();
}

void ExecChoiceCommand(Game_Interpreter& interpreter, const ChoiceArguments& arguments) {
    const bool followsMessage = interpreter.Waits() == WaitKind::Window;
    if (!followsMessage && AreWindowsInUse()) return interpreter.RetryNextFrame();
    screenState.windows.choiceFollows = SetupChoices(interpreter, arguments) && followsMessage;
}

void ExecCloseMessageCommand(Game_Interpreter&, const CloseMessageArguments&) {
    screenState.windows.message.forcedClose = true;
}

void ExecCloseChoiceCommand(Game_Interpreter&, const CloseChoiceArguments&) {
    screenState.windows.choice.forcedClose = true;
}
