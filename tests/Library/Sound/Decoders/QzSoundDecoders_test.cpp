// Every kind of sound file, good and damaged, from the file to its samples.
#include <random>

#include "DecoderTest.h"
#include "QzSoundLoad.h"
#include "SoundTest.h"
#include "VorbisFile.h"

using namespace qz;
using namespace wave;

namespace {

// A sound file with what decoding it must give. The method is the single bit of the decoder
// expected to take it.
struct Kind {
    const char* name;
    std::string file;
    int method;
    int channels;
    int64_t length;     // in frames, with what the encoder added
    int64_t delay = 0;  // the frames before the sweep
    int rate = 8000;
};

// The sweep of channel 0 at 8000 samples a second. The scale fits the sample type: 32768 for 16
// bits, where the peak of 0.4 stays near 13107, and 1 for floats.
template <class Sample>
std::vector<Sample> SweepSamples(double scale, size_t length = 4000) {
    std::vector<Sample> samples(length);
    for (size_t i = 0; i < samples.size(); ++i) samples[i] = static_cast<Sample>(Sweep(i / 8000.0, 0) * scale);
    return samples;
}

std::vector<Kind> Kinds() {
    using namespace soundMethod;
    // This local name hides soundMethod::mp3, and wave is also the name of a namespace, so the
    // table below spells both methods out.
    const std::string mp3 = SoundFile("sweep.mp3");
    // The same MP3 bytes inside a WAVE file belong to another method, but must give the same
    // length and delay.
    const std::string mp3InWave = Riff(FormatChunk({.tag = 0x55, .channels = 2, .blockAlign = 1}) + Chunk("data", mp3));
    return {
        {"PCM", File(SweepSamples<int16_t>(32768)), soundMethod::wave, 1, 4000},
        {"floats", File(SweepSamples<float>(1), {.tag = 3, .bits = 32}), soundMethod::wave, 1, 4000},
        {"long floats", File(SweepSamples<double>(1, 24000), {.tag = 3, .bits = 64}), mediaFoundation, 1, 24000},
        {"MS ADPCM", SoundFile("ms-adpcm.wav"), compressedWave, 2, 17 * 244},
        {"IMA ADPCM", SoundFile("ima-adpcm.wav"), compressedWave, 1, 8 * 505},
        {"A-law", SoundFile("a-law.wav"), compressedWave, 1, 2000},
        {"MP3 in WAVE", mp3InWave, compressedWave, 2, 44 * 576, 1105},
        {"Vorbis", VorbisFile{.frames = 24001, .channels = {0, 1}}.Encode(), vorbis, 2, 24001},
        {"Vorbis with a centre", VorbisFile{.channels = {0, 2, 1}}.Encode(), vorbis, 3, 8000},
        {"Opus", SoundFile("sweep.opus"), opus, 2, 48000, 0, 48000},
        {"MP3", mp3, soundMethod::mp3, 2, 44 * 576, 1105},
        {"AAC in MP4", SoundFile("sweep.m4a"), mediaFoundation, 1, 24000},
        {"AAC in ADTS", SoundFile("sweep.aac"), mediaFoundation, 1, 25 * 1024, 1024},
        {"FLAC", SoundFile("sweep.flac"), mediaFoundation, 1, 2000},
    };
}

// How far the samples from this frame on are from the sweep, as a share of it. A shift by one frame is 0.16 or more
// at 8000 frames a second, and 0.04 in the middle of the Opus file.
double DistanceFromSweep(const Kind& kind, int64_t firstFrame, const std::vector<int16_t>& samples) {
    double error = 0, power = 0;
    for (int64_t i = 0; i < std::ssize(samples); ++i) {
        // Samples of the channels alternate: with two channels, sample 5 is frame 2 of channel 1.
        // The division by channels is meant to round down, and the delay is taken off because the
        // sweep starts only after it.
        const double wanted = Sweep(1.0 * (firstFrame + i / kind.channels - kind.delay) / kind.rate, i % kind.channels);
        error += std::pow(samples[i] / 32768.0 - wanted, 2);
        power += wanted * wanted;
    }
    // The root of the error's power over that of the sweep, so loudness doesn't matter. No samples
    // at all give 0 / 0, which is not a number and fails the comparison with the limit.
    return std::sqrt(error / power);
}

using SoundDecoders = DecoderTest;

TEST_F(SoundDecoders, EveryKindGivesItsSamplesFromAnyPlace) {
    // How far two decodings of the same Opus frames may differ in one sample. The other kinds must
    // agree exactly.
    constexpr int dither = 32;
    for (const Kind& kind : Kinds()) {
        SCOPED_TRACE(kind.name);
        // A method is one bit, so one less sets all the bits below it: 8 becomes 7, which allows
        // 1, 2 and 4. None of these earlier methods may take the file.
        EXPECT_FALSE(OpenSound(kind.file, Only(kind.method - 1))) << "an earlier method takes it";
        ASSERT_TRUE(OpenSound(kind.file, Only(kind.method)));
        OpenSound sound(kind.file);
        ASSERT_EQ(sound.convert->format, (PcmFormat{kind.channels, kind.rate, 16}));
        EXPECT_EQ(sound.Length(), kind.length);
        EXPECT_EQ(std::ssize(sound.Read()), kind.length * kind.channels);
        EXPECT_FALSE(GetSoundDecoderLoopArea(*sound.convert));

        // Long and short jumps, forwards and backwards. Even 80 percent, with the delay and a
        // tenth of the length added, stays inside the file.
        for (const int percent : {1, 80, 50, 52, 10, 75}) {
            const int64_t frame = kind.delay + kind.length * percent / 100;
            const double distance = DistanceFromSweep(kind, frame, sound.ReadFrom(frame, kind.length / 10));
            // The limit is below what a shift by one frame would cause: 0.12 against 0.16 at 8000
            // frames a second, and 0.037 against 0.04 for Opus at 48000.
            EXPECT_LT(distance, 0.1 * 8000 / kind.rate + 0.02) << percent;
        }
        // Ten frames are asked for where three are left, so the reading has to stop at the end and
        // not fill up.
        EXPECT_EQ(std::ssize(sound.ReadFrom(kind.length - 3, 10)), 3 * kind.channels);
        EXPECT_TRUE(sound.ReadFrom(kind.length + 5000, 10).empty());
        const auto isAlike = [&](int a, int b) {
            return std::abs(a - b) <= (kind.method == soundMethod::opus ? dither : 0);
        };
        // Going back to the start after the end was reached must give the same as a decoder just
        // opened.
        EXPECT_TRUE(std::ranges::equal(sound.ReadFrom(0, 1500), OpenSound(kind.file).Read(1500), isAlike));
    }
}

TEST_F(SoundDecoders, AFileThatIsCutOffGivesItsStartOrIsRefused) {
    for (const Kind& kind : Kinds()) {
        const auto whole = OpenSound(kind.file).Read();
        // Nothing, part of a first header, little more than a header, half the file, and all but
        // the last byte.
        for (const size_t size : {size_t{0}, size_t{3}, size_t{45}, kind.file.size() / 2, kind.file.size() - 1}) {
            OpenSound sound(kind.file.substr(0, size));
            if (!sound) continue;
            const auto samples = sound.Read();
            // The samples have to be those of the whole file up to some place, and from there on
            // nothing but zeros. That place may be the end, which leaves no zeros to count.
            const auto [rest, unheard] = std::ranges::mismatch(samples, whole);
            EXPECT_EQ(std::count(rest, samples.end(), 0), samples.end() - rest) << kind.name << " " << size;
        }
    }
}

TEST_F(SoundDecoders, DamagedBytesLeadToNoCrashOrHangAndPrintNothing) {
    // Made before the capture begins, so that nothing printed while encoding the files is held
    // against the decoders.
    const auto kinds = Kinds();
    // The fixed seed makes the same damage in each run, so a failure can be repeated.
    std::mt19937 random(13);
    testing::internal::CaptureStderr();
    for (const Kind& kind : kinds) {
        for (int round = 0; round < 16; ++round) {
            std::string file = kind.file;
            // Odd rounds hit the first 64 bytes, where the headers are, and even ones any place.
            // Two rounds of four write a random byte, the others 0, 0xFF or 0xFE: round 7 puts
            // 0xFF into the header.
            file[random() % (round % 2 ? 64 : file.size())] = round % 4 < 2 ? random() : -(round % 3);
            OpenSound sound(file);
            if (!sound) continue;
            while (!TakeDecodedSound(*sound.convert, INT64_MAX).empty()) continue;
            // Seeks are tried after the damaged sound was read to its end, to the middle and then
            // back to the start.
            for (const int64_t frame : {sound.Length() / 2, int64_t{0}}) SeekSoundDecoder(*sound.convert, frame);
        }
    }
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

TEST_F(SoundDecoders, ADamagedBlockIsSilentAndTheRestKeepsItsPlace) {
    const struct {
        const char* name;
        // The place of the damaged byte, counted back from the end of the file, and the samples of
        // one block over all channels.
        size_t fromEnd, blockSamples;
    } cases[] = {{"ms-adpcm.wav", 5 * 256, 2 * 244}, {"sweep.flac", 500, 576}};
    for (const auto& c : cases) {
        std::string file = SoundFile(c.name);
        const auto whole = OpenSound(file).Read();
        file[file.size() - c.fromEnd] ^= 0x7F;
        auto samples = OpenSound(file).Read();
        // A decoder that needs two good blocks in a row never finds the last one, which is the same as silence.
        ASSERT_LE(samples.size(), whole.size()) << c.name;
        // Fills a missing end with zeros, so that it counts as silence in the comparison.
        samples.resize(whole.size());
        std::vector<size_t> lost;
        for (size_t i = 0; i < whole.size(); ++i) {
            if (samples[i] != whole[i]) lost.push_back(i);
        }
        // If no sample changed, the damage missed the sound and the checks below would prove
        // nothing.
        ASSERT_FALSE(lost.empty()) << c.name;
        // How much a decoder needs to find its way back is its own affair. What it can't read must not be noise.
        EXPECT_LT(lost.back() - lost.front(), 2 * c.blockSamples) << c.name;
        EXPECT_TRUE(std::ranges::all_of(lost, [&](size_t i) { return samples[i] == 0; })) << c.name;
    }
}

TEST_F(SoundDecoders, WhatIsNoSoundIsRefused) {
    std::mt19937 random(13);
    for (int round = 0; round < 60; ++round) {
        // Round 0 tries an empty file; the longest noise has 11'800 bytes.
        std::string noise(200 * round, '\0');
        for (char& byte : noise) byte = random();
        EXPECT_FALSE(OpenSound(noise)) << round;
    }
    EXPECT_FALSE(OpenSound(SoundFile("bad-codebook.ogg"), Only(soundMethod::vorbis)));
    // The two texts below are playlists that name this file, which is a sound the decoders do
    // take. They must be refused and not followed to it.
    const std::string other = TEST_DATA "/sweep.aac";
    EXPECT_FALSE(OpenSound("ffconcat version 1.0\nfile '" + other + "'\n"));
    EXPECT_FALSE(OpenSound("#EXTM3U\n#EXT-X-TARGETDURATION:3\n#EXTINF:3,\nfile:" + other + "\n#EXT-X-ENDLIST\n"));
}

TEST_F(SoundDecoders, VorbisCommentsGiveTheLoop) {
    // The area is a start and an end, so 44100 and a length of 88200 give 132300, even though the
    // file has only 2000 frames. Without a usable length the loop ends with the file. The last
    // number is 2^64 + 5 and must not wrap round to 5. A negative start becomes 0, but alone it
    // makes no loop. Of two starts the later counts, and names must match in full, in capitals and
    // with a value.
    const std::pair<std::vector<std::string>, std::optional<LoopArea>> cases[] = {
        {{"TITLE=x", "LOOPSTART=44100", "LOOPLENGTH=88200"}, LoopArea{44100, 132300}},
        {{"LOOPLENGTH=1000"}, LoopArea{0, 1000}},
        {{"LOOPSTART=500"}, LoopArea{500, 2000}},
        {{"LOOPSTART=100", "LOOPLENGTH=0"}, LoopArea{100, 2000}},
        {{"LOOPSTART=1", "LOOPSTART=2"}, LoopArea{2, 2000}},
        {{"LOOPSTART=-5", "LOOPLENGTH=10"}, LoopArea{0, 10}},
        {{"LOOPSTART=100", "LOOPLENGTH=18446744073709551621"}, LoopArea{100, 2000}},
        {{"LOOPSTART=-5"}, std::nullopt},
        {{"loopstart=5", "LOOPSTART", "XLOOPLENGTH=9"}, std::nullopt},
    };
    for (const auto& [comments, loop] : cases) {
        const OpenSound sound(VorbisFile{.frames = 2000, .comments = comments}.Encode());
        EXPECT_EQ(GetSoundDecoderLoopArea(*sound.convert), loop) << comments.front();
    }
}

TEST_F(SoundDecoders, AChainOfVorbisSoundsPlaysWhileItsFormatStays) {
    const std::string first = VorbisFile{.frames = 3000}.Encode();
    const std::string stereo = VorbisFile{.channels = {0, 1}, .serialNumber = 3}.Encode();
    OpenSound chain(first + VorbisFile{.frames = 3000, .serialNumber = 2}.Encode() + stereo, {.oggTwoStepOpen = true});
    const auto once = OpenSound(first).Read();
    // The third sound has two channels where the others have one, so the chain ends before it:
    // 3000 + 3000 frames.
    EXPECT_EQ(chain.Length(), 6000);
    EXPECT_EQ(chain.Read(3000), once);
    EXPECT_EQ(chain.Read(), once);
    // A seek right to the border between the two sounds gives the second from its first sample,
    // and no more than its 3000 frames.
    EXPECT_EQ(chain.ReadFrom(3000, 5000), once);
}

TEST_F(SoundDecoders, VorbisGivesUnsignedBytesWhenAsked) {
    const std::string file = VorbisFile{}.Encode();
    const auto wide = OpenSound(file).Read();
    OpenSound narrow(file, {.oggSampleSize = 1});
    const auto bytes = DecodeWholeSound(*narrow.convert);
    ASSERT_EQ(bytes->size, std::ssize(wide));
    // Unsigned bytes have their silence at 128: a sample of -32768 becomes 0, and one of 16384
    // becomes 192. The tolerance of 1 leaves the way of rounding open.
    for (size_t i = 0; i < wide.size(); ++i) ASSERT_NEAR(bytes->data[i], wide[i] / 256.0 + 128, 1);
}

using DecodedStreams = SoundTest;

TEST_F(DecodedStreams, LoopAtTheirSample) {
    constexpr int start = 9001, end = 17003;
    // Gives the same loop as the numbers above, as start and length: 9001 + 8002 is 17003.
    const std::string tagged = VorbisFile{24000, {0}, {"LOOPSTART=9001", "LOOPLENGTH=8002"}}.Encode();
    for (const std::string& file : {tagged, SoundFile("sweep.mp3"), SoundFile("sweep.m4a")}) {
        OpenSound reference(file);
        const auto whole = reference.Read();
        Samples expected;
        // One pass from the beginning and two through the loop, 17003 + 2 * 8002 = 33007 samples
        // of the first channel. A loop that is off by one frame would shift what follows.
        for (const int from : {0, start, start}) {
            for (int frame = from; frame < end; ++frame)
                expected.push_back(whole[frame * reference.convert->format.channels]);
        }
        SoundLoadParams params{.dataType = SoundDataType::Image};
        // The tagged file has to bring its loop along in its comments; the other two get it from
        // the parameters.
        if (file != tagged) params.loopSamples = {start, end};
        const std::span image(reinterpret_cast<const uint8_t*>(file.data()), file.size());
        const int sound = LoadSoundImageWithParams(params, image, 1, -1, false);
        ASSERT_EQ(PlaySoundHandle(sound, SoundPlayType::Loop), 0);
        EXPECT_TRUE(Hears(expected)) << file.substr(0, 8);
        StopSoundHandle(sound);
    }
}

}  // namespace
