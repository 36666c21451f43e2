#include "NamedCharacter.h"

#include "BuiltinText.h"
#include "EventPosition.h"
#include "Game_Map.h"
#include "Game_Player.h"

Game_Character* NamedCharacter(int id) {
    if (id != thisEventId) return FindCharacter(id);
    if (runningEventPosition.eventId >= 0 && runningEventPosition.mapId != gameMap.mapId) return nullptr;
    Game_Character* running = runningEventPosition.eventId >= 0 ? FindCharacter(runningEventPosition.eventId) : nullptr;
    if (!running) ReportEventError(GetBuiltinText(text::thisEventIsMissing));
    return running;
}
