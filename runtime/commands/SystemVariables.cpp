// The system variables that hold numbers, as docs/variables.md lists them.

#include <algorithm>
#include <limits>
#include <utility>

#include "BasicGameData.h"
#include "BuiltinText.h"
#include "CommandsClients.h"
#include "DataVersions.h"
#include "Game_Map.h"
#include "Game_Player.h"
#include "Game_ScreenState.h"
#include "Game_System.h"
#include "GlyphCache.h"
#include "InputState.h"
#include "InterpreterClients.h"
#include "KeyCodes.h"
#include "MapScene.h"
#include "Memory.h"
#include "Numbers.h"
#include "PictureMovie.h"
#include "QzGraphics.h"
#include "QzSystem.h"
#include "QzWindow.h"
#include "RandomSource.h"
#include "SaveGame.h"
#include "ScreenMetrics.h"
#include "SoundManager.h"
#include "SystemVariableTable.h"

namespace {

// The nearest value that the field can hold.
template <class Field>
void Store(Field& field, int32_t value) {
    using Limits = std::numeric_limits<Field>;
    field = static_cast<Field>(std::clamp<int32_t>(value, Limits::min(), Limits::max()));
}

void StorePosition(int& field, int32_t value, int usual) { field = value == automaticPosition ? usual : value; }

void StoreChoiceMargin(int& field, int32_t value) {
    if (GameDataHas(dataVersion::choiceMargins)) field = value;
}

void StoreKeyboardCode(int key, int32_t code) {
    if (code < firstKeyboardCode || code >= firstKeyboardCode + keyboardCodes) {
        return ReportEventError(GetBuiltinText(text::keyboardCodeOutOfRange));
    }
    gameSystem.keyConfig.keyboardCodes[key] = code;
}

void StorePadCode(int key, int32_t code) {
    if (code < firstPadCode || code >= firstPadCode + padCodes) {
        return ReportEventError(GetBuiltinText(text::padCodeOutOfRange));
    }
    gameSystem.keyConfig.padMasks[key] = PadMaskOf(code);
}

// The display origin runs on beyond the edge of a looping map.
int PixelOnMap(const MapAxis& axis, int display) { return axis.OnFirstLap(display) / quartersPerPixel; }

void StoreVolume(int& field, int32_t percent, SoundType type) {
    field = percent;
    FollowPlayersVolume(type);
    if (type == SoundType::Bgm) RefreshMovieVolumes();
}

void StoreFontThickness(int32_t value) {
    const int thickness = std::clamp(value, 1, 10);
    if (std::exchange(gameSystem.fontThickness, thickness) != thickness) FlushGlyphCache();
}

void StoreWindowMode(int32_t value) {
    const auto mode = static_cast<WindowMode>(std::clamp(value, 0, static_cast<int>(WindowMode::FullScreen)));
    if (mode != GetWindowMode()) SetWindowMode(mode);
}

void StoreLanguage(int32_t value) {
    gameSystem.chosenLanguage = value > 0;
    uiLanguage = UiLanguageOf(value);
}

int ScreenSizeClass() {
    constexpr std::pair<int, int> sizes[] = {{320, 240}, {640, 480}, {800, 600}};
    const auto found = std::ranges::find(sizes, std::pair{GameWidth(), GameHeight()});
    return found == std::end(sizes) ? -1 : static_cast<int>(found - sizes);
}

int PlayMilliseconds() { return ClampToInt(gameSystem.playSeconds * int64_t{1000} + gameSystem.playMilliseconds); }

#define READ(expression) []() -> int32_t { return expression; }
#define WRITE(statements) [](int32_t value) { statements; }
#define STORED(field) READ(gameSystem.field), WRITE(Store(gameSystem.field, value))
#define STORED_BY(field, store, ...) \
    READ(gameSystem.field), WRITE(store(gameSystem.field, value __VA_OPT__(, ) __VA_ARGS__))

constexpr SystemVariable<int32_t> numbers[] = {
    // Messages and choices.
    {0, STORED(messages.faceNumber)},
    {1, STORED_BY(messages.x, StorePosition, TileSize() / 2)},
    {2, STORED_BY(messages.y, StorePosition, TileSize() * 19 / 2)},
    {3, STORED_BY(choices.x, StorePosition, TileSize() * 10)},
    {4, STORED_BY(choices.y, StorePosition, 170 / ScreenScale())},
    {5, STORED(messages.keyWaitCursorX)},
    {6, STORED(messages.keyWaitCursorY)},
    {7, STORED(choices.nextStart)},
    {8, STORED(fontSize)},
    {9, STORED(messages.speed)},
    {10, STORED(messages.openingDelay)},
    {11, STORED(pictureTextSpeed)},
    {12, READ(screenState.windows.message.open)},
    {13, READ(!mainInterpreter.IsIdle())},
    {14, STORED(choices.frameMode)},
    {15, READ(gameSystem.keyRepeatDelay), WRITE(gameSystem.keyRepeatDelay = std::max(value, 1))},
    {16, READ(gameSystem.keyRepeatInterval), WRITE(gameSystem.keyRepeatInterval = std::max(value, 1))},
    {17, STORED(choices.decisionSound)},
    {18, STORED(choices.cursorSound)},
    {19, STORED(choices.cancelSound)},
    {20, READ(screenState.windows.choice.currentIndex)},
    {21, STORED(textShadow)},
    {22, STORED(choices.cursorBlend)},
    {23, STORED(rubySize)},
    {24, READ(gameSystem.loadResult)},
    {25, STORED(saveNumber)},
    {26, STORED_BY(choices.marginX, StoreChoiceMargin)},
    {27, STORED_BY(choices.marginY, StoreChoiceMargin)},

    // Time.
    {28, READ(gameSystem.frameCount)},
    {29, READ(gameSystem.playSeconds), WRITE(gameSystem.playSeconds = value; gameSystem.playMilliseconds = 0)},
    {30, PlayMilliseconds},
    {31, READ(runState.updatesPerSecond)},
    {32, READ(runState.drawsPerSecond)},
    {33, READ(gameSystem.frameSkip), SetFrameSkip},

    // The party, typed text and routes.
    {35, READ(gamePlayer.IsGliding())},
    {36, STORED(party.playerShadow)},
    {37, STORED(party.followerSpacing)},
    {39, READ(gameSystem.textInputResult)},
    {40, STORED(textInputX)},
    {41, STORED(textInputY)},
    {42, STORED(textInputSmoothing)},
    {49, READ(gameSystem.spriteOffsetY)},
    {50, STORED(routesRunWhileMoving)},

    // Keys.
    {52, READ(gameSystem.keyConfig.keyboardCodes[0]), WRITE(StoreKeyboardCode(0, value))},
    {53, READ(gameSystem.keyConfig.keyboardCodes[1]), WRITE(StoreKeyboardCode(1, value))},
    {54, READ(gameSystem.keyConfig.keyboardCodes[2]), WRITE(StoreKeyboardCode(2, value))},
    {55, READ(PadCodeOf(gameSystem.keyConfig.padMasks[0])), WRITE(StorePadCode(0, value))},
    {56, READ(PadCodeOf(gameSystem.keyConfig.padMasks[1])), WRITE(StorePadCode(1, value))},
    {57, READ(PadCodeOf(gameSystem.keyConfig.padMasks[2])), WRITE(StorePadCode(2, value))},
    {59, STORED(confirmRepeats)},
    {60, STORED(cancelRepeats)},

    // Fog and panorama.
    {61, READ(gameSystem.fog.number), WRITE(gameSystem.fog.number = value; ChangeFog())},
    {62, STORED(fog.speedX)},
    {63, STORED(fog.speedY)},
    {64, STORED(fogBlend)},
    {65, STORED(fogOpacity)},
    {66, READ(gameSystem.panorama.number), WRITE(gameSystem.panorama.number = value; ChangePanorama())},
    {67, STORED(panorama.speedX)},
    {68, STORED(panorama.speedY)},

    // The mouse, the calendar and the screen.
    {71, READ(inputState.mouseX / ScreenScale())},
    {72, READ(inputState.mouseY / ScreenScale())},
    {73, STORED(mouseOperation)},
    {74, READ(gameSystem.cursorVisible),
     WRITE(gameSystem.cursorVisible = value != 0; qz::SetCursorVisible(value != 0))},
    {75, READ(qz::GetLocalDateTime().year)},
    {76, READ(qz::GetLocalDateTime().month)},
    {77, READ(qz::GetLocalDateTime().day)},
    {78, READ(qz::GetLocalDateTime().hour)},
    {79, READ(qz::GetLocalDateTime().minute)},
    {80, READ(qz::GetLocalDateTime().second)},
    {81, ScreenSizeClass},
    {82, READ(!qz::IsHardwareDrawing())},

    {87, STORED(party.followerShadows[0])},
    {88, STORED(party.followerShadows[1])},
    {89, STORED(party.followerShadows[2])},
    {90, STORED(party.followerShadows[3])},
    {91, STORED(party.followerShadows[4])},

    // Sound.
    {95, READ(soundManager.bgm.rowVolume), WRITE(SetTrackVolume(SoundType::Bgm, value))},
    {96, READ(soundManager.bgm.tempo), WRITE(SetTrackTempo(SoundType::Bgm, value))},
    {97, READ(soundManager.bgs.rowVolume), WRITE(SetTrackVolume(SoundType::Bgs, value))},
    {98, READ(soundManager.bgs.tempo), WRITE(SetTrackTempo(SoundType::Bgs, value))},
    {100, STORED_BY(bgmVolumePercent, StoreVolume, SoundType::Bgm)},
    {101, STORED_BY(bgsVolumePercent, StoreVolume, SoundType::Bgs)},
    {102, STORED_BY(seVolumePercent, StoreVolume, SoundType::Se)},

    // The program.
    {103, READ(PixelOnMap(gameMap.AxisX(), gameMap.displayX))},
    {104, READ(PixelOnMap(gameMap.AxisY(), gameMap.displayY))},
    {105, READ(frameCommandCount)},
    {106, GetRandomSeed, SetRandomSeed},
    {107, READ(qz::IsWindowActive())},
    {108, READ(TestPlayMode())},
    {109, READ(programVersion)},
    {110, GameWidth},
    {111, GameHeight},
    {112, TileSize},
    {113, READ(static_cast<int>(runState.lastReset))},
    {114, FreeMegabytes},
    {115, GetWindowScalePercent, SetWindowScalePercent},
    {116, READ(static_cast<int>(GetWindowMode())), StoreWindowMode},
    {117, READ(basicGameData.zoom)},
    {118, READ(static_cast<int>(uiLanguage.load())), StoreLanguage},

    // Drawing and moving.
    {121, READ(gameSystem.tileDrawingMode)},
    {122, READ(gameSystem.smoothMapZoom), WRITE(gameSystem.smoothMapZoom = std::clamp(value, 0, 1))},
    {123, STORED(sharpPictures)},
    {125, READ(gameSystem.fontThickness), StoreFontThickness},
    {127, STORED(tilesNotSaved)},
    {129, STORED(diagonalSpeedX)},
    {130, STORED(diagonalSpeedY)},
    {131, STORED(cameraOffsetX)},
    {132, STORED(cameraOffsetY)},
    {134, STORED(hatGivesDirections)},
    {135, STORED(leftStickGivesDirections)},

    {136, READ(WasLastSaveWritten())},
};
static_assert(IsInOrder(numbers));

}  // namespace

int32_t ReadSystemVariable(int32_t number) { return ReadFromTable(numbers, number); }

void WriteSystemVariable(int32_t number, int32_t value) { WriteToTable(numbers, number, value); }
