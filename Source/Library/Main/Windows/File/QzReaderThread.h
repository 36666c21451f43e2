#pragma once

#include "QzStream.h"

namespace qz {

// The file behind a thread of its own, which reads ahead or while the caller goes on, as the flags say. Null, with the
// reason in the log, when there is no memory for the cache or no thread.
std::unique_ptr<DataStream> ReadOnThread(std::unique_ptr<DataStream> file, OpenFlags flags);

}  // namespace qz
