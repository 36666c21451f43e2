#pragma once

#include <optional>

#include "QzFontHandle.h"
#include "QzGlyphLevels.h"

// What fonts ask of the system. Their Windows half defines these.
namespace qz {

// Makes the system's font for the description, and gives the record its measures and kerning pairs. The description
// becomes what could be had: the face, no smoothing without outlines, and with `checkName` character set 0 for a face
// that lacks the one asked for. 0 or -1.
int CreatePlatformFont(const FontCreateParams& params, FontHandle& font, bool checkName);
int SetupPlatformTextSurface(FontHandle& font);  // once the size of a cell is known; 0 or -1

enum class GlyphNeed { Picture, Advance };

// Glyphs are rendered between a begin that gave 0 and an end. The pixels of one stay until the next.
int BeginPlatformGlyphRender(FontHandle& font);
std::optional<GlyphBitmap> RenderPlatformGlyph(FontHandle& font, TextCharacter character,
                                               GlyphNeed need = GlyphNeed::Picture);
void EndPlatformGlyphRender(FontHandle& font);

}  // namespace qz
