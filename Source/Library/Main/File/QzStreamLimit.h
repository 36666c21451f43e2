#pragma once

#include "QzStream.h"

namespace qz {

inline constexpr int mostOpenStreams = 32768;

// Wraps the stream so that it counts as open for as long as it lives. Null for a null stream, and, with a line in the
// log, when too many are open or memory runs out.
std::unique_ptr<DataStream> CountOpenStream(std::unique_ptr<DataStream> stream);

}  // namespace qz
