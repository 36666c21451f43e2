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

static const Export exports[] = {
    {"CoTaskMemFree", CoTaskMemFree},
    {"PropVariantClear", PropVariantClear},
};
extern const ExportTable taskMemoryExports{"ole32.dll", exports};

}  // namespace win
