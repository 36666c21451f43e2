#include "com.h"

#include <initializer_list>

#include "failures.h"
#include "modules.h"
#include "wbem.h"

namespace win {

extern const ComClass deviceEnumeratorClass, directDrawClass, directInputClass, directSoundClass, filterGraphClass,
    imagingFactoryClass, nullRendererClass;

static const std::initializer_list<const ComClass*> classes = {
    &deviceEnumeratorClass, &directDrawClass,     &directInputClass, &directSoundClass,
    &filterGraphClass,      &imagingFactoryClass, &nullRendererClass};

HRESULT CoInitializeEx(void*, DWORD) { return MustFail("CoInitializeEx") ? E_FAIL : S_OK; }

void CoUninitialize() {}

HRESULT CoCreateInstance(const GUID& classId, IUnknown*, DWORD, const GUID& interfaceId, void** object) {
    *object = nullptr;
    if (MustFail("CoCreateInstance")) return E_FAIL;
    for (const ComClass* known : classes) {
        if (known->id != classId) continue;
        IUnknown* created = known->create();
        const HRESULT result = created->QueryInterface(interfaceId, object);
        created->Release();
        return result;
    }
    return REGDB_E_CLASSNOTREG;
}

// Every object lives in this process, so there is nothing to secure.
HRESULT CoSetProxyBlanket(IUnknown*, DWORD, DWORD, const char16_t*, DWORD, DWORD, void*, DWORD) { return S_OK; }

static const Export exports[] = {
    {"CoCreateInstance", CoCreateInstance},
    {"CoInitializeEx", CoInitializeEx},
    {"CoSetProxyBlanket", CoSetProxyBlanket},
    {"CoUninitialize", CoUninitialize},
};
extern const ExportTable comExports{"ole32.dll", exports};

}  // namespace win
