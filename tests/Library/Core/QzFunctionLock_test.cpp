/*
 * Checks that a lock admits waiting threads in order of arrival and that its owner can enter it
 * again. The test holds the lock while Visitors sends named threads to it one by one. Once the
 * test has left as often as it entered, the collected names show the order.
 */
#include "QzFunctionLock.h"

#include <gtest/gtest.h>

#include <atomic>
#include <fstream>
#include <string>
#include <thread>
#include <vector>

#include "QzThread.h"

namespace {

using namespace qz;

// Threads that enter the lock and note their name.
class Visitors {
public:
    ~Visitors() {
        for (std::thread& thread : threads_) thread.join();
    }

    // Returns when the thread waits for the lock.
    void Send(char name) {
        std::atomic<uint32_t> id = 0;
        threads_.emplace_back([this, name, &id] {
            id = GetCurrentLibThreadId();
            const FunctionLockGuard outer;
            const FunctionLockGuard inner;
            order += name;
        });
        while (id == 0 || !Sleeps(id)) SleepLibThread(1);
    }

    std::string order;  // belongs to who has the lock

private:
    static bool Sleeps(uint32_t thread) {
        std::string number, name, state;
        // The third field of the stat line is the thread's state, and S means sleeping.
        std::ifstream("/proc/self/task/" + std::to_string(thread) + "/stat") >> number >> name >> state;
        return state == "S";
    }

    std::vector<std::thread> threads_;
};

TEST(FunctionLock, ServesThreadsInTheOrderOfTheirArrival) {
    // Declared before the guard below, so that the lock is left before the destructor joins the
    // threads.
    Visitors visitors;
    EnterFunctionLock();
    EnterFunctionLock();
    for (const char name : {'A', 'B', 'C'}) visitors.Send(name);
    LeaveFunctionLock();
    SleepLibThread(20);
    EXPECT_EQ(visitors.order, "") << "left once, but entered twice";
    LeaveFunctionLock();

    const FunctionLockGuard last;
    EXPECT_EQ(visitors.order, "ABC") << "who comes later waits for all before";
}

}  // namespace
