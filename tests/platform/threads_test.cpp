#include <gtest/gtest.h>

#include <atomic>

#include "kernel.h"

namespace {

using namespace win;

std::atomic<int> steps = 0;

DWORD TakeTwoSteps(void*) {
    steps = 1;
    SuspendThread(GetCurrentThread());
    steps = 2;
    return 0;
}

TEST(Threads, BeginSuspendedAndSuspendThemselves) {
    const HANDLE thread = CreateThread(nullptr, 0, TakeTwoSteps, nullptr, CREATE_SUSPENDED, nullptr);
    ASSERT_TRUE(thread);
    EXPECT_TRUE(SetThreadPriority(thread, THREAD_PRIORITY_BELOW_NORMAL));
    Sleep(5);
    EXPECT_EQ(steps, 0);
    EXPECT_EQ(ResumeThread(thread), 1u);
    while (steps == 0) Sleep(1);
    Sleep(5);
    EXPECT_EQ(steps, 1);
    EXPECT_EQ(WaitForSingleObject(thread, 1), WAIT_TIMEOUT);
    while (ResumeThread(thread) == 0) Sleep(0);
    EXPECT_EQ(WaitForSingleObject(thread, INFINITE), WAIT_OBJECT_0);
    EXPECT_EQ(steps, 2);
    EXPECT_TRUE(CloseHandle(thread));
}

TEST(Events, StaySetOrEndOneWait) {
    for (const bool manualReset : {false, true}) {
        const HANDLE event = CreateEventA(nullptr, manualReset, false, nullptr);
        EXPECT_EQ(WaitForSingleObject(event, 0), WAIT_TIMEOUT);
        const auto set = [](void* event) -> DWORD { return SetEvent(event); };
        const HANDLE thread = CreateThread(nullptr, 0, set, event, 0, nullptr);
        EXPECT_EQ(WaitForSingleObject(event, 60000), WAIT_OBJECT_0);
        EXPECT_EQ(WaitForSingleObject(event, 0), manualReset ? WAIT_OBJECT_0 : WAIT_TIMEOUT);
        ResetEvent(event);
        EXPECT_EQ(WaitForSingleObject(event, 0), WAIT_TIMEOUT);
        WaitForSingleObject(thread, INFINITE);
        CloseHandle(thread);
        CloseHandle(event);
    }
    EXPECT_EQ(WaitForSingleObject(nullptr, 0), WAIT_FAILED);
}

}  // namespace
