#pragma once

#include <functional>
#include <span>

// How the handles of the graphics get their contents: at once, or by load jobs.
namespace qz {

using HandleLoad = std::function<int()>;  // 0, or -1 on failure

// Runs `load` once for all the handles, which are pending until then. -1 when it fails at once or can't be queued. With
// a single handle, `load` may rely on its record; of several, any may have been deleted before it runs. Inside another
// load it runs at once, because that one could not wait for it.
int LoadIntoHandles(std::span<const int> handles, bool asynchronous, HandleLoad load);
// The same; a failure deletes them.
int LoadNewHandles(std::span<const int> handles, bool asynchronous, HandleLoad load);
int LoadNewHandle(int handle, bool asynchronous, HandleLoad load);  // the same for one, and gives it

// For the part of a load that touches the back end, on whichever thread the load runs.
int RunOnMainThread(const HandleLoad& work);

}  // namespace qz
