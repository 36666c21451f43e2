#pragma once

// From this version on, saves also hold whatever is under way: on the map glides, jumps, waits, effects, scrolls,
// shakes, the events' pages and their parallel scripts; of pictures the starts of moves, passing effects, how far a
// text is revealed, and delayed commands. After an older save the characters stand still.
inline constexpr int firstSaveVersionWithMotion = 141;
