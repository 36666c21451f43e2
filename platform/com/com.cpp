#include "com.h"

#include "failures.h"
#include "modules.h"
#include "wbem.h"

namespace win {

// Every class, one a line.
// clang-format off
#define COM_CLASSES(X) \
    X(asioDriverClass) \
    X(audioReverbClass) \
    X(deviceEnumeratorClass) \
    X(directDrawClass) \
    X(directInputClass) \
    X(directMusicClass) \
    X(directSoundClass) \
    X(filterGraphClass) \
    X(imagingFactoryClass) \
    X(musicLoaderClass) \
    X(musicPerformanceClass) \
    X(nullRendererClass) \
    X(xaudio26Class) \
    X(xaudio27Class) \
    /* end of the list */
// clang-format on

#define DECLARE_CLASS(name) extern const ComClass name;
#define POINT_TO_CLASS(name) &name,
COM_CLASSES(DECLARE_CLASS)

static const ComClass* const classes[] = {COM_CLASSES(POINT_TO_CLASS)};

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
