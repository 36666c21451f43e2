/*
 * Runs load jobs for handles and checks who executes them and how waiting, deleting and stopping
 * affect them. The fixture makes the test's own thread the main thread. A job goes from
 * AddAsyncLoadJob to a worker, or to the main thread if FinishAsyncLoadJobNow needs it first, and
 * its return value ends up in the record's loadResult.
 */
#include "QzASyncLoad.h"

#include <gmock/gmock.h>

#include <atomic>
#include <thread>
#include <utility>

#include "QzHandle.h"
#include "QzMemory.h"
#include "QzThread.h"
#include "TemporaryFolder.h"
#include "testing.h"

namespace {

using namespace qz;

struct Thing : HandleHeader {
    static constexpr auto type = HandleType::Mask;
    int value = 0;
};

class AsyncLoad : public TemporaryFolder {
protected:
    AsyncLoad() {
        RegisterHandleType<Thing>(10'000, u"Mask");
        SetupAsyncLoad(GetCurrentLibThreadId(), [] {
            ++pumps;
            return 0;
        });
    }
    // The threads stop first, since a running job still writes to a record that unregistering
    // deletes.
    ~AsyncLoad() override {
        StopAsyncLoadThreads();
        UnregisterHandleType(HandleType::Mask);
        TerminateAsyncLoad();
        EXPECT_EQ(GetLibMemoryBlockCount(), 0);
    }

    static inline int pumps = 0;

    // The job copies handle and value, as it can run after this call has returned.
    static int Load(int handle, int value) {
        return AddAsyncLoadJob(handle, [=] {
            FindHandleRecord<Thing>(handle)->value = value;
            return value;
        });
    }
};

TEST_F(AsyncLoad, LoadsAndDeletesManyHandlesOnManyThreads) {
    StartAsyncLoadThreads(8);
    std::vector<std::jthread> threads;
    for (int first = 0; first < 4000; first += 1000) {
        threads.emplace_back([=] {
            for (int i = first; i < first + 1000; ++i) {
                const int handle = NewHandle(HandleType::Mask);
                ASSERT_GE(Load(handle, i), 0);
                // One handle in three is released while its load may be waiting, running or done.
                if (i % 3 == 0) {
                    EXPECT_EQ(ReleaseHandle(handle), 0);
                } else {
                    EXPECT_EQ(WaitHandleAsyncLoad(handle), 0);
                    EXPECT_EQ(FindHandleRecord<Thing>(handle)->value, i);
                    EXPECT_EQ(FindHandleRecord<Thing>(handle)->loadResult, i);
                }
            }
        });
    }
    threads.clear();
}

TEST_F(AsyncLoad, RunsWhatTheMainThreadNeedsAtOnce) {
    SetAsyncLoadThreadCount(1);
    StartAsyncLoadThreads(8);
    std::atomic<bool> begun = false, blocked = true;
    const int first = NewHandle(HandleType::Mask);
    // Takes up the one worker that may run, so that later jobs stay queued. It refers to locals of
    // the test and has to end before they do.
    const int blocker = AddAsyncLoadJob(first, [&] {
        begun = true;
        while (blocked) SleepLibThread(1);
        return 0;
    });
    while (!begun) SleepLibThread(1);
    const int needed = NewHandle(HandleType::Mask);
    const int job = Load(needed, 5);
    // The worker is blocked, so the main thread has to run this job itself or it would wait for
    // ever.
    EXPECT_EQ(FinishAsyncLoadJobNow(job), 0);
    EXPECT_EQ(FindHandleRecord<Thing>(needed)->value, 5);
    // A job that is already done counts as success, while a number that was never given out yields
    // -1.
    EXPECT_EQ(FinishAsyncLoadJobNow(job), 0);
    for (const int neverAJob : {-1, job + 1, 12345}) EXPECT_EQ(FinishAsyncLoadJobNow(neverAJob), -1);

    // A load that hasn't begun is dropped with its handle.
    const int dropped = NewHandle(HandleType::Mask);
    Load(dropped, 6);
    EXPECT_EQ(GetAsyncLoadJobCount(), 2);
    EXPECT_EQ(ReleaseHandle(dropped), 0);
    EXPECT_EQ(GetAsyncLoadJobCount(), 1);

    // A job that has begun can't be removed and answers -2.
    EXPECT_EQ(RemoveAsyncLoadJob(blocker), -2);
    blocked = false;
    EXPECT_EQ(FinishAsyncLoadJobNow(blocker), 0);
    EXPECT_EQ(IsHandleAsyncLoading(first), 0);
}

TEST_F(AsyncLoad, AsksTheMainThreadForWhatOnlyItMayDo) {
    StartAsyncLoadThreads(2);
    const int handle = NewHandle(HandleType::Mask);
    bool wasMain = false;
    const int job = AddAsyncLoadJob(handle, [&] {
        return RequestMainThreadCall([&] {
            wasMain = IsMainThread();
            return 7;
        });
    });
    // If a worker has the job, the main thread must serve its request while waiting, or the two
    // would wait for each other.
    EXPECT_EQ(FinishAsyncLoadJobNow(job), 0);
    EXPECT_TRUE(wasMain);
    EXPECT_EQ(FindHandleRecord(handle)->loadResult, 7);

    EXPECT_EQ(RequestMainThreadCall([] { return 0; }), -1);
    EXPECT_THAT(Read("Log.txt"),
                testing::HasSubstr("非同期読み込みスレッド以外からメインスレッドへの処理依頼が行われました\r\n"));
}

TEST_F(AsyncLoad, DispatchesMessagesOnlyWhileItWaitsForAJobThatItStarted) {
    SetAsyncLoadThreadCount(1);
    StartAsyncLoadThreads(2);
    std::atomic<bool> begun = false, mayAsk = false;
    const auto askMainThread = [] { return RequestMainThreadCall([] { return 0; }); };
    const int running = AddAsyncLoadJob(NewHandle(HandleType::Mask), [&] {
        begun = true;
        while (!mayAsk) SleepLibThread(1);
        return askMainThread();
    });
    while (!begun) SleepLibThread(1);
    // The only active worker is busy, so the main thread starts this job itself and messages are
    // pumped meanwhile. The count is then set back for the second half.
    EXPECT_EQ(FinishAsyncLoadJobNow(AddAsyncLoadJob(NewHandle(HandleType::Mask), askMainThread)), 0);
    EXPECT_GT(std::exchange(pumps, 0), 0);
    mayAsk = true;
    // A worker began this job, so its request is served without pumping.
    EXPECT_EQ(FinishAsyncLoadJobNow(running), 0);
    EXPECT_EQ(pumps, 0);
}

TEST_F(AsyncLoad, GivesUpWhatHasNotBegunWhenItStops) {
    const int handle = NewHandle(HandleType::Mask);
    // No threads were started, so this load can't begin, and the stop ends it with -1.
    Load(handle, 1);
    StopAsyncLoadThreads();
    EXPECT_EQ(IsHandleAsyncLoading(handle), 0);
    EXPECT_EQ(FindHandleRecord(handle)->loadResult, -1);
}

TEST_F(AsyncLoad, StopsWhileOthersAddLoads) {
    std::atomic<bool> refused = false;
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; ++i) {
        threads.emplace_back([&] {
            while (!refused) {
                const int handle = NewHandle(HandleType::Mask);
                // Loads are refused while a stop is under way. One stop can miss all four threads,
                // so the main thread repeats it until a refusal is seen.
                if (Load(handle, 1) < 0) refused = true;
                EXPECT_EQ(ReleaseHandle(handle), 0);
            }
        });
    }
    while (!refused) StopAsyncLoadThreads();
}

TEST_F(AsyncLoad, FailsToStartWithoutItsThreads) {
    win::testing::FailCall("CreateThread", 33);
    // The failed start leaves nothing behind that keeps the next one from succeeding.
    EXPECT_EQ(StartAsyncLoadThreads(4), -1);
    EXPECT_EQ(StartAsyncLoadThreads(4), 0);
}

}  // namespace
