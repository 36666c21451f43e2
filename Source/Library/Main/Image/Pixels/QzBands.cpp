#include "QzBands.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <exception>
#include <mutex>
#include <system_error>
#include <thread>
#include <utility>
#include <vector>

namespace qz {

namespace {

constexpr unsigned mostProcessors = 4;
constexpr int64_t smallestBand = 1 << 18;  // pixels: for fewer, handing them to a thread costs what it saves

struct Job {
    const std::function<void(int)>* work = nullptr;
    int bands = 0, begun = 0, running = 0;
    std::exception_ptr failure{};  // of a band; those that haven't begun are left out then
};

std::atomic<int> threadCount = static_cast<int>(std::clamp(std::thread::hardware_concurrency(), 1u, mostProcessors));
// The first is held by the thread whose image is worked on, the second by whoever looks at the job.
std::mutex callerLock, jobLock;
bool ending = false;
// Never destroyed: when the process ends without the library's end, threads still wait for them.
auto& job = *new Job;
auto& helpers = *new std::vector<std::thread>;
auto& jobChanged = *new std::condition_variable;
auto& bandsDone = *new std::condition_variable;

void TakeBands(std::unique_lock<std::mutex>& lock) {
    while (job.begun < job.bands) {
        const auto& work = *job.work;
        const int band = job.begun++;
        ++job.running;
        lock.unlock();
        std::exception_ptr failure;
        try {
            work(band);
        } catch (...) {
            failure = std::current_exception();
        }
        lock.lock();
        --job.running;
        if (failure) {
            job.failure = failure;
            job.begun = job.bands;
        }
    }
}

void Help() {
    std::unique_lock lock(jobLock);
    while (!ending) {
        TakeBands(lock);
        if (job.running == 0) bandsDone.notify_one();
        jobChanged.wait(lock, [] { return ending || job.begun < job.bands; });
    }
}

void StartHelpers() {
    try {
        while (static_cast<int>(helpers.size()) < threadCount - 1) helpers.emplace_back(Help);
    } catch (const std::system_error&) {
        threadCount = static_cast<int>(helpers.size()) + 1;  // the system refuses more
    }
}

}  // namespace

int CountBands(int64_t pixels) { return static_cast<int>(std::clamp<int64_t>(pixels / smallestBand, 1, threadCount)); }

void WorkOnBands(int bands, const std::function<void(int)>& work) {
    std::unique_lock caller(callerLock, std::defer_lock);
    if (bands < 2 || !caller.try_lock()) {
        for (int band = 0; band < bands; ++band) work(band);
        return;
    }
    StartHelpers();
    std::unique_lock lock(jobLock);
    job = {.work = &work, .bands = bands};
    jobChanged.notify_all();
    TakeBands(lock);
    bandsDone.wait(lock, [] { return job.running == 0; });
    if (const auto failure = std::exchange(job.failure, nullptr)) std::rethrow_exception(failure);
}

int SetBandThreadCount(int count) {
    StopBandThreads();
    return threadCount.exchange(count);
}

void StopBandThreads() {
    const std::lock_guard caller(callerLock);
    {
        const std::lock_guard guard(jobLock);
        ending = true;
    }
    jobChanged.notify_all();
    for (std::thread& helper : helpers) helper.join();
    helpers.clear();
    ending = false;
}

}  // namespace qz
