/*
 * Runs the library's threads and its lock together. Eight threads add to one plain counter, which
 * comes out right only if the lock keeps them apart. The other tests look at what the lock notes
 * about its last user, and at a thread that can't be created.
 */
#include "QzThread.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "testing.h"

namespace {

using namespace qz;

// Must be ready without a constructor running at start-up, which constinit makes the compiler
// check.
constinit LibCriticalSection globalSection;

TEST(LibCriticalSection, KeepsThreadsApartAndItsOwnerMayLockAgain) {
    int count = 0;
    const auto addThousand = [](LibThread&, void* count) {
        for (int i = 0; i < 1000; ++i) {
            const LibLockGuard outer(globalSection);
            // The owner locks a second time; a lock that can't be taken twice would hang here.
            const LibLockGuard inner(globalSection);
            ++*static_cast<int*>(count);
        }
        return 0;
    };
    std::vector<LibThread> threads(8);
    for (LibThread& thread : threads) ASSERT_EQ(StartLibThread(thread, addThousand, &count), 0);
    // Threads are created suspended. The 1 is the suspend count before the call, and none runs
    // until all eight exist.
    for (LibThread& thread : threads) EXPECT_EQ(ResumeLibThread(thread), 1);
    // The counter isn't atomic, so it too is read under the lock until 8 * 1000 is reached.
    for (int seen = 0; seen < 8000; SleepLibThread(1)) {
        const LibLockGuard guard(globalSection);
        seen = count;
    }
    for (LibThread& thread : threads) {
        EXPECT_TRUE(CloseLibThread(thread));
        EXPECT_FALSE(IsLibThreadValid(thread));
    }
}

// The line number is counted back from __LINE__, so the guard must stay two lines above that
// check.
TEST(LibCriticalSection, RemembersItsLastLocker) {
    { const LibLockGuard guard(globalSection); }
    EXPECT_TRUE(std::string(globalSection.LastFile()).ends_with("QzThread_test.cpp"));
    EXPECT_EQ(globalSection.LastLine(), __LINE__ - 2);
    EXPECT_EQ(globalSection.LastThread(), GetCurrentLibThreadId());
}

TEST(LibThread, ReportsThatNoThreadCouldBeMade) {
    win::testing::FailCall("CreateThread");
    LibThread thread;
    EXPECT_EQ(StartLibThread(
                  thread, [](LibThread&, void*) { return 0; }, nullptr),
              -1);
    EXPECT_FALSE(IsLibThreadValid(thread));
}

}  // namespace
