#pragma once

namespace qz {

// The window start measures which of the system's clocks is the finer one, logs it, and the library uses that one from
// then on. 0.
int ChooseClock();

}  // namespace qz
