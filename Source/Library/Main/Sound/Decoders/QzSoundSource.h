#pragma once

#include "QzStream.h"

// What several decoders ask of the stream that holds their file.
namespace qz {

// Leaves the position as it was.
inline int64_t MeasureSoundSource(DataStream& source) {
    const int64_t position = source.Tell();
    source.Seek(0, SeekOrigin::End);
    const int64_t size = source.Tell();
    source.Seek(position, SeekOrigin::Start);
    return size;
}

// A stretch of the file, as far as it can be read. Empty from 2 GiB on.
inline std::vector<uint8_t> ReadSoundSource(DataStream& source, int64_t position, int64_t size) {
    if (size <= 0 || size > INT32_MAX) return {};
    std::vector<uint8_t> bytes(size);
    source.Seek(position, SeekOrigin::Start);
    bytes.resize(source.Read(bytes.data(), 1, size));
    return bytes;
}

}  // namespace qz
