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
    return FormatBuiltinText(u"%s%s 　%s　 F4:画面変更 / F8:情報変更", basicGameData.title, basicGameData.titleSuffix,
                             iniSettings.softMode ? GetBuiltinText(u"【ソフトウェアモード】") : "");
}

std::string FrameRateCaption() {
    constexpr const char16_t* skipLevels[] = {u"高スペック用/なめらか", u"中スペック用/ノーマル",
                                              u"低スペック用/ガクガク"};
    return FormatBuiltinText(u"[描画FPS%d/内部FPS%d] [%s%s]　 F8:情報変更", runState.drawsPerSecond,
                             runState.updatesPerSecond, GetBuiltinText(skipLevels[gameSystem.frameSkip]),
                             GetBuiltinText(u"(F5で変更)"));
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
