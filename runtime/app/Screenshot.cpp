// Saves the screen, for the command and for the Print Screen key.
#include "BuiltinText.h"
#include "CommandsClients.h"
#include "DebugWindow.h"
#include "ErrorReport.h"
#include "GameFolder.h"
#include "QzGraphics.h"
#include "QzSystem.h"
#include "ScreenMetrics.h"

void SaveScreenshot() {
    const qz::DateData now = qz::GetLocalDateTime();
    const std::string name = FormatText("ScreenShot_%d_%02d%02d_%02d_%02d_%02d.png", now.year, now.month, now.day,
                                        now.hour, now.minute, now.second);
    const std::string path = gameFolders.game + name;
    DeleteGameFile(name);  // it may be another name of a file outside of the game
    if (qz::SaveDrawTargetToImageFileByName(0, 0, ScreenWidth(), ScreenHeight(), path.c_str(), {}) == 0) {
        AddDebugText(GetBuiltinText(text::screenshotTaken));
    } else {
        ShowErrorBox(GetBuiltinText(text::cannotSaveScreenshot), name);
    }
}
