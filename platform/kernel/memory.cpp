// Memory in whole pages, and the global blocks that the clipboard takes.
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <map>
#include <mutex>
#include <span>
#include <vector>

#include "failures.h"
#include "kernel.h"
#include "modules.h"

namespace win {

namespace {

// The two lists are never destroyed, because regions are still released while the process ends.
std::mutex regionLock;
auto& regions = *new std::map<const void*, size_t>;  // the size of each, in whole pages

// Released regions wait here for the next request, the oldest first. A heap that gives its memory back and asks again
// in every frame would otherwise pay for each page anew.
auto& spareRegions = *new std::vector<std::span<char>>;
constexpr size_t mostSpareBytes = 64 << 20;

std::span<char> TakeSpareRegion(size_t size) {
    const auto fits = [=](std::span<char> spare) { return spare.size() >= size && spare.size() / 2 <= size; };
    const auto found = std::ranges::find_if(spareRegions, fits);
    if (found == spareRegions.end()) return {};
    const std::span<char> region = *found;
    spareRegions.erase(found);
    return region;
}

void KeepSpareRegion(std::span<char> region) {
    spareRegions.insert(region.size() > mostSpareBytes ? spareRegions.begin() : spareRegions.end(), region);
    size_t bytes = 0;
    for (const auto& spare : spareRegions) bytes += spare.size();
    while (bytes > mostSpareBytes) {
        munmap(spareRegions.front().data(), spareRegions.front().size());
        bytes -= spareRegions.front().size();
        spareRegions.erase(spareRegions.begin());
    }
}

std::span<char> MapRegion(size_t size) {
    const size_t pageSize = sysconf(_SC_PAGESIZE);
    const size_t wholePages = (size + pageSize - 1) / pageSize * pageSize;
    void* address = mmap(nullptr, wholePages, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (address == MAP_FAILED) return {};
    return {static_cast<char*>(address), wholePages};
}

}  // namespace

void* VirtualAlloc(void*, size_t size, DWORD, DWORD) {
    if (MustFail("VirtualAlloc") || size == 0) return nullptr;
    const std::lock_guard guard(regionLock);
    std::span<char> region = TakeSpareRegion(size);
    if (region.empty()) region = MapRegion(size);
    if (!region.empty()) regions[region.data()] = region.size();
    return region.data();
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
    KeepSpareRegion({static_cast<char*>(address), region->second});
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
