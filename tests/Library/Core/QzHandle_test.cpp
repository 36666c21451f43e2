/*
 * Checks how handles are made, looked up and deleted. A handle packs a type, a check id and a slot
 * into one int, and all three must match for a lookup to succeed. Each test registers the type
 * with as many slots as it needs, then deletes handles singly, by type or at the end of a load.
 */
#include "QzHandle.h"

#include <gmock/gmock.h>

#include <vector>

#include "QzMemory.h"
#include "TemporaryFolder.h"

namespace {

using namespace qz;

struct Thing : HandleHeader {
    static constexpr auto type = HandleType::Mask;
    static inline int alive = 0;

    Thing() { ++alive; }
    ~Thing() { --alive; }

    std::vector<int> values;
    bool isKept = false;
};

// As many slots as a test needs.
class Handles : public TemporaryFolder {
protected:
    static void Register(int maximum) {
        const auto isKept = [](HandleHeader* record) { return static_cast<Thing*>(record)->isKept; };
        ASSERT_EQ(RegisterHandleType<Thing>(maximum, u"Mask", isKept), 0);
    }
    static int New() { return NewHandle(HandleType::Mask); }
    static int Slot(int handle) { return handle & handleSlotMask; }
    static int Check(int handle) { return (handle & handleCheckMask) >> handleCheckShift; }
};

TEST_F(Handles, NameARecordUntilItIsDeleted) {
    Register(10);
    const int handle = New();
    // Type 7 starts at bit 26, check id 1 at bit 18, and the slot is 0: 469,762,048 + 262,144 =
    // 470,024,192.
    EXPECT_EQ(handle, 7 << 26 | 1 << 18);
    Thing* thing = FindHandleRecord<Thing>(handle);
    ASSERT_TRUE(thing);
    thing->values.resize(100);
    int deletedFlag = 0;
    SetHandleDeletedFlagAddress(handle, &deletedFlag);

    EXPECT_EQ(ReleaseHandle(handle), 0);
    EXPECT_EQ(deletedFlag, -1);
    EXPECT_EQ(Thing::alive, 0);

    // The slot is reused with the next check id, which is what makes the old handle stale.
    const int successor = New();
    EXPECT_EQ(Slot(successor), Slot(handle));
    // In turn: an old check id, another type, an unused slot, slot 10 where 0 to 9 exist, and
    // values that are no handles.
    for (const int stale :
         {handle, successor ^ 1 << handleTypeShift, successor + 1, 7 << 26 | 10, 0, -1, -2, INT_MIN}) {
        EXPECT_FALSE(FindHandleRecord(stale)) << stale;
        EXPECT_FALSE(FindHandleRecord<Thing>(stale)) << stale;
        EXPECT_EQ(ReleaseHandle(stale), -1) << stale;
        EXPECT_EQ(IsHandleAsyncLoading(stale), -1) << stale;
    }
    EXPECT_EQ(UnregisterHandleType(HandleType::Mask), 0);
    EXPECT_EQ(Thing::alive, 0);
    EXPECT_EQ(GetLibMemoryBlockCount(), 0);
}

TEST_F(Handles, TakeSlotsAboveThenBelowThenBetween) {
    Register(5);
    std::vector<int> handles(5);
    for (int& handle : handles) handle = New();
    for (const int slot : {0, 1, 3}) ReleaseHandle(handles[slot]);
    // Slots 2 and 4 are in use. Nothing is left above 4, so the search goes down from 2 to 1 and
    // 0, and the gap at 3 comes last.
    EXPECT_EQ(Slot(New()), 1);
    EXPECT_EQ(Slot(New()), 0);
    EXPECT_EQ(Slot(New()), 3);
    EXPECT_EQ(New(), -1);
    EXPECT_THAT(Read("Log.txt"),
                testing::HasSubstr("Maskハンドルの数が限界数( 5 )に達していて新たなハンドルを作成できません\r\n"));
    ReleaseHandle(handles[4]);
    EXPECT_EQ(Slot(New()), 4);
}

TEST_F(Handles, NeverGetCheckId255) {
    Register(1);
    std::vector<int> checks;
    for (int i = 0; i < 256; ++i) {
        const int handle = New();
        checks.push_back(Check(handle));
        ReleaseHandle(handle);
    }
    // Ids begin at 1, so entry 253 holds 254. The next one skips 255 and wraps to 0.
    EXPECT_EQ(checks[253], 254);
    EXPECT_EQ(checks[254], 0);
    EXPECT_EQ(checks[255], 1);
    UnregisterHandleType(HandleType::Mask);
    EXPECT_EQ(New(), -1);
    Register(1);
    // Unregistering doesn't reset the counter, and the last id given out was 1.
    EXPECT_EQ(Check(New()), 2);
}

TEST_F(Handles, ComeBackWithTheirOldValue) {
    Register(100);
    const int wanted = 7 << 26 | 99 << 18 | 40;
    // The wanted value brings its own check id 99 and slot 40 and leaves the counter alone, so the
    // next handle still gets 1.
    EXPECT_EQ(NewHandle(HandleType::Mask, false, wanted), wanted);
    EXPECT_EQ(Check(New()), 1);
}

TEST_F(Handles, AreDeletedByTypeButForThoseToKeep) {
    Register(100);
    std::vector<int> handles(10);
    for (int& handle : handles) handle = New();
    FindHandleRecord<Thing>(handles[3])->isKept = true;
    // A true result spares the record, as isKept does for the handle at index 3.
    const auto isSixth = [&](HandleHeader& record) { return record.handle == handles[6]; };
    EXPECT_EQ(ReleaseHandlesOfType(HandleType::Mask, isSixth), 0);
    std::vector<int> left;
    ForEachHandle<Thing>([&](Thing& thing) { left.push_back(thing.handle); });
    EXPECT_EQ(left, std::vector({handles[3], handles[6]}));

    EXPECT_EQ(UnregisterHandleType(HandleType::Mask), 0);
    EXPECT_EQ(Thing::alive, 0);
    EXPECT_EQ(UnregisterHandleType(HandleType::Mask), -1);
    EXPECT_EQ(ReleaseHandlesOfType(HandleType::Mask), -1);
}

TEST_F(Handles, FinishTheirLoadsFirst) {
    Register(10);
    // The handle begins with one load outstanding, so a single DecHandleAsyncCount finishes it and
    // runs the callback.
    const int handle = NewHandle(HandleType::Mask, true);
    EXPECT_EQ(IsHandleAsyncLoading(handle), 1);
    int completed = -1;
    Thing* thing = FindHandleRecord<Thing>(handle);
    thing->completionCallback = [](int handle, void* completed) { *static_cast<int*>(completed) = handle; };
    thing->completionUserData = &completed;
    DecHandleAsyncCount(handle);
    EXPECT_EQ(completed, handle);
    EXPECT_EQ(WaitHandleAsyncLoad(handle), 0);

    IncHandleAsyncCount(handle, -1);
    // The deletion waits for the end of the load, so `thing` dangles after the next call.
    thing->deleteRequested = true;
    DecHandleAsyncCount(handle);
    EXPECT_FALSE(FindHandleRecord(handle));
}

}  // namespace
