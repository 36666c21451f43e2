#include "QzGraphics.h"
#include "QzLog.h"
#include "QzSystem.h"
#include "QzWindow.h"

int main() {
    qz::SetLogOutputEnabled(true);
    qz::ChangeWindowMode(true);
    qz::RequestScreenMode(640, 480, 32, 60);
    if (qz::InitializeLibrary() != 0) return 1;
    qz::SelectDrawTarget(qz::backScreen);
    while (qz::PumpWindowMessages() == 0) qz::PresentBackScreenDirect();
    return qz::TerminateLibrary();
}
