#pragma once

#include <cstdint>
#include <optional>

namespace qz {

struct TextColors {
    uint32_t text = 0, edge = 0;
};

// Characters on a box of colour. Without an edge colour of their own they take that of the box.
struct BoxedTextColors {
    uint32_t text = 0, background = 0;
    std::optional<uint32_t> edge;
};

// The colour codes that text fields are drawn with.
struct KeyInputPalette {
    TextColors text;
    uint32_t cursor = 0;
    BoxedTextColors selection;

    BoxedTextColors composition, converting;
    uint32_t compositionCursor = 0, underline = 0;

    TextColors candidate, selectedCandidate;
    std::optional<uint32_t> selectedCandidateBackground;
    uint32_t candidateFrame = 0, candidateBackground = 0;

    TextColors spare;  // never drawn
};
extern KeyInputPalette keyInputPalette;  // written by QzKeyInputPalette.cpp

void ResetKeyInputPalette();

}  // namespace qz
