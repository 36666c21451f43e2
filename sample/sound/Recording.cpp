/*
 * Renders scores to samples and packs samples into a WAVE file. For a score, Sound makes each note
 * from fading sine waves, Add mixes it into the ring, and AddRoom comes last because its echoes
 * are made from the whole mix. The sum may go beyond 1 on the way; WaveFile finds the loudest
 * sample and scales everything by it.
 */
#include "Recording.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>

namespace {

// The multiple is of the note's pitch and needn't be whole: 1.003 beside 1 makes a slow beat,
// about 1.3 times a second at 440 Hz.
struct Overtone {
    double multiple, level;
    double fading;  // it falls to a third so many times a second
};

// The release is added behind the time that a note is held. Attack and release are divisors in
// Sound, so neither may be 0.
struct Timbre {
    double attack, release;  // in seconds
    double vibrato;          // as a part of the pitch
    std::vector<Overtone> overtones;
};

// In the order of the instruments.
const Timbre timbres[] = {
    {0.04, 0.14, 0.004, {{1, 1, 0.5}, {2, 0.28, 0.9}, {3, 0.12, 2}, {4, 0.03, 4}}},
    {0.004, 0.5, 0, {{1, 1, 3}, {2, 0.45, 5}, {3, 0.2, 8}, {4, 0.08, 12}}},
    {0.002, 0.7, 0, {{1, 1, 2.6}, {2, 0.22, 5}, {4, 0.16, 11}, {5.4, 0.05, 24}}},
    {0.35, 0.5, 0.002, {{1, 1, 0.2}, {1.003, 0.5, 0.2}, {2.002, 0.35, 0.3}, {3, 0.14, 0.4}}},
    {0.01, 0.12, 0, {{1, 1, 1.6}, {2, 0.5, 3}, {3, 0.2, 5}}},
};

// Eases from 0 to 1 with no kink at either end: 0.25 gives about 0.16, 0.5 gives 0.5. It stays at
// 1 beyond that, and `part` must not be negative.
double Smooth(double part) { return part >= 1 ? 1 : part * part * (3 - 2 * part); }

// Key 69 is 440 Hz and twelve keys double it, so 81 is 880.
std::vector<float> Sound(const Timbre& timbre, int key, double held) {
    constexpr double turn = 2 * std::numbers::pi, vibratoRate = 5.2;
    const double pitch = 440 * std::exp2((key - 69) / 12.0), length = held + timbre.release;
    std::vector<float> samples(static_cast<size_t>(length * Recording::rate));
    for (size_t i = 0; i < samples.size(); ++i) {
        const double time = static_cast<double>(i) / Recording::rate;
        // This is added to the phase, not to the pitch. Dividing by the rate makes the pitch sway
        // by just `vibrato`, however fast; the sway grows over the first half second.
        const double waver = timbre.vibrato * Smooth(time * 2) * std::sin(turn * vibratoRate * time) / vibratoRate;
        double sum = 0;
        for (const auto [multiple, level, fading] : timbre.overtones) {
            sum += level * std::exp(-fading * time) * std::sin(pitch * multiple * (turn * time + waver));
        }
        samples[i] = static_cast<float>(sum * Smooth(time / timbre.attack) * Smooth((length - time) / timbre.release));
    }
    return samples;
}

}  // namespace

Recording::Recording(const Score& score, double silence) : Recording(30.0 * score.length / score.tempo + silence) {
    // The tempo counts quarter notes, hence 30 and not 60: at 96 an eighth lasts 0.3125 seconds.
    const double eighth = 30.0 / score.tempo;
    for (const Part& part : score.parts) {
        std::map<std::pair<int, int>, std::vector<float>> sounds;  // by key and length, since most notes come again
        for (const auto [start, length, key] : part.notes) {
            std::vector<float>& sound = sounds[{key, length}];
            // An empty entry is one that was just created. A note is held for nine tenths of its
            // length, and its release then rings into the next.
            if (sound.empty()) sound = Sound(timbres[static_cast<int>(part.instrument)], key, 0.9 * length * eighth);
            const double volume = part.volume * (start % 2 ? 0.82 : 1);  // lighter between the beats
            // One sample less than there are, so that rounding in Add can't make the voice read
            // past the end of `sound`.
            Add(start * eighth, (sound.size() - 1.0) / rate, part.pan,
                [&, i = 0](double) mutable { return volume * sound[i++]; });
        }
    }
    AddRoom();
}

// A few echoes, by turns from the other side.
void Recording::AddRoom() {
    constexpr std::pair<double, float> echoes[] = {
        {0.043, 0.16f}, {0.113, 0.13f}, {0.197, 0.1f}, {0.311, 0.07f}, {0.467, 0.04f}};
    // A copy, so that echoes don't echo one another.
    const auto dry = samples_;
    for (int side = 0; const auto& [delay, level] : echoes) {
        side ^= 1;
        // The remainder keeps the start inside a ring that is shorter than the delay.
        size_t at = static_cast<size_t>(delay * rate) % dry.size();
        for (const auto& sample : dry) {
            samples_[at][side] += level * (sample[0] + sample[1]);
            if (++at == dry.size()) at = 0;
        }
    }
}

Bytes Recording::WaveFile(double peak) const {
    float loudest = 0;
    for (const auto [left, right] : samples_) loudest = std::max({loudest, std::abs(left), std::abs(right)});

    Bytes file;
    const auto text = [&](std::string_view letters) {
        for (const char letter : letters) file.push_back(letter);
    };
    const auto number = [&](int bytes, int64_t value) {
        // Lowest byte first, as WAVE wants it.
        for (int i = 0; i < bytes; ++i) file.push_back(static_cast<uint8_t>(value >> 8 * i));
    };
    constexpr int formatSize = 16, pcm = 1, channels = 2, bits = 16, blockSize = channels * bits / 8;
    const int64_t dataSize = std::ssize(samples_) * blockSize;
    text("RIFF");
    // Counts all that follows it: 4 bytes for "WAVE", 8 for the head of each of the two chunks,
    // and their contents.
    number(4, 20 + formatSize + dataSize);
    text("WAVEfmt ");
    for (const auto& [bytes, value] : {std::pair{4, formatSize},
                                       {2, pcm},
                                       {2, channels},
                                       {4, rate},
                                       {4, rate * blockSize},
                                       {2, blockSize},
                                       {2, bits}}) {
        number(bytes, value);
    }
    text("data");
    number(4, dataSize);
    for (const auto& sample : samples_) {
        // With a peak of 0.6 the loudest sample becomes 19660 of 32767.
        for (const float value : sample) number(2, std::lround(value / loudest * peak * INT16_MAX));
    }
    return file;
}
