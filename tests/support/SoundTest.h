#pragma once

#include <gmock/gmock.h>

#include "HandOutput.h"
#include "LibraryTest.h"
#include "QzSound.h"
#include "WaveFiles.h"

// The library with a sound device of 8000 frames a second that the test steps. With one processor it has no sound
// thread, so nothing happens between the steps.
class SoundTest : public LibraryTest {
protected:
    using Samples = std::vector<int16_t>;

    explicit SoundTest(unsigned processors = 1) { win::testing::SetProcessorCount(processors); }
    void SetUp() override {
        ASSERT_EQ(qz::InitializeLibrary(), 0);
        ASSERT_EQ(HandOutput::Start(), 0);
    }

    static int Load(const std::string& file, qz::SoundDataType type = qz::SoundDataType::Decoded, int buffers = 1) {
        qz::SetSoundLoadDataType(type);
        return qz::LoadSoundFromMemoryImage(file.data(), file.size(), buffers);
    }
    static int LoadRamp(int length, qz::SoundDataType type = qz::SoundDataType::Decoded, int buffers = 1) {
        return Load(wave::File(wave::Ramp(0, length)), type, buffers);
    }

    // Stretches of a ramp, one after the other, and then silence.
    static Samples Stretches(const std::vector<std::pair<int, int>>& stretches, int silence = 0) {
        Samples samples;
        for (const auto& [from, to] : stretches) std::ranges::copy(wave::Ramp(from, to), std::back_inserter(samples));
        samples.resize(samples.size() + silence);
        return samples;
    }

    static testing::AssertionResult Hears(const Samples& expected) {
        const Samples heard = HandOutput::Hear(std::ssize(expected));
        const auto [wrong, right] = std::ranges::mismatch(heard, expected);
        if (wrong == heard.end()) return testing::AssertionSuccess();
        return testing::AssertionFailure()
               << "frame " << wrong - heard.begin() << " is " << *wrong << ", not " << *right;
    }

    static std::string Log() { return Read("Log.txt"); }
};
