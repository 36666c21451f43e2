#pragma once

#include <algorithm>
#include <vector>

#include "QzSoundMixer.h"
#include "QzSoundSystem.h"

// A sound device that plays only when a test asks it for samples.
class HandOutput : public qz::MixerOutput {
public:
    static inline qz::OutputFormat device;
    static inline bool deviceChanged = false;
    static inline std::optional<qz::OutputClock> clock;

    // Starts the sound system anew, on this device. 0 or -1.
    static int Start(const qz::OutputFormat& format = {.rate = 8000}) {
        if (qz::IsSoundOutputOpen()) qz::ShutdownSoundSystem();
        device = format;
        const qz::SoundOutputOpener open = []() -> qz::SoundOutputOpening {
            auto output = std::make_unique<HandOutput>();
            output->Reopen();
            return {std::move(output)};
        };
        return qz::InitializeSoundSystem({&open, 1});
    }

    // The next frames as the device gets them, in memory that held something else before.
    template <class Sample = int16_t>
    static std::vector<Sample> Pull(int frames) {
        const int sampleSize = device.containerBits / 8, stride = sampleSize * device.channels;
        std::vector<Sample> samples(frames * stride / sizeof(Sample), 77);
        auto* bytes = reinterpret_cast<uint8_t*>(samples.data());
        qz::MixSoundBuffers(bytes, bytes + sampleSize, stride, frames);
        return samples;
    }

    // The left channel of a device of 16 bits, with the work of the sound thread done every 10 ms.
    static std::vector<int16_t> Hear(int frames) {
        std::vector<int16_t> heard;
        while (std::ssize(heard) < frames) {
            const auto block = Pull(std::min<int>(device.rate / 100, frames - std::ssize(heard)));
            for (size_t i = 0; i < block.size(); i += device.channels) heard.push_back(block[i]);
            qz::RunSoundThreadSteps();
        }
        return heard;
    }

    std::optional<qz::OutputClock> ReadClock() override { return clock; }
    bool NeedsReopen() override { return deviceChanged; }
    void Reopen() override {
        deviceChanged = false;
        qz::SetupMixAccumulator(device, device.rate / 50);
    }
};
