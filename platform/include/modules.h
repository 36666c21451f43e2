#pragma once

#include <span>

#include "types.h"

// The modules that stand in for Windows' DLLs. They are built into the program: no library is ever loaded by a name.
namespace win {

using FARPROC = void (*)();

struct Export {
    const char* name;
    FARPROC function;

    template <class Result, class... Arguments>
    constexpr Export(const char* name, Result (*function)(Arguments...))
        : name(name), function(reinterpret_cast<FARPROC>(function)) {}
};

// What one source file adds to a module. A new one is listed in modules.cpp.
struct ExportTable {
    const char* module;
    std::span<const Export> exports;
    bool (*isPresent)() = nullptr;  // for a module that not every machine has
};

HMODULE LoadLibraryA(const char* name);  // null for an unknown module; letter case and folders don't matter
HMODULE LoadLibraryW(const char16_t* name);
FARPROC GetProcAddress(HMODULE module, const char* name);  // null for an unknown name
BOOL FreeLibrary(HMODULE module);

}  // namespace win
