#pragma once

#include <atomic>
#include <functional>
#include <new>

#include "QzThread.h"

// Every resource of the library is named by a handle: bits 26-30 its type, bits 18-25 a check id that tells a reused
// slot from its former owner, bits 0-17 the slot. Negative values are errors or special values.
namespace qz {

enum class HandleType : int {
    Graph = 1,
    SoftImage = 2,
    Sound = 3,
    SoftSound = 4,
    Music = 5,
    Movie = 6,
    Mask = 7,
    Font = 8,
    Network = 10,
    Shader = 12,
    ModelBase = 13,
    Model = 14,
    VertexBuffer = 15,
    IndexBuffer = 16,
    File = 17,
    ShadowMap = 18,
    ShaderConstantBuffer = 19,
    Live2DModel = 20,
};

inline constexpr int handleTypeCount = 32;
inline constexpr int handleTypeShift = 26;
inline constexpr int handleTypeMask = 0x7C000000;
inline constexpr int handleCheckShift = 18;
inline constexpr int handleCheckMask = 0x3FC0000;
inline constexpr int handleSlotMask = 0x3FFFF;

// What every handle record derives from. A record has a fixed size; data that grows lies in containers inside it.
struct HandleHeader {
    int handle = -1;
    int* deletedFlag = nullptr;  // set to -1 when the handle is deleted
    std::atomic<int> pendingLoads = 0;
    int loadResult = 0;
    int loadJob = -1;
    bool deleteRequested = false;
    void (*completionCallback)(int handle, void* userData) = nullptr;  // when the pending loads reach 0
    void* completionUserData = nullptr;
};

// How records of one type are made and ended.
struct HandleRecordType {
    size_t size;
    HandleHeader* (*construct)(void* memory);
    void* (*destroy)(HandleHeader* record);  // gives the memory; the handle is still valid while it runs
    bool (*keep)(HandleHeader* record);      // null, or called before a record is deleted; true keeps it alive
    void (*dump)(HandleHeader& record);      // null, or writes a line about it into the log
};

// A slot repeats its record's handle, so that a look-up never touches a record that another thread may be deleting.
struct HandleSlot {
    std::atomic<int> handle = 0;
    std::atomic<HandleHeader*> record = nullptr;  // null in an empty slot
};

struct HandleTypeManager {
    HandleSlot* slots = nullptr;
    int maximum = 0;  // 0 while the type is not registered
    int count = 0;
    int lowestUsed = 0;
    int highestUsed = 0;
    int checkId = 0;  // the last one handed out; goes on when the type is registered again
    HandleRecordType record{};
    const char16_t* name = nullptr;
    LibCriticalSection lock;

    HandleHeader* Find(int handle) const {
        const int slot = handle & handleSlotMask;
        if (slot >= maximum || slots[slot].handle.load(std::memory_order_acquire) != handle) return nullptr;
        return slots[slot].record.load(std::memory_order_relaxed);
    }
};

extern HandleTypeManager handleTypes[handleTypeCount];

// The record, or null when the handle is not valid. Takes no lock.
inline HandleHeader* FindHandleRecord(int handle) {
    return handle < 0 ? nullptr : handleTypes[handle >> handleTypeShift].Find(handle);
}

// The record of a handle of this type, or null. `Record` derives from HandleHeader and names its `type`.
template <class Record>
Record* FindHandleRecord(int handle) {
    return static_cast<Record*>(handleTypes[static_cast<int>(Record::type)].Find(handle));
}

// Waits for the pending loads and gives the record; null when a failed load has deleted it.
HandleHeader* FinishHandleLoads(int handle);

// The record, ready for use, or null: a pending load of it is finished first. Inside a load, and in the calls that the
// main thread runs for one, nothing is waited for.
template <class Record>
Record* FindLoadedRecord(int handle) {
    Record* record = FindHandleRecord<Record>(handle);
    if (record && record->pendingLoads > 0) [[unlikely]] {
        return static_cast<Record*>(FinishHandleLoads(handle));
    }
    return record;
}

// 0, or -1 when the type is registered already or memory runs out.
int RegisterHandleType(HandleType type, int maximum, const char16_t* name, const HandleRecordType& record);

// `Dump` is a function that takes a record.
template <class Record, auto Dump = nullptr>
int RegisterHandleType(int maximum, const char16_t* name, bool (*keep)(HandleHeader* record) = nullptr) {
    static_assert(alignof(Record) <= 16);
    void (*dump)(HandleHeader&) = nullptr;
    if constexpr (!std::is_null_pointer_v<decltype(Dump)>) {
        dump = [](HandleHeader& record) { Dump(static_cast<Record&>(record)); };
    }
    return RegisterHandleType(Record::type, maximum, name,
                              {.size = sizeof(Record),
                               .construct = [](void* memory) -> HandleHeader* { return new (memory) Record(); },
                               .destroy = [](HandleHeader* header) -> void* {
                                   auto* record = static_cast<Record*>(header);
                                   record->~Record();
                                   return record;
                               },
                               .keep = keep,
                               .dump = dump});
}

// Deletes every handle of the type. 0, or -1 when it is not registered.
int UnregisterHandleType(HandleType type);
bool IsHandleTypeRegistered(HandleType type);

// The new handle, or -1. With `asynchronous` it starts with one pending load. `wantedHandle` asks for that very value.
int NewHandle(HandleType type, bool asynchronous = false, int wantedHandle = -1);

// Deletes a handle of any type, after its pending loads. 0, also when its record is kept; -1 when it is not valid.
int ReleaseHandle(int handle);

// Deletes every handle of the type but those for which `keep` gives true. 0, or -1 when the type is not registered.
int ReleaseHandlesOfType(HandleType type, const std::function<bool(HandleHeader&)>& keep = {});

// Calls `visit` for each record of the type, by rising slots, under the type's lock.
void ForEachHandleRecord(HandleType type, const std::function<void(HandleHeader&)>& visit);

template <class Record, class Visit>
void ForEachHandle(Visit visit) {
    ForEachHandleRecord(Record::type, [&](HandleHeader& record) { visit(static_cast<Record&>(record)); });
}

// Lists the handles of the type in the log, except those that are still loading. 0, or -1 when it is not registered.
int DumpHandlesOfType(HandleType type);

// The int behind `flag` becomes -1 when the handle is deleted. 0, or -1 when the handle is not valid.
int SetHandleDeletedFlagAddress(int handle, int* flag);

// A handle counts the asynchronous loads that have not finished. When none is left, a delete that was requested in the
// meantime takes place; otherwise the completion callback runs. All four give -1 when the handle is not valid.
int IncHandleAsyncCount(int handle, int loadJob);
int DecHandleAsyncCount(int handle);
int IsHandleAsyncLoading(int handle);  // 1 or 0
int WaitHandleAsyncLoad(int handle);

}  // namespace qz
