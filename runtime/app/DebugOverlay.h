#pragma once

// In test play, while F8 asks for it: where the player stands, what is loaded, and which events run.
void DrawDebugOverlay();
