#pragma once

#include <ft2build.h>
#include FT_FREETYPE_H

#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "fonts.h"

// One face of a font file. Fonts come and go often, so what is read from the file stays here.
namespace win {

// FreeType isn't thread-safe, so every function of fonts.h holds this lock.
extern std::mutex fontLock;

// A face counts as having a character set when it has the character `sample`.
struct CharacterSet {
    BYTE number;
    char32_t sample;
    const char* language;  // as fontconfig calls it
    const char16_t* script;
};
std::span<const CharacterSet> CharacterSets();

// A family has one face for each style.
struct FaceStyle {
    int weight = 400;
    bool italic = false;

    bool IsBold() const { return weight >= 600; }
};

// In font units for a face with outlines, in pixels for a bitmap face.
struct FaceMeasures {
    int em = 1, ascent = 1, descent = 0, lineGap = 0, widest = 0;
};

class Face {
public:
    Face(std::string path, int index) : path(std::move(path)), index(index) {}

    // The faces of a file in memory, with all that describes them.
    static std::vector<std::shared_ptr<Face>> ReadFile(std::span<const FT_Byte> file);

    FT_Face Open();  // null when the file can't be read any more
    // These three are for a face that is open.
    FaceMeasures Measures();
    const std::vector<WCRANGE>& Ranges();
    const std::vector<KERNINGPAIR>& KerningPairs();  // in the face's own units

    FT_UInt GlyphOf(char32_t character);  // 0 when it lacks one

    const std::string path;  // empty for a file in memory
    const int index;
    std::vector<std::u16string> families;  // its family's name in every language
    std::u16string widerFamily;            // of which its own is one weight: "Manrope" for "Manrope ExtraBold"
    std::u16string fullName;
    FaceStyle style;
    bool hasOutlines = true;
    std::vector<BYTE> characterSets;

private:
    void Describe();

    std::shared_ptr<const std::vector<FT_Byte>> file_;
    std::shared_ptr<FT_FaceRec_> open_;
    std::optional<std::vector<WCRANGE>> ranges_;
    std::optional<std::vector<KERNINGPAIR>> kerningPairs_;
};

}  // namespace win
