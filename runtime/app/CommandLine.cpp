#include "CommandLine.h"

#include "Strings.h"

CommandLine ParseCommandLine(const std::vector<std::string>& words) {
    CommandLine line;
    for (auto word = words.begin(); word != words.end(); ++word) {
        if (*word == "Test_Of_Main") {
            line.testPlay = true;
        } else if (*word == "Use_Debug_Window") {
            line.debugWindow = true;
        } else if (*word == "-f" && word + 1 != words.end() && !(++word)->empty()) {
            line.dataFolder = ReplaceAll(*word, "\\", "/");
            if (!line.dataFolder.ends_with('/')) line.dataFolder += '/';
        }
    }
    return line;
}
