// The commands that place and move characters, and those that move the view.

#include "BuiltinText.h"
#include "Camera.h"
#include "Commands.h"
#include "CommonEventData.h"
#include "Game_Map.h"
#include "Game_Player.h"
#include "Game_ScreenState.h"
#include "Game_System.h"
#include "NamedCharacter.h"
#include "RouteRunner.h"
#include "Transition.h"

namespace {

// A backdrop that follows system variable 12 or 20 would stand, empty, in the first frame of the next scene.
void TellThatWindowsHaveClosed() {
    WindowState& windows = screenState.windows;
    if (windows.message.text.empty()) windows.message.open = false;
    if (windows.choice.text.empty()) windows.choice.currentIndex = -1;
}

}  // namespace

void ExecPlaceCharacterCommand(Game_Interpreter&, const PlaceCharacterArguments& place) {
    Game_Character* character = NamedCharacter(place.character);
    if (!character) return;
    character->PlaceCharacter(place.x, place.y, place.halfTiles ? PlaceUnit::HalfTiles : PlaceUnit::Tiles);
    if (!character->isPlayer) return;
    gamePlayer.stepStarted = false;
    if (gameSystem.cameraLock == 0) CenterCameraOnPlayer();
    gamePlayer.RefreshParty();
}

void ExecMoveRouteCommand(Game_Interpreter& interpreter, const MoveRouteArguments& move) {
    Game_Character* character = NamedCharacter(move.character);
    if (!character) return HintAtEvent(FormatBuiltinText(text::hintNoRouteCharacter, move.character));
    if (move.route.steps.empty()) HintAtEvent(GetBuiltinText(text::hintRouteWithoutSteps));
    ForceMoveRoute(*character, move.route);
    if (move.route.flags & MoveRouteData::WaitUntilEnd) interpreter.WaitForRoute(character->id);
}

void ExecWaitForAllRoutesCommand(Game_Interpreter& interpreter, const WaitForAllRoutesArguments&) {
    interpreter.WaitForAllRoutes();
}

// The frame carries it out when no script runs, since it destroys the events.
void ExecTransferCommand(Game_Interpreter& interpreter, const TransferArguments& transfer) {
    if (transfer.map >= 0 && !HasMapFile(transfer.map)) {
        return ReportEventError(FormatBuiltinText(text::mapRowHasNoFile, transfer.map));
    }
    const int64_t cells = transfer.halfTiles ? 1 : 2;
    screenState.pendingTransfer = {.requested = true,
                                   .mapId = transfer.map < 0 ? gameMap.mapId : transfer.map,
                                   .x = ClampToInt(transfer.x * cells),
                                   .y = ClampToInt(transfer.y * cells),
                                   .direction = IsDirection(transfer.direction) ? transfer.direction : Direction::None,
                                   .asker = runningEventPosition};
    TellThatWindowsHaveClosed();
    StartTransferTransition(static_cast<TransferTransition>(std::clamp(transfer.transition, 0, 2)));
    interpreter.WaitFrames(1);
}

void ExecEraseEventCommand(Game_Interpreter&, const EraseEventArguments& erase) {
    const EventPosition& running = runningEventPosition;
    if (erase.event == thisEventId && running.eventId < 0 && HasIndex(commonEvents, running.commonEventId)) {
        return ReportEventError(GetBuiltinText(text::cannotEraseCommonEvent),
                                FormatBuiltinText(text::commonEventAndName, running.commonEventId,
                                                  commonEvents[running.commonEventId].name));
    }
    if (auto* event = dynamic_cast<Game_Event*>(NamedCharacter(erase.event))) event->StartErase(erase.frames);
}

void ExecEventsMoveFreelyCommand(Game_Interpreter&, const EventsMoveFreelyArguments& freely) {
    gameSystem.eventsMoveFreely = freely.on;
}

void ExecSpriteModeCommand(Game_Interpreter&, const SpriteModeArguments& mode) {
    Game_Character* character = NamedCharacter(mode.character);
    if (!character) return;
    character->fixedCell = mode.cell;
    character->animMode = mode.walksOnTheSpot != 0;
    character->maskMode = mode.masked != 0;
}

void ExecScrollCommand(Game_Interpreter& interpreter, const ScrollArguments& scroll) {
    const auto quarters = [](int64_t pixels) { return ClampToInt(pixels * quartersPerPixel); };
    gameMap.StartMapScroll(quarters(scroll.x), quarters(scroll.y), scroll.speed);
    if (scroll.wait) interpreter.WaitFrames(ClampToInt(int64_t{gameMap.ScrollFramesLeft()} * FrameUnit()));
}

void ExecLockCameraCommand(Game_Interpreter&, const LockCameraArguments& lock) { gameSystem.cameraLock = lock.on != 0; }

void ExecShakeScreenCommand(Game_Interpreter&, const ShakeScreenArguments& shake) {
    gameMap.StartShake(shake.axes & 1, shake.axes & 2, shake.power, shake.speed, shake.frames);
}
