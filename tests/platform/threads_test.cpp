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
    while (ResumeThread(thread) == 0) Sleep(0);
    while (steps == 1) Sleep(1);
    EXPECT_TRUE(CloseHandle(thread));
}

}  // namespace
