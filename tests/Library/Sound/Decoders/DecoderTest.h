#pragma once

#include <gtest/gtest.h>

#include <cmath>
#include <fstream>
#include <numbers>

#include "QzSoundConvert.h"
#include "QzSoundSystem.h"
#include "WaveFiles.h"
#include "testing.h"

// A rising tone, so that every place of it sounds like no other. Each further channel has it softer.
inline double Sweep(double seconds, int channel) {
    return 0.4 / (channel + 1) * std::sin(2 * std::numbers::pi * (200 + 150 * seconds) * seconds);
}

inline std::string SoundFile(const std::string& name) {
    std::ifstream file(TEST_DATA "/" + name, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// A file and the decoder that took it, if any did.
struct OpenSound {
    explicit OpenSound(std::string bytes, const qz::SoundDecoderOptions& options = {})
        : file(std::move(bytes)),
          source({reinterpret_cast<const uint8_t*>(file.data()), file.size()}),
          convert(qz::OpenSoundDecoder(source, options)) {}

    explicit operator bool() const { return convert.has_value(); }
    int64_t Length() const { return GetSoundDecoderPcmSize(*convert) / convert->format.BlockAlign(); }

    // The samples of so many frames, or of those that are left.
    std::vector<int16_t> Read(int64_t frames = 200'000) {
        std::vector<int16_t> samples(frames * convert->format.channels);
        samples.resize(ReadDecodedSound(*convert, {reinterpret_cast<uint8_t*>(samples.data()), samples.size() * 2}) /
                       2);
        return samples;
    }
    std::vector<int16_t> ReadFrom(int64_t frame, int64_t frames) {
        SeekSoundDecoder(*convert, frame);
        return Read(frames);
    }

    const std::string file;
    qz::MemoryStream source;
    std::optional<qz::SoundConvert> convert;
};

inline qz::SoundDecoderOptions Only(int method) { return {.skippedMethods = ~method}; }

class DecoderTest : public testing::Test {
protected:
    DecoderTest() { qz::InitializeSoundDecoders(); }
    ~DecoderTest() override {
        qz::TerminateSoundDecoders();
        win::testing::Reset();
    }
};
