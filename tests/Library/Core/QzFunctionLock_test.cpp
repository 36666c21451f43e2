#include "QzFunctionLock.h"

#include <gtest/gtest.h>

#include <chrono>
#include <string>
#include <thread>
#include <vector>

namespace {

using namespace qz;

void GiveTimeToArrive() { std::this_thread::sleep_for(std::chrono::milliseconds(20)); }

TEST(FunctionLock, ServesThreadsInTheOrderOfTheirArrival) {
    std::string order;
    const auto enter = [&](char name) {
        const FunctionLockGuard outer;
        const FunctionLockGuard inner;
        order += name;
        GiveTimeToArrive();
    };
    std::vector<std::thread> threads;
    {
        const FunctionLockGuard outer;
        {
            const FunctionLockGuard inner;
            for (const char name : {'A', 'B', 'C'}) {
                threads.emplace_back(enter, name);
                GiveTimeToArrive();
            }
        }
        GiveTimeToArrive();
        EXPECT_EQ(order, "") << "left once, but entered twice";
    }
    GiveTimeToArrive();
    threads.emplace_back(enter, 'D');  // while B and C still wait
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(order, "ABCD");
}

}  // namespace
