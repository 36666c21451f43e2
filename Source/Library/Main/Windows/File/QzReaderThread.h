#pragma once

#include "QzStream.h"

namespace qz {

// Wraps the file in a stream with a thread of its own, which reads ahead or asynchronously, as the flags say. Null,
// with the reason in the log, when there is no memory for the cache or no thread.
std::unique_ptr<DataStream> ReadOnThread(std::unique_ptr<DataStream> file, OpenFlags flags);

}  // namespace qz
