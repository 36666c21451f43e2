/*
 * Compares two ways to mix 32 sounds: the qz library, whose output is pulled by hand through
 * HandOutput, and SDL2 with one audio stream for each sound. Both get the same tones and produce
 * 480 frames in each iteration, so the conversion from 44,100 to 48,000 Hz is part of the measured
 * work.
 */
#include <SDL.h>
#include <benchmark/benchmark.h>

#include <cmath>

#include "HandOutput.h"
#include "QzSound.h"
#include "WaveFiles.h"

// 32 stereo sounds of 44,100 Hz at once, each with a volume of its own, into blocks of 10 ms for a device that takes
// floats at 48,000 Hz. So 100 microseconds for a block are one percent of a core.
namespace {

constexpr int soundCount = 32, soundRate = 44100, deviceRate = 48000, blocksPerSecond = 100;
constexpr int blockFrames = deviceRate / blocksPerSecond;

// The index runs over both channels, so the right channel is one step of the sine ahead of the
// left. A higher number gives a higher tone.
std::vector<int16_t> OneSecondOfTone(int number) {
    std::vector<int16_t> samples(2 * soundRate);
    for (size_t i = 0; i < samples.size(); ++i) {
        samples[i] = static_cast<int16_t>(3000 * std::sin(static_cast<double>(i) * 0.01 * (number + 1)));
    }
    return samples;
}

void MixOurs(benchmark::State& state) {
    HandOutput::Start({.rate = deviceRate, .containerBits = 32, .validBits = 32, .isFloat = true});
    for (int number = 0; number < soundCount; ++number) {
        const std::string file = wave::File(OneSecondOfTone(number), {.channels = 2, .rate = soundRate});
        const int sound = qz::LoadSoundFromMemoryImage(file.data(), file.size());
        qz::SetSoundHandleVolume(200 + number, sound);
        // The sounds last one second, so they loop to keep all of them in the mix however many
        // blocks are pulled.
        if (qz::PlaySoundHandle(sound, qz::SoundPlayType::Loop) < 0) state.SkipWithError("a sound doesn't play");
    }
    for (auto _ : state) benchmark::DoNotOptimize(HandOutput::Pull<float>(blockFrames));
    qz::ShutdownSoundSystem();
}

void MixWithSdl(benchmark::State& state) {
    // 2 * 44100 / 100 = 882 samples are 10 ms of source, which become 480 frames at the rate of
    // the device.
    constexpr int sourceSamples = 2 * soundRate / blocksPerSecond;
    std::vector<std::pair<std::vector<int16_t>, SDL_AudioStream*>> sounds;
    for (int number = 0; number < soundCount; ++number) {
        sounds.emplace_back(OneSecondOfTone(number),
                            SDL_NewAudioStream(AUDIO_S16, 2, soundRate, AUDIO_F32, 2, deviceRate));
    }
    std::vector<Uint8> converted(blockFrames * 2 * sizeof(float));
    int block = 0;
    for (auto _ : state) {
        // SDL_MixAudioFormat adds to what the buffer holds, so each block starts from zeros.
        std::vector<Uint8> sum(converted.size());
        int volume = 64;
        for (const auto& [samples, stream] : sounds) {
            SDL_AudioStreamPut(stream, &samples[block * sourceSamples], sourceSamples * sizeof(int16_t));
            const int size = SDL_AudioStreamGet(stream, converted.data(), static_cast<int>(converted.size()));
            // The volume is raised before its use, so it runs from 65 to 96, where 128 is SDL's
            // full volume.
            SDL_MixAudioFormat(sum.data(), converted.data(), AUDIO_F32, size, ++volume);
        }
        benchmark::DoNotOptimize(sum);
        // Block 99 covers the samples 87,318 to 88,199, the last of the vector, and then the tone
        // starts over.
        block = (block + 1) % blocksPerSecond;
    }
    for (const auto& sound : sounds) SDL_FreeAudioStream(sound.second);
}

BENCHMARK(MixOurs)->Name("Mixer/ours");
BENCHMARK(MixWithSdl)->Name("Mixer/SDL2");

}  // namespace
