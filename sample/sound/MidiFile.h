#pragma once

#include "Output.h"
#include "Score.h"

// A standard MIDI file of one track, with a channel for each part.
Bytes MidiFile(const Score& score);
