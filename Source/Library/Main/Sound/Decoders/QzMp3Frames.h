#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "QzStreamFunctions.h"

// Finds the frames of MPEG audio in a file, without decoding them.
namespace qz {

struct Mp3Frame {
    int channels = 0;
    int rate = 0;
    int bitRate = 0;  // kilobits a second
    bool isPadded = false;
    int size = 0;  // with the header; 0 in a file of free format
    int samples = 0;
};

// Nothing without the sync bits, and when a field has a reserved value.
std::optional<Mp3Frame> ParseMp3FrameHeader(std::span<const uint8_t, 4> header);

// Whether two frames, one right after the other, follow the file's ID3v2 tag, or begin it. It reads only their headers.
bool BeginsWithMp3Frames(DataStream& file);

// Where a frame begins, in the compressed data and in the sound.
struct FrameStart {
    int64_t offset = 0;
    int64_t sample = 0;
};

struct Mp3Frames {
    Mp3Frame first;
    std::vector<uint8_t> data;  // the whole frames, without the tags and whatever else stood between them
    std::vector<FrameStart> starts;
    int64_t samples = 0;
};

// From the first frame of the highest rate on. Nothing for another kind of file, for a header that can't be read, and
// when the channels or the rate change later.
std::optional<Mp3Frames> ScanMp3Frames(std::span<const uint8_t> file);

}  // namespace qz
