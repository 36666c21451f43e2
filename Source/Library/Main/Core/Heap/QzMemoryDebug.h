#pragma once

#include <atomic>
#include <cstdint>

// Debugging aids for the library's memory, to find a leak or a stray write.
namespace qz {

struct LibMemoryDebug {
    bool logAll = false;    // logs each block that is allocated, resized or freed
    int64_t logSize = 0;    // limits that to blocks of this size; negative for all
    bool logTotal = false;  // logs the total after each of these calls
    bool checkAll = false;  // runs CheckLibMemory in each of them
    bool operator==(const LibMemoryDebug&) const = default;
};
void SetLibMemoryDebug(const LibMemoryDebug& settings);

// The allocator calls the functions below only while any setting is on, and without its lock.
extern std::atomic<bool> libMemoryIsWatched;

struct MemTag;
void WatchNewBlock(const char16_t* what, MemTag* tag);
void WatchBeforeFree(MemTag* tag);
void WatchAfterFree();

}  // namespace qz
