#include "Game_Event.h"

#include "CharacterAxis.h"
#include "DataVersions.h"
#include "EventStart.h"
#include "Game_Player.h"
#include "Movement.h"
#include "Passability.h"
#include "RandomSource.h"
#include "RouteRunner.h"

namespace {

int ChoosePage(const Game_Event& event) {
    if (event.erased) return Game_Event::noPage;
    int page = static_cast<int>(event.eventData.pages.size()) - 1;
    while (page >= 0 && !CheckPageConditions(event.eventData.pages[page], event.id)) --page;
    return page;
}

void ShowNoPage(Game_Event& event) {
    event.graphicNumber = -1;
    event.SetCharacterGraphic({});
    event.ClearChipLayers();
    event.through = true;
    event.moveType = MoveType::None;
}

// Older saves hold these settings too, so an event that was loaded from one doesn't take them from its page.
void TakeLooksAndSpeeds(Game_Event& event, const EventPage& page) {
    event.SetCharacterGraphic(page.graphicName);
    event.walkAnime = page.route.options & MoveRouteData::WalkAnime;
    event.stepAnime = page.route.options & MoveRouteData::StepAnime;
    event.opacity = page.opacity;
    event.blendMode = page.blend;
    event.moveType = page.route.moveType;
    event.moveSpeed = page.route.moveSpeed;
    event.moveFrequency = page.route.moveFrequency;
    event.animSpeed = page.route.animSpeed;
}

// In older games an event keeps its present pose when the new page has the same one as the last.
void TakePose(Game_Event& event, const EventPage& page) {
    const bool keepsPose = !GameDataHas(dataVersion::poseOfNewPage);
    if ((keepsPose ? event.pageDirection : event.direction) != page.direction) {
        event.direction = event.pageDirection = page.direction;
        event.directionBeforeStart = Direction::None;
    }
    if ((keepsPose ? event.standPattern : event.pattern) != page.pattern)
        event.standPattern = event.pattern = page.pattern;
}

void ShowPage(Game_Event& event, const EventPage& page) {
    event.graphicNumber = page.graphicNumber;
    if (!gameMap.restoringSave) TakeLooksAndSpeeds(event, page);
    TakePose(event, page);
    (event.forcedRouteActive ? event.savedMoveRoute : event.moveRoute) = page.route;
    (event.forcedRouteActive ? event.savedRouteIndex : event.routeIndex) = 0;
    if (!event.forcedRouteActive) {
        event.waitCount = 0;
        event.savedMoveRoute.steps.clear();  // older saves may have parked the old page's
    }
    // An event that is erased at once, and not by a fade, goes whatever its page.
    if (event.eraseDuration != 0) event.eraseCount = event.eraseDuration = Game_Event::notErasing;
    event.tall = page.route.options & MoveRouteData::Tall;
    event.directionFix = page.route.options & MoveRouteData::DirectionFix;
    event.through = page.route.options & MoveRouteData::Through;
    event.abovePriority = page.route.options & MoveRouteData::AbovePriority;
    event.shadowNumber = page.shadow;
    event.stepSize = DefaultStepSize();
}

// Whether the player lies in the area of an event-touch page at (x, y) that may start now.
bool TouchesPlayer(const Game_Event& event, int x, int y, bool reachesTallPlayerBelow) {
    if (event.trigger != StartType::EventTouch || event.Jumping() || !mainInterpreter.IsIdle()) return false;
    // A tall player starts it from the rows above and below too, but from below not a tall one that it walks over.
    const int top = y - event.widenY - gamePlayer.tall;
    const int bottom = y + event.widenY + (gamePlayer.tall && reachesTallPlayerBelow);
    return gameMap.AxisX().IsWithin(gamePlayer.x, x - event.widenX - 1, x + event.widenX + 1) &&
           gameMap.AxisY().IsWithin(gamePlayer.y, top, bottom);
}

void StepErase(Game_Event& event) {
    if (event.eraseDuration == Game_Event::notErasing || event.erased) return;
    if (event.eraseCount < 1) {
        event.erased = true;
        event.RefreshPage();
    }
    event.eraseCount = std::max(event.eraseCount - FrameUnit(), 0);
    event.opacity = CountedDown(event.eraseStartOpacity, 0, event.eraseCount, event.eraseDuration);
}

void Wander(Game_Event& event) {
    const int die = RandomSource() % 6;
    if (die < 4) return MoveRandom(event, EventMove);
    if (die == 4) return EventMove(event, event.direction, false);
    event.stopCount = 0;  // stands still this time
}

void ChasePlayer(Game_Event& event) {
    constexpr int sight = 20;  // half tiles
    const Cell way = WayTo(event, {gamePlayer.x, gamePlayer.y});
    if (std::abs(way.x) + std::abs(way.y) >= sight) return MoveRandom(event, EventMove);
    const int die = RandomSource() % 6;
    if (die < 4) return MoveTowardPlayer(event, EventMove);
    if (die == 4) return MoveRandom(event, EventMove);
    EventMove(event, event.direction, false);
}

void MoveOfOwnAccord(Game_Event& event) {
    if (!event.OwnMoveIsDue()) return;
    // A forced route goes on here too, and its steps then bump into the player.
    if (event.moveType == MoveType::Route) RunMoveRoute(event);
    if (event.forcedRouteActive) return;
    if (event.moveType == MoveType::Random) Wander(event);
    if (event.moveType == MoveType::Approach) ChasePlayer(event);
}

// An event is taken back while it still glides outward, so that it never rests off the map.
void WrapAroundMap(Game_Event& event) {
    for (const CharacterAxis& axis : bothAxes) {
        const int ahead = axis.TargetReal(event) - event.*axis.real;
        if (event.*axis.grid < 0 ? ahead <= 0 : ahead >= 0) axis.WrapAround(event);
    }
}

void RunParallelPage(Game_Event& event) {
    if (event.interpreters.empty() || event.eraseDuration != Game_Event::notErasing) return;
    Game_Interpreter& interpreter = event.interpreters.front();
    if (interpreter.IsIdle()) interpreter.Start(event.commands, {gameMap.mapId, event.eventData.id});
    RunInterpreter(interpreter);
}

}  // namespace

Game_Event::Game_Event() { through = true; }

Game_Event::Game_Event(int map, MapEventData data) : Game_Event() {
    mapId = map;
    eventData = std::move(data);
    id = eventData.id;
    PlaceCharacter(eventData.x, eventData.y, PlaceUnit::Tiles);
    // The first page decides where it stands, whichever is shown.
    const int options = eventData.pages.empty() ? 0 : eventData.pages.front().route.options;
    if (options & MoveRouteData::StartHalfLeft) horizontalAxis.Shift(*this, -1);
    if (options & MoveRouteData::StartHalfUp) verticalAxis.Shift(*this, -1);
}

void Game_Event::RefreshLooks() {
    const int page = ChoosePage(*this);
    if (page == shownPage) return;
    shownPage = page;
    page == noPage ? ShowNoPage(*this) : ShowPage(*this, eventData.pages[page]);
}

void Game_Event::RefreshPage() {
    Game_Event::RefreshLooks();
    if (currentPage == shownPage) return;
    currentPage = shownPage;
    startRequested = false;
    AdoptCurrentPage();
    CheckEventTouch();
}

void Game_Event::AdoptCurrentPage() {
    static const EventPage none;
    const EventPage& page = currentPage == noPage ? none : eventData.pages[currentPage];
    trigger = page.startType;
    widenX = page.widenX;
    widenY = page.widenY;
    commands = page.commands;
    interpreters.clear();
    if (trigger == StartType::Parallel) interpreters.emplace_back();
}

void Game_Event::UpdateEvent(bool pageRuns) {
    StepErase(*this);
    StepCharacter();
    MoveOfOwnAccord(*this);
    // A solid event that is pushed straight against the player doesn't start, only one that is pushed aslant.
    if (pixelMoveX != 0 && pixelMoveY != 0) {
        const Cell ahead = CellAheadOfPixelMove(*this);
        CheckEventTouchAt(ahead.x, ahead.y);
    }
    if (gameMap.loopX || gameMap.loopY) WrapAroundMap(*this);
    CheckEventTouch();
    if (pageRuns) RunParallelPage(*this);
    ForgetPixelMoves();
}

void Game_Event::CheckEventTouch() {
    if (trigger == StartType::Autorun || (TouchesPlayer(*this, x, y, !tall) && IsWalkOverEvent())) RequestStart();
}

void Game_Event::CheckEventTouchAt(int atX, int atY) {
    if (TouchesPlayer(*this, atX, atY, true) && !IsWalkOverEvent()) RequestStart();
}

bool Game_Event::IsWalkOverEvent() const {
    // An unseen event inside a wall counts as solid, so that the player finds it from beside the wall.
    return (through || !HasGraphic()) && CheckTilePassable(x, y, Direction::None, DefaultStepSize(), false);
}

void Game_Event::RequestStart() {
    if (!commands.empty() && eraseDuration == notErasing) startRequested = true;
}

void Game_Event::StartErase(int frames) {
    eraseStartOpacity = opacity;
    eraseCount = eraseDuration = std::max(frames, 0);
}

void EventMove(Game_Character& character, int direction, bool turnFirst) {
    auto& event = static_cast<Game_Event&>(character);
    const bool mayTouch = event.trigger == StartType::EventTouch && IsDirection(direction);
    // A widened area reaches the player while the way is still free.
    if (mayTouch &&
        (event.widenX != 0 || event.widenY != 0 || !IsCharacterPassable(event, event.x, event.y, direction))) {
        const Cell ahead = CellAhead(event, direction);
        event.CheckEventTouchAt(ahead.x, ahead.y);
    }
    Move(event, direction, turnFirst);
}
