#pragma once

#include <string>
#include <vector>

#include "Chance.h"
#include "Script.h"

// Makes up scripts from the table of commands. Most arguments make sense for their names, so that the commands reach
// deep, and the others are as hostile as can be. No script runs long without a wait.
class HostileScripts : public Chance {
public:
    using Chance::Chance;

    // A line, or a block with its lines.
    script::Script Command(int depth = 0, bool inLoop = false);
    // For a page or a common event.
    script::Script Event();
    MoveRouteData Route();

private:
    script::Script Lines(int depth, bool inLoop);
    EventCommand Line(const CommandLayout& layout);
    int32_t Number(std::string_view command, std::string_view argument);
    int32_t HostileNumber();
    int32_t VariableId();
    std::string Text(std::string_view command, std::string_view argument);
    std::string ControlCode();

    int hostility_ = 1;  // one argument in so many of the line is hostile
};
