#pragma once

#include "Game_System.h"
#include "GraphicCache.h"
#include "ScriptWatch.h"

// A transition fades the screen as it was away over the new one: evenly, or in the order of a rule image's greys.
// Its state is `screenState.transition`, which only these functions write.

// Makes room for the old screen and the frozen one.
void CreateTransitionScreens();

inline constexpr int crossFadeTransition = -1, reloadTransitionImage = -2;

// Sets how transitions look from now on. `imageId` is a row of the system database's type 11 or crossFadeTransition;
// reloadTransitionImage loads the same image again and keeps the rest. An image that can't be loaded gives a
// cross-fade.
void LoadTransitionImage(int imageId, int length, bool holds);
// Makes these the game's settings, which are saved, and loads their image.
void ChooseTransition(const TransitionSettings& settings);

// Brings both screens back and loads the rule image again, after graphs have lost their pixels. A running transition
// whose rule image has been replaced since its start goes on as a cross-fade.
void ReloadTransitionGraphics(GraphicsReload reason);

// Deletes both screens and the rule images, before the screen state is replaced.
void DeleteTransitionGraphics();

// Keeps the screen as it is, and nothing more is drawn until the transition starts. `preparedBy` is the script that is
// to start it.
void PrepareTransition(const ScriptWatch& preparedBy = {});
// Lets frames be drawn again, when the event that was to start the transition is gone.
void CancelPreparedTransition();

// Starts to fade the prepared screen away, or else the one that is shown. Nothing happens while a transition runs.
void StartTransition();

// How the screen changes when the player moves to another map.
enum class TransferTransition { None = 0, Direct = 1, ThroughBlack = 2 };
void StartTransferTransition(TransferTransition kind);

// Once an updated frame, after the events, the windows and the sounds.
void UpdateTransition();

// Draws the old screen over the new one, once that has been through the filters. The transition ends here when its time
// is over.
void DrawTransition();

// Ends a running transition at once.
void EndTransition();

// Keeps the screen as it is, to be shown in place of the map until it is thawed. It has its tone and its filters
// already, so only what changes of them afterwards works on it.
void FreezeScreen();
void ThawScreen();
void DrawFrozenScreen();
