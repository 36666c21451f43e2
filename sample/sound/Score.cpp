/*
 * Reads melodies, chords and figures from text. WordsOf cuts the text into names with lengths and
 * PitchOf turns a name into semitones; Melody and Accompaniment add up the lengths to know when
 * each note starts.
 */
#include "Score.h"

#include <sstream>
#include <stdexcept>
#include <string>

namespace {

constexpr int octave = 12;

struct Word {
    std::string name;
    int length;
};

std::vector<Word> WordsOf(std::string_view text) {
    std::vector<Word> words;
    std::istringstream stream{std::string(text)};
    for (std::string word; stream >> word;) {
        const size_t colon = word.find(':');
        // "g4:4" gives g4 and 4. A bar line gets length 1 too, so Melody must skip it before
        // adding to the time.
        words.push_back({word.substr(0, colon), colon == word.npos ? 1 : std::stoi(word.substr(colon + 1))});
    }
    return words;
}

// Semitones above C.
int PitchOf(const std::string& name) {
    // The letters stand at their semitones: c at 0, e at 4, f at 5, b at 11.
    const int natural = static_cast<int>(std::string_view("c d ef g a b").find(std::tolower(name[0])));
    return natural + (name[1] == '#') - (name[1] == 'b');
}

}  // namespace

std::vector<Note> Melody(int barLength, std::string_view text) {
    std::vector<Note> notes;
    int time = 0;
    for (const auto& [name, length] : WordsOf(text)) {
        if (name == "|") {
            if (time % barLength != 0) throw std::logic_error("a bar is too long or too short: " + std::string(text));
            continue;
        }
        // a4 is 9 + 12 * 5 = 69. The octave is a single digit.
        if (name != "-") notes.push_back({time, length, PitchOf(name) + octave * (name.back() - '0' + 1)});
        time += length;
    }
    return notes;
}

std::vector<Note> Accompaniment(std::string_view chords, int lowestKey, std::string_view figure) {
    std::vector<Note> notes;
    int time = 0;
    for (const Word& chord : WordsOf(chords)) {
        // The first key from `lowestKey` up with that pitch: F from 38 gives 38 + 87 % 12 = 41.
        // The ten octaves keep the remainder from being negative.
        const int root = lowestKey + (PitchOf(chord.name) + 10 * octave - lowestKey) % octave;
        const int triad[] = {0, chord.name.back() == 'm' ? 3 : 4, 7};
        for (const auto& [steps, length] : WordsOf(figure)) {
            // Step 4 is the third, an octave up.
            for (const char step : steps) {
                if (step != '-')
                    notes.push_back({time, length, root + triad[(step - '0') % 3] + (step - '0') / 3 * octave});
            }
            time += length;
        }
    }
    return notes;
}
