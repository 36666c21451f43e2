#include <sys/mman.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>
#include <map>
#include <mutex>

#include "failures.h"
#include "kernel.h"
#include "modules.h"

namespace win {

namespace {

std::mutex regionLock;
std::map<const void*, size_t> regions;  // the size of each, in whole pages

}  // namespace

void* VirtualAlloc(void*, size_t size, DWORD, DWORD) {
    if (MustFail("VirtualAlloc") || size == 0) return nullptr;
    const size_t pageSize = sysconf(_SC_PAGESIZE);
    const size_t wholePages = (size + pageSize - 1) / pageSize * pageSize;
    void* address = mmap(nullptr, wholePages, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (address == MAP_FAILED) return nullptr;
    const std::lock_guard guard(regionLock);
    regions[address] = wholePages;
    return address;
}

size_t VirtualQuery(const void* address, MEMORY_BASIC_INFORMATION* information, size_t) {
    if (MustFail("VirtualQuery")) return 0;
    const std::lock_guard guard(regionLock);
    const auto region = regions.find(address);
    if (region == regions.end()) return 0;
    information->RegionSize = region->second;
    return sizeof *information;
}

BOOL VirtualFree(void* address, size_t, DWORD) {
    const std::lock_guard guard(regionLock);
    const auto region = regions.find(address);
    if (region == regions.end()) return false;
    munmap(address, region->second);
    regions.erase(region);
    return true;
}

// A global block begins with its size; its handle is the address behind that.
static constexpr size_t sizeField = alignof(std::max_align_t);

HGLOBAL GlobalAlloc(UINT, size_t size) {
    if (MustFail("GlobalAlloc") || size > PTRDIFF_MAX) return nullptr;
    auto* block = static_cast<char*>(std::malloc(sizeField + size));
    if (!block) return nullptr;
    std::memcpy(block, &size, sizeof size);
    return block + sizeField;
}

HGLOBAL GlobalFree(HGLOBAL block) {
    if (block) std::free(static_cast<char*>(block) - sizeField);
    return nullptr;
}

void* GlobalLock(HGLOBAL block) { return block; }

BOOL GlobalUnlock(HGLOBAL) { return true; }

size_t GlobalSize(HGLOBAL block) {
    size_t size;
    std::memcpy(&size, static_cast<char*>(block) - sizeField, sizeof size);
    return size;
}

static const Export exports[] = {
    {"GlobalAlloc", GlobalAlloc}, {"GlobalFree", GlobalFree},     {"GlobalLock", GlobalLock},
    {"GlobalSize", GlobalSize},   {"GlobalUnlock", GlobalUnlock}, {"VirtualAlloc", VirtualAlloc},
    {"VirtualFree", VirtualFree}, {"VirtualQuery", VirtualQuery},
};
extern const ExportTable memoryExports{"kernel32.dll", exports};

}  // namespace win
