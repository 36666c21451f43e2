#include "RouteSteps.h"

#include "DataVersions.h"
#include "Game_Database.h"
#include "Game_Map.h"
#include "Game_Variables.h"
#include "RandomSource.h"
#include "SoundManager.h"

namespace {

using Step = const RunningStep&;

template <int direction>
void MoveTo(Step step) {
    step.move(step.character, direction, true);
}

template <int direction>
void FaceTo(Step step) {
    Face(step.character, direction);
}

template <void (*action)(Game_Character&)>
void Do(Step step) {
    action(step.character);
}

template <auto field, auto value>
void Set(Step step) {
    step.character.*field = value;
}

// Takes the number as it stands: a variable's ID is a speed like any other.
template <int Game_Character::*field>
void SetFromArgument(Step step) {
    step.character.*field = static_cast<int16_t>(step.arguments[0]);
}

template <int pattern>
void SetStandPattern(Step step) {
    step.character.standPattern = pattern;
    if (GameDataHas(dataVersion::standPatternAtOnce)) step.character.pattern = pattern;
}

void Nothing(Step) {}
void StepRandomly(Step step) { MoveRandom(step.character, step.move); }
void StepTowardPlayer(Step step) { MoveTowardPlayer(step.character, step.move); }
void StepForward(Step step) { step.move(step.character, step.character.direction, false); }
void TurnEitherWay(Step step) { (RandomSource() & 1 ? TurnLeft : TurnRight)(step.character); }
void ApproachCharacter(Step step) { MoveTowardCharacter(step.character, step.Value(0)); }

// The values are read in their order, since either may be a random number.
void JumpBy(Step step) {
    const int x = step.Value(0);
    JumpCharacter(step.character, x, step.Value(1));
}

void ApproachPosition(Step step) {
    const int x = step.Value(0);
    MoveTowardTile(step.character, x, step.Value(1));
}

void Store(Step step, int64_t base) {
    const int64_t sum = base + ReadVariable(step.arguments[1]);
    WriteVariable(ResolveCharacterItem(step.arguments[0], step.character), ClampToInt(sum));
    gameMap.refreshRequested = true;
}
void SetVariable(Step step) { Store(step, 0); }
void AddToVariable(Step step) { Store(step, step.Value(0)); }

void SetGraphic(Step step) {
    step.character.SetCharacterGraphic(GetDbString(systemDatabase, systemType::characterGraphics, step.Value(0), 0));
}
void SetOpacity(Step step) { step.character.opacity = std::clamp(step.Value(0), 0, 255); }
void SetAltitude(Step step) { step.character.SetAltitude(step.Value(0)); }
void PlayEffect(Step step) { PlaySoundCommand(SoundType::Se, step.Value(0), 1); }
void Wait(Step step) { step.character.waitCount = step.Value(0); }

struct StepRow {
    RouteStepCode code;
    StepKind kind;
    void (*carryOut)(Step);
};

using Code = RouteStepCode;
using Character = Game_Character;
using enum StepKind;

constexpr StepRow stepTable[routeStepCodeCount] = {
    {Code::MoveDown, Movement, MoveTo<Direction::Down>},
    {Code::MoveLeft, Movement, MoveTo<Direction::Left>},
    {Code::MoveRight, Movement, MoveTo<Direction::Right>},
    {Code::MoveUp, Movement, MoveTo<Direction::Up>},
    {Code::MoveDownLeft, Movement, MoveTo<Direction::DownLeft>},
    {Code::MoveDownRight, Movement, MoveTo<Direction::DownRight>},
    {Code::MoveUpLeft, Movement, MoveTo<Direction::UpLeft>},
    {Code::MoveUpRight, Movement, MoveTo<Direction::UpRight>},
    {Code::FaceDown, Turn, FaceTo<Direction::Down>},
    {Code::FaceLeft, Turn, FaceTo<Direction::Left>},
    {Code::FaceRight, Turn, FaceTo<Direction::Right>},
    {Code::FaceUp, Turn, FaceTo<Direction::Up>},
    {Code::FaceDownLeft, Turn, FaceTo<Direction::DownLeft>},
    {Code::FaceDownRight, Turn, FaceTo<Direction::DownRight>},
    {Code::FaceUpLeft, Turn, FaceTo<Direction::UpLeft>},
    {Code::FaceUpRight, Turn, FaceTo<Direction::UpRight>},
    {Code::MoveRandom, Movement, StepRandomly},
    {Code::MoveTowardPlayer, Movement, StepTowardPlayer},
    {Code::MoveAwayFromPlayer, Movement, Do<MoveAwayFromPlayer>},
    {Code::MoveForward, Movement, StepForward},
    {Code::MoveBackward, Movement, Do<MoveBackward>},
    {Code::Jump, Movement, JumpBy},
    {Code::TurnRight, Turn, Do<TurnRight>},
    {Code::TurnLeft, Turn, Do<TurnLeft>},
    {Code::TurnRightOrLeft, Turn, TurnEitherWay},
    {Code::FaceRandom, Turn, Do<TurnRandomly>},
    {Code::FacePlayer, Turn, Do<TurnTowardPlayer>},
    {Code::FaceAwayFromPlayer, Turn, Do<TurnAwayFromPlayer>},
    {Code::SetVariable, Setting, SetVariable},
    {Code::MoveSpeed, Setting, SetFromArgument<&Character::moveSpeed>},
    {Code::MoveFrequency, Setting, SetFromArgument<&Character::moveFrequency>},
    {Code::AnimationSpeed, Setting, SetFromArgument<&Character::animSpeed>},
    {Code::StepAnimeOn, Setting, Set<&Character::stepAnime, true>},
    {Code::StepAnimeOff, Setting, Set<&Character::stepAnime, false>},
    {Code::WalkAnimeOn, Setting, Set<&Character::walkAnime, true>},
    {Code::WalkAnimeOff, Setting, Set<&Character::walkAnime, false>},
    {Code::DirectionFixOn, Setting, Set<&Character::directionFix, true>},
    {Code::DirectionFixOff, Setting, Set<&Character::directionFix, false>},
    {Code::ThroughOn, Setting, Set<&Character::through, true>},
    {Code::ThroughOff, Setting, Set<&Character::through, false>},
    {Code::AbovePriorityOn, Setting, Set<&Character::abovePriority, true>},
    {Code::AbovePriorityOff, Setting, Set<&Character::abovePriority, false>},
    {Code::Unused42, Setting, Nothing},
    {Code::Unused43, Setting, Nothing},
    {Code::Graphic, Setting, SetGraphic},
    {Code::Opacity, Setting, SetOpacity},
    {Code::SoundEffect, Setting, PlayEffect},
    {Code::Wait, Setting, Wait},
    {Code::HalfTileSteps, Setting, Set<&Character::stepSize, 1>},
    {Code::WholeTileSteps, Setting, Set<&Character::stepSize, 2>},
    {Code::StandPattern0, Setting, SetStandPattern<0>},
    {Code::StandPattern1, Setting, SetStandPattern<1>},
    {Code::StandPattern2, Setting, SetStandPattern<2>},
    {Code::ApproachCharacter, Movement, ApproachCharacter},
    {Code::ApproachPosition, Movement, ApproachPosition},
    {Code::AddToVariable, Setting, AddToVariable},
    {Code::StandPattern3, Setting, SetStandPattern<3>},
    {Code::StandPattern4, Setting, SetStandPattern<4>},
    {Code::Altitude, Setting, SetAltitude},
};
static_assert(std::ranges::all_of(stepTable,
                                  [](const StepRow& row) { return static_cast<int>(row.code) == &row - stepTable; }));

}  // namespace

int32_t RunningStep::Value(int argument) const {
    return ReadVariable(ResolveCharacterItem(arguments[argument], character));
}

StepKind CarryOutStep(uint8_t code, const RunningStep& step) {
    if (code >= routeStepCodeCount) return Setting;
    stepTable[code].carryOut(step);
    return stepTable[code].kind;
}

int32_t ResolveSelfVariable(int32_t argument, const Game_Character& character) {
    if (!variableId::InRange(argument, variableId::thisEventSelf) || character.InParty()) return argument;
    return variableId::eventSelf + character.id * variableId::selfSlots + argument % variableId::selfSlots;
}

int32_t ResolveCharacterItem(int32_t argument, const Game_Character& character) {
    constexpr int32_t rangeSize = 10'000;
    if (argument < variableId::thisCharacter || argument >= variableId::thisCharacter + rangeSize) return argument;
    return variableId::character + character.id * variableId::characterItems + argument % variableId::characterItems;
}
