#pragma once

#include "Game_System.h"
#include "GraphicCache.h"

// A transition fades the screen as it was away over the new one: evenly, or in the order of a rule image's greys.
// Its state is `screenState.transition`, which only these functions write.

// Makes the graphs for the old screen and the frozen one anew, both black.
void CreateTransitionScreens();

inline constexpr int crossFadeTransition = -1, reloadTransitionImage = -2;

// Sets how transitions look from now on. `imageId` is a row of the system database's type 11 or crossFadeTransition;
// reloadTransitionImage loads the same image again and keeps the rest. An image that can't be loaded gives a
// cross-fade.
void LoadTransitionImage(int imageId, int length, bool holds);
// Makes these the game's settings, which are saved, and loads their image.
void ChooseTransition(const TransitionSettings& settings);

// Makes the screens anew and loads the rule image again, after graphs have lost their pixels. A transition that runs
// goes on as a cross-fade from black.
void ReloadTransitionGraphics(GraphicsReload reason);

// Deletes all graphs that the screen state holds, before it is replaced.
void DeleteTransitionGraphics();

// Keeps the screen as it is, and nothing more is drawn until the transition starts.
void PrepareTransition();
// Lets frames be drawn again, when the event that was to start the transition is gone.
void CancelPreparedTransition();

// Starts to fade the prepared screen away, or else the one that is shown. Nothing happens while a transition runs.
void StartTransition();

// How the screen changes when the player moves to another map.
enum class TransferTransition { None = 0, Direct = 1, ThroughBlack = 2 };
void StartTransferTransition(TransferTransition kind);

// Once an updated frame, after the events, the windows and the sounds.
void UpdateTransition();

// Draws the old screen over the new one. The transition ends here when its time is over.
void DrawTransition();

// Ends a running transition at once.
void EndTransition();

// Keeps the screen as it is, to be shown in place of the map until it is thawed.
void FreezeScreen();
void ThawScreen();
void DrawFrozenScreen();
