#include "task_memory.h"

#include <cstdlib>

#include "modules.h"

namespace win {

void* CoTaskMemAlloc(size_t size) { return std::malloc(size); }

void CoTaskMemFree(void* block) { std::free(block); }

HRESULT PropVariantClear(PROPVARIANT* value) {
    if (value->vt == VT_LPWSTR) CoTaskMemFree(value->pwszVal);
    *value = {};
    return S_OK;
}

HRESULT PropVariantToInt64(const PROPVARIANT& value, int64_t* number) {
    const bool fits = value.vt == VT_I8 || (value.vt == VT_UI8 && value.hVal >= 0);
    *number = fits ? value.hVal : 0;
    return fits ? S_OK : E_INVALIDARG;
}

static const Export exports[] = {
    {"CoTaskMemFree", CoTaskMemFree},
    {"PropVariantClear", PropVariantClear},
};
extern const ExportTable taskMemoryExports{"ole32.dll", exports};

static const Export conversions[] = {{"PropVariantToInt64", PropVariantToInt64}};
extern const ExportTable propertyExports{"propsys.dll", conversions};

}  // namespace win
