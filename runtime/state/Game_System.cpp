#include "Game_System.h"

#include <algorithm>

#include "DataVersions.h"
#include "IniSettings.h"
#include "ScreenMetrics.h"

namespace {

void SetFrameSkipOf(Game_System& system, int level) {
    system.frameSkip = std::clamp(level, 0, 2);
    system.drawRate = 1.0f / static_cast<float>(1 << system.frameSkip);
}

}  // namespace

void SetFrameSkip(int level) { SetFrameSkipOf(gameSystem, level); }

void ResetSystemDefaults(Game_System& system) {
    const Game_System fresh;

    system.fontSize = GameWidth() < 640 ? 12 : GameWidth() < 800 ? 22 : 28;
    system.rubySize = GameWidth() < 640 ? 5 : 10;
    const auto tenthsOfATile = [](int tenths) { return static_cast<int16_t>(TileSize() * tenths / 10); };
    system.messages.keyWaitCursorX = tenthsOfATile(100);
    system.messages.keyWaitCursorY = tenthsOfATile(43);
    system.textInputX = tenthsOfATile(47);
    system.textInputY = tenthsOfATile(125);
    system.choices.marginX = system.choices.marginY =
        GameDataHas(dataVersion::choiceMargins) ? fresh.choices.marginX / ScreenScale() : ChoiceSettings::noMargin;
    SetFrameSkipOf(system, iniSettings.frameSkip);
    iniSettings.frameSkip = system.frameSkip;

    for (int Game_System::*setting :
         {&Game_System::frameCount, &Game_System::bgmVolumePercent, &Game_System::bgsVolumePercent,
          &Game_System::seVolumePercent, &Game_System::spriteOffsetY, &Game_System::sharpPictures,
          &Game_System::fontThickness, &Game_System::smoothMapZoom, &Game_System::diagonalSpeedX,
          &Game_System::diagonalSpeedY, &Game_System::filterOn, &Game_System::chosenLanguage}) {
        system.*setting = fresh.*setting;
    }
    system.mapFilter = system.screenFilter = {};
    system.reservedText.clear();
    system.fontNames = {};
    system.fontFlags = {};
}
