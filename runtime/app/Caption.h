#pragma once

// What F8 steps through. The last is there in test play only.
enum class InfoLevel { Title, FrameRates, DebugOverlay };
InfoLevel GetInfoLevel();
void ShowNextInfo();

// Brings the window's caption up to date.
void UpdateCaption();
