#include "RouteRunner.h"

#include "BuiltinText.h"
#include "DataVersions.h"
#include "Game_Event.h"
#include "Game_System.h"
#include "RouteSteps.h"
#include "VariableId.h"

namespace {

enum class Runner { Own, Forced };

int32_t Refuse(std::u16string_view why) {
    ReportEventError(GetBuiltinText(why));
    return 0;
}

int32_t Rewrite(int32_t argument, const Game_Character& character, Runner runner) {
    if (variableId::InRange(argument, variableId::thisCommonSelf)) {
        return Refuse(text::commonSelfInRoute);
    }
    if (variableId::InRange(argument, variableId::thisEventSelf) && character.InParty()) {
        return Refuse(text::selfVariableInPartyRoute);
    }
    argument = ResolveSelfVariable(argument, character);
    return runner == Runner::Forced ? ResolveCharacterItem(argument, character) : argument;
}

StepKind CarryOutNextStep(Game_Character& character, Runner runner) {
    const MoveRouteStep& step = character.moveRoute.steps[character.routeIndex];
    RunningStep running{character, {}, runner == Runner::Own ? EventMove : Move};
    for (size_t index = 0; index < step.arguments.size(); ++index) {
        const int32_t argument = Rewrite(step.arguments[index], character, runner);
        if (index < running.arguments.size()) running.arguments[index] = argument;
    }
    return CarryOutStep(step.code, running);
}

void FinishRoute(Game_Character& character) {
    if (character.moveRoute.flags & MoveRouteData::Repeat) {
        character.routeIndex = 0;  // the first step follows a frame later
        return;
    }
    EndForcedRoute(character);
    character.stopCount = 0;
}

bool IsUnderWay(Game_Character& character) { return character.UpdateMovingFlag() || character.Jumping(); }

void RunSteps(Game_Character& character, Runner runner) {
    const MoveRouteData& route = character.moveRoute;
    while (character.routeIndex <= std::ssize(route.steps) && character.waitCount <= 0) {
        if (character.routeIndex == std::ssize(route.steps)) return FinishRoute(character);
        const StepKind kind = CarryOutNextStep(character, runner);
        const bool retry =
            kind == StepKind::Movement && !(route.flags & MoveRouteData::SkipBlocked) && !IsUnderWay(character);
        if (!retry) ++character.routeIndex;
        if (kind != StepKind::Setting) return;
    }
}

// Ties "this event" to the character, whichever runner will carry the route out. A variable that is written to is left
// to the runner.
void ResolveOperands(MoveRouteData& route, const Game_Character& character) {
    for (MoveRouteStep& step : route.steps) {
        const auto code = static_cast<RouteStepCode>(step.code);
        const bool writes = code == RouteStepCode::SetVariable || code == RouteStepCode::AddToVariable;
        for (size_t index = writes ? 1 : 0; index < step.arguments.size(); ++index) {
            step.arguments[index] =
                ResolveCharacterItem(ResolveSelfVariable(step.arguments[index], character), character);
        }
    }
}

}  // namespace

void EndForcedRoute(Game_Character& character) {
    if (!character.forcedRouteActive) return;
    character.forcedRouteActive = false;
    character.moveRoute = character.savedMoveRoute;
    character.routeIndex = character.savedRouteIndex;
    character.waitCount = 0;
    character.savedMoveRoute.steps.clear();
}

void RunMoveRoute(Game_Event& event) {
    if (!event.Jumping() && !event.UpdateMovingFlag()) RunSteps(event, Runner::Own);
}

void RunForcedMoveRoute(Game_Character& character) {
    if (gameSystem.routesRunWhileMoving || (!character.Jumping() && !character.UpdateMovingFlag())) {
        RunSteps(character, Runner::Forced);
    }
}

void ForceMoveRoute(Game_Character& character, MoveRouteData route) {
    character.RefreshLooks();
    if (GameDataHas(dataVersion::routeOperandsResolved)) ResolveOperands(route, character);
    if (!character.forcedRouteActive && character.savedMoveRoute.steps.empty()) {
        character.savedMoveRoute = std::move(character.moveRoute);
        character.savedRouteIndex = character.routeIndex;
    }
    character.moveRoute = std::move(route);
    character.forcedRouteActive = true;
    character.routeIndex = character.waitCount = 0;
    character.directionBeforeStart = Direction::None;
    RunForcedMoveRoute(character);
    if (gameSystem.routesRunWhileMoving && character.forcedRouteActive) RunForcedMoveRoute(character);
}
