#include "oleauto.h"

#include <algorithm>
#include <string>

#include "modules.h"

namespace win {

BSTR SysAllocString(const char16_t* text) {
    const size_t units = std::char_traits<char16_t>::length(text) + 1;
    const BSTR copy = new char16_t[units];
    std::copy_n(text, units, copy);
    return copy;
}

void SysFreeString(BSTR text) { delete[] text; }

HRESULT VariantClear(VARIANT* value) {
    if (value->vt == VT_BSTR) SysFreeString(value->bstrVal);
    *value = {};
    return S_OK;
}

static const Export exports[] = {
    {"SysAllocString", SysAllocString},
    {"SysFreeString", SysFreeString},
    {"VariantClear", VariantClear},
};
extern const ExportTable automationExports{"oleaut32.dll", exports};

}  // namespace win
