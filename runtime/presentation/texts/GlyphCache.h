#pragma once

#include <array>
#include <map>
#include <string>

// The fonts of the game's texts, each made when it is first needed.

inline constexpr int textFontSlots = 4;
inline constexpr int inputBoxFontSlot = 4;  // its face is gameSystem.inputBoxFace
inline constexpr int maxEdgeSize = 9;

enum class FontSmoothing { GameSetting = -1, Plain = 0, AntiAliased = 1 };

struct Game_GlyphCache {
    std::string defaultFace;
    std::array<std::string, textFontSlots> faces;
    FontSmoothing smoothing = FontSmoothing::Plain;  // the game's setting
    int renderScale = 100;                           // at 200, glyphs are made at half the size and drawn doubled

    std::map<std::array<int, 4>, int> fonts;  // by slot, edge size, smoothing and size; also those that failed
};
extern Game_GlyphCache glyphCache;

// Takes the faces and the text settings from the game's basic data, and the default face from its language.
void SelectDefaultFont();

// Asks for a face in a slot, 0 to 4. For an empty name, or a face that isn't installed, the game's own is taken.
void SetFontName(int slot, std::string face);

// The handle of a font of slot 0 to 3, with a size in pixels; the library's default font when none can be made. Any
// later call may delete it.
int GetCachedFont(int slot, int size, int thickness, int edgeSize, FontSmoothing smoothing);
bool CanDrawWith(int font);  // false on a graphics device that had no texture for it

// Deletes every font of the library, also those that others made.
void FlushGlyphCache();

int GetTextThickness();
