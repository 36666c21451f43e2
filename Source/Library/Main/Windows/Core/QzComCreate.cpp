#include "QzASyncLoad.h"
#include "QzWinAPI.h"

// Objects that must belong to the main thread, whoever asks for them.
namespace qz {

win::HRESULT WinCoCreateInstance(const win::GUID& classId, win::IUnknown* outer, win::DWORD context,
                                 const win::GUID& interfaceId, void** object) {
    const auto create = [&] { return WinApi().CoCreateInstance(classId, outer, context, interfaceId, object); };
    return IsInsideAsyncLoad() && !IsMainThread() ? RequestMainThreadCall(create) : create();
}

}  // namespace qz
