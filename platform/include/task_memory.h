#pragma once

#include <cstddef>

#include "com.h"

// Blocks and property values that objects hand to their callers, who free them.
namespace win {

void* CoTaskMemAlloc(size_t size);
void CoTaskMemFree(void* block);  // may be null

inline constexpr WORD VT_I8 = 20, VT_UI8 = 21, VT_LPWSTR = 31;
struct PROPVARIANT {
    WORD vt = 0;
    int64_t hVal = 0;
    char16_t* pwszVal = nullptr;  // from CoTaskMemAlloc
};
HRESULT PropVariantClear(PROPVARIANT* value);
HRESULT PropVariantToInt64(const PROPVARIANT& value, int64_t* number);  // fails, with 0, for what is no such number

}  // namespace win
