#pragma once

#include <optional>

#include "QzFontHandle.h"
#include "QzGlyphLevels.h"

// What fonts ask of the system. Their Windows half defines these.
namespace qz {

// Makes the system's font for the description, and gives the record its metrics and kerning pairs. The description is
// updated to what the system gave: the face's name, no smoothing for a face without outlines, and with `checkName`
// character set 0 for a face that lacks the one asked for. 0 or -1.
int CreatePlatformFont(const FontCreateParams& params, FontHandle& font, bool checkName);
int SetupPlatformTextSurface(FontHandle& font);  // once the size of a cell is known; 0 or -1

enum class GlyphNeed { Picture, Advance };

// RenderPlatformGlyph is called between a Begin that gave 0 and the End. A glyph's pixels are valid until the next is
// rendered.
int BeginPlatformGlyphRender(FontHandle& font);
std::optional<GlyphBitmap> RenderPlatformGlyph(FontHandle& font, TextCharacter character,
                                               GlyphNeed need = GlyphNeed::Picture);
void EndPlatformGlyphRender(FontHandle& font);

}  // namespace qz
