#include "QzASyncLoad.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <climits>
#include <condition_variable>
#include <deque>
#include <map>
#include <mutex>
#include <utility>

#include "QzHandle.h"
#include "QzLog.h"
#include "QzSystem.h"
#include "QzThread.h"

namespace qz {

namespace {

constexpr size_t maximumJobs = 32768;
constexpr int loaderThreads = 32;
constexpr int noHandle = -1;

struct AsyncLoadJob {
    enum class State { Added, Waiting, Running };

    int number;
    int handle;
    std::function<int()> load;
    int timeAdded;
    State state = State::Added;
};

struct MainThreadRequest {
    std::function<int()> call;
    int result = 0;
    bool served = false;
};

std::atomic<uint32_t> mainThread = 0;  // 0 until the loader is set up
int (*pump)() = nullptr;
thread_local bool isLoaderThread = false;
thread_local bool servingRequest = false;
std::atomic<bool> useAsyncLoad = false;

// Guards what follows. Loads and requests run without it, and nobody touches a handle who holds it.
std::mutex loadLock;
// Never destroyed: when the process ends without the library's end, threads still wait for them and load.
auto& loadsChanged = *new std::condition_variable;     // there is a load, or room to run one more
auto& urgentChanged = *new std::condition_variable;    // there is an urgent load
auto& requestsChanged = *new std::condition_variable;  // the main thread has served a request
auto& jobs = *new std::map<int, AsyncLoadJob>;         // by number
int64_t jobsAdded = 0;                                 // its low 31 bits are the next job's number
int activeLoads = 0;                                   // those that run but don't wait for the main thread
int loadLimit = 0;                                     // 0 until it is set
auto& urgentJobs = *new std::deque<AsyncLoadJob*>;     // what the main thread waits for
auto& requests = *new std::deque<MainThreadRequest*>;
std::array<LibThread, loaderThreads + 1> threads;  // the last one is there for urgent loads
int runningThreads = 0;
bool ending = false;

AsyncLoadJob* FindJob(int number) {
    const auto found = jobs.find(number);
    return found == jobs.end() ? nullptr : &found->second;
}

void RemoveJob(const AsyncLoadJob& job) { jobs.erase(jobs.find(job.number)); }

// The load that has waited longest; of several that were added in the same millisecond, the last.
AsyncLoadJob* FindNextJob() {
    AsyncLoadJob* next = nullptr;
    for (auto& [number, job] : jobs) {
        if (job.state != AsyncLoadJob::State::Waiting) continue;
        if (next && job.timeAdded != next->timeAdded) break;
        next = &job;
    }
    return next;
}

void FinishLoad(int handle, int result) {
    if (handle == noHandle) return;
    HandleHeader* record = FindHandleRecord(handle);
    if (record) record->loadResult = result;
    // The main thread looks at records without a lock, so no other thread may delete one.
    if (record && record->deleteRequested && isLoaderThread) {
        RequestMainThreadCall([handle] { return DecHandleAsyncCount(handle); });
    } else {
        DecHandleAsyncCount(handle);
    }
}

void RunJob(std::unique_lock<std::mutex>& lock, AsyncLoadJob& job) {
    job.state = AsyncLoadJob::State::Running;
    ++activeLoads;
    lock.unlock();
    FinishLoad(job.handle, job.load());
    lock.lock();
    --activeLoads;
    RemoveJob(job);
}

int RunLoads(LibThread&, void*) {
    isLoaderThread = true;
    std::unique_lock lock(loadLock);
    while (!ending) {
        if (AsyncLoadJob* job = activeLoads < loadLimit ? FindNextJob() : nullptr) {
            RunJob(lock, *job);
        } else {
            loadsChanged.wait(lock);
        }
    }
    --runningThreads;
    return 0;
}

int RunUrgentLoads(LibThread&, void*) {
    isLoaderThread = true;
    std::unique_lock lock(loadLock);
    while (!ending) {
        if (urgentJobs.empty()) {
            urgentChanged.wait(lock);
            continue;
        }
        AsyncLoadJob* job = urgentJobs.front();
        urgentJobs.pop_front();
        RunJob(lock, *job);
        loadsChanged.notify_one();
    }
    --runningThreads;
    return 0;
}

}  // namespace

int SetupAsyncLoad(uint32_t mainThreadId, int (*pumpMessages)()) {
    if (mainThread != 0) return -1;
    AddLogTextUtf16(u"非同期読み込み処理の初期化...");
    pump = pumpMessages;
    mainThread = mainThreadId;
    AddLogTextUtf16(u"成功\n");
    return 0;
}

int StartAsyncLoadThreads(int processors) {
    SetAsyncLoadThreadCount(loadLimit != 0 ? loadLimit : processors - 1);
    for (LibThread& thread : threads) {
        const bool urgent = &thread == &threads.back();
        if (StartLibThread(thread, urgent ? RunUrgentLoads : RunLoads, nullptr) < 0) {
            StopAsyncLoadThreads();
            return -1;
        }
        {
            const std::lock_guard guard(loadLock);
            ++runningThreads;
        }
        ResumeLibThread(thread);
    }
    // A thread takes its priority only once the system runs it. All of them are on their way there by now.
    for (int i = 0; i < loaderThreads; ++i) SetLibThreadPriority(threads[i], LibThreadPriority::BelowNormal);
    return 0;
}

int StopAsyncLoadThreads() {
    std::unique_lock lock(loadLock);
    ending = true;
    loadsChanged.notify_all();
    urgentChanged.notify_all();
    while (runningThreads > 0) {
        lock.unlock();
        ServeMainThreadRequests();
        SleepLibThread(1);
        lock.lock();
    }
    ending = false;
    for (LibThread& thread : threads) {
        if (IsLibThreadValid(thread)) CloseLibThread(thread);
    }
    urgentJobs.clear();
    while (!jobs.empty()) {
        const int handle = jobs.begin()->second.handle;
        jobs.erase(jobs.begin());
        lock.unlock();
        FinishLoad(handle, -1);
        lock.lock();
    }
    return 0;
}

int TerminateAsyncLoad() {
    if (mainThread == 0) return -1;
    mainThread = 0;
    return 0;
}

int SetAsyncLoadThreadCount(int count) {
    const std::lock_guard guard(loadLock);
    loadLimit = mainThread != 0 ? std::clamp(count, 1, loaderThreads) : count;
    loadsChanged.notify_all();
    return 0;
}

int AddAsyncLoadJob(int handle, std::function<int()> load) {
    int number;
    {
        const std::lock_guard guard(loadLock);
        if (jobs.size() == maximumJobs) {
            return AddErrorLogTextUtf16(u"非同期読み込みデータの数が許容量を越えました終了します\n");
        }
        number = static_cast<int>(jobsAdded++ & INT_MAX);
        jobs[number] = {
            .number = number, .handle = handle, .load = std::move(load), .timeAdded = GetMillisecondCount()};
    }
    // The handle must count the load before a thread may finish it.
    const bool counted = IncHandleAsyncCount(handle, number) == 0;
    const std::lock_guard guard(loadLock);
    AsyncLoadJob* job = FindJob(number);
    if (!job) return -1;  // the loader has stopped just now
    if (!counted) {
        RemoveJob(*job);
        return -1;
    }
    job->state = AsyncLoadJob::State::Waiting;
    loadsChanged.notify_one();
    return number;
}

int AddAsyncWork(std::function<void()> work) {
    const std::lock_guard guard(loadLock);
    if (runningThreads == 0 || jobs.size() == maximumJobs) return -1;
    const int number = static_cast<int>(jobsAdded++ & INT_MAX);
    jobs[number] = {.number = number,
                    .handle = noHandle,
                    .load = [work = std::move(work)] { return work(), 0; },
                    .timeAdded = GetMillisecondCount(),
                    .state = AsyncLoadJob::State::Waiting};
    loadsChanged.notify_one();
    return number;
}

int RemoveAsyncLoadJob(int number) {
    const std::lock_guard guard(loadLock);
    const AsyncLoadJob* job = FindJob(number);
    if (!job) return -1;
    if (job->state != AsyncLoadJob::State::Waiting) return -2;
    RemoveJob(*job);
    return 0;
}

int FinishAsyncLoadJobNow(int number) {
    if (!IsMainThread() || number < 0) return -1;
    std::unique_lock lock(loadLock);
    if (number >= jobsAdded) return -1;
    AsyncLoadJob* job = FindJob(number);
    const bool startsNow = job && job->state == AsyncLoadJob::State::Waiting;
    if (startsNow) {
        job->state = AsyncLoadJob::State::Running;
        urgentJobs.push_back(job);
        urgentChanged.notify_one();
    }
    bool pumps = startsNow;  // until the window closes
    while (FindJob(number)) {
        lock.unlock();
        pumps = pumps && pump() == 0;
        ServeMainThreadRequests();
        SleepLibThread(1);
        lock.lock();
    }
    return 0;
}

int GetAsyncLoadJobCount() {
    const std::lock_guard guard(loadLock);
    return static_cast<int>(jobs.size());
}

void WaitForAllAsyncLoads() {
    while (GetAsyncLoadJobCount() > 0 && !IsInsideAsyncLoad()) {
        ServeMainThreadRequests();
        SleepLibThread(1);
    }
}

int RequestMainThreadCall(std::function<int()> call) {
    if (!isLoaderThread) {
        return AddErrorLogTextUtf16(u"非同期読み込みスレッド以外からメインスレッドへの処理依頼が行われました\n");
    }
    MainThreadRequest request{std::move(call)};
    std::unique_lock lock(loadLock);
    requests.push_back(&request);
    // While this load waits, another one may run.
    --activeLoads;
    loadsChanged.notify_one();
    requestsChanged.wait(lock, [&] { return request.served; });
    ++activeLoads;
    return request.result;
}

int ServeMainThreadRequests() {
    if (!IsMainThread()) return -1;
    constexpr int longestMilliseconds = 2;
    const int start = GetMillisecondCount();
    std::unique_lock lock(loadLock);
    while (!requests.empty() && MillisecondsBetween(start, GetMillisecondCount()) <= longestMilliseconds) {
        MainThreadRequest* request = requests.front();
        requests.pop_front();
        lock.unlock();
        const bool wasServing = std::exchange(servingRequest, true);
        const int result = request->call();
        servingRequest = wasServing;
        lock.lock();
        request->result = result;
        request->served = true;
        requestsChanged.notify_all();
    }
    return 0;
}

bool IsMainThread() { return mainThread != 0 && mainThread == GetCurrentLibThreadId(); }
bool IsInsideAsyncLoad() { return isLoaderThread || servingRequest; }

int SetUseAsyncLoadFlag(bool use) {
    useAsyncLoad = use;
    return 0;
}

bool GetUseAsyncLoadFlag() { return useAsyncLoad; }

}  // namespace qz
