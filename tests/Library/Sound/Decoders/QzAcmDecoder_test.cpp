/*
 * Feeds MP3 and WAVE files, mostly built in memory, to the decoders that work through the Audio
 * Compression Manager, and checks which are taken, how long they are and where a seek begins.
 * Only() shuts out the other methods, so that a refusal isn't hidden by another decoder taking the
 * file. Silent input makes the expected samples plain zeros, while the seek test compares with one
 * decoding of the whole. The last test makes single system calls fail.
 */
#include "DecoderTest.h"
#include "QzMp3Frames.h"

using namespace qz;
using namespace wave;
using namespace std::string_literals;

namespace {

using AcmDecoder = DecoderTest;

// Silent frames: a header, and zeros up to the size.
std::string Frames(const std::string& header, size_t size, int count = 1) {
    // The size covers the header and must not be smaller than it, or the subtraction wraps round.
    // A header of three bytes gets its fourth, a zero, from the filling.
    std::string frames;
    while (count-- > 0) frames += header + std::string(size - header.size(), '\0');
    return frames;
}

TEST_F(AcmDecoder, FindsTheFramesOfAnMp3File) {
    const std::string three = Frames("\xFF\xFB\x90", 417, 3), slower = Frames("\xFF\xF3\x80", 208);
    const std::string wrongHeaders(20, '\xFF');
    const struct {
        const char* name;
        std::string file;
        // Left empty where the file has to be refused.
        std::optional<PcmFormat> format;
        // Three frames of 1152 samples, which also holds where a slower first frame, a tag or a
        // frame one byte short is left out of the count. In the tag with a footer, the size of 10
        // leaves out the footer's own 10 bytes, so 20 bytes of false headers must be skipped.
        int64_t length = 3 * 1152;
    } cases[] = {
        {"padded", Frames("\xFF\xFB\x92", 418, 3), {{2, 44100, 16}}},
        {"layer II", Frames("\xFF\xFD\x84\xC0", 384, 3), {{1, 48000, 16}}},
        {"MPEG-2", Frames("\xFF\xF3\x14", 24, 200), {{2, 24000, 16}}, 200 * 576},
        {"a tag with a footer", "ID3\4\0\x10\0\0\0\x0A"s + wrongHeaders + three, {{2, 44100, 16}}},
        {"a last tag", three + Frames("TAG" + wrongHeaders, 128), {{2, 44100, 16}}},
        {"rubbish between", three + std::string(5000, 'x') + three, {{2, 44100, 16}}, 6 * 1152},
        {"the last frame cut off", three + three.substr(0, 416), {{2, 44100, 16}}},
        {"a lower rate first", slower + three, {{2, 44100, 16}}},
        {"a lower rate later", three + slower + three},
        {"one channel later", three + Frames("\xFF\xFB\x90\xC0", 417) + three},
        {"a reserved rate", three + Frames("\xFF\xFB\x9C", 417) + three},
        {"free format", Frames("\xFF\xFB\x00"s, 417, 3)},
        {"a tag longer than the file", "ID3\3\0\0\x7F\x7F\x7F\x7F"s + three},
        {"one header by chance", "some other file" + three.substr(0, 417) + "and its end"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        OpenSound sound(c.file, Only(soundMethod::mp3));
        ASSERT_EQ(sound ? std::optional(sound.convert->format) : std::nullopt, c.format);
        if (!sound) continue;
        EXPECT_EQ(sound.Length(), c.length);
        EXPECT_EQ(sound.Read(), std::vector<int16_t>(c.length * c.format->channels));
    }
    const uint8_t layerOne[] = {0xFF, 0xFF, 0x22, 0};
    EXPECT_EQ(ParseMp3FrameHeader(layerOne)->size, (64 * 12000 / 44100 + 1) * 4);
}

TEST_F(AcmDecoder, TakesAWaveFileWhoseFormatComesFirst) {
    const std::string format = FormatChunk({.tag = 7, .bits = 8}), data = Chunk("data", std::string(9000, '\0'));
    // The number is the length in samples, or -1 for a refusal. A data chunk that claims more than
    // the file holds gives what is there, 4. Of 9000 bytes in blocks of 4096 only two whole blocks
    // count, each with (4096 - 4) * 2 + 1 = 8185 samples.
    const std::pair<std::string, int64_t> cases[] = {
        {Chunk("bext", "odd") + format + Chunk("fact", "1234") + data, 9000},
        {format + Chunk("data", "1234", ~0u), 4},
        {Chunk("fmt ", format.substr(8) + "\xFF\xFF") + data, 9000},
        {FormatChunk({.tag = 0x11, .bits = 4, .blockAlign = 4096}) + data, 2 * 8185},
        {FormatChunk({.bits = 0, .blockAlign = 2}) + data, 4500},
        {Chunk("JUNK", "") + format + data, -1},
        {FormatChunk({.tag = 0x11, .bits = 4, .blockAlign = 0}) + data, -1},
        {FormatChunk({.tag = 7, .channels = 0}) + data, -1},
        {FormatChunk({.tag = 0x1234}) + data, -1},
        {format, -1},
    };
    for (const auto& [chunks, length] : cases) {
        OpenSound sound(Riff(chunks), Only(soundMethod::compressedWave));
        EXPECT_EQ(sound ? sound.Length() : -1, length);
        EXPECT_EQ(sound ? std::ssize(sound.Read()) : -1, length);
    }
}

TEST_F(AcmDecoder, HasWorkedItsWayToTheLoopTargetBeforeTheJump) {
    // Blocks of 8185 samples: a seek alone begins more than one of them early.
    OpenSound sound(
        Riff(FormatChunk({.tag = 0x11, .bits = 4, .blockAlign = 4096}) + Chunk("data", std::string(40960, '\0'))));
    SoundDecoder& decoder = *sound.convert->decoder;
    for (const int block : {7, 7, 3}) {
        // Reading from 0 passes the target, and the decoder can then start right at the target's
        // block. The same target is tried twice, then an earlier one, so that an old target can't
        // answer for a new one.
        SetSoundDecoderLoopTarget(*sound.convert, block * 8185 + 100);
        sound.ReadFrom(0, 81850);
        EXPECT_EQ(decoder.Seek(block * 8185 + 100), block * 8185);
        sound.Read();
    }
    // No target was set here, so the decoder goes back one block further and converts its way to
    // the goal.
    EXPECT_EQ(decoder.Seek(5 * 8185 + 100), 4 * 8185);
}

TEST_F(AcmDecoder, ASeekConvertsOnlyWhatLiesJustBeforeItsGoal) {
    std::string frames;
    for (int i = 0; i < 8; ++i) frames += SoundFile("sweep.mp3");
    for (const std::string& file : {frames, File(Ramp(0, 32000))}) {
        OpenSound sound(file, Only(soundMethod::mp3 | soundMethod::compressedWave));
        const int channels = sound.convert->format.channels;
        const auto whole = sound.Read(sound.Length());
        for (const int percent : {90, 30, 1, 60, 61}) {
            const int64_t frame = sound.Length() * percent / 100;
            const auto samples = sound.ReadFrom(frame, 1000);
            // Samples after a seek must be exactly those of the uninterrupted reading, whichever
            // way the seek went.
            EXPECT_TRUE(std::ranges::equal(samples, std::span(whole).subspan(frame * channels, 1000 * channels)))
                << percent;
        }
        for (const int percent : {95, 40}) {
            // Seek returns the frame where converting begins. For a goal at 95 percent that has to
            // lie beyond 85 percent, so a restart from the beginning would fail.
            EXPECT_GT(sound.convert->decoder->Seek(sound.Length() * percent / 100),
                      sound.Length() * (percent - 10) / 100);
        }
    }
}

TEST_F(AcmDecoder, AFailingSystemRefusesOrEndsTheSound) {
    const std::string file = SoundFile("sweep.mp3");
    const auto framesWhenFailing = [&](const char* function, int call) -> int64_t {
        // The failure is set before the file is opened, so calls made by the open count too. A
        // result of -1 means refused; 9 * 576 means that the sound ended after its first converted
        // piece.
        win::testing::FailCall(function, call);
        OpenSound sound(file, Only(soundMethod::mp3));
        return sound ? std::ssize(sound.Read()) / 2 : -1;
    };
    EXPECT_EQ(framesWhenFailing("acmFormatSuggest", 1), -1);
    EXPECT_EQ(framesWhenFailing("acmStreamOpen", 1), -1);
    EXPECT_EQ(framesWhenFailing("acmStreamOpen", 2), -1);
    EXPECT_EQ(framesWhenFailing("acmMetrics", 1), 44 * 576);
    EXPECT_EQ(framesWhenFailing("acmStreamPrepareHeader", 2), 9 * 576);
    EXPECT_EQ(framesWhenFailing("acmStreamConvert", 2), 9 * 576);

    // The fixture has already initialized the decoders, so a second time is an error. They must be
    // terminated before a start without acmStreamSize can be tried.
    EXPECT_EQ(InitializeSoundDecoders(), -1);
    EXPECT_EQ(TerminateSoundDecoders(), 0);
    win::testing::HideFunction("acmStreamSize");
    EXPECT_EQ(InitializeSoundDecoders(), -1);
    EXPECT_FALSE(OpenSound(file, Only(soundMethod::mp3)));
    EXPECT_TRUE(OpenSound(file)) << "the last method knows MP3 too";
}

}  // namespace
