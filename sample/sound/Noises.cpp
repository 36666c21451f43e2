// The sea, and the short sounds.
#include <cmath>
#include <numbers>

#include "GameData.h"
#include "Recording.h"
#include "Sounds.h"

namespace {

constexpr double pi = std::numbers::pi;

// From 0 to 1 and back to 0 as `part` goes from 0 to 1. The lower `skew`, the sooner it is at its top.
double Swell(double part, double skew) { return std::pow(std::sin(pi * std::pow(part, skew)), 2); }

Recording Waves() {
    constexpr double length = 6.5;
    // The last wave starts at 8.1 and lasts 6.5 seconds, so its final 2.6 run on over the start of
    // the ring and hide the seam.
    Recording sea(12);
    Noise noise;
    for (const auto& [start, pan] : {std::pair{0.0, -0.5}, {3.7, 0.5}, {8.1, 0.0}}) {
        sea.Add(start, length, pan, [&](double time) {
            // The swell sets both loudness and brightness, which goes from 0.04 to 0.16 and back.
            // With 0.7 the top comes after about 0.37 of the length.
            const double swell = Swell(time / length, 0.7);
            return swell * noise.Next(0.04 + 0.12 * swell);
        });
    }
    return sea;
}

// The tune must have at least one note, as the last one sets the length. The 1.2 seconds behind it
// hold the longest release, 0.7, and the latest echo, 0.467, so nothing wraps round to the start.
Recording Jingle(Instrument instrument, int tempo, std::string_view tune) {
    constexpr double ringing = 1.2;
    const std::vector<Note> notes = Melody(1, tune);
    return Recording({tempo, notes.back().start + notes.back().length, {{instrument, 1, 0, notes}}}, ringing);
}

// A voice whose pitch rises from `low` to `high` and falls again, so many times.
Recording Cry(int times, double length, double low, double high, double hoarseness) {
    // Each cry has a pause of 0.6 of its length behind it: two of 0.12 seconds start at 0 and
    // 0.192.
    Recording cry(times * length * 1.6);
    Noise noise;
    double phase = 0;
    for (int i = 0; i < times; ++i) {
        cry.Add(i * length * 1.6, length, 0, [&](double time) {
            const double swell = Swell(time / length, 0.55);
            // The phase is summed up sample by sample because the pitch keeps changing; computing
            // it from the time alone would bend the pitch wrongly. This relies on Add calling the
            // voice once a sample, in order.
            phase += 2 * pi * (low + (high - low) * swell) / Recording::rate;
            // The sine within the sine adds overtones as the swell grows, so the voice is sharpest
            // at its loudest.
            return swell * (std::sin(phase + 1.6 * swell * std::sin(phase)) + hoarseness * noise.Next(0.3));
        });
    }
    return cry;
}

// Puffs of noise, each with a thud of that pitch in it.
Recording Rustle(int times, double length, double brightness, double thud) {
    // The spare 0.01 seconds keep rounding from pushing the end of the last puff onto the start.
    Recording rustle(times * length + 0.01);
    Noise noise;
    for (int i = 0; i < times; ++i) {
        rustle.Add(i * length, length, 0, [&](double time) {
            // The thud rises by 0.3 of its pitch with each puff, as from 110 to 143 for the door.
            // A pitch of 0 makes the sine 0 and leaves only noise.
            const double knock = std::sin(2 * pi * thud * (1 + 0.3 * i) * time) * std::exp(-30 * time);
            return Swell(time / length, 0.3) * (noise.Next(brightness) + knock);
        });
    }
    return rustle;
}

}  // namespace

// The cues must be added in the order of the enumeration Cue, since their place in the list is
// their row. WaveFile scales each sound to the peak given here, so the levels inside the functions
// above matter only relative to each other.
void AddNoises(GameData& game) {
    using enum Instrument;
    const auto add = [&](int type, const std::string& name, double peak, const Recording& sound) {
        WriteAsset("Sounds/" + name + ".wav", sound.WaveFile(peak));
        game.AddSystemRow(type, {"Sounds/" + name + ".wav"}, name);
    };
    add(systemType::bgs, "Waves", 0.1, Waves());

    add(systemType::se, "Cursor", 0.12, Jingle(Harp, 600, "g5"));
    add(systemType::se, "Decide", 0.18, Jingle(Harp, 500, "g5 d6"));
    add(systemType::se, "Cancel", 0.16, Jingle(Harp, 500, "d5 g4"));
    add(systemType::se, "Door", 0.3, Rustle(2, 0.13, 0.1, 110));
    add(systemType::se, "Chest", 0.3, Rustle(3, 0.09, 0.2, 160));
    add(systemType::se, "Found", 0.3, Jingle(MusicBox, 320, "g5 b5 d6 g6:4"));
    add(systemType::se, "Friend", 0.3, Jingle(Flute, 260, "d5 g5 b5 a5 b5 d6:4"));
    add(systemType::se, "Saved", 0.25, Jingle(Harp, 380, "g4 d5 g5 a5 d6 g6:3"));
    add(systemType::se, "Bark", 0.28, Cry(2, 0.12, 240, 460, 1.2));
    add(systemType::se, "Mew", 0.2, Cry(1, 0.5, 620, 900, 0));
    add(systemType::se, "Dig", 0.22, Rustle(7, 0.12, 0.35, 0));
    add(systemType::se, "Flame", 0.3, Rustle(1, 1.6, 0.12, 60));
    add(systemType::se, "Bell", 0.3, Jingle(MusicBox, 110, "c5 c5:2 c5 c5:4"));
}
