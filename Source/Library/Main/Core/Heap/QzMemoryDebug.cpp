/*
 * Logs and checks library blocks by one shared set of settings. The flag that switches watching on
 * is set only while these differ from the defaults, so passing default settings turns it off.
 */
#include "QzMemoryDebug.h"

#include <mutex>

#include "QzHeap.h"
#include "QzMemory.h"

namespace qz {

std::atomic<bool> libMemoryIsWatched = false;

namespace {

std::mutex watchLock;  // guards the settings, and keeps the texts of one call together
LibMemoryDebug debug;

void LogBlock(const char16_t* what, MemTag* tag) {
    const auto size = static_cast<int64_t>(GetAllocSize(tag));
    // With logAll off, a logSize of 64 still lets blocks of 64 bytes through, and a negative one
    // lets all through.
    if (!debug.logAll && debug.logSize >= 0 && debug.logSize != size) return;
    AddLogTextUtf16(what);
    LogMemoryTagInfo(*tag);
}

}  // namespace

void SetLibMemoryDebug(const LibMemoryDebug& settings) {
    const std::lock_guard guard(watchLock);
    debug = settings;
    libMemoryIsWatched = settings != LibMemoryDebug();
}

void WatchNewBlock(const char16_t* what, MemTag* tag) {
    const std::lock_guard guard(watchLock);
    LogBlock(what, tag);
    if (debug.logTotal) LogLibMemoryTotal();
    if (debug.checkAll) CheckLibMemory();
}

void WatchBeforeFree(MemTag* tag) {
    const std::lock_guard guard(watchLock);
    // Comes before LogBlock reads the tag, so that a damaged heap stops the process first.
    if (debug.checkAll) CheckLibMemory();
    LogBlock(u"mem free  ", tag);
}

void WatchAfterFree() {
    const std::lock_guard guard(watchLock);
    if (debug.logTotal) LogLibMemoryTotal();
}

}  // namespace qz
