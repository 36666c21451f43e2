#pragma once

#include <atomic>

// How the functions of this layer learn that a test wants a call to fail.
namespace win {

extern std::atomic<bool> failuresPlanned;
bool TakePlannedFailure(const char* function);

inline bool MustFail(const char* function) {
    return failuresPlanned.load(std::memory_order_relaxed) && TakePlannedFailure(function);
}

}  // namespace win
