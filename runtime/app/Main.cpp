// The program's entry point.
#include "Program.h"
#include "SystemWin.h"

int main(int count, char** words) {
    const std::string gameFolder = ProgramFolder();
    RunNothingOfTheGame(words);
    if (StartProgram(gameFolder, ParseCommandLine({words + (count > 0), words + count}))) {
        while (RunFrame()) {
        }
    }
    return EndProgram();
}
