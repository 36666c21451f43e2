#include <gtest/gtest.h>

#include <atomic>

#include "kernel.h"
#include "testing.h"

namespace {

using namespace win;

struct Worker {
    std::atomic<int> steps = 0;
    DWORD id = 0;
    HANDLE began = CreateEventA(nullptr, true, false, nullptr);

    static DWORD Run(void* parameter) {
        auto& worker = *static_cast<Worker*>(parameter);
        worker.steps = GetCurrentThreadId() == worker.id ? 1 : -1;
        SetEvent(worker.began);
        SuspendThread(GetCurrentThread());
        worker.steps = 2;
        return 0;
    }
};

TEST(Threads, BeginSuspendedAndSuspendThemselves) {
    Worker worker;
    const HANDLE thread = CreateThread(nullptr, 0, Worker::Run, &worker, CREATE_SUSPENDED, &worker.id);
    ASSERT_TRUE(thread);
    EXPECT_EQ(WaitForSingleObject(worker.began, 5), WAIT_TIMEOUT);

    EXPECT_EQ(ResumeThread(thread), 1u);
    EXPECT_EQ(WaitForSingleObject(worker.began, INFINITE), WAIT_OBJECT_0);
    EXPECT_EQ(worker.steps, 1);
    EXPECT_EQ(WaitForSingleObject(thread, 5), WAIT_TIMEOUT);

    while (ResumeThread(thread) == 0) Sleep(0);
    EXPECT_EQ(WaitForSingleObject(thread, INFINITE), WAIT_OBJECT_0);
    EXPECT_EQ(worker.steps, 2);
    EXPECT_TRUE(CloseHandle(thread));
    EXPECT_TRUE(CloseHandle(worker.began));
}

TEST(Threads, AnEventWithoutManualResetLetsOneWaiterThrough) {
    const HANDLE event = CreateEventA(nullptr, false, true, nullptr);
    EXPECT_EQ(WaitForSingleObject(event, 0), WAIT_OBJECT_0);
    EXPECT_EQ(WaitForSingleObject(event, 0), WAIT_TIMEOUT);
    CloseHandle(event);
}

}  // namespace
