#pragma once

#include <atomic>
#include <cstdint>

// Watching the library's memory, for whoever hunts a leak or a stray write.
namespace qz {

struct LibMemoryDebug {
    bool logAll = false;    // the line of each block that is allocated, resized or freed
    int64_t logSize = 0;    // that line for blocks of this size alone; negative for all
    bool logTotal = false;  // the total after each of these calls
    bool checkAll = false;  // CheckLibMemory in each of them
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
