#pragma once

#include "QzASyncLoad.h"
#include "QzHandle.h"

namespace qz {

// Has `fill` make something of a new record, at once or on a loader thread, and gives the handle. A failure deletes
// it, and gives -1 unless it comes later. The record may be null, for one that couldn't be made.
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
