#pragma once

#include <cstdint>
#include <functional>

// Loads that run beside the game, on loader threads. A handle counts its loads as pending until they have run; using it
// earlier waits for them. A load hands work that only the main thread may do to RequestMainThreadCall.
//
// The threads start and stop with the main window. Loaders queue their loads only while GetUseAsyncLoadFlag says so.
namespace qz {

// `pumpMessages` keeps the window alive while the main thread waits for a load; it gives 0 while there is a window.
// 0, or -1 when it is set up already.
int SetupAsyncLoad(uint32_t mainThreadId, int (*pumpMessages)());
int StartAsyncLoadThreads(int processors);  // 0, or -1 when a thread can't be made
int StopAsyncLoadThreads();                 // 0 when every thread has ended; loads that didn't begin have failed
int TerminateAsyncLoad();                   // 0, or -1 when it isn't set up

// How many loads may run at once: 1 to 32; one less than there are processors when nobody sets it.
int SetAsyncLoadThreadCount(int count);

// Queues a load of this handle. It runs on a loader thread, and its result becomes the handle's `loadResult`. Gives the
// job's number, or -1 when the handle is not valid or too many loads wait.
int AddAsyncLoadJob(int handle, std::function<int()> load);

// Queues work that belongs to no handle. -1 when no threads run or too many loads wait.
int AddAsyncWork(std::function<void()> work);

// Takes a job out of the queue. 0, -1 when there is no such job, -2 when it runs already.
int RemoveAsyncLoadJob(int job);

// Waits on the main thread until the job has run, and starts it if it is still queued. 0, also for a job that finished
// long ago; -1 for a number that no job ever had. Messages are pumped meanwhile only when this call started the job.
int FinishAsyncLoadJobNow(int job);
int GetAsyncLoadJobCount();
void WaitForAllAsyncLoads();  // for the main thread; inside a load it does nothing

// For a load: runs the call on the main thread and gives its result. -1 on any other thread.
int RequestMainThreadCall(std::function<int()> call);

// Runs the calls that loads have asked for, for up to 2 ms. 0, or -1 on any other than the main thread.
int ServeMainThreadRequests();
bool IsMainThread();
bool IsInsideAsyncLoad();  // on a loader thread, or in a call that the main thread runs for one

}  // namespace qz
