#pragma once

namespace win::testing {

// Lets go of the real desktop, unless a window is open: the next window finds the one that the environment names then.
// Not for a process that has used the graphics card, which stays with the first desktop.
void CloseDesktop();

}  // namespace win::testing
