#pragma once

// The default font, as the start and the end of the fonts see it.
namespace qz {

// Recreates the default font if its settings have changed; when the system can't, the built-in font takes its place. -1
// when even that fails.
int RefreshDefaultFont();
void ForgetDefaultFontSettings();
void KeepDefaultFontSpace();  // stores the font's current character spacing in its settings

// Called before the fonts are rebuilt for a new device. Gives the default font's handle; -1 when there is none or it
// was the built-in one, which is deleted.
int PrepareDefaultFontRebuild();
void AdoptDefaultFont(int font);  // makes the rebuilt font the default one again

// A new font of 8 x 16 pixels for the codes below 128, which needs nothing of the system; -1 on failure.
int CreateBuiltInFont();
bool HasBuiltInGlyphs();
void DeleteBuiltInGlyphs();

}  // namespace qz
