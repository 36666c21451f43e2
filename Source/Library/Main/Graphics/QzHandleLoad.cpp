#include "QzHandleLoad.h"

#include <algorithm>
#include <memory>
#include <mutex>
#include <optional>
#include <utility>

#include "QzASyncLoad.h"
#include "QzHandle.h"
#include "QzSystem.h"

namespace qz {

namespace {

// Each handle has a job of its own, so that it can be hurried or given up alone. The first that runs does the work.
class SharedLoad {
public:
    explicit SharedLoad(HandleLoad load) : load_(std::move(load)) {}

    int Run() {
        const std::lock_guard guard(lock_);
        if (!result_) result_ = load_();
        return *result_;
    }

private:
    std::mutex lock_;
    const HandleLoad load_;
    std::optional<int> result_;
};

int Load(std::span<const int> handles, bool asynchronous, bool areNew, HandleLoad load) {
    if (!asynchronous || IsInsideAsyncLoad()) return load() < 0 ? -1 : 0;
    const auto shared = std::make_shared<SharedLoad>(std::move(load));
    for (const int handle : handles) {
        const auto job = [=] {
            const int result = shared->Run();
            if (result < 0 && areNew) FindHandleRecord(handle)->deleteRequested = true;
            return result;
        };
        if (AddAsyncLoadJob(handle, job) < 0) return -1;
    }
    return 0;
}

}  // namespace

int LoadIntoHandles(std::span<const int> handles, bool asynchronous, HandleLoad load) {
    const auto isIdle = [](int handle) { return IsHandleAsyncLoading(handle) == 0; };
    return std::ranges::all_of(handles, isIdle) ? Load(handles, asynchronous, false, std::move(load)) : -1;
}

int LoadNewHandles(std::span<const int> handles, bool asynchronous, HandleLoad load) {
    const bool allMade = std::ranges::all_of(handles, [](int handle) { return handle >= 0; });
    if (allMade && Load(handles, asynchronous, true, std::move(load)) == 0) return 0;
    for (const int handle : handles) {
        if (handle >= 0) ReleaseHandle(handle);
    }
    return -1;
}

int LoadNewHandle(int handle, bool asynchronous, HandleLoad load) {
    return LoadNewHandles({&handle, 1}, asynchronous, std::move(load)) < 0 ? -1 : handle;
}

int RunOnMainThread(const HandleLoad& work) {
    return IsInsideAsyncLoad() && !IsMainThread() ? RequestMainThreadCall(work) : work();
}

}  // namespace qz
