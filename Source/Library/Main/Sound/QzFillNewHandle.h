#pragma once

#include "QzASyncLoad.h"
#include "QzHandle.h"

namespace qz {

// Runs `fill` on a new record, at once or on a loader thread, and gives the handle. A failure deletes the handle, and
// gives -1 unless it happens later on that thread. A null record, one that couldn't be made, gives -1.
template <class Record, class Fill>
int FillNewHandle(Record* record, bool asynchronous, const Fill& fill) {
    if (!record) return -1;
    const int handle = record->handle;
    const auto job = [record, fill] {
        const int result = fill(*record);
        record->deleteRequested = result < 0;
        return result;
    };
    if ((asynchronous ? AddAsyncLoadJob(handle, job) : fill(*record)) >= 0) return handle;
    ReleaseHandle(handle);
    return -1;
}

}  // namespace qz
