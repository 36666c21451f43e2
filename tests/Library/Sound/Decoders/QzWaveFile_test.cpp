/*
 * Feeds WAVE files built in memory to the sound decoder and checks the format, loop, size and
 * samples that come out. StreamOver lays a stream over a string, OpenSoundDecoder then gives a
 * decoder or refuses, and the decoded bytes are compared with the expected ones. One table holds
 * files that must play, another those that must be refused. The last two tests damage a good file
 * byte by byte and seek to and fro in a long one.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "QzSoundConvert.h"
#include "QzWaveFile.h"
#include "WaveFiles.h"

using namespace qz;
using namespace wave;

namespace {

// The WAVE reader alone: what it refuses, a later decoder may take.
constexpr SoundDecoderOptions onlyWave{.skippedMethods = ~soundMethod::wave};

// The span points into the string, so each caller keeps the string in a variable that lives as
// long as the stream.
MemoryStream StreamOver(const std::string& file) {
    return MemoryStream({reinterpret_cast<const uint8_t*>(file.data()), file.size()});
}

// Six bytes make three frames of 16 bits in mono or of 8 bits in stereo, one of 24 bits in stereo,
// and one and a half of 32 bits in mono. The second string is built from the first at start-up, so
// their order matters.
const std::string six = "abcdef", data = Chunk("data", six);
constexpr PcmFormat mono16{1, 8000, 16};

TEST(WaveFile, GivesTheSamplesThatItHolds) {
    // The sizes in 64 bits: 0 for the file, 6 for the data, 0 samples, then an empty table. The
    // data chunk of the RF64 case claims ~0u, and the loop chunk behind it is found only if the 6
    // counts instead.
    const std::string longSizes = Chunk("ds64", Bytes<uint64_t>({0, 6, 0}) + Bytes<uint32_t>({0}));
    // Full scale is 32768 and what doesn't fit is clamped: 1 and 1e30 give 32767, minus infinity
    // gives -32768. Half a step gives 0, and so does NaN.
    const std::vector<float> floats = {1, -1, 0.99999f, 0.5f / 32768, -0.5f, 1e30f, -INFINITY, NAN};
    const std::string fromFloats = Bytes<int16_t>({32767, -32768, 32767, 0, -16384, 32767, -32768, 0});
    const std::string whole = Riff(FormatChunk() + data);
    const auto built = BuildWaveFileImage({2, 44100, 24}, {reinterpret_cast<const uint8_t*>(six.data()), 6});
    const struct {
        const char* name;
        std::string file;
        PcmFormat format;
        std::string samples;
        std::optional<LoopArea> loop;
    } cases[] = {
        {"16 bits", whole, mono16, six},
        {"8 bits", Riff(FormatChunk({.channels = 2, .bits = 8}) + data), {2, 8000, 8}, six},
        {"the frame tells the bits", Riff(FormatChunk({.channels = 2, .blockAlign = 6}) + data), {2, 8000, 24}, six},
        {"32 bits, half a frame over", Riff(FormatChunk({.bits = 32}) + data), {1, 8000, 32}, "abcd"},
        {"built here", {built.begin(), built.end()}, {2, 44100, 24}, six},
        {"floats", File(floats, {.tag = 3, .channels = 2, .bits = 32}), {2, 8000, 16}, fromFloats},
        {"floats, wrong speed", File(floats, {.tag = 3, .bits = 32, .bytesPerSecond = ~0u}), mono16, fromFloats},
        {"floats, cut off", File(floats, {.tag = 3, .bits = 32}).substr(0, 54), mono16, fromFloats.substr(0, 4)},
        {"no speed", Riff(FormatChunk({.bytesPerSecond = 0}) + data), mono16, six},
        {"odd chunks", Riff(Chunk("junk", "x") + FormatChunk() + Chunk("LIST", "xyz") + data), mono16, six},
        {"cut off", whole.substr(0, whole.size() - 1), mono16, "abcd"},
        {"claims 4 GiB", Riff(FormatChunk() + Chunk("data", six, ~0u)), mono16, six},
        {"no samples", Riff(FormatChunk() + Chunk("data", "")), mono16, ""},
        {"a loop behind", Riff(FormatChunk() + data + LoopChunk(1, 2)), mono16, six, LoopArea{1, 2}},
        {"a loop before", Riff(LoopChunk(1, 3) + FormatChunk() + data), mono16, six, LoopArea{1, 3}},
        {"the one behind holds", Riff(LoopChunk(0, 1) + FormatChunk() + data + LoopChunk(1, 2)), mono16, six,
         LoopArea{1, 2}},
        {"a loop of 59 bytes", Riff(FormatChunk() + data + LoopChunk(1, 2, 59)), mono16, six},
        {"a loop that claims 4 GiB", Riff(FormatChunk() + data + Chunk("smpl", "", ~0u)), mono16, six},
        {"RF64", Riff(longSizes + FormatChunk() + Chunk("data", six, ~0u) + LoopChunk(1, 2), "RF64"), mono16, six,
         LoopArea{1, 2}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        MemoryStream source = StreamOver(c.file);
        auto convert = OpenSoundDecoder(source, onlyWave);
        ASSERT_TRUE(convert);
        EXPECT_EQ(convert->format, c.format);
        EXPECT_EQ(convert->decoder->FileLoopArea(), c.loop);
        // The size is known before anything is decoded and counts whole frames only: five bytes
        // left of six give 4.
        EXPECT_EQ(GetSoundDecoderPcmSize(*convert), std::ssize(c.samples));
        const auto samples = DecodeWholeSound(*convert);
        EXPECT_EQ(std::string(samples->Bytes().begin(), samples->Bytes().end()), c.samples);
    }
}

TEST(WaveFile, RefusesWhatItCannotPlay) {
    // Apart from the empty file, a row spoils one thing and keeps the rest good. substr(8) drops
    // the id and size of the format chunk, which Chunk then writes anew around 14 bytes or with a
    // false size.
    const std::pair<const char*, std::string> cases[] = {
        {"empty", ""},
        {"another kind", Chunk("RIFF", "AVI " + FormatChunk() + data)},
        {"no format", Riff(data)},
        {"no data", Riff(FormatChunk())},
        {"data before the format", Riff(data + FormatChunk())},
        {"a short format", Riff(Chunk("fmt ", FormatChunk().substr(8, 14)) + data)},
        {"a format that claims 4 GiB", Riff(Chunk("fmt ", FormatChunk().substr(8), ~0u) + data)},
        {"compressed", Riff(FormatChunk({.tag = 2}) + data)},
        {"no channels", Riff(FormatChunk({.channels = 0, .blockAlign = 2}) + data)},
        {"no frame size", Riff(FormatChunk({.blockAlign = 0}) + data)},
        {"an uneven frame", Riff(FormatChunk({.channels = 2, .blockAlign = 3}) + data)},
        {"no rate", Riff(FormatChunk({.rate = 0}) + data)},
        {"an endless rate", Riff(FormatChunk({.rate = ~0u}) + data)},
        {"short floats", Riff(FormatChunk({.tag = 3, .bits = 32, .blockAlign = 1}) + data)},
        {"long floats", Riff(FormatChunk({.tag = 3, .bits = 64}) + data)},
        {"RF64 without its sizes", Riff(FormatChunk() + data, "RF64")},
    };
    for (const auto& [name, file] : cases) {
        MemoryStream source = StreamOver(file);
        EXPECT_FALSE(OpenSoundDecoder(source, onlyWave)) << name;
    }
}

TEST(WaveFile, NoDamagedByteLeadsOutOfTheFile) {
    const std::string good = File(std::vector<float>(9, 0.5f), {.tag = 3, .bits = 32}, LoopChunk(1, 2));
    for (size_t at = 0; at < good.size(); ++at) {
        for (const char value : {'\0', '\1', '\x7F', '\xFF'}) {
            std::string file = good;
            file[at] = value;
            MemoryStream source = StreamOver(file);
            auto convert = OpenSoundDecoder(source, onlyWave);
            // A refusal counts as 0 bytes. If the file still opens, its output may not outgrow the
            // file, whatever size or channel count the damaged byte now claims.
            EXPECT_LE(convert ? DecodeWholeSound(*convert)->size : 0, std::ssize(file)) << at;
        }
    }
}

TEST(WaveFile, SeeksToTheSample) {
    const std::string file = File(Ramp(0, 20000));
    MemoryStream source = StreamOver(file);
    auto convert = OpenSoundDecoder(source);
    for (const int sample : {19999, 0, 3, 1, 15000, 20000, 25000, 19998}) {
        SeekSoundDecoder(*convert, sample);
        int16_t read[2] = {};
        const int64_t size = ReadDecodedSound(*convert, {reinterpret_cast<uint8_t*>(read), sizeof read});
        // A frame has 2 bytes: 19999 leaves one sample, 20000 and 25000 leave none. The buffer was
        // zeroed, so its first value then stays 0.
        EXPECT_EQ(size, 2 * std::clamp(20000 - sample, 0, 2)) << sample;
        EXPECT_EQ(read[0], sample < 20000 ? sample + 1 : 0);
    }
}

}  // namespace
