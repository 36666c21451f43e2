#include "Game_Player.h"

#include <utility>

#include "BasicGameData.h"
#include "Camera.h"
#include "CharacterAxis.h"
#include "Game_ScreenState.h"
#include "Game_System.h"
#include "InputState.h"
#include "Movement.h"
#include "RouteRunner.h"
#include "StartChecks.h"

Game_Player gamePlayer;

namespace {

constexpr size_t rememberedSteps = 100;
// A step of the followers' spacing counts as so many pixel moves.
constexpr int pixelMovesPerStep = 3;

// The player doesn't walk between two windows of a parallel event either. In the frame after the first, the event has
// asked for the second already, or does so after the player's turn.
bool IsHeldByWindow() {
    const auto talks = [](const auto& event) {
        return !event.interpreters.empty() && event.interpreters.front().Waits() == WaitKind::Window;
    };
    return screenState.windows.windowBusy ||
           (gamePlayer.sawWindow &&
            (std::ranges::any_of(gameMap.events, talks) || std::ranges::any_of(gameMap.parallelCommonEvents, talks)));
}

bool TakesInput() {
    const bool heldByTransition =
        screenState.transition.active && (screenState.transition.holds || screenState.transition.fadesToBlack);
    return !gamePlayer.UpdateMovingFlag() && mainInterpreter.IsIdle() && !gamePlayer.forcedRouteActive &&
           !IsHeldByWindow() && !heldByTransition;
}

// The pressed direction without its forbidden parts.
int PermittedDirection() {
    const int pressed = basicGameData.moveDirections == 8 ? inputState.direction8 : inputState.direction4;
    const auto& allowed = inputState.allowed;
    const int dx = DeltaX(pressed), dy = DeltaY(pressed);
    return DirectionOf((dx < 0 ? allowed.left : allowed.right) ? dx : 0, (dy < 0 ? allowed.up : allowed.down) ? dy : 0);
}

// An event in the way starts although it blocks the step.
void WalkByInput() {
    const int direction = PermittedDirection();
    if (direction == Direction::None) return;
    const Cell to = CellAhead(gamePlayer, direction);
    CheckTouchStart(to.x, to.y, Direction::None);
    Move(gamePlayer, direction, true);
}

void TouchByPixelMove(Game_Player& player) {
    const int direction = DirectionOf(player.pixelMoveX, player.pixelMoveY);
    if (direction == Direction::None) return;
    const Cell ahead = CellAheadOfPixelMove(player);
    CheckTouchStart(ahead.x, ahead.y, direction);
    FaceVector(player, player.pixelMoveX, player.pixelMoveY);
}

// A player-touch event starts when the player arrives on it, an event-touch one for as long as it stands there.
void StartEventsUnderfoot(Game_Player& player, bool wasMoving) {
    if (!mainInterpreter.IsIdle()) {
        if (player.crossedCell) player.stepStarted = false;  // the event itself moves the player
        return;
    }
    if (player.UpdateMovingFlag() && !player.crossedCell) {
        player.stepStarted = true;  // also by an event that has ended, as on ice
        return;
    }
    if (wasMoving || player.stepStarted || player.crossedCell) {
        player.stepStarted = false;
        CheckSameTileStart({StartType::PlayerTouch, StartType::EventTouch});
    } else {
        CheckSameTileStart({StartType::EventTouch});
    }
}

void UpdatePlayer(Game_Player& player, bool wasMoving) {
    player.shadowNumber = static_cast<uint8_t>(gameSystem.party.playerShadow);
    const int fromX = player.realX, fromY = player.realY;
    player.StepCharacter();
    player.trailPushed = player.frameDeltaX != 0 || player.frameDeltaY != 0;
    if (player.trailPushed) player.trail.insert(player.trail.begin(), {player.frameDeltaX, player.frameDeltaY});
    player.UpdateFollowers();
    FollowPlayerWithCamera(fromX, fromY);
    WrapPlayerAroundMap();

    if (player.moveType == MoveType::Route && player.OwnMoveIsDue()) RunForcedMoveRoute(player);
    if (player.forcedRouteActive) RunForcedMoveRoute(player);

    TouchByPixelMove(player);
    StartEventsUnderfoot(player, wasMoving);
    player.ForgetPixelMoves();
}

uint8_t FollowerShadow(int index) {
    const int shadow = gameSystem.party.followerShadows[index];
    return shadow < -1 ? noShadow : static_cast<uint8_t>(shadow == -1 ? gameSystem.party.playerShadow : shadow);
}

// `place` is 1 for the first follower.
void RepeatPlayersMoves(const Game_Player& player, Game_Character& follower, int place) {
    const int spacing = gameSystem.party.followerSpacing;
    follower.moveSpeed = player.moveSpeed;
    follower.stepSize = player.stepSize;
    if (player.followersPending) {
        const int back = place * std::max(spacing, 1);
        if (player.followersLockstep) {
            Move(follower, player.lockstepDirection, true);
        } else if (HasIndex(player.moveHistory, back)) {
            Move(follower, player.moveHistory[back], true);
        }
    }
    const int back = player.followersLockstep ? 0 : place * std::max(pixelMovesPerStep * spacing, 1);
    if (player.trailPushed && HasIndex(player.trail, std::max(back, 1))) {
        MoveCharacterPixels(follower, player.trail[back].x, player.trail[back].y);
        FaceVector(follower, player.trail[back].x, player.trail[back].y);
    }
}

}  // namespace

Game_Player::Game_Player() {
    isPlayer = true;
    slideAlongWalls = true;
    for (int index = 0; index < followerCount; ++index) {
        followers[index].id = firstFollowerId - index;
        followers[index].isFollower = true;
        followers[index].through = true;
    }
}

void Game_Player::RefreshParty() {
    for (Game_Character& follower : followers) {
        follower.SetGridPosition(x, y);
        follower.realX = realX;
        follower.realY = realY;
        follower.pixelOffsetX = pixelOffsetX;
        follower.pixelOffsetY = pixelOffsetY;
    }
    moveHistory.assign(rememberedSteps, Direction::None);
    trail.clear();
    followersPending = false;  // they stand where that step leads
}

void Game_Player::PushFollowerStep(int stepDirection) {
    stepStarted = mainInterpreter.IsIdle();
    followersPending = true;
    if (followersLockstep) {
        lockstepDirection = stepDirection;
    } else {
        moveHistory.resize(rememberedSteps, Direction::None);
        moveHistory.insert(moveHistory.begin(), stepDirection);
    }
}

void Game_Player::UpdateFollowers() {
    for (int index = 0; index < followerCount; ++index) {
        Game_Character& follower = followers[index];
        follower.shadowNumber = FollowerShadow(index);
        if (gameSystem.party.showsFollowers) RepeatPlayersMoves(*this, follower, index + 1);
        follower.StepCharacter();
        for (const CharacterAxis& axis : bothAxes) {
            if (axis.Arrived(follower)) axis.WrapAround(follower);
        }
        follower.ForgetPixelMoves();
    }
    if (moveHistory.size() > rememberedSteps) moveHistory.resize(rememberedSteps);
    const int longestTrail = (followerCount + 1) * pixelMovesPerStep * gameSystem.party.followerSpacing;
    if (trailPushed && std::ssize(trail) > std::max(longestTrail, followersLockstep ? 1 : 0)) trail.pop_back();
    followersPending = trailPushed = false;
}

void StartEventsArrivedOn() {
    if (!gamePlayer.UpdateMovingFlag() && std::exchange(gamePlayer.stepStarted, false)) CheckBelatedStart();
}

void UpdateAllCharacters(bool inputAllowed) {
    const bool wasMoving = gamePlayer.UpdateMovingFlag();
    if (inputAllowed && TakesInput()) WalkByInput();
    UpdatePlayer(gamePlayer, wasMoving);
    const bool confirmed = !std::exchange(inputState.confirmAnswered, false) && inputState.confirm.pressed;
    if (inputAllowed && TakesInput() && inputState.allowed.confirm && confirmed) {
        CheckSameTileStart({StartType::ActionKey});
        CheckFrontStart({StartType::ActionKey});
    }
    gamePlayer.sawWindow = screenState.windows.windowBusy;
}

Game_Character* FindCharacter(int id) {
    if (id == playerId) return &gamePlayer;
    const int64_t follower = int64_t{firstFollowerId} - id;
    if (HasIndex(gamePlayer.followers, follower)) return &gamePlayer.followers[follower];
    return gameMap.FindEvent(id);
}
