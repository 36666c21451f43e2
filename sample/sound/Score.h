#pragma once

#include <string_view>
#include <vector>

// Music as it is written down. Times are in eighth notes.

enum class Instrument { Flute, Harp, MusicBox, Strings, Bass };

struct Note {
    int start, length;
    int key;  // as in MIDI: 60 is middle C
};

struct Part {
    Instrument instrument;
    double volume;  // 0 to 1
    double pan;     // -1 left to 1 right
    std::vector<Note> notes;
};

struct Score {
    int tempo;  // quarter notes a minute
    int length;
    std::vector<Part> parts;
};

// "a4:2 c#5 bb4 -:2 | ...": each word is a note with its octave, or a rest, and its length unless that is 1. Throws
// when a bar line stands where no bar ends.
std::vector<Note> Melody(int barLength, std::string_view text);

// Plays a figure over each of the chords, "F Am Bb", a bar for each. The figure is written like a melody, with the
// steps of the chord for notes: 0 its root, which lies from `lowestKey` up, 1 its third, 2 its fifth, 3 the root an
// octave higher, and so on. "012" sounds three at once.
std::vector<Note> Accompaniment(std::string_view chords, int lowestKey, std::string_view figure);
