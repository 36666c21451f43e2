#pragma once

#include <string>
#include <string_view>

// The player's own settings, "Game.ini" in the game folder.
struct Game_IniSettings {
    static constexpr int windowSizes = 3;

    bool starting = false;  // Start: set while a start is under way, so that the next one learns of its failure
    bool softMode = false;  // SoftModeFlag: asks for software drawing. IsHardwareDrawing() tells what really draws.
    bool windowed = true;   // WindowModeFlag
    int windowSize = 1;     // the same key, while it isn't 0: the step of F4, 1 to windowSizes
    int sound = 3;          // SEandBGM: 0 none, 1 effects only, 2 music only, 3 both
    int frameSkip = 0;      // FrameSkip: 0 to 2
    std::string proxy, proxyPort;
    bool screenshotKey = true;      // ScreenShotFlag
    bool resetKey = true;           // F12_Reset
    int display = 0;                // Display_Number
    bool oldDirectX = false;        // Old_DirectX_Use
    bool useClipboard = false;      // ClipBoard_Use: texts may be copied to the clipboard at all
    bool copyMessages = false;      // MainText_to_ClipBoard: every message is
    bool copySelectedText = false;  // SelectedText_to_ClipBoard_F2: F2 copies the text under the cursor or the mouse

    bool operator==(const Game_IniSettings&) const = default;
};
inline Game_IniSettings iniSettings;

// Keys that are missing or make no sense keep their defaults.
Game_IniSettings ParseIniSettings(std::string_view text);
std::string FormatIniSettings(const Game_IniSettings& settings);
