#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// Text fields. What the player types goes to the active one while messages are pumped. Functions that take a handle
// give -1 when it is not valid, and else 0 unless they say otherwise.
namespace qz {

struct KeyInputOptions {
    bool cancelAllowed = false;  // by Escape
    bool singleByteOnly = false;
    bool numbersOnly = false;
    bool doubleByteOnly = false;  // any character of more than one byte
    bool multiLine = false;       // Enter begins a line and does not finish the field
};

// The maximum counts bytes of the narrow char code. -1 when it is not positive, or when there are 256 fields already.
int CreateKeyInputHandle(int maximumLength, const KeyInputOptions& options = {});
int ReleaseKeyInputHandle(int handle);
int ReleaseAllKeyInputHandles();

// Lets the player edit the field, also a finished one. With a negative value no field is active.
int ActivateKeyInputHandle(int handle);

namespace keyInputStatus {
enum : int { editing = 0, finished = 1, cancelled = 2 };
}
int GetKeyInputStatus(int handle);

// The text is cut to the field's maximum in UTF-16 units, so it may have more bytes than the player could type.
int ReplaceKeyInputText(int handle, std::u16string_view text);
int ReplaceKeyInputTextNarrow(std::string_view text, int handle);
int CopyKeyInputText(std::string& text, int handle);  // in the narrow char code

// Keeps the input method switched on, also while no field asks for it. 0.
int SetImeRequested(bool on);

// Draws inside the draw area: the text, and for the active field the cursor and what the input method composes. -1 for
// a finished field and for an empty draw area.
int DrawKeyInputHandle(int x, int y, int handle, bool drawCandidates = true);
int DrawKeyInputHandleScaled(int x, int y, bool scaled, double scaleX, double scaleY, int handle,
                             bool drawCandidates = true);

// Colours from PackScreenColor. One that isn't given stays as it is, except for the four whose comment names a default
// colour: those are reset to it.
struct KeyInputColors {
    using Color = std::optional<uint32_t>;
    Color text;  // of candidates too
    Color cursor;
    Color compositionBackground;
    Color compositionCursor;
    Color underline;
    Color convertingBackground;  // and the text of the selected candidate
    Color spare;                 // kept, never drawn
    Color textEdge;
    Color selectedCandidateEdge;
    Color spareEdge;            // kept, never drawn
    Color candidateFrame;       // follows compositionBackground when only that is given
    Color candidateBackground;  // black
    Color selectionBackground;  // white
    Color selectedText;         // black
    Color selectedTextEdge;     // grey
    Color compositionText;
    Color compositionEdge;
};
int SetKeyInputPalette(const KeyInputColors& colors);  // 0

}  // namespace qz
