// The commands that ask about characters, places and the map.

#include "BasicGameData.h"
#include "BuiltinText.h"
#include "Commands.h"
#include "GameFolder.h"
#include "Game_Map.h"
#include "InterpreterClients.h"
#include "MapQuestions.h"
#include "MapScene.h"
#include "NamedCharacter.h"
#include "Passability.h"
#include "RunState.h"

namespace {

constexpr int noAnswer = -1;

int Answer(Game_Character& character, CharacterQuestion question) {
    using enum CharacterQuestion;
    if (question >= TileX && question <= PixelOffsetY) {
        return ReadCharacterItem(character.id, static_cast<int>(question)).value_or(noAnswer);
    }
    if (question == SpriteWidth || question == SpriteHeight) LoadCharacterChips(character);
    const auto* event = dynamic_cast<const Game_Event*>(&character);
    switch (question) {
        case ScreenX:
            return character.GetScreenX(true);
        case ScreenY:
            return character.GetScreenY(true);
        case Moving:
            return character.IsGliding();
        case OnForcedRoute:
            return character.forcedRouteActive;
        case TileTag:
            return GetTileTagAt(character.x, character.y);
        case Id:
            return character.id;
        case Page:
            return event ? event->currentPage : noAnswer;
        case Pattern:
            return character.pattern;
        case Opacity:
            return character.opacity;
        case SpriteWidth:
            return character.cellWidth;
        case SpriteHeight:
            return character.cellHeight;
        default:
            return noAnswer;
    }
}

int FirstEventOn(int x, int y) {
    const auto found = std::ranges::find_if(gameMap.events, [&](const Game_Event& event) {
        return event.currentPage != Game_Event::noPage && gameMap.AxisX().IsWithin(x, event.x, event.x + 1) &&
               gameMap.AxisY().IsWithin(y, event.y, event.y + 1);
    });
    return found == gameMap.events.end() ? noAnswer : found->id;
}

// About the topmost autotile there.
int AnswerAboutAutotile(int x, int y, bool quarter, AutotileQuestion question) {
    for (int layer = MapData::layerCount - 1; layer >= 0; --layer) {
        const int tile = gameMap.GetTileAt(x, y, layer);
        if (tile >= 1 && tile <= autotileCount) return DecodeAutotileId(question, tile, x, y, layer, quarter);
    }
    return noAnswer;
}

int Answer(int x, int y, bool halfTiles, PlaceQuestion question) {
    using enum PlaceQuestion;
    const auto counted = [question](PlaceQuestion from) { return static_cast<int>(question) - static_cast<int>(from); };
    if (question >= TileOfLayer0 && question <= TileOfLayer2) return gameMap.GetTileAt(x, y, counted(TileOfLayer0));
    if (question >= AutotilePattern && question <= AutotileNumber) {
        return AnswerAboutAutotile(x, y, halfTiles, static_cast<AutotileQuestion>(counted(AutotilePattern)));
    }
    switch (question) {
        case Event:
            return FirstEventOn(x, y);
        case TilesPassable:
            return IsTilePassableAt(x, y);
        case Passable:
            return IsTilePassableAt(x, y) && IsFreeOfEvents(x, y);
        case BodyFits:
            return HasRoomOnTiles(x, y, DefaultStepSize(), basicGameData.tallBodies);
        case Tag:
            return GetTileTagAt(x, y);
        case Counter:
            return IsCounterTileAt(x, y);
        default:
            return noAnswer;
    }
}

void WarnOnceOfPlaceOffMap(const QueryPlaceArguments& query) {
    static bool warned = false;
    const int perTile = query.halfTiles ? 2 : 1;
    const int lastX = gameMap.GetMapWidth() * perTile - 1, lastY = gameMap.GetMapHeight() * perTile - 1;
    if (warned || !TestPlayMode() || (query.x >= 0 && query.x <= lastX && query.y >= 0 && query.y <= lastY)) return;
    warned = true;
    if (GameFileExists("Game_PosErrorStop.txt")) return;  // put there by an author to silence the report
    ReportEventError(GetBuiltinText(text::placeIsOffMap),
                     FormatBuiltinText(text::placeAndMapLimit, query.x, query.y, lastX, lastY));
}

}  // namespace

void ExecQueryCharacterCommand(Game_Interpreter&, const QueryCharacterArguments& query) {
    Game_Character* character = NamedCharacter(query.character);
    WriteVariable(query.resultTo,
                  character ? Answer(*character, static_cast<CharacterQuestion>(query.kind)) : noAnswer);
}

void ExecQueryPlaceCommand(Game_Interpreter&, const QueryPlaceArguments& query) {
    WarnOnceOfPlaceOffMap(query);
    const int64_t cells = query.halfTiles ? 1 : 2;
    WriteVariable(query.resultTo, Answer(LimitGridPosition(query.x * cells), LimitGridPosition(query.y * cells),
                                         query.halfTiles, static_cast<PlaceQuestion>(query.kind)));
}

void ExecQueryMapCommand(Game_Interpreter&, const QueryMapArguments& query) {
    // In the order of MapQuestion.
    const std::array answers = {gameMap.mapId, gameMap.GetMapWidth(), gameMap.GetMapHeight(),
                                static_cast<int>(gameMap.events.size()), gameMap.loopX + 2 * gameMap.loopY};
    WriteVariable(query.resultTo, HasIndex(answers, query.kind) ? answers[query.kind] : noAnswer);
}

void ExecFindEventCommand(Game_Interpreter&, const FindEventArguments& find) {
    const auto found = gameMap.eventIdByName.find(ExpandName(find.name));
    WriteVariable(find.resultTo, found == gameMap.eventIdByName.end() ? noAnswer : found->second);
}
