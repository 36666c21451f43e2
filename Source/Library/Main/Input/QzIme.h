#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "QzTypes.h"

// The input method: what it composes, which the library draws itself, and the calls to it.
namespace qz {

// Offsets and counts are as the input method gave them, and may lie beyond the text.
struct ImeComposition {
    std::u16string text;
    int cursor = 0;                      // in characters
    std::vector<uint32_t> clauseStarts;  // in units; the last one is the end of the last clause
    std::vector<uint8_t> attributes;     // one for each unit

    bool IsConverting(size_t unit) const { return unit < attributes.size() && attributes[unit] == 1; }
};

struct CandidateList {
    std::vector<std::u16string> texts;
    size_t selection = 0;
};

// What the input method said last.
struct ImeState {
    bool open = false;
    bool composing = false;
    ImeComposition composition;
    std::optional<CandidateList> candidates;
};
extern ImeState imeState;  // written by QzImeMessages.cpp

void ResetImeState();
void ForgetImeComposition();
void AbandonImeComposing();  // the same, and drops the candidates and ends the composing
void ReplaceImeCandidates(std::optional<CandidateList> candidates);

bool IsImeOpen();  // never while it is disabled
inline bool IsImeComposing() { return imeState.composing; }

void StartIme();                  // for a new window; keeps what SetImeRequested has set
void WishImeForField(bool wish);  // the input method is enabled while a field or SetImeRequested asks for it
void CancelImeComposition();

// An input method may hang when its window becomes active again. After this request it is closed and opened again in
// the next pass of the pump.
void RequestImeRestart();
void RunPendingImeRestart();

// Only while a field takes text may the input method take keys. It shows its own windows at the cursor.
void TakeTypedText(bool take);
void TellImeCursor(POINT top, int height);
void TellImeCandidatePage(int start, int rows);

win::LRESULT HandleImeMessage(win::HWND window, unsigned message, win::WPARAM wParam, win::LPARAM lParam);

// Where the system has the Text Services Framework, the candidates come from there and not by messages.
void StartTextServices();
void EndTextServices();
bool AreTextServicesRunning();

}  // namespace qz
