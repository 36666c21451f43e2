#pragma once

#include <gmock/gmock.h>

#include "Hearing.h"
#include "LibraryTest.h"
#include "QzAsioOutput.h"
#include "QzDirectMusicOutput.h"
#include "QzSound.h"
#include "QzSoundSystem.h"
#include "QzWasapiOutput.h"
#include "QzWaveOutOutput.h"
#include "QzXAudio2Output.h"
#include "WaveFiles.h"
#include "testing_registry.h"

// With a file in the current folder.
inline void InstallAsioDriver(win::ASIOSampleType type = win::ASIOSTInt16LSB) {
    std::ofstream("asio.dll").put(0);
    win::testing::InstallAsioDriver({.file = u"asio.dll", .sampleType = type});
}

// The library on its real outputs. With one processor, streams are refilled only when the test pumps messages.
class OutputTest : public LibraryTest {
protected:
    using Samples = std::vector<int16_t>;
    static constexpr int rampRate = 8000;

    OutputTest() { win::testing::SetProcessorCount(1); }

    ~OutputTest() override {
        qz::midiMode = {};
        qz::asioSettings = {};
        qz::waveOutSettings = {};
        qz::wasapiSettings = {};
        qz::xaudio2Settings = {};
        win::testing::ClearRegistry();
        win::testing::Reset();
    }

    static void StartOn(const win::SoundCard& card) {
        win::testing::SetSoundCard(card);
        ASSERT_EQ(qz::InitializeLibrary(), 0);
    }

    static int Load(const Samples& samples, const wave::Format& format = {},
                    qz::SoundDataType type = qz::SoundDataType::Decoded) {
        const std::string file = wave::File(samples, format);
        qz::SetSoundLoadDataType(type);
        return qz::LoadSoundFromMemoryImage(file.data(), file.size(), 1);
    }

    // The A of 440 Hz at half the full scale, recorded at 44100 Hz.
    static Samples Tone(int milliseconds) {
        Samples samples(44100 * milliseconds / 1000);
        for (size_t i = 0; i < samples.size(); ++i)
            samples[i] = 16384 * std::sin(2 * std::numbers::pi * 440 * i / 44100);
        return samples;
    }

    static int LoadTone(int milliseconds) { return Load(Tone(milliseconds), {.rate = 44100}); }

    // The left side as samples of 16 bits, with a pass of the message pump after every 10 ms of a ramp.
    static Samples Hear(int frames) {
        Samples heard;
        while (std::ssize(heard) < frames) {
            const int block = std::min<int>(rampRate / 100, frames - std::ssize(heard));
            for (const auto& [left, right] : win::testing::HearSoundCard(block))
                heard.push_back(std::lround(left * 32768));
            qz::PumpWindowMessages();
        }
        return heard;
    }

    static Samples Joined(const std::vector<Samples>& parts) {
        Samples samples;
        for (const Samples& part : parts) samples.insert(samples.end(), part.begin(), part.end());
        return samples;
    }

    static Samples WithoutSilence(Samples samples) {
        std::erase(samples, 0);
        return samples;
    }

    // What has been logged since the last call.
    std::string TakeLog() {
        const std::string log = Read("Log.txt");
        return log.substr(std::exchange(logTaken_, log.size()));
    }

    static testing::AssertionResult HasInOrder(const std::string& log, const std::vector<std::string>& texts) {
        size_t place = 0;
        for (const std::string& text : texts) {
            place = log.find(text, place);
            if (place == std::string::npos) return testing::AssertionFailure() << "no " << text << " in\n" << log;
            place += text.size();
        }
        return testing::AssertionSuccess();
    }

    // The tone lasts 200 ms. Its energy tells that none of it is missing.
    void ExpectToneInFile(const std::vector<std::string>& logLines) {
        using namespace qz;
        using namespace hearing;
        PlayIntoFile("card.raw");
        ASSERT_EQ(InitializeLibrary(), 0);
        for (const int sound : {LoadTone(200), Load(Samples(rampRate / 8))}) {
            PlaySoundHandle(sound, SoundPlayType::Once);
            EXPECT_TRUE(Eventually([&] { return CheckSoundHandlePlaying(sound) == 0; }));
        }
        TerminateLibrary();
        EXPECT_TRUE(HasInOrder(TakeLog(), logLines));
        const Frames heard = ReadFile("card.raw");
        EXPECT_EQ(StrongestKey(heard), 69);
        double energy = 0;
        for (const auto& [left, right] : heard) energy += left * right;
        EXPECT_NEAR(energy, cardRate * 0.2 * 0.125, 5);
    }

private:
    size_t logTaken_ = 0;
};
