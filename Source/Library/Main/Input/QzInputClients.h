#pragma once

// Calls upward: what Input asks of the window beyond QzWindowSystem.h.
namespace qz {

bool IsClosingForDisplayChange();  // the library itself has asked the window to close

}  // namespace qz
