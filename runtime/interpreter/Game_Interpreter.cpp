/*
 * Runs event scripts in slices, a frame at a time, so that a script can stop at a command and go
 * on later. RunInterpreter first obeys an abort request or serves the pending wait, then calls
 * RunList until the script is idle or waits. Handlers steer it by moving the position, beginning a
 * wait or calling another list, and interrupted_ tells the loop about the last two. Called lists
 * push their caller onto callers, and LeaveList takes it back. Fields saves a copy in which a wait
 * for a window has become a line to repeat.
 */
#include "Game_Interpreter.h"

#include <utility>

#include "BuiltinText.h"
#include "InterpreterClients.h"
#include "LongWork.h"
#include "SaveDataStream.h"
#include "ScreenMetrics.h"

Game_Interpreter mainInterpreter;
int32_t frameCommandCount = 0;

namespace {

void ListFields(SaveDataStream& stream, RunningList& list) {
    EventPosition& at = list.position;
    Fields(stream, list.commands);
    stream.Int32s(at.mapId, at.eventId, at.commonEventId, at.line, list.resultTo);
    stream.Int32Array(list.branchState);
    // A line equal to the size is allowed: that list has run out but hasn't been left yet.
    stream.Require(at.line >= 0 && at.line <= list.commands.size());
}

bool StillRuns(WaitKind awaited, int32_t characterId) {
    if (awaited == WaitKind::Route) return IsRouteRunning(characterId);
    return awaited == WaitKind::AllRoutes ? IsAnyRouteRunning() : IsTransitionRunning();
}

}  // namespace

void Game_Interpreter::Start(const EventCommandList& list, const EventPosition& owner) {
    // Copied before the reset, because both arguments may lie inside this very interpreter. The
    // owner's line is left out, since the new list has its own.
    const RunningList started{list, {owner.mapId, owner.eventId, owner.commonEventId}};
    ResetInterpreter(*this);
    static_cast<RunningList&>(*this) = started;
}

void Game_Interpreter::BeginWait(WaitKind kind, int32_t value) {
    wait_ = kind;
    waitValue_ = value;
    interrupted_ = true;
    if (!isMain) return;
    // The player, who is now asked something, must see it.
    if (kind == WaitKind::Window || kind == WaitKind::Retry) CancelAbandonedTransition();
    LoadAhead(*this);
}

void Game_Interpreter::WaitFrames(int32_t frames) {
    if (frames > 0) BeginWait(WaitKind::Frames, frames);
}

WaitingInterpreter Game_Interpreter::WaitForWindow() {
    if (wait_ != WaitKind::Window) {
        // RunList has already moved on, so line - 1 is the running command. A choice that joins a
        // message's wait finds it begun and keeps the message's line, so a loaded game shows both
        // again.
        BeginWait(WaitKind::Window, std::max(position.line - 1, 0));
        window_ = std::make_shared<WindowWait>();
        window_->waiting.note_ = std::make_shared<WaitingInterpreter::Note>();
        window_->waiting.note_->interpreter = window_;
    }
    window_->indent = position.line > 0 ? commands[position.line - 1].indent : 0;
    return window_->waiting;
}

ScriptWatch Game_Interpreter::Watch() {
    if (!watch_.note_) watch_.note_ = std::make_shared<ScriptWatch::Note>();
    return watch_;
}

void Game_Interpreter::RetryNextFrame() {
    // Takes back the step that RunList made before it called the handler.
    --position.line;
    BeginWait(WaitKind::Retry);
}

bool Game_Interpreter::Call(const EventCommandList& list, const EventPosition& owner, int32_t resultVariable) {
    if (std::ssize(callers) >= deepestCall) {
        ReportEventError(GetBuiltinText(text::callsNestTooDeep));
        return false;
    }
    // An empty list counts as run and takes no place among the callers.
    if (list.empty()) return true;
    RunningList& running = *this;
    // The caller's position is already behind the calling command, so LeaveList resumes there.
    // Setting interrupted_ makes RunList return, and RunInterpreter then enters the new list in
    // the same frame.
    callers.push_back(running);
    running = {list, {owner.mapId, owner.eventId, owner.commonEventId}, {}, resultVariable};
    interrupted_ = true;
    return true;
}

void Game_Interpreter::RunNextCommand() {
    const EventCommand& command = Next();
    runningEventPosition.line = position.line++;
    commandHandlers[command.row](*this, command);
}

// After an answer the script goes on behind the window's command. Without one, as in a save, it repeats that command.
void Game_Interpreter::EndWindowWait() {
    // The note hangs on window_, so it must be read before the reset. waitValue_ keeps its line,
    // by which HadWindow recognizes the repeated command after loading.
    const WaitingInterpreter::Note& note = *window_->waiting.note_;
    if (!note.released) position.line = waitValue_;
    if (note.result) branchState[window_->indent] = *note.result;
    window_.reset();
    wait_ = WaitKind::None;
}

// Whether the script may go on.
bool Game_Interpreter::ServeWait() {
    if (wait_ == WaitKind::None) return true;
    if (AreWaitsHeld()) return false;
    if (wait_ == WaitKind::Frames) {
        // With 3 left and a FrameUnit() of 2, the first call leaves 1 and waits on; the second
        // reaches -1 and lets the script go on.
        waitValue_ = ClampToInt(int64_t{waitValue_} - FrameUnit());
        if (waitValue_ > 0) return false;
    } else if (wait_ == WaitKind::Window) {
        if (!window_->waiting.note_->released) return false;
        EndWindowWait();
    } else if (wait_ == WaitKind::Retry) {
        // RunList counts a command before it runs it. If the count is 41 now, the repeated command
        // is number 42, and IsRetry holds only while the count stays there.
        retriedAt_ = frameCommandCount + 1;
    } else if (StillRuns(wait_, waitValue_)) {
        return false;
    }
    wait_ = WaitKind::None;
    return true;
}

bool Game_Interpreter::IsRetry() const { return retriedAt_ == frameCommandCount; }

// Runs the innermost list until it ends or something interrupts it. This is the loop that has to be fast.
void Game_Interpreter::RunList() {
    const EventCommandList list = commands;  // its lines outlive whatever a handler does to the interpreter
    const int lineCount = list.size();
    runningEventPosition = position;
    interrupted_ = false;
    do {
        const int line = position.line;
        if (line >= lineCount) return LeaveList();
        if (++frameCommandCount > commandsPerFrame) return StopRunaway();
        const EventCommand& command = list[line];
        runningEventPosition.line = line;
        // Set before the handler runs, so that a handler's jump isn't overwritten and a wait goes
        // on behind this command.
        position.line = line + 1;
        commandHandlers[command.row](*this, command);
    } while (MayGoOn() && !interrupted_);
}

void Game_Interpreter::LeaveList() {
    if (callers.empty()) {
        // The reset wipes the position, which FinishCommandList still needs.
        const EventPosition ended = position;
        if (watch_.note_) watch_.note_->ended = true;
        ResetInterpreter(*this);
        if (isMain && ended.eventId >= 0) FinishCommandList(ended);
        return;
    }
    static_cast<RunningList&>(*this) = callers.back();
    callers.pop_back();
}

void Game_Interpreter::StopRunaway() {
    ReportEventError(GetBuiltinText(text::tooManyCommands));
    frameCommandCount = 0;  // the other interpreters of this frame aren't to blame
    Abort();
}

void Game_Interpreter::Abort() {
    const WaitKind waited = wait_;
    // LeaveList hands this position to FinishCommandList, which must hear of the outermost event
    // and not of a called list.
    if (!callers.empty()) position = callers.front().position;
    callers.clear();
    // Dropped before LeaveList could mark the note as ended, so that a holder of the watch sees a
    // script cut short.
    watch_ = {};
    LeaveList();
    if (waited == WaitKind::Window) CloseAbandonedWindows();
    if (waited == WaitKind::AllRoutes && isMain) EndAllForcedRoutes();
}

void ResetInterpreter(Game_Interpreter& interpreter) { SetupMainInterpreter(interpreter, interpreter.isMain); }

void SetupMainInterpreter(Game_Interpreter& interpreter, bool isMain) {
    // isMain came by value, so it survives even when it was read from the interpreter that is
    // cleared here.
    interpreter = {};
    interpreter.isMain = isMain;
}

void RunInterpreter(Game_Interpreter& interpreter) {
    if (interpreter.abortRequested) return interpreter.Abort();
    if (!interpreter.ServeWait()) return;
    while (!interpreter.IsIdle() && interpreter.wait_ == WaitKind::None && !IsGameOver()) {
        interpreter.RunList();
    }
    // The count starts again from 0 in later frames and could meet the old number by chance.
    interpreter.retriedAt_ = Game_Interpreter::noRetry;
}

void Fields(SaveDataStream& stream, Game_Interpreter& interpreter) {
    // Working on a copy leaves the running wait alone while saving, and the target untouched when
    // loading fails. isMain isn't in the save, so the target keeps its own.
    Game_Interpreter saved = interpreter;
    if (saved.wait_ == WaitKind::Window) {
        saved.EndWindowWait();
    } else if (saved.wait_ == WaitKind::None && !stream.IsReading()) {
        saved.waitValue_ = Game_Interpreter::savedTheGame;  // all others wait or are idle
    }

    ListFields(stream, saved);
    stream.List32(saved.callers, [&stream](RunningList& caller) {
        ListFields(stream, caller);
        // A caller without commands would look idle once LeaveList returned to it, and the callers
        // outside it would not go on.
        stream.Require(!caller.commands.empty());
    });
    stream.Byte(saved.abortRequested);
    stream.Byte(saved.wait_);
    stream.Int32(saved.waitValue_);
    // A loaded wait for a window would have no window_ for ServeWait to look into.
    stream.Require(std::ssize(saved.callers) <= deepestCall && saved.wait_ != WaitKind::Window &&
                   saved.wait_ <= WaitKind::Transition);
    if (stream.IsReading() && stream.Good()) interpreter = std::move(saved);
}
