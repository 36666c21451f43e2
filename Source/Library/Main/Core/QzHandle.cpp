/*
 * Keeps the records behind integer handles, in one table of slots per handle type. A handle packs
 * its type, a check number and its slot, and the slot stores the whole handle beside the record. A
 * type must be registered before handles of it can be made. Pending loads are counted in the
 * record under the type's lock; a release first waits for that count to reach 0, and the last load
 * to finish carries out a deletion requested meanwhile or calls the completion callback.
 */
#include "QzHandle.h"

#include <cstdlib>

#include "QzASyncLoad.h"
#include "QzLog.h"
#include "QzMemory.h"

namespace qz {

HandleTypeManager handleTypes[handleTypeCount];

namespace {

constexpr int checkIdEnd = 255;

HandleTypeManager& TypeOf(int handle) { return handleTypes[(handle & handleTypeMask) >> handleTypeShift]; }

// Needs at least one free slot, or the last loop would run past the table; NewHandle makes sure of
// that. The quick choices next to the used range come before the search for a gap: with 8 slots
// and 2 to 7 in use, 8 is out of range, so it gives 1.
int ChooseSlot(const HandleTypeManager& type, int wantedHandle) {
    const int wanted = wantedHandle & handleSlotMask;
    if (wantedHandle >= 0 && wanted < type.maximum && !type.slots[wanted].record) return wanted;
    if (type.count == 0) return 0;
    if (type.highestUsed + 1 < type.maximum) return type.highestUsed + 1;
    if (type.lowestUsed > 0) return type.lowestUsed - 1;
    int slot = 0;
    while (type.slots[slot].record) ++slot;
    return slot;
}

void EmptySlot(HandleTypeManager& type, int slot) {
    type.slots[slot].handle = 0;
    type.slots[slot].record = nullptr;
    // The bounds return to 0 with the last record. Otherwise one remains, which is where the loops
    // below stop: with 2, 5 and 9 in use, emptying 9 brings highestUsed down to 5.
    if (--type.count == 0) {
        type.lowestUsed = type.highestUsed = 0;
        return;
    }
    while (!type.slots[type.highestUsed].record) --type.highestUsed;
    while (!type.slots[type.lowestUsed].record) ++type.lowestUsed;
}

// The record once no load of it is pending; null when the handle has become invalid meanwhile. The caller holds the
// type's lock, and the loads have it while this waits.
HandleHeader* WaitForLoads(HandleTypeManager& type, int handle) {
    HandleHeader* record = type.Find(handle);
    while (record && record->pendingLoads > 0) {
        type.lock.Unlock();
        // A load may itself be waiting for a call on the main thread; unless that is served here,
        // neither would get on.
        ServeMainThreadRequests();
        SleepLibThread(1);
        type.lock.Lock();
        // Looked up anew, because another thread may have released the handle while the lock was
        // open.
        record = type.Find(handle);
    }
    return record;
}

int FindLoadJob(int handle) {
    HandleTypeManager& type = TypeOf(handle);
    const LibLockGuard guard(type.lock);
    const HandleHeader* record = type.Find(handle);
    // FinishAsyncLoadJobNow turns the -1 away, so callers needn't test for it.
    return record ? record->loadJob : -1;
}

// The next handle from `slot` on that is not to be kept, or -1.
int FindHandleToRelease(HandleTypeManager& type, int& slot, const std::function<bool(HandleHeader&)>& keep) {
    const LibLockGuard guard(type.lock);
    // `slot` stays at the handle found, and the caller steps past it. The lock is given up in
    // between, so highestUsed may differ at the next call.
    for (; slot <= type.highestUsed; ++slot) {
        HandleHeader* record = type.slots[slot].record;
        if (record && !(keep && keep(*record))) return record->handle;
    }
    return -1;
}

}  // namespace

int RegisterHandleType(HandleType typeNumber, int maximum, const char16_t* name, const HandleRecordType& record) {
    HandleTypeManager& type = handleTypes[static_cast<int>(typeNumber)];
    if (type.maximum > 0) return -1;
    // Zeroed by the system page by page, when a slot is first used.
    type.slots = static_cast<HandleSlot*>(std::calloc(maximum, sizeof(HandleSlot)));
    if (!type.slots) return -1;
    type.record = record;
    type.name = name;
    type.maximum = maximum;
    return 0;
}

int UnregisterHandleType(HandleType typeNumber) {
    if (ReleaseHandlesOfType(typeNumber) < 0) return -1;
    HandleTypeManager& type = handleTypes[static_cast<int>(typeNumber)];
    // The first pass respects the type's `keep`. Without it the second pass also releases the
    // records that `keep` held on to, before the table goes.
    type.record.keep = nullptr;
    ReleaseHandlesOfType(typeNumber);
    std::free(type.slots);
    type.slots = nullptr;
    type.maximum = 0;
    return 0;
}

bool IsHandleTypeRegistered(HandleType type) { return handleTypes[static_cast<int>(type)].maximum > 0; }

int NewHandle(HandleType typeNumber, bool asynchronous, int wantedHandle) {
    HandleTypeManager& type = handleTypes[static_cast<int>(typeNumber)];
    if (type.maximum == 0) return -1;
    const LibLockGuard guard(type.lock);
    if (type.count == type.maximum) {
        return AddErrorLogFormatUtf16(u"%sハンドルの数が限界数( %d )に達していて新たなハンドルを作成できません",
                                      type.name, type.maximum);
    }
    void* memory = AllocLibMemory(type.record.size);
    if (!memory) {
        return AddErrorLogFormatUtf16(u"%sハンドルのデータを格納するメモリ領域の確保に失敗しました", type.name);
    }
    HandleHeader* record = type.record.construct(memory);
    // This pending load has no job behind it; it ends through DecHandleAsyncCount.
    if (asynchronous) record->pendingLoads = 1;

    const int slot = ChooseSlot(type, wantedHandle);
    int check = wantedHandle & handleCheckMask;
    if (wantedHandle < 0) {
        // Runs from 0 to 254 and around again, so that an old handle to a reused slot differs from
        // the new one until the numbers repeat. A wanted handle brings its own check bits instead.
        type.checkId = (type.checkId + 1) % checkIdEnd;
        check = type.checkId << handleCheckShift;
    }
    record->handle = static_cast<int>(typeNumber) << handleTypeShift | check | slot;
    // An empty type has both bounds at 0, so the minimum would wrongly give 0 for a first record
    // in slot 5.
    type.lowestUsed = type.count == 0 ? slot : std::min(type.lowestUsed, slot);
    type.highestUsed = std::max(type.highestUsed, slot);
    ++type.count;
    type.slots[slot].record = record;
    type.slots[slot].handle = record->handle;
    return record->handle;
}

int ReleaseHandle(int handle) {
    HandleTypeManager& type = TypeOf(handle);
    const LibLockGuard guard(type.lock);
    HandleHeader* record = type.Find(handle);
    if (!record) return -1;
    if (record->pendingLoads > 0) {
        // A job taken out of the queue never runs and so never lowers the count itself. One that
        // runs already stays, and the wait below covers it.
        if (RemoveAsyncLoadJob(record->loadJob) == 0) --record->pendingLoads;
        record = WaitForLoads(type, handle);
        if (!record) return 0;
    }
    if (type.record.keep && type.record.keep(record)) return 0;
    // Read now, because the record no longer exists after `destroy`.
    int* deletedFlag = record->deletedFlag;
    void* memory = type.record.destroy(record);
    EmptySlot(type, handle & handleSlotMask);
    FreeLibMemory(memory);
    if (deletedFlag) *deletedFlag = -1;
    return 0;
}

int ReleaseHandlesOfType(HandleType typeNumber, const std::function<bool(HandleHeader&)>& keep) {
    HandleTypeManager& type = handleTypes[static_cast<int>(typeNumber)];
    if (type.maximum == 0) return -1;
    // A record may be kept alive until others are gone, so this goes on for as long as it helps.
    bool released = true;
    // If the record in slot 0 is kept until the one in slot 1 is gone, the first pass releases
    // slot 1, the second slot 0, and the third finds nothing and ends the loop.
    while (released) {
        released = false;
        int slot = 0;
        for (int handle; (handle = FindHandleToRelease(type, slot, keep)) >= 0; ++slot) {
            ReleaseHandle(handle);
            // ReleaseHandle also gives 0 for a record that was kept, so only a new lookup tells
            // whether it is gone.
            released |= !type.Find(handle);
        }
    }
    return 0;
}

void ForEachHandleRecord(HandleType typeNumber, const std::function<void(HandleHeader&)>& visit) {
    HandleTypeManager& type = handleTypes[static_cast<int>(typeNumber)];
    const LibLockGuard guard(type.lock);
    for (int slot = type.lowestUsed; type.count > 0 && slot <= type.highestUsed; ++slot) {
        // The visit runs with the type's lock held, so other threads that need this type wait
        // until the walk is over.
        if (HandleHeader* record = type.slots[slot].record) visit(*record);
    }
}

int DumpHandlesOfType(HandleType typeNumber) {
    if (!IsHandleTypeRegistered(typeNumber)) return -1;
    const auto dump = handleTypes[static_cast<int>(typeNumber)].record.dump;
    ForEachHandleRecord(typeNumber, [dump](HandleHeader& record) {
        if (dump && record.pendingLoads == 0) dump(record);
    });
    return 0;
}

int SetHandleDeletedFlagAddress(int handle, int* flag) {
    HandleHeader* record = FindHandleRecord(handle);
    if (!record) return -1;
    // ReleaseHandle writes -1 through this pointer, so the int must outlive the handle or be
    // replaced by null first.
    record->deletedFlag = flag;
    return 0;
}

int IncHandleAsyncCount(int handle, int loadJob) {
    HandleTypeManager& type = TypeOf(handle);
    const LibLockGuard guard(type.lock);
    HandleHeader* record = type.Find(handle);
    if (!record) return -1;
    ++record->pendingLoads;
    // Only the latest job is remembered. With two loads pending, ReleaseHandle can take just that
    // one out of the queue and waits for the other.
    record->loadJob = loadJob;
    return 0;
}

int DecHandleAsyncCount(int handle) {
    HandleTypeManager& type = TypeOf(handle);
    const LibLockGuard guard(type.lock);
    HandleHeader* record = type.Find(handle);
    if (!record) return -1;
    if (--record->pendingLoads > 0) return 0;
    // ReleaseHandle takes the lock that is held here once more. It doesn't wait, since the count
    // is 0 by now.
    if (record->deleteRequested) return ReleaseHandle(handle);
    if (record->completionCallback) record->completionCallback(handle, record->completionUserData);
    return 0;
}

int IsHandleAsyncLoading(int handle) {
    const HandleHeader* record = FindHandleRecord(handle);
    return record ? record->pendingLoads > 0 : -1;
}

HandleHeader* FinishHandleLoads(int handle) {
    // A load that waited for its own handle would never end, because its count falls only after it
    // returns.
    if (IsInsideAsyncLoad()) return FindHandleRecord(handle);
    // Moves a queued job to the urgent thread. Away from the main thread this does nothing, and
    // the wait below has to do.
    FinishAsyncLoadJobNow(FindLoadJob(handle));
    return WaitHandleAsyncLoad(handle) == 0 ? FindHandleRecord(handle) : nullptr;
}

int WaitHandleAsyncLoad(int handle) {
    HandleTypeManager& type = TypeOf(handle);
    const LibLockGuard guard(type.lock);
    return WaitForLoads(type, handle) ? 0 : -1;
}

}  // namespace qz
