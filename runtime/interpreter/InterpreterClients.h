#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "Game_Interpreter.h"

// What the interpreter asks of the rooms above it. What concerns characters is defined in map/,
// the rest in commands/.

// The handlers of all commands, indexed by EventCommand::row.
using CommandHandler = void (*)(Game_Interpreter&, const EventCommand&);
extern const CommandHandler commandHandlers[];

// A number without a meaning reads as 0 or empty; writing it, or one that can only be read, does nothing.
int32_t ReadSystemVariable(int32_t number);
void WriteSystemVariable(int32_t number, int32_t value);
std::string ReadStringSystemVariable(int32_t number);
void WriteStringSystemVariable(int32_t number, const std::string& text);

// Items 0 to 8 of a character and its graphic's name; nothing or false when there is no such character.
std::optional<int32_t> ReadCharacterItem(int32_t characterId, int item);
bool WriteCharacterItem(int32_t characterId, int item, int32_t value);
std::optional<std::string> ReadCharacterGraphic(int32_t characterId);
bool WriteCharacterGraphic(int32_t characterId, const std::string& name);

// Chooses the events' pages anew if that was asked for.
void RefreshPagesIfRequested();
// Starts the first map event that asked for it, turned toward the player.
void StartRequestedMapEvent(Game_Interpreter& interpreter);
// A map event's script has ended: the event turns back to where it looked before.
void FinishCommandList(const EventPosition& event);

// These three concern forced routes only. A character that is gone has none.
bool IsRouteRunning(int32_t characterId);
bool IsAnyRouteRunning();
void EndAllForcedRoutes();

bool IsTransitionRunning();
// While a transition holds them, waits stand still.
bool AreWaitsHeld();
// Closes the windows whose interpreter is gone.
void CloseAbandonedWindows();
// Shows the screen again if the script that has prepared a transition was cut short.
void CancelAbandonedTransition();
// The interpreter waits: what it will soon show is loaded meanwhile.
void LoadAhead(const Game_Interpreter& interpreter);
