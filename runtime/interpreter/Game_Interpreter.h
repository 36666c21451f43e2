#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "EventCommand.h"
#include "EventPosition.h"
#include "ScriptWatch.h"
#include "WaitingInterpreter.h"

inline constexpr int deepestCall = 500;
inline constexpr int commandsPerFrame = 5'000'000;

// One list of commands in the course of being run.
struct RunningList {
    EventCommandList commands;
    EventPosition position;  // its line is the next one to run
    // By indent: the result of a choice (index + 2), or the rounds that a counted loop has left.
    std::array<int32_t, indentLevels> branchState{};
    int32_t resultTo = 0;  // the caller's variable that takes what the list returns; 0 for none
};

// What an interpreter waits for before it goes on.
enum class WaitKind : uint8_t { None, Frames, Retry, Window, Route, AllRoutes, Transition };

// Runs a script, frame by frame. A plain value: a copy goes on from where the original stood.
struct Game_Interpreter : RunningList {
    bool isMain = false;
    bool abortRequested = false;       // its next run ends it, with all its callers
    std::vector<RunningList> callers;  // outermost first; as many as the call depth

    // Idle: it has no list.
    bool IsIdle() const { return commands.empty(); }
    // Drops whatever it ran and stands at the first line of `list`, for the event that `owner` names.
    void Start(const EventCommandList& list, const EventPosition& owner);

    // For the handlers of commands. After each kind of wait the script goes on with the next line, a frame later at
    // the earliest.

    // In sixtieths of a second; no wait at all for less than 1.
    void WaitFrames(int32_t frames);
    // Until the character (-2 the player, below followers, from 0 events) is gone or has ended its forced route.
    void WaitForRoute(int32_t characterId) { BeginWait(WaitKind::Route, characterId); }
    void WaitForAllRoutes() { BeginWait(WaitKind::AllRoutes); }
    void WaitForTransition() { BeginWait(WaitKind::Transition); }
    // Waits until a window releases the returned hold. A message and its choice share one wait, which either may
    // release. Windows aren't saved, so a game that is saved meanwhile runs the line that began the wait again when
    // loaded.
    [[nodiscard]] WaitingInterpreter WaitForWindow();
    // Runs the same line again in the next frame, as when the window that it needs is in use.
    void RetryNextFrame();
    // Whether the running line called RetryNextFrame in its last run.
    bool IsRetry() const;

    // For what the script begins and must finish.
    ScriptWatch Watch();

    bool NextIs(EventCommandCode code) const { return position.line < commands.size() && Next().code == code; }
    // Runs the next line from inside a handler, as a message does with its choice. There must be one.
    void RunNextCommand();

    // Runs `list` to its end before the next line. False, after a report, when calls are nested too deep.
    bool Call(const EventCommandList& list, const EventPosition& owner, int32_t resultTo = 0);
    // Ends the innermost list.
    void EndList() { position.line = commands.size(); }

    WaitKind Waits() const { return wait_; }
    // In a loaded game: whether this was the one that saved it. Its frame isn't over yet.
    bool HasSavedTheGame() const { return !IsIdle() && wait_ == WaitKind::None && waitValue_ == savedTheGame; }
    // Or whether it waited for a window then, and begins with that line again.
    bool HadWindow() const { return !IsIdle() && wait_ == WaitKind::None && waitValue_ == position.line; }

private:
    friend void RunInterpreter(Game_Interpreter& interpreter);
    friend void Fields(SaveDataStream& stream, Game_Interpreter& interpreter);

    const EventCommand& Next() const { return commands[position.line]; }
    void BeginWait(WaitKind kind, int32_t value = 0);
    void EndWindowWait();
    bool ServeWait();
    void RunList();
    void LeaveList();
    void StopRunaway();
    void Abort();

    static constexpr int32_t noRetry = -1, savedTheGame = -1;
    struct WindowWait {
        WaitingInterpreter waiting;
        int indent = 0;  // whose branch state takes the answer
    };

    WaitKind wait_ = WaitKind::None;
    // Frames left, the character, or the line that began the wait for a window. In a save also savedTheGame.
    int32_t waitValue_ = 0;
    int32_t retriedAt_ = noRetry;  // the frame's count of commands at the one that is run again
    bool interrupted_ = true;      // a wait or a call has begun, or the interpreter is no longer the one that ran
    std::shared_ptr<WindowWait> window_;  // the windows see from its end that nobody waits any more
    ScriptWatch watch_;
};

// Runs one event at a time: the one that the player started, or an autorun one. Meanwhile the player stands still.
extern Game_Interpreter mainInterpreter;

// The commands of all interpreters since the map's update last set it to 0.
extern int32_t frameCommandCount;

// Makes the interpreter idle; it stays the main one if it was.
void ResetInterpreter(Game_Interpreter& interpreter);
// Makes the interpreter idle, and says whether it is the main one.
void SetupMainInterpreter(Game_Interpreter& interpreter, bool isMain);

// Runs the interpreter until it waits, ends or has spent the frame's budget. It must not be moved meanwhile,
// which is why commands only request new pages and maps and never bring them about.
void RunInterpreter(Game_Interpreter& interpreter);

// An interpreter is saved with its commands, so that it goes on as it was even when the game's scripts have changed.
void Fields(SaveDataStream& stream, Game_Interpreter& interpreter);
