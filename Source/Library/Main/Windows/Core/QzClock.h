#pragma once

#include <cstdint>

namespace qz {

// The clock behind GetPerfCounterValue: the performance counter, or else the multimedia timer, which counts
// milliseconds.
struct Clock {
    uint64_t frequency = 1000;
    bool isCounter = false;
};
Clock FindClock();
const Clock& UsedClock();  // found on first use
void UseClock(const Clock& clock);

// The window start measures which of the two is the finer one and logs it; that one is used from then on. 0.
int ChooseClock();

}  // namespace qz
