#pragma once

#include "com.h"

// Texts and values that objects hand to their callers, who free them.
namespace win {

using BSTR = char16_t*;
BSTR SysAllocString(const char16_t* text);
void SysFreeString(BSTR text);  // may be null

inline constexpr WORD VT_EMPTY = 0, VT_BSTR = 8;
struct VARIANT {
    WORD vt = VT_EMPTY;
    BSTR bstrVal = nullptr;
};
HRESULT VariantClear(VARIANT* value);

}  // namespace win
