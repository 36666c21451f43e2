#pragma once

#include <memory>
#include <string_view>

#include "face.h"

// The faces that there are: those that the process has added, and those of the system. The caller holds `fontLock`.
namespace win {

// The face nearest to the style, from the family of that name or else from one that suits the character set. It is
// open; null when there is no face at all.
std::shared_ptr<Face> ChooseFace(std::u16string_view name, BYTE characterSet, const FaceStyle& style);

// An open face with outlines that has the character, or null.
std::shared_ptr<Face> FindFaceWith(char32_t character, const FaceStyle& style);

}  // namespace win
