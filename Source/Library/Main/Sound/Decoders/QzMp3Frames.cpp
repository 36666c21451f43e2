/*
 * Recognises MPEG audio by its frame headers and gathers the frames into one run without gaps,
 * noting where each begins. BeginsWithMp3Frames is the quick test on a stream. ScanMp3Frames takes
 * a whole file in memory: it cuts off the tags, lets FindFrames walk from header to header, has
 * AreRealFrames judge the finds, and copies them out. Both rest on ParseMp3FrameHeader, whose
 * frame size tells where the next header should stand.
 */
#include "QzMp3Frames.h"

#include <algorithm>
#include <array>
#include <string_view>

namespace qz {

namespace {

constexpr size_t headerSize = 4, tagHeaderSize = 10;

// The rows are layers 1 to 3, the columns the header's four-bit index. Index 15 has no column, so
// it must be refused before the lookup.
constexpr int mpeg1BitRates[3][15] = {
    {0, 32, 64, 96, 128, 160, 192, 224, 256, 288, 320, 352, 384, 416, 448},
    {0, 32, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 384},
    {0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320},
};
constexpr int laterBitRates[2][15] = {
    {0, 32, 48, 56, 64, 80, 96, 112, 128, 144, 160, 176, 192, 224, 256},
    {0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160},
};

bool IsSync(const uint8_t* bytes) { return bytes[0] == 0xFF && bytes[1] >= 0xE0; }

bool StartsWith(std::span<const uint8_t> bytes, std::string_view text) {
    return bytes.size() >= text.size() && std::ranges::equal(bytes.first(text.size()), text);
}

// Of the ID3v2 tag that the bytes begin with; 0 without one.
size_t FirstTagSize(std::span<const uint8_t> file) {
    constexpr int versionWithFooter = 4, footerFlag = 0x10;
    if (file.size() < tagHeaderSize || !StartsWith(file, "ID3")) return 0;
    size_t size = 0;
    // The bytes 0, 0, 2, 1 make 2 * 128 + 1 = 257; with its header the tag then takes up 267
    // bytes, and with a footer 277.
    for (const uint8_t sevenBits : file.subspan(6, 4)) size = size * 128 + sevenBits;
    const bool hasFooter = file[3] == versionWithFooter && (file[5] & footerFlag);
    return size + tagHeaderSize * (hasFooter ? 2 : 1);
}

// What lies between an ID3v2 tag at the start and an ID3v1 tag at the end.
std::span<const uint8_t> WithoutTags(std::span<const uint8_t> file) {
    constexpr size_t lastTagSize = 128;
    if (file.size() > lastTagSize && StartsWith(file.last(lastTagSize), "TAG")) {
        file = file.first(file.size() - lastTagSize);
    }
    // The tag's size is read from the file and may exceed it; the bound then leaves an empty span.
    return file.subspan(std::min(FirstTagSize(file), file.size()));
}

struct FoundFrame {
    Mp3Frame frame;
    size_t position;

    size_t End() const { return position + frame.size; }
};

// Empty when a header can't be read. A last frame that is cut off is left out.
std::vector<FoundFrame> FindFrames(std::span<const uint8_t> data) {
    std::vector<FoundFrame> found;
    for (size_t at = 0; at + headerSize <= data.size();) {
        if (!IsSync(&data[at])) {
            ++at;
            continue;
        }
        const auto frame = ParseMp3FrameHeader(data.subspan(at).first<headerSize>());
        // Without a size the next frame can't be placed, so one such header gives up the whole
        // file.
        if (!frame || frame->size == 0) return {};
        if (at + frame->size <= data.size()) found.push_back({*frame, at});
        at += frame->size;
    }
    return found;
}

// Any small file may hold a few bytes that look like a header. Real frames mostly begin where the one before ends.
bool AreRealFrames(std::span<const FoundFrame> frames) {
    size_t joined = 0, end = 0;
    for (const FoundFrame& found : frames) {
        // As `end` starts at 0, a frame at the very start counts as joined. Frames of 417 bytes at
        // 0, 417 and 900 give 2 of 3, which is enough; a lone frame further on gives 0 of 1.
        if (found.position == end) ++joined;
        end = found.End();
    }
    return joined > 0 && 2 * joined >= frames.size();
}

}  // namespace

std::optional<Mp3Frame> ParseMp3FrameHeader(std::span<const uint8_t, 4> header) {
    constexpr int mpeg1 = 3, mpeg2 = 2, noVersion = 1, singleChannel = 3;
    constexpr int mpeg1Rates[] = {44100, 48000, 32000};
    const int version = header[1] >> 3 & 3;
    const int layer = 4 - (header[1] >> 1 & 3);
    const int bitRateIndex = header[2] >> 4;
    const int rateIndex = header[2] >> 2 & 3;
    if (!IsSync(header.data()) || version == noVersion || layer == 4 || bitRateIndex == 15 || rateIndex == 3) {
        return std::nullopt;
    }
    Mp3Frame frame{
        .channels = header[3] >> 6 == singleChannel ? 1 : 2,
        .rate = mpeg1Rates[rateIndex] / (version == mpeg1   ? 1
                                         : version == mpeg2 ? 2
                                                            : 4),
        .bitRate = version == mpeg1 ? mpeg1BitRates[layer - 1][bitRateIndex] : laterBitRates[layer > 1][bitRateIndex],
        .isPadded = (header[2] & 2) != 0,
        .samples = layer == 1                       ? 384
                   : layer == 2 || version == mpeg1 ? 1152
                                                    : 576,
    };
    // Layer 1 counts in slots of four bytes, the others in single bytes. For 128 kilobits, 44100
    // Hz and 1152 samples, 128000 * 144 / 44100 gives 417, or 418 with padding. Bit rate index 0
    // gives no slots, and the size stays 0.
    const int slotSize = layer == 1 ? 4 : 1;
    const int slots = frame.bitRate * 1000 * (frame.samples / 8 / slotSize) / frame.rate;
    if (slots > 0) frame.size = (slots + frame.isPadded) * slotSize;
    return frame;
}

bool BeginsWithMp3Frames(DataStream& file) {
    const auto bytesAt = [&](size_t place) {
        // The zeros stay where the file ends early, so a header past the end has no sync and gives
        // size 0.
        std::array<uint8_t, tagHeaderSize> bytes{};
        file.Seek(static_cast<int64_t>(place), SeekOrigin::Start);
        file.Read(bytes.data(), 1, bytes.size());
        return bytes;
    };
    const auto frameSizeAt = [&](size_t place) {
        const auto bytes = bytesAt(place);
        return ParseMp3FrameHeader(std::span(bytes).first<headerSize>()).value_or(Mp3Frame{}).size;
    };
    const size_t start = FirstTagSize(bytesAt(0));
    const int size = frameSizeAt(start);
    return size > 0 && frameSizeAt(start + size) > 0;
}

std::optional<Mp3Frames> ScanMp3Frames(std::span<const uint8_t> file) {
    const auto data = WithoutTags(file);
    const auto frames = FindFrames(data);
    if (!AreRealFrames(frames)) return std::nullopt;
    // AreRealFrames has refused an empty list, so a maximum and a last frame exist. Among equal
    // rates the first frame wins, and a file of one rate loses nothing.
    const auto first = std::ranges::max_element(frames, {}, [](const FoundFrame& found) { return found.frame.rate; });
    Mp3Frames result{.first = first->frame};
    result.data.reserve(frames.back().End() - first->position);
    for (const auto& [frame, position] : std::span(first, frames.end())) {
        if (frame.channels != result.first.channels || frame.rate != result.first.rate) return std::nullopt;
        // Both totals must be noted before this frame is added to them.
        result.starts.push_back({std::ssize(result.data), result.samples});
        result.data.insert(result.data.end(), &data[position], &data[position] + frame.size);
        result.samples += frame.samples;
    }
    return result;
}

}  // namespace qz
