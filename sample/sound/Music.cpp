// The three tunes.
#include "GameData.h"
#include "MidiFile.h"
#include "Recording.h"
#include "Sounds.h"

namespace {

using enum Instrument;

constexpr int bars = 16, waltz = 6, march = 8;  // the last two are eighths in a bar
constexpr int bassKey = 38, harpKey = 48, stringsKey = 53;

// A slow waltz in F, for the title and the ending.
Score HarbourLights() {
    // One chord for each of the 16 bars; the wider gaps only group them by four.
    constexpr std::string_view chords = "F Am Bb F  Gm Dm Bb C  F Am Bb Dm  Gm C F F";
    const auto tune = Melody(waltz, R"(
        a4:2 c5:2 f5:2  | e5:3 d5 c5:2   | d5:2 f5:2 d5:2   | c5:6      |
        bb4:2 d5:2 g5:2 | f5:3 e5 d5:2   | d5:2 c5:2 bb4:2  | g4:4 -:2  |
        a4:2 c5:2 f5:2  | a5:3 g5 e5:2   | f5:2 g5 f5 d5:2  | a5:4 f5:2 |
        g5:3 f5 d5:2    | e5:2 c5:2 g5:2 | f5:6             | -:6       |)");
    // A bar line may close several bars at once: 20 eighths of rest and 4 of notes make four bars
    // of six. The answers thus fall in bars 4 and 8, where the tune holds a note, and in the last
    // two.
    const auto answers = Melody(waltz, "-:20 a5 c6 f6:2 | -:20 g5 c6 e6:2 | -:36 | -:4 c6 a5 | f6:2 c6:2 a5:2 |");
    return {96,
            bars * waltz,
            {{Flute, 0.8, 0.1, tune},
             {MusicBox, 0.35, 0.5, answers},
             {Harp, 0.42, -0.4, Accompaniment(chords, harpKey, "0 2 3 4 3 2")},
             {Strings, 0.09, 0.3, Accompaniment(chords, stringsKey, "012:6")},
             {Bass, 0.5, 0, Accompaniment(chords, bassKey, "0:6")}}};
}

// A stroll in G, for the village by day.
Score MarketDay() {
    constexpr std::string_view chords = "G D Em C  G Am D D  C D Bm Em  C D G G";
    const auto tune = Melody(march, R"(
        b4 d5 g5:2 f#5 g5 d5:2 | a4 d5 f#5:2 e5 f#5 d5:2 | e5:2 g5 e5 b4:2 d5:2   | e5:3 d5 c5:2 -:2 |
        b4 d5 g5:2 a5 b5 g5:2  | a5:2 e5 c5 e5:2 g5:2    | f#5:2 e5 d5 e5:2 f#5:2 | d5:6 -:2         |
        e5:3 g5 c6:2 b5 a5     | a5:3 f#5 d5:4           | d5:3 f#5 b5:2 a5 f#5   | g5:3 f#5 e5:4    |
        c5 e5 g5:2 a5 g5 e5:2  | d5 f#5 a5:2 c6:2 f#5:2  | g5:6 d5:2              | g4:2 -:6         |)");
    const auto answers = Melody(march, "-:60 a5 b5 c6 d6 | -:56 | -:2 d6 b5 g5 b5 d6:2 |");
    // Accompaniment goes on to the next chord where the figure ends, so a figure must fill exactly
    // one bar: "0:3 - 2:2 3 2" is 3 + 1 + 2 + 1 + 1 = 8 eighths. The tune is given to two
    // instruments, the music box being the softer.
    return {116,
            bars * march,
            {{Flute, 0.6, 0.1, tune},
             {MusicBox, 0.22, -0.2, tune},
             {MusicBox, 0.35, 0.5, answers},
             {Harp, 0.24, -0.4, Accompaniment(chords, stringsKey, "- 12 012 - - 12 012 2")},
             {Bass, 0.62, 0, Accompaniment(chords, bassKey, "0:3 - 2:2 3 2")}}};
}

// A lullaby in D minor, for the night.
Score FogOnTheWater() {
    // A chord without an m is major, so A has c# as its third, which the tune plays in bars 8 and
    // 14.
    constexpr std::string_view chords = "Dm Bb F C  Gm Dm Bb A  Dm Bb F C  Gm A Dm Dm";
    const auto tune = Melody(waltz, R"(
        d5:2 f5:2 a5:2  | bb5:3 a5 f5:2   | a5:2 f5:2 c5:2 | e5:6       |
        d5:2 g5:2 bb5:2 | a5:3 g5 f5:2    | f5:2 e5:2 d5:2 | e5:4 c#5:2 |
        d5:2 f5:2 a5:2  | d6:3 c6 bb5:2   | a5:2 c6:2 a5:2 | g5:4 e5:2  |
        g5:3 f5 d5:2    | e5:2 a4:2 c#5:2 | d5:6           | -:6        |)");
    return {76,
            bars * waltz,
            {{MusicBox, 0.95, 0.1, tune},
             {Harp, 0.7, -0.4, Accompaniment(chords, harpKey, "0 2 4 3 2:2")},
             {Strings, 0.42, 0.3, Accompaniment(chords, stringsKey, "012:6")},
             {Bass, 0.65, 0, Accompaniment(chords, bassKey, "0:6")}}};
}

}  // namespace

// The order of the calls is the order of the rows and must match the enumeration Music.
void AddMusic(GameData& game) {
    constexpr double peak = 0.6;  // leaves room for the cues
    const auto add = [&](const std::string& name, const Bytes& file) {
        WriteAsset(name, file);
        game.AddSystemRow(systemType::bgm, {name});
    };
    // Recorded without silence behind it, so that the ring closes after the last bar and the tune
    // can loop: 96 eighths at tempo 96 take 30 seconds. The third tune skips Recording and is
    // stored as notes.
    add("Music/HarbourLights.wav", Recording(HarbourLights()).WaveFile(peak));
    add("Music/MarketDay.wav", Recording(MarketDay()).WaveFile(peak));
    add("Music/FogOnTheWater.mid", MidiFile(FogOnTheWater()));
}
