#pragma once

#include <gmock/gmock.h>

#include <cmath>

#include "GameTest.h"
#include "Game_Database.h"
#include "Game_System.h"
#include "HandOutput.h"
#include "MidiPlayer.h"
#include "QzSound.h"
#include "SoundRows.h"
#include "WaveFiles.h"
#include "testing.h"

// A game whose sound device, of 8000 frames a second, plays only when the test asks, and whose MIDI player writes down
// its calls.
class SoundManagerTest : public GameTest {
protected:
    static constexpr SoundType bgm = SoundType::Bgm, bgs = SoundType::Bgs, se = SoundType::Se;

    void SetUp() override {
        // Set before the output starts, since with one processor streams are refilled only when
        // the test pumps messages.
        win::testing::SetProcessorCount(1);
        OpenScreen();
        ASSERT_EQ(HandOutput::Start(), 0);
        // The lambdas write down just the arguments that they name, with the key first. Playing
        // key 2 from 0 without a shift gives "play 2 0 0".
        midiPlayer = MidiPlayer{
            .GGS4AddListFromMemory =
                [](const void*, int size, int, int key) {
                    return Note("add", {key, size});
                },
            .GGS4DeleteListItem = [](int key) { return Note("delete", {key}); },
            .GGS4ClearList = [] { Note("clear"); },
            .GGS4Play =
                [](int, int key, int start, int, int shift) {
                    return Note("play", {key, start, shift});
                },
            .GGS4Stop = [](int) { Note("stop"); },
            .GGS4Pause = [] { Note("pause"); },
            .GGS4Restart = [] { Note("restart"); },
            .GGS4SetMasterVolume = [](int volume) { Note("volume", {volume}); },
            .GGS4SetMasterTempo = [](float factor) { Note("tempo", {static_cast<int>(std::lround(factor * 100))}); },
        };
    }

    // A new regular row.
    static int AddRow(SoundType type, const std::string& file, int volume = 0, int tempo = 0, int loopMs = 0) {
        auto& rows = systemDatabase.types[SoundDbType(type)].rows;
        // The table ends with the spare rows, and a regular row has to go in before them. If 3 of
        // 10 rows were spare, the new one would land at index 7, which is then the last regular
        // one.
        rows.insert(rows.end() - spareSoundRows, DbRow{.cells = {file, volume, tempo, loopMs}});
        return RegularRowCount(type) - 1;
    }

    // A file whose samples tell their place.
    static std::string Ramp(const std::string& name, int length = 16000, const std::string& comments = {}) {
        Write("Data/" + name, wave::Riff(wave::Chunk("LIST", comments) + wave::FormatChunk() +
                                         wave::Chunk("data", wave::Bytes(wave::Ramp(0, length)))));
        return name;
    }

    static void PlayFile(SoundType type, const std::string& text, int fade = 0, int channel = allSoundChannels) {
        // First the file is given a row, then that row is played. When there is nothing to play,
        // no command follows.
        const int row = PlaySoundFile(type, fade, 0, 100, 100, 0, text);
        if (row != nothingToPlay) PlaySoundCommand(type, row, fade, 0, channel);
    }

    static void Update(int frames) {
        for (int frame = 0; frame < frames; ++frame) UpdateSounds();
    }

    // On the library's scale up to 255, where 3 is the least that it tells from silence; -1 for a deleted sound.
    static int VolumeOf(int handle) {
        const int level = qz::GetSoundHandleChannelVolumeLevel(0, handle);
        // Undoes a logarithmic scale on which 10000 is full volume: 10000 gives 255, 9000 gives
        // 161, and 1, the lowest above silence, gives 2.55, rounded to 3. Zero and negative levels
        // pass unchanged.
        return level <= 0 ? level : static_cast<int>(std::lround(255 * std::pow(10.0, (level - 10000) / 5000.0)));
    }

    // Listening uses up what it hears: each call moves playback on by 100 frames, 12.5 ms at this
    // device's rate.
    static bool IsSilent() { return HandOutput::Hear(100) == std::vector<int16_t>(100); }

    // Taking empties the record, so the next call gives only what came after this one.
    static std::string TakeMidiCalls() { return std::exchange(midiCalls, {}); }

private:
    // Calls are joined by commas and arguments by spaces, as in "stop, delete 3". It is static so
    // that lambdas without captures can call it, and its 0 serves as their result.
    static int Note(const std::string& call, std::initializer_list<int> arguments = {}) {
        midiCalls += (midiCalls.empty() ? "" : ", ") + call;
        for (const int argument : arguments) midiCalls += " " + std::to_string(argument);
        return 0;
    }
    static inline std::string midiCalls;
};
