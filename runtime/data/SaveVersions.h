#pragma once

// The versions of a save's layout that decide more than whether a field is there. Those that only added fields stand as
// plain numbers in the lists of fields.
namespace saveVersion {

inline constexpr int escapeLengths = 125;  // the escapes in texts have a length
inline constexpr int language = 138;       // holds the language of the built-in texts
// Holds whatever is under way: on the map glides, jumps, waits, effects, scrolls, shakes, the events' pages and their
// parallel scripts; of pictures the starts of moves, passing effects, how far a text is revealed, and delayed commands.
// After an older save the characters stand still.
inline constexpr int motion = 141;
// Holds the mask screen, which is off after an older save, and text pictures of any length.
inline constexpr int mask = 142;
// Holds the measures of the screen, the map and the characters, and the number of the tile set, since an update of the
// game may change them.
inline constexpr int measures = 143;

// What is written. Each version has a stored save in tests/runtime/save/data.
inline constexpr int current = 143;

}  // namespace saveVersion
