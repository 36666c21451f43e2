// Branches, loops, waits and the commands that only an author sees.

#include "BuiltinText.h"
#include "Commands.h"
#include "DebugWindow.h"
#include "PictureWatch.h"
#include "Strings.h"

namespace {

enum class StringComparison { Same, Different, Contains, BeginsWith, EndsWith };

bool Holds(const std::string& left, StringComparison comparison, const std::string& right) {
    switch (comparison) {
        case StringComparison::Same:
            return left == right;
        case StringComparison::Different:
            return left != right;
        case StringComparison::Contains:
            return FindText(left, right) != left.npos;
        case StringComparison::BeginsWith:
            return left.starts_with(right);
        case StringComparison::EndsWith:
            return left.ends_with(right);
    }
    return false;
}

void GoBehindPartner(Game_Interpreter& interpreter, const EventCommand& command) {
    interpreter.position.line = command.partner + 1;
}

// "PictureWatch:7" begins to trace picture 7 in the debug window, and ends it when it is traced already.
void FollowDirective(std::string_view comment) {
    constexpr std::string_view pictureWatch = "PictureWatch:";
    if (!comment.starts_with(pictureWatch)) return;
    const int picture = LeadingNumber(ExpandName(std::string(comment.substr(pictureWatch.size()))));
    if (watchedPictures.insert(picture).second) {
        AddDebugText(FormatBuiltinText(text::pictureWatchBegins, picture));
    } else {
        watchedPictures.erase(picture);
        AddDebugText(FormatBuiltinText(text::pictureWatchEnds, picture));
    }
}

}  // namespace

void ExecCommentCommand(Game_Interpreter&, const CommentArguments& comment) { FollowDirective(comment.text); }

void ExecDebugTextCommand(Game_Interpreter&, const DebugTextArguments& debug) {
    if (IsDebugWindowOpen()) AddDebugText(ExpandName(debug.text));
}

void ExecIfStringCommand(Game_Interpreter& interpreter, const IfStringArguments& test) {
    const std::string left = ExpandName(test.left), right = ExpandName(test.right);
    if (!Holds(left, static_cast<StringComparison>(test.comparison), right)) GoBehindPartner(interpreter, test.command);
}

void ExecElseCommand(Game_Interpreter& interpreter, const ElseArguments& otherwise) {
    interpreter.position.line = otherwise.command.goesTo;
}

void ExecEndIfCommand(Game_Interpreter&, const EndIfArguments&) {}

void ExecCaseCommand(Game_Interpreter& interpreter, const CaseArguments& branch) {
    if (interpreter.branchState[branch.command.indent] == branch.result) return;
    interpreter.position.line = branch.command.partner;
}

void ExecEndChoiceCommand(Game_Interpreter&, const EndChoiceArguments&) {}

void ExecLoopCommand(Game_Interpreter&, const LoopArguments&) {}

void ExecRepeatCommand(Game_Interpreter& interpreter, const RepeatArguments& repeat) {
    interpreter.branchState[repeat.command.indent] = repeat.times;
    if (repeat.times < 1) GoBehindPartner(interpreter, repeat.command);
}

void ExecEndLoopCommand(Game_Interpreter& interpreter, const EndLoopArguments& end) {
    const bool counted = end.command.goesTo < 0;
    if (counted) {
        int32_t& roundsLeft = interpreter.branchState[end.command.indent];
        if (roundsLeft <= 1) return;
        --roundsLeft;
    }
    GoBehindPartner(interpreter, end.command);
}

void ExecBreakCommand(Game_Interpreter& interpreter, const BreakArguments& leave) {
    interpreter.position.line = leave.command.goesTo;
}

void ExecContinueCommand(Game_Interpreter& interpreter, const ContinueArguments& next) {
    interpreter.position.line = next.command.goesTo;
}

void ExecLabelCommand(Game_Interpreter&, const LabelArguments&) {}

void ExecJumpCommand(Game_Interpreter& interpreter, const JumpArguments& jump) {
    int label = jump.command.goesTo;
    if (label < 0) {
        const std::string name = ExpandName(jump.label);
        label = interpreter.commands.FindLabel(name);
        if (label < 0) return HintAtEvent(FormatBuiltinText(text::hintNoLabel, name));
    }
    interpreter.position.line = label;
}

void ExecWaitCommand(Game_Interpreter& interpreter, const WaitArguments& wait) { interpreter.WaitFrames(wait.frames); }

void ExecEndEventCommand(Game_Interpreter& interpreter, const EndEventArguments&) { interpreter.EndList(); }

void ExecAbortMainEventCommand(Game_Interpreter& interpreter, const AbortMainEventArguments&) {
    mainInterpreter.abortRequested = !mainInterpreter.IsIdle();
    if (&interpreter == &mainInterpreter) interpreter.WaitFrames(1);
}
