#pragma once

#include <cstddef>
#include <span>

// In builds with the address sanitizer, an access outside a heap block's own bytes stops the process. In all other
// builds these functions do nothing.
#if defined(__SANITIZE_ADDRESS__)
#include <sanitizer/asan_interface.h>
#include <sanitizer/lsan_interface.h>
#endif

namespace qz {

#if defined(__SANITIZE_ADDRESS__)

inline void ForbidAccess(const void* start, size_t size) { __asan_poison_memory_region(start, size); }
inline void AllowAccess(const void* start, size_t size) { __asan_unpoison_memory_region(start, size); }

// Lets the leak check follow the pointers that are stored in these pages.
inline void AddLeakRoots(std::span<std::byte> pages) { __lsan_register_root_region(pages.data(), pages.size()); }
inline void RemoveLeakRoots(std::span<std::byte> pages) { __lsan_unregister_root_region(pages.data(), pages.size()); }

#else

inline void ForbidAccess(const void*, size_t) {}
inline void AllowAccess(const void*, size_t) {}
inline void AddLeakRoots(std::span<std::byte>) {}
inline void RemoveLeakRoots(std::span<std::byte>) {}

#endif

}  // namespace qz
