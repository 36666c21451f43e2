#pragma once

#include <string>
#include <vector>

struct CommandLine {
    bool testPlay = false;             // Test_Of_Main
    bool debugWindow = false;          // Use_Debug_Window
    std::string dataFolder = "Data/";  // -f NAME

    bool operator==(const CommandLine&) const = default;
};

// The words behind the program's name. Unknown ones mean nothing.
CommandLine ParseCommandLine(const std::vector<std::string>& words);
