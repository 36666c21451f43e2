#pragma once

// Keeps the library's start, its end and its message pump apart: one thread at a time runs one of them, in the order of
// arrival. The thread that has the lock may enter it again.
namespace qz {

void EnterFunctionLock();
void LeaveFunctionLock();  // by the thread that entered, once for each time

// Holds the lock for as long as it lives.
class FunctionLockGuard {
public:
    FunctionLockGuard() { EnterFunctionLock(); }
    ~FunctionLockGuard() { LeaveFunctionLock(); }
    FunctionLockGuard(const FunctionLockGuard&) = delete;
    FunctionLockGuard& operator=(const FunctionLockGuard&) = delete;
};

}  // namespace qz
