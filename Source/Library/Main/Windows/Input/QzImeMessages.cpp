#include <cstring>
#include <span>
#include <utility>

#include "QzChar.h"
#include "QzIme.h"
#include "QzImeContext.h"
#include "QzInputString.h"
#include "QzLog.h"
#include "QzMemory.h"
#include "QzWindowSystem.h"

// What the library does with the messages of the input method.
namespace qz {

ImeState imeState;

namespace {

bool readingOpenStatus = false;

void ReadComposition(win::LPARAM changes) {
    constexpr size_t mostEntries = 1024;
    const ImeContext context;
    if (!context) return;
    ImeComposition& composition = imeState.composition;
    if (changes & win::GCS_RESULTSTR) {
        for (const char16_t unit : context.ReadText(win::GCS_RESULTSTR)) PushInputCharacter(unit);
        imeState.candidates.reset();
    }
    if (changes & (win::GCS_COMPSTR | win::GCS_RESULTSTR)) composition.text = context.ReadText(win::GCS_COMPSTR);
    if (changes & win::GCS_CURSORPOS) {
        const win::LONG units = WinApi().ImmGetCompositionStringW(context, win::GCS_CURSORPOS, nullptr, 0);
        const int cursor = CountCharsInUnits(composition.text, std::max(units, 0));
        if (std::exchange(composition.cursor, cursor) != cursor) imeState.candidates.reset();
    }
    if (changes & win::GCS_COMPCLAUSE)
        composition.clauseStarts = context.Read<uint32_t>(win::GCS_COMPCLAUSE, mostEntries);
    if (changes & win::GCS_COMPATTR) composition.attributes = context.Read<uint8_t>(win::GCS_COMPATTR, mostEntries);
}

// The value at `offset`, or zeros where the block has none.
template <class Value>
Value ReadAt(std::span<const uint8_t> block, size_t offset) {
    Value value{};
    if (offset + sizeof value <= block.size()) std::memcpy(&value, &block[offset], sizeof value);
    return value;
}

CandidateList ParseCandidateList(std::span<const uint8_t> block) {
    const auto header = ReadAt<win::CANDIDATELIST>(block, 0);
    CandidateList list{.selection = header.dwSelection};
    size_t entry = sizeof header;
    for (; list.texts.size() < header.dwCount && entry + sizeof(win::DWORD) <= block.size();
         entry += sizeof(win::DWORD)) {
        std::u16string& text = list.texts.emplace_back();
        size_t offset = ReadAt<win::DWORD>(block, entry);
        for (; const auto unit = ReadAt<char16_t>(block, offset); offset += sizeof unit) text += unit;
    }
    return list;
}

void ReadCandidateList() {
    const ImeContext context;
    const win::DWORD size = context ? WinApi().ImmGetCandidateListW(context, 0, nullptr, 0) : 0;
    if (size == 0) return;
    imeState.candidates.reset();
    const LibBuffer<uint8_t> block = AllocLibBufferZeroed<uint8_t>(size);
    if (!block) {
        ExitWithErrorFormat(u"漢字変換候補を保存するメモリの確保に失敗しました( 確保しようとしたサイズ %d バイト )",
                            size);
    }
    if (WinApi().ImmGetCandidateListW(context, 0, reinterpret_cast<win::CANDIDATELIST*>(block.get()), size) == 0) {
        AddLogFormatUtf16(u"漢字変換候補の取得に失敗しました  BufSize:%d", size);
        return;
    }
    imeState.candidates = ParseCandidateList({block.get(), size});
}

// The input method needs a moment before it gives its new status.
void ReadOpenStatus() {
    constexpr uint64_t settlingMicroseconds = 2000;
    readingOpenStatus = true;
    const uint64_t start = GetMicrosecondCount();
    while (GetMicrosecondCount() - start < settlingMicroseconds && PumpWindowMessagesUnlocked() == 0) WinApi().Sleep(1);
    const ImeContext context;
    imeState.open = context && WinApi().ImmGetOpenStatus(context);
    readingOpenStatus = false;
}

win::LRESULT HandleNotification(win::HWND window, win::WPARAM what, win::LPARAM lParam) {
    switch (what) {
        case win::IMN_CHANGECANDIDATE:
        case win::IMN_OPENCANDIDATE:
        case win::IMN_SETCANDIDATEPOS:
            if (!AreTextServicesRunning()) ReadCandidateList();
            return 0;
        case win::IMN_CLOSECANDIDATE:
            imeState.candidates.reset();
            return 0;
        case win::IMN_SETOPENSTATUS:
            if (readingOpenStatus) return 0;
            WinDefWindowProc(window, win::WM_IME_NOTIFY, what, lParam);
            ReadOpenStatus();
            return 0;
        default:
            return WinDefWindowProc(window, win::WM_IME_NOTIFY, what, lParam);
    }
}

// Offers the selection, or else the whole text. What the input method takes leaves the field, and comes back as its
// result. Without a request it gives the size that one needs.
win::LRESULT OfferForReconversion(KeyInputRecord& field, win::RECONVERTSTRING* request) {
    constexpr win::DWORD unitSize = sizeof(char16_t);
    const TextRange selection = field.Selection();
    const bool selected = selection.Size() > 0;
    const std::u16string text = selected ? field.text.substr(selection.begin, selection.Size()) : field.text;
    const auto units = static_cast<win::DWORD>(text.size());
    const win::DWORD textSize = (units + 1) * unitSize, size = sizeof *request + textSize;
    if (!request) return size;
    if (request->dwSize < size) return 0;

    *request = {.dwSize = size,
                .dwStrLen = units,
                .dwStrOffset = sizeof *request,
                .dwCompStrLen = units,
                .dwCompStrOffset = selected ? 0 : static_cast<win::DWORD>(field.cursor) * unitSize};
    std::memcpy(request + 1, text.c_str(), textSize);
    const ImeContext context;
    if (!context) return 0;
    WinApi().ImmSetCompositionStringW(context, win::SCS_QUERYRECONVERTSTRING, request, size, nullptr, 0);
    if (!WinApi().ImmSetCompositionStringW(context, win::SCS_SETRECONVERTSTRING, request, size, nullptr, 0)) return 0;
    const size_t chosen = request->dwCompStrOffset / unitSize;
    if (!selected) SelectKeyInputRange(field, {chosen, chosen + request->dwCompStrLen});
    DeleteKeyInputSelection(field);
    return 0;
}

}  // namespace

void ResetImeState() { imeState = {}; }
void ForgetImeComposition() { imeState.composition = {}; }
void AbandonImeComposing() { imeState = {.open = imeState.open}; }
void ReplaceImeCandidates(std::optional<CandidateList> candidates) { imeState.candidates = std::move(candidates); }

win::LRESULT HandleImeMessage(win::HWND window, unsigned message, win::WPARAM wParam, win::LPARAM lParam) {
    RestartCursorBlink();
    switch (message) {
        case win::WM_IME_STARTCOMPOSITION:
            imeState.composition.cursor = 0;
            imeState.composing = true;
            return 0;
        case win::WM_IME_ENDCOMPOSITION:
            imeState.composition.text.clear();
            imeState.composing = false;
            return 0;
        case win::WM_IME_COMPOSITION:
            ReadComposition(lParam);
            return 0;
        case win::WM_IME_SETCONTEXT:
            return WinDefWindowProc(window, message, wParam, 0);  // so that it shows no window of its own
        case win::WM_IME_NOTIFY:
            return HandleNotification(window, wParam, lParam);
        default:
            if (KeyInputRecord* field = ActiveKeyInput(); field && wParam == win::IMR_RECONVERTSTRING) {
                return OfferForReconversion(*field, reinterpret_cast<win::RECONVERTSTRING*>(lParam));
            }
            WinDefWindowProc(window, message, wParam, lParam);
            return 0;
    }
}

}  // namespace qz
