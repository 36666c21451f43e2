#pragma once

#include "QzStream.h"

namespace qz {

inline constexpr int mostOpenStreams = 32768;

// The same stream, counted as open for as long as it lives. Null for null, and with a line in the log when too many
// are open or memory runs out.
std::unique_ptr<DataStream> CountOpenStream(std::unique_ptr<DataStream> stream);

}  // namespace qz
