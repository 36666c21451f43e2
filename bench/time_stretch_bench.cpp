/*
 * Compares qz::TimeStretch with the "tempo" effect of libsox on the same signal, which SampleAt
 * computes from the index alone. Both sources are filled before the timed loop, as floats for the
 * one and as 32-bit integers for the other. The sox effect is created, run and freed in each
 * iteration, so its setup counts too.
 */
#include <benchmark/benchmark.h>
#include <sox.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "QzSoftSamples.h"

// 20 seconds of stereo floats at 44,100 Hz are made 1.25 times as long, at the same pitch.
namespace {

constexpr int rate = 44100, channels = 2, length = 20 * rate, stretchedLength = length * 5 / 4;

// A chord that glides, and is another in each channel.
float SampleAt(size_t index) {
    // The index counts interleaved samples: 88,201 is frame 44,100 of channel 1, so the time is 1
    // and the turns are 220 + 1 + 55 = 276.
    const double time = static_cast<double>(index / channels) / rate,
                 turns = time * (220 + time + index % channels * 55);
    return static_cast<float>(0.3 * std::sin(6.283 * turns) + 0.2 * std::sin(9.42 * turns));
}

void StretchOurs(benchmark::State& state) {
    const auto format = qz::SoftFormat::Floats(channels, rate);
    auto source = *qz::AllocSoftSamples(format, length), result = *qz::AllocSoftSamples(format, stretchedLength);
    for (size_t index = 0; float& sample : source.As<float>()) sample = SampleAt(index++);
    for (auto _ : state) {
        if (qz::TimeStretch(source, result) < 0) state.SkipWithError("it is refused");
    }
}

// Its effect "tempo" with the settings that it has by itself, from memory to memory.
void StretchWithSox(benchmark::State& state) {
    // The result has room for one second more than expected, so that a longer output shows up in
    // the check of the length.
    std::vector<sox_sample_t> source(length * channels), result((stretchedLength + rate) * channels);
    // The two sines reach 0.5 at most, so the scaled value fits into 32 bits.
    for (size_t index = 0; sox_sample_t & sample : source)
        sample = static_cast<sox_sample_t>(SampleAt(index++) * 0x1p31);
    sox_get_globals()->verbosity = 0;
    for (auto _ : state) {
        sox_effect_t* tempo = sox_create_effect(sox_find_effect("tempo"));
        // The effect takes a speed, not a length: 1 / 1.25 = 0.8.
        char factor[] = "0.8";
        char* options[] = {factor};
        sox_effect_options(tempo, 1, options);
        // No effects chain runs this effect, so the signal that a chain would fill in is set by
        // hand.
        tempo->in_signal = tempo->out_signal = {.rate = rate, .channels = channels, .precision = 32};
        tempo->handler.start(tempo);

        size_t read = 0, written = 0;
        // The sizes go in as the room there is and come back as what was used. Once the input is
        // used up, drain fetches what the effect still holds, until a call writes nothing.
        for (size_t given = 1; read < source.size() || given > 0; written += given) {
            size_t taken = std::min(sox_get_globals()->bufsiz, source.size() - read);
            given = std::min(sox_get_globals()->bufsiz, result.size() - written);
            taken > 0 ? tempo->handler.flow(tempo, &source[read], &result[written], &taken, &given)
                      : tempo->handler.drain(tempo, &result[written], &given);
            read += taken;
        }
        if (written != stretchedLength * channels) state.SkipWithError("sox gives another length");
        tempo->handler.stop(tempo);
        free(tempo->priv);
        free(tempo);
    }
}

BENCHMARK(StretchOurs)->Name("TimeStretch/ours")->Unit(benchmark::kMillisecond);
BENCHMARK(StretchWithSox)->Name("TimeStretch/sox")->Unit(benchmark::kMillisecond);

}  // namespace
