#include "QzInputString.h"

#include <algorithm>
#include <array>
#include <deque>

#include "QzChar.h"
#include "QzHandle.h"
#include "QzIme.h"
#include "QzInputState.h"
#include "QzKeyInputPalette.h"
#include "QzLog.h"
#include "QzWindowSystem.h"

namespace qz {

CursorBlink cursorBlink;

namespace {

// Their handles look like all others, but the fields have a table of their own.
constexpr int keyInputHandleType = 9;
std::array<std::optional<KeyInputRecord>, 256> fields;
int nextCheckId = 0;
int activeHandle = -1;

std::deque<char16_t> waitingUnits;

// Empty when none waits, or only the first half of a pair.
std::u16string TakeInputCharacter() {
    if (waitingUnits.empty() || (waitingUnits.size() == 1 && IsFirstHalf(waitingUnits[0]))) return {};
    const auto end = waitingUnits.begin() + (IsFirstHalf(waitingUnits[0]) && IsSecondHalf(waitingUnits[1]) ? 2 : 1);
    const std::u16string character(waitingUnits.begin(), end);
    waitingUnits.erase(waitingUnits.begin(), end);
    return character;
}

void SetActiveHandle(int handle) {
    activeHandle = handle;
    TakeTypedText(handle >= 0);
}

EditModifiers HeldModifiers() {
    const PressStates::Set& down = keysAndButtons.keys.Now();
    return {.shift = down[key::leftShift] || down[key::rightShift],
            .control = down[key::leftControl] || down[key::rightControl]};
}

}  // namespace

int StartKeyInputModule() {
    AddLogTextUtf16(u"文字コードバッファの初期化を行います... ");
    fields = {};
    waitingUnits.clear();
    SetActiveHandle(-1);
    cursorBlink = {};
    ResetKeyInputPalette();
    StartIme();
    return AddLogTextUtf16(u"完了しました\n");
}

int EndKeyInputModule() {
    EndTextServices();
    return 0;
}

KeyInputRecord* FindKeyInput(int handle) {
    const size_t slot = handle & handleSlotMask;
    return slot < fields.size() && fields[slot] && fields[slot]->handle == handle ? &*fields[slot] : nullptr;
}

KeyInputRecord* ActiveKeyInput() { return FindKeyInput(activeHandle); }

int CreateKeyInputHandle(int maximumLength, const KeyInputOptions& options) {
    const auto vacant = std::ranges::find_if(fields, [](const auto& field) { return !field; });
    if (maximumLength <= 0 || vacant == fields.end()) return -1;
    const int slot = static_cast<int>(vacant - fields.begin());
    const int handle = keyInputHandleType << handleTypeShift | nextCheckId << handleCheckShift | slot;
    nextCheckId = (nextCheckId + 1) % 255;
    *vacant = KeyInputRecord{.handle = handle, .maximumLength = static_cast<size_t>(maximumLength), .options = options};
    WishImeForField(!options.singleByteOnly);
    FlushInputCharacters();
    return handle;
}

int ReleaseKeyInputHandle(int handle) {
    if (!FindKeyInput(handle)) return -1;
    fields[handle & handleSlotMask].reset();
    if (handle == activeHandle) SetActiveHandle(-1);
    if (std::ranges::none_of(fields, [](const auto& field) { return field.has_value(); })) WishImeForField(false);
    return 0;
}

int ReleaseAllKeyInputHandles() {
    for (const auto& field : fields) {
        if (field) ReleaseKeyInputHandle(field->handle);
    }
    return 0;
}

int ActivateKeyInputHandle(int handle) {
    if (handle >= 0 && !FindKeyInput(handle)) return -1;
    RestartCursorBlink();
    if (handle >= 0 && handle == activeHandle) return 0;
    if (KeyInputRecord* before = ActiveKeyInput()) before->selectionStart.reset();
    if (handle >= 0) FlushInputCharacters();

    KeyInputRecord* field = FindKeyInput(handle);
    if (field) field->status = keyInputStatus::editing;
    SetActiveHandle(field ? handle : -1);
    WishImeForField(field && !field->options.singleByteOnly);
    return 0;
}

int GetKeyInputStatus(int handle) {
    const KeyInputRecord* field = FindKeyInput(handle);
    return field ? field->status : -1;
}

int ReplaceKeyInputText(int handle, std::u16string_view text) {
    KeyInputRecord* field = FindKeyInput(handle);
    if (!field) return -1;
    SetKeyInputText(*field, text);
    return RestartCursorBlink();
}

int ReplaceKeyInputTextNarrow(std::string_view text, int handle) {
    return ReplaceKeyInputText(handle, NarrowToWide(text));
}

int CopyKeyInputText(std::string& text, int handle) {
    const KeyInputRecord* field = FindKeyInput(handle);
    if (!field) return -1;
    text = WideToNarrow(field->text);
    return 0;
}

int PushInputCharacter(char16_t unit) {
    constexpr size_t mostWaiting = 1024;
    if (waitingUnits.size() == mostWaiting) return -1;
    waitingUnits.push_back(unit);
    return 0;
}

int FlushInputCharacters() {
    PumpWindowMessagesUnlocked();
    waitingUnits.clear();
    CancelImeComposition();
    return 0;
}

int ProcessKeyInputPass() {
    RunPendingImeRestart();
    while (KeyInputRecord* field = ActiveKeyInput()) {
        const std::u16string character = TakeInputCharacter();
        if (character.empty()) break;
        RestartCursorBlink();
        EditKeyInput(*field, character, HeldModifiers());
        if (field->status != keyInputStatus::editing) SetActiveHandle(-1);
    }
    return 0;
}

int RestartCursorBlink() {
    cursorBlink.visible = true;
    cursorBlink.lastToggle = GetMillisecondCount();
    return 0;
}

void UpdateCursorBlink() {
    CursorBlink& blink = cursorBlink;
    const int now = GetMillisecondCount();
    if (!blink.enabled) blink.visible = true;
    if (!blink.enabled || MillisecondsBetween(blink.lastToggle, now) <= blink.interval) return;
    blink.visible = !blink.visible;
    blink.lastToggle = now;
}

}  // namespace qz
