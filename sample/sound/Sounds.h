#pragma once

struct GameData;

// The rows of the game's three lists of sounds.
enum class Music { Harbour, Day, Night };
enum class Ambience { Waves };
enum class Cue { Cursor, Decide, Cancel, Door, Chest, Found, Friend, Saved, Bark, Mew, Dig, Flame, Bell };

// Each writes its files and lists them.
void AddMusic(GameData& game);
void AddNoises(GameData& game);  // the ambience and the cues
