#pragma once

#include <atomic>

#include "class_ids.h"
#include "com.h"
#include "controls.h"
#include "files.h"
#include "fonts.h"
#include "gdi.h"
#include "imm.h"
#include "joystick.h"
#include "kernel.h"
#include "mfapi.h"
#include "mmsystem.h"
#include "registry.h"
#include "resources.h"
#include "shapes.h"
#include "shell.h"
#include "task_memory.h"
#include "text.h"
#include "user.h"
#include "wbem.h"
#include "winsock.h"

// The library finds the Windows functions at run time. QzWinAPI.def lists them.
namespace qz {

// A slot for each function, with its Windows name and signature. Null when the system lacks it.
struct WinApiTable {
#define MODULE(name)
#define FUNCTION(name) decltype(&win::name) name = nullptr;
#define TEXT_FUNCTION(name) FUNCTION(name##W)
#include "QzWinAPI.def"
#undef MODULE
#undef FUNCTION
#undef TEXT_FUNCTION
};

// Whether the wide functions work, as the last loading of the table found. The library has no other way to call them.
extern bool UseWideApi;

extern WinApiTable winApiTable;
extern std::atomic<bool> winApiTableLoaded;
const WinApiTable& LoadWinApiTable();
int ReleaseWinApiTable();  // 0; does nothing when the table is not loaded

// The table, loaded when it wasn't.
inline const WinApiTable& WinApi() {
    return winApiTableLoaded.load(std::memory_order_acquire) ? winApiTable : LoadWinApiTable();
}

// Calls a slot of the table with the function's own parameters.
template <auto slot>
struct WinApiCall;
template <class Result, class... Parameters, Result (*WinApiTable::*slot)(Parameters...)>
struct WinApiCall<slot> {
    Result operator()(Parameters... arguments) const { return (WinApi().*slot)(arguments...); }
};

#define MODULE(name)
#define FUNCTION(name)
#define TEXT_FUNCTION(name) inline constexpr WinApiCall<&WinApiTable::name##W> Win##name;
#include "QzWinAPI.def"
#undef MODULE
#undef FUNCTION
#undef TEXT_FUNCTION

inline constexpr WinApiCall<&WinApiTable::lstrcmpW> WinLstrcmp;
inline constexpr WinApiCall<&WinApiTable::lstrcpyW> WinLstrcpy;
inline constexpr WinApiCall<&WinApiTable::lstrcpynW> WinLstrcpyn;
inline constexpr WinApiCall<&WinApiTable::lstrlenW> WinLstrlen;

// CoCreateInstance. On a loader thread it has the main thread make the object, and waits for that.
win::HRESULT WinCoCreateInstance(const win::GUID& classId, win::IUnknown* outer, win::DWORD context,
                                 const win::GUID& interfaceId, void** object);

}  // namespace qz
