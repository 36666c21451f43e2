// The program's entry point.
#include "Program.h"
#include "SystemWin.h"

int main(int count, char** words) {
    if (StartProgram(ProgramFolder(), ParseCommandLine({words + (count > 0), words + count}))) {
        while (RunFrame()) {
        }
    }
    return EndProgram();
}
