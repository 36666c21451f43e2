#pragma once

#include <algorithm>
#include <array>
#include <string_view>

#include "QzByteReader.h"
#include "QzSoundSource.h"

// The chunks of a WAVE file, for the readers of its plain and its compressed samples.
namespace qz {

inline constexpr int chunkHeaderSize = 8;
inline constexpr int firstChunk = 12;

struct Chunk {
    int64_t body = 0;
    int64_t size = 0;  // as far as the file goes

    int64_t Next() const { return body + size + size % 2; }
};

class ChunkReader {
public:
    explicit ChunkReader(DataStream& source) : source_(source), fileSize_(MeasureSoundSource(source)) {}

    template <size_t Size>
    std::optional<std::array<uint8_t, Size>> ReadAt(int64_t position) {
        std::array<uint8_t, Size> bytes;
        source_.Seek(position, SeekOrigin::Start);
        return source_.Read(bytes.data(), 1, Size) == Size ? std::optional(bytes) : std::nullopt;
    }

    // The start of a chunk's body; nothing when it is shorter.
    template <size_t Size>
    std::optional<std::array<uint8_t, Size>> ReadBody(const std::optional<Chunk>& chunk) {
        return chunk && chunk->size >= int64_t{Size} ? ReadAt<Size>(chunk->body) : std::nullopt;
    }

    bool HasTag(int64_t position, std::string_view tag) {
        const auto bytes = ReadAt<4>(position);
        return bytes && std::ranges::equal(*bytes, tag);
    }

    // The first chunk of this name whose header lies from `position` on and before `limit`.
    std::optional<Chunk> Find(std::string_view name, int64_t position, int64_t limit = INT64_MAX) {
        while (position < limit) {
            const auto header = ReadAt<chunkHeaderSize>(position);
            if (!header) break;
            const std::string_view found(reinterpret_cast<const char*>(header->data()), 4);
            const uint64_t size = found == "data" && longDataSize ? *longDataSize : LoadNumber<uint32_t>(&(*header)[4]);
            const int64_t body = position + chunkHeaderSize;
            const Chunk chunk{body, static_cast<int64_t>(std::min<uint64_t>(size, fileSize_ - body))};
            if (found == name) return chunk;
            position = chunk.Next();
        }
        return std::nullopt;
    }

    std::optional<uint64_t> longDataSize;  // RF64 keeps the size of "data" in a chunk of its own

private:
    DataStream& source_;
    const int64_t fileSize_;
};

}  // namespace qz
