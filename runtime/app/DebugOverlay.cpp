#include "DebugOverlay.h"

#include "BuiltinText.h"
#include "Caption.h"
#include "Game_Map.h"
#include "Game_Player.h"
#include "PictureImageCache.h"
#include "PictureList.h"
#include "QzGraphics.h"
#include "SoundManager.h"
#include "TextPanel.h"

namespace {

constexpr int bandOpacity = 160;

std::string PositionText(const Game_Interpreter& interpreter) {
    if (interpreter.IsIdle()) return {};
    const EventPosition& at = interpreter.position;
    return " <" + FormatBuiltinText(text::runningEventPosition, at.eventId, at.commonEventId, at.line) + ">";
}

std::string RunningEvents() {
    std::string text = GetBuiltinText(text::runningEvents) + PositionText(mainInterpreter);
    for (const Game_Event& event : gameMap.events) {
        for (const Game_Interpreter& interpreter : event.interpreters) text += PositionText(interpreter);
    }
    text = text + "\n" + GetBuiltinText(text::runningParallelEvents);
    for (const ParallelCommonEvent& event : gameMap.parallelCommonEvents) {
        for (const Game_Interpreter& interpreter : event.interpreters) text += PositionText(interpreter);
    }
    return text;
}

int Count(const auto& list) { return static_cast<int>(list.size()); }

}  // namespace

void DrawDebugOverlay() {
    if (GetInfoLevel() != InfoLevel::DebugOverlay) return;
    const std::string loaded =
        FormatBuiltinText(text::debugCounts, Count(pictureList.pictureRecords), Count(pictureImageCache.entries),
                          qz::GetGraphHandleCount(), Count(soundManager.loaded), gameMap.mapId);
    const std::string place = FormatText(" (%d, %d)\n", gamePlayer.x / 2, gamePlayer.y / 2);
    DrawTextPanel(loaded + place + RunningEvents(), qz::PackScreenColor(0, 0, 0), bandOpacity);
}
