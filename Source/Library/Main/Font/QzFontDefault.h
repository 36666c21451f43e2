#pragma once

// The default font, as the start and the end of the fonts see it.
namespace qz {

// Makes it fit its settings; when the system can't, the built-in font takes its place. -1 when even that fails.
int RefreshDefaultFont();
void ForgetDefaultFontSettings();
void KeepDefaultFontSpace();  // makes the space that the font has now a setting

// After a device was lost. The first gives the handle that the default font had, -1 when it was none or built in.
int PrepareDefaultFontRebuild();
void AdoptDefaultFont(int font);

// A new font of 8 x 16 pixels for the codes below 128, which needs nothing of the system; -1 on failure.
int CreateBuiltInFont();
bool HasBuiltInGlyphs();
void DeleteBuiltInGlyphs();

}  // namespace qz
