#include "QzWaveFile.h"

#include <algorithm>
#include <cmath>
#include <string_view>

#include "QzWaveChunks.h"

namespace qz {

namespace {

constexpr int integerTag = 1;
constexpr int floatTag = 3;

struct WaveFile {
    PcmFormat stored;
    bool isFloat = false;
    Chunk data;
    std::optional<LoopArea> loop;
};

// The bits and the bytes a second that the file names are often wrong, so both follow from the size of a frame.
bool ReadFormat(std::span<const uint8_t> body, WaveFile& file) {
    ByteReader reader(body);
    const int tag = reader.U16();
    const int channels = reader.U16();
    const int rate = reader.I32();
    reader.Skip(4);
    const int blockAlign = reader.U16();
    if (channels == 0 || blockAlign % channels != 0) return false;
    file.stored = {.channels = channels, .rate = rate, .bits = blockAlign / channels * 8};
    file.isFloat = tag == floatTag;
    return file.stored.IsPlayable() && (tag == integerTag || (file.isFloat && file.stored.bits == 32));
}

std::optional<LoopArea> ReadLoop(ChunkReader& chunks, const Chunk& data) {
    constexpr int sizeWithOneLoop = 60, startOffset = 44, endOffset = 48;
    auto sampler = chunks.Find("smpl", data.Next());
    if (!sampler) sampler = chunks.Find("smpl", firstChunk, data.body);
    const auto body = chunks.ReadBody<sizeWithOneLoop>(sampler);
    if (!body) return std::nullopt;
    return LoopArea{LoadNumber<uint32_t>(&(*body)[startOffset]), LoadNumber<uint32_t>(&(*body)[endOffset])};
}

std::optional<WaveFile> ReadWaveHeader(DataStream& source) {
    ChunkReader chunks(source);
    const bool isLong = chunks.HasTag(0, "RF64");
    if (!(isLong || chunks.HasTag(0, "RIFF")) || !chunks.HasTag(8, "WAVE")) return std::nullopt;
    if (isLong) {
        const auto sizes = chunks.ReadBody<16>(chunks.Find("ds64", firstChunk));
        if (!sizes) return std::nullopt;
        chunks.longDataSize = LoadNumber<uint64_t>(&(*sizes)[8]);
    }
    WaveFile file;
    const auto formatChunk = chunks.Find("fmt ", firstChunk);
    const auto format = chunks.ReadBody<16>(formatChunk);
    if (!format || !ReadFormat(*format, file)) return std::nullopt;
    const auto data = chunks.Find("data", formatChunk->Next());
    if (!data) return std::nullopt;
    file.data = *data;
    file.loop = ReadLoop(chunks, *data);
    return file;
}

class WaveDecoder : public SoundDecoder {
public:
    WaveDecoder(DataStream& source, const WaveFile& file)
        : source_(source),
          file_(file),
          frames_(file.data.size / file.stored.BlockAlign()),
          piece_(std::min(frames_, framesPerStep) * file.stored.BlockAlign()) {
        WaveDecoder::Seek(0);
    }

    PcmFormat Format() const override {
        return {file_.stored.channels, file_.stored.rate, file_.isFloat ? 16 : file_.stored.bits};
    }
    int64_t PcmSize() const override { return frames_ * Format().BlockAlign(); }
    std::optional<LoopArea> FileLoopArea() const override { return file_.loop; }

    std::span<const uint8_t> Step() override {
        const int blockAlign = file_.stored.BlockAlign();
        const int64_t wanted = std::min(frames_ - nextFrame_, framesPerStep);
        if (wanted == 0) return {};
        const auto frames = static_cast<int64_t>(source_.Read(piece_.data(), 1, wanted * blockAlign)) / blockAlign;
        nextFrame_ = frames < wanted ? frames_ : nextFrame_ + frames;
        const auto piece = std::span(piece_).first(frames * blockAlign);
        return file_.isFloat ? FloatsTo16Bits(piece) : piece;
    }

    int64_t Seek(int64_t sample) override {
        nextFrame_ = std::clamp<int64_t>(sample, 0, frames_);
        source_.Seek(file_.data.body + nextFrame_ * file_.stored.BlockAlign(), SeekOrigin::Start);
        return nextFrame_;
    }

private:
    static constexpr int64_t framesPerStep = 8192;

    DataStream& source_;
    const WaveFile file_;
    const int64_t frames_;
    int64_t nextFrame_ = 0;
    std::vector<uint8_t> piece_;
};

}  // namespace

std::unique_ptr<SoundDecoder> OpenWaveDecoder(DataStream& source, const SoundDecoderOptions&) {
    const auto file = ReadWaveHeader(source);
    return file ? std::make_unique<WaveDecoder>(source, *file) : nullptr;
}

std::span<uint8_t> FloatsTo16Bits(std::span<uint8_t> bytes) {
    const size_t count = bytes.size() / sizeof(float);
    for (size_t i = 0; i < count; ++i) {
        const float value = LoadNumber<float>(&bytes[i * sizeof(float)]) * 32768.0f;
        const auto sample = static_cast<int16_t>(std::isnan(value) ? 0.0f : std::clamp(value, -32768.0f, 32767.0f));
        std::memcpy(&bytes[i * sizeof sample], &sample, sizeof sample);
    }
    return bytes.first(count * sizeof(int16_t));
}

std::vector<uint8_t> BuildWaveFileHeader(const PcmFormat& format, int64_t dataSize, bool isFloat) {
    constexpr int formatSize = 18;
    constexpr int headerSize = firstChunk + 2 * chunkHeaderSize + formatSize;
    std::vector<uint8_t> image;
    const auto addText = [&](std::string_view text) { std::ranges::copy(text, std::back_inserter(image)); };
    const auto addNumber = [&](uint64_t number, int bytes) {
        for (int i = 0; i < bytes; ++i) image.push_back(static_cast<uint8_t>(number >> 8 * i));
    };
    addText("RIFF");
    addNumber(headerSize - chunkHeaderSize + dataSize, 4);
    addText("WAVEfmt ");
    addNumber(formatSize, 4);
    addNumber(isFloat ? floatTag : integerTag, 2);
    addNumber(format.channels, 2);
    addNumber(format.rate, 4);
    addNumber(format.BytesPerSecond(), 4);
    addNumber(format.BlockAlign(), 2);
    addNumber(format.bits, 2);
    addNumber(0, 2);  // no further bytes of format
    addText("data");
    addNumber(dataSize, 4);
    return image;
}

std::vector<uint8_t> BuildWaveFileImage(const PcmFormat& format, std::span<const uint8_t> samples, bool isFloat) {
    std::vector<uint8_t> image = BuildWaveFileHeader(format, std::ssize(samples), isFloat);
    image.insert(image.end(), samples.begin(), samples.end());
    return image;
}

}  // namespace qz
