#pragma once

#include "types.h"

// The input method. Sizes are in bytes.
//
// Text is typed only while a window has a caret; at other times the input method leaves every key to the program. While
// the input method is enabled and associated, all text comes as its result, and else as WM_CHAR. The desktop's input
// method shows its candidates itself, at the caret, and takes no text from the program.
namespace win {

using HIMC = struct InputContext*;

BOOL CreateCaret(HWND window, HGDIOBJ picture, int width, int height);  // it is never shown
BOOL SetCaretPos(int x, int y);                                         // in the client area
BOOL DestroyCaret();

BOOL WINNLSEnableIME(HWND window, BOOL enable);       // whether it was enabled
HIMC ImmAssociateContext(HWND window, HIMC context);  // the one before; null takes it away
HIMC ImmGetContext(HWND window);                      // null without one
BOOL ImmReleaseContext(HWND window, HIMC context);
BOOL ImmGetOpenStatus(HIMC context);
BOOL ImmSetOpenStatus(HIMC context, BOOL open);

// wParam of WM_IME_NOTIFY and of WM_IME_REQUEST.
inline constexpr WPARAM IMN_CHANGECANDIDATE = 3, IMN_CLOSECANDIDATE = 4, IMN_OPENCANDIDATE = 5, IMN_SETOPENSTATUS = 8,
                        IMN_SETCANDIDATEPOS = 9;
inline constexpr WPARAM IMR_RECONVERTSTRING = 4;

// What is read, and in lParam of WM_IME_COMPOSITION what has changed.
inline constexpr DWORD GCS_COMPSTR = 8;
inline constexpr DWORD GCS_COMPATTR = 0x10;    // a byte for each unit
inline constexpr DWORD GCS_COMPCLAUSE = 0x20;  // a DWORD for the first unit of each clause, and one for the end
inline constexpr DWORD GCS_CURSORPOS = 0x80;   // the result is the cursor, in units
inline constexpr DWORD GCS_RESULTSTR = 0x800;
inline constexpr BYTE ATTR_INPUT = 0, ATTR_TARGET_CONVERTED = 1;
LONG ImmGetCompositionStringW(HIMC context, DWORD what, void* buffer, DWORD size);  // bytes read; negative on failure

inline constexpr DWORD SCS_SETSTR = 9, SCS_SETRECONVERTSTRING = 0x10000, SCS_QUERYRECONVERTSTRING = 0x20000;
struct RECONVERTSTRING {  // lengths in units, offsets in bytes
    DWORD dwSize, dwVersion, dwStrLen, dwStrOffset, dwCompStrLen, dwCompStrOffset, dwTargetStrLen, dwTargetStrOffset;
};
BOOL ImmSetCompositionStringW(HIMC context, DWORD what, void* text, DWORD size, void* reading, DWORD readingSize);

// This header is followed by the offset of each candidate from its own start, and by their terminated texts.
struct CANDIDATELIST {
    DWORD dwSize, dwStyle, dwCount, dwSelection, dwPageStart, dwPageSize;
};
DWORD ImmGetCandidateListW(HIMC context, DWORD index, CANDIDATELIST* list, DWORD size);  // its size; 0 for none

inline constexpr DWORD NI_COMPOSITIONSTR = 0x15, NI_SETCANDIDATE_PAGESTART = 0x16, NI_SETCANDIDATE_PAGESIZE = 0x17;
inline constexpr DWORD CPS_CANCEL = 4;
BOOL ImmNotifyIME(HIMC context, DWORD action, DWORD index, DWORD value);

}  // namespace win
