#include "Caption.h"

#include "BasicGameData.h"
#include "BuiltinText.h"
#include "Game_System.h"
#include "IniSettings.h"
#include "QzWindow.h"

namespace {

InfoLevel infoLevel = InfoLevel::Title;
std::string shownCaption;

std::string TitleCaption() {
    if (!runState.titleOverride.empty()) return runState.titleOverride;
    return FormatBuiltinText(text::titleCaption, basicGameData.title, basicGameData.titleSuffix,
                             iniSettings.softMode ? GetBuiltinText(text::softwareMode) : "");
}

std::string FrameRateCaption() {
    constexpr const char16_t* skipLevels[] = {text::noFrameSkip, text::someFrameSkip, text::mostFrameSkip};
    return FormatBuiltinText(text::frameRateCaption, runState.drawsPerSecond, runState.updatesPerSecond,
                             GetBuiltinText(skipLevels[gameSystem.frameSkip]), GetBuiltinText(text::frameSkipKeyHint));
}

}  // namespace

InfoLevel GetInfoLevel() { return infoLevel; }

void ShowNextInfo() {
    const InfoLevel last = TestPlayMode() ? InfoLevel::DebugOverlay : InfoLevel::FrameRates;
    infoLevel = infoLevel == last ? InfoLevel::Title : static_cast<InfoLevel>(static_cast<int>(infoLevel) + 1);
}

void UpdateCaption() {
    std::string caption = infoLevel == InfoLevel::Title ? TitleCaption() : FrameRateCaption();
    if (caption == shownCaption) return;
    shownCaption = std::move(caption);
    qz::SetMainWindowCaption(shownCaption.c_str());
}
