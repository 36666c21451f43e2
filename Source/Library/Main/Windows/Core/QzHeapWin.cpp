// The pages that the library's heaps take from the system.
#include "QzHeap.h"
#include "QzWinAPI.h"

namespace qz {

std::span<std::byte> OsPages::Allocate(size_t size) {
    const WinApiTable& api = WinApi();
    // With a null address, MEM_COMMIT also reserves the pages.
    void* pages = api.VirtualAlloc(nullptr, size, win::MEM_COMMIT, win::PAGE_READWRITE);
    if (!pages) return {};
    win::MEMORY_BASIC_INFORMATION information;
    if (!api.VirtualQuery(pages, &information, sizeof information)) {
        api.VirtualFree(pages, 0, win::MEM_RELEASE);
        return {};
    }
    // The size is that of whole pages, so it can exceed the request: 5000 bytes become 8192 with
    // pages of 4096.
    return {static_cast<std::byte*>(pages), information.RegionSize};
}

// MEM_RELEASE demands size 0 and the very address that Allocate gave.
void OsPages::Free(std::span<std::byte> pages) { WinApi().VirtualFree(pages.data(), 0, win::MEM_RELEASE); }

}  // namespace qz
