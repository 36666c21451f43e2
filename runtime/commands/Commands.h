#pragma once

#include <span>
#include <string>

#include "EventCommandCode.h"
#include "Game_Interpreter.h"
#include "Game_Variables.h"

// What a file of handlers includes. For the row COMMAND(Wait, 30, VALUE(frames)) in data/layouts/ it writes
//
//     void ExecWaitCommand(Game_Interpreter& interpreter, const WaitArguments& wait) {
//         interpreter.WaitFrames(wait.frames);
//     }
//
// Every number can be anything. runningEventPosition names the running line; ReportEventError reports a fault of it.

#define COMMAND(name, code, arguments) \
    struct name##Arguments {           \
        const EventCommand& command;   \
        arguments                      \
    };                                 \
    void Exec##name##Command(Game_Interpreter&, const name##Arguments&);
#define NUMBER(name) int32_t name;
#define VALUE(name) int32_t name;
#define NUMBERS(name) std::span<const int32_t> name;
#define TEXT(name) const std::string& name;
#define TEXTS(name) std::span<const std::string> name;
#define ROUTE(name) const MoveRouteData& name;
#include "layouts/All.inc"

// A text of the running line with its control codes expanded, as it is shown or stored.
std::string ExpandText(const std::string& text);
// Expands a file name, a label or anything else that is looked up. Codes without arguments stay plain text.
std::string ExpandName(const std::string& text, bool valuesOnly = false);
// The string that an ID names, or its number written out.
std::string ReadAsText(int32_t id);
