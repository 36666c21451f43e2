#include "QzKeyInputPalette.h"

#include "QzColor.h"
#include "QzKeyInput.h"

namespace qz {

KeyInputPalette keyInputPalette;

static KeyInputPalette MakeDefaultKeyInputPalette() {
    const uint32_t black = PackScreenColor(0, 0, 0), white = PackScreenColor(255, 255, 255);
    const uint32_t red = PackScreenColor(255, 0, 0), yellow = PackScreenColor(255, 255, 0);
    return {.text = {white, black},
            .cursor = white,
            .selection = {.text = black, .background = white, .edge = PackScreenColor(128, 128, 128)},
            .composition = {.text = black, .background = yellow},
            .converting = {.text = black, .background = red},
            .compositionCursor = PackScreenColor(0, 255, 255),
            .underline = white,
            .candidate = {white, black},
            .selectedCandidate = {red, black},
            .candidateFrame = yellow,
            .candidateBackground = black,
            .spare = {PackScreenColor(255, 255, 20), black}};
}

void ResetKeyInputPalette() { keyInputPalette = MakeDefaultKeyInputPalette(); }

int SetKeyInputPalette(const KeyInputColors& colors) {
    KeyInputPalette& palette = keyInputPalette;
    const auto give = [](const KeyInputColors::Color& color, auto&... places) {
        if (color) ((places = *color), ...);
    };
    give(colors.text, palette.text.text, palette.candidate.text);
    give(colors.textEdge, palette.text.edge, palette.candidate.edge);
    give(colors.cursor, palette.cursor);
    give(colors.compositionText, palette.composition.text);
    give(colors.compositionEdge, palette.composition.edge);
    give(colors.compositionBackground, palette.composition.background, palette.candidateFrame);
    give(colors.candidateFrame, palette.candidateFrame);
    give(colors.compositionCursor, palette.compositionCursor);
    give(colors.underline, palette.underline);
    give(colors.convertingBackground, palette.converting.background, palette.selectedCandidate.text);
    give(colors.selectedCandidateEdge, palette.selectedCandidate.edge);
    give(colors.spare, palette.spare.text);
    give(colors.spareEdge, palette.spare.edge);

    const KeyInputPalette defaults = MakeDefaultKeyInputPalette();
    palette.candidateBackground = colors.candidateBackground.value_or(defaults.candidateBackground);
    palette.selection = defaults.selection;
    give(colors.selectionBackground, palette.selection.background);
    give(colors.selectedText, palette.selection.text);
    give(colors.selectedTextEdge, palette.selection.edge);
    return 0;
}

}  // namespace qz
