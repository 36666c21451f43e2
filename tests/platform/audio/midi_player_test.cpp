/*
 * Plays small MIDI files, built in memory, through the GGS4 functions and judges them by the sound
 * that reaches the card. A test opens the device, adds a song under a key, plays that key and then
 * listens. With the card set by hand, time moves on only as far as a test hears it, so positions
 * can be checked to the millisecond. With the sound going into a file, the song runs by itself,
 * and the tests wait for a state and read the file after closing the device.
 */
#include "midi_player.h"

#include <gmock/gmock.h>

#include <random>

#include "Hearing.h"
#include "MidiFiles.h"
#include "TemporaryFolder.h"
#include "modules.h"

using namespace win;
using namespace hearing;
using namespace midi;

namespace {

class MidiPlayerTest : public TemporaryFolder {
protected:
    // Some tests have closed the device themselves by then, so closing it twice must do no harm.
    void TearDown() override { GGS4CloseDevice(); }

    // The card has to be set before the device opens.
    static void OpenByHand() {
        win::testing::SetSoundCard({.rate = cardRate});
        ASSERT_EQ(GGS4OpenDevice(), 0);
    }
    static int Add(const std::string& file, int key = 1) {
        return GGS4AddListFromMemory(file.data(), static_cast<int>(file.size()), 1, key);
    }
    static Frames Hear(int milliseconds) { return win::testing::HearSoundCard(cardRate * milliseconds / 1000); }
    // A song that stops takes a moment to fade.
    static float PeakOfRest() {
        Hear(10);
        return Peak(Hear(90));
    }
    // Gives -1 for a key without a song, which no real length can be.
    static int LengthOf(int key) {
        GGS_SMFINFORMATION information;
        return GGS4GetSmfInformation(&information, key) == 0 ? information.milliseconds : -1;
    }
    static GGS_PLAYERSTATUS Status() {
        GGS_PLAYERSTATUS status;
        GGS4GetPlayerStatus(&status);
        return status;
    }
    // A shared library shows in the memory map of the process once it is loaded.
    static bool IsSynthesizerLoaded() { return Read("/proc/self/maps").find("fluidsynth") != std::string::npos; }

    // Half a second of A, and at twice the tempo a quarter of a second of E.
    const std::string twoNotes = File({Tempo(100, 250'000), Flute() + Note(69, 100) + Note(76, 100)});
};

TEST_F(MidiPlayerTest, IsFoundByAnyPathAndLoadsItsInstrumentsLate) {
    EXPECT_TRUE(GetProcAddress(LoadLibraryA("Z:\\games/harbour\\GuruGuruSMF4.dll"), "GGS4Play"));
    // Here the name of the player is only a folder in the path.
    EXPECT_FALSE(LoadLibraryA("GuruGuruSMF4.dll/other.dll"));
    EXPECT_NE(Add(twoNotes), 0) << "the device isn't open";
    OpenByHand();
    EXPECT_NE(GGS4Play(0, 1, 0, 0, 0), 0);
    EXPECT_EQ(Peak(Hear(10)), 0);
    // Neither opening the device nor a refused Play loads the synthesizer; adding a song does.
    EXPECT_FALSE(IsSynthesizerLoaded());
    EXPECT_EQ(Add(twoNotes), 0);
    EXPECT_TRUE(Eventually(IsSynthesizerLoaded));
}

TEST_F(MidiPlayerTest, ANoteReachesTheSoundCardAtItsPitch) {
    PlayIntoFile("card.raw");
    for (const int shift : {0, 5}) {
        ASSERT_EQ(GGS4OpenDevice(), 0);
        ASSERT_EQ(Add(File({Flute() + Note(69, 50)})), 0);
        EXPECT_EQ(GGS4Play(0, 1, 0, 0, shift), 0);
        EXPECT_TRUE(Eventually([] { return Status().state == GGS_STATE::Stopped; }));
        GGS4CloseDevice();
        // The shift counts semitones: 5 turns key 69 into 74.
        EXPECT_EQ(StrongestKey(ReadFile("card.raw")), 69 + shift);
    }
}

TEST_F(MidiPlayerTest, ASongThatPlaysAtTheEndFadesOut) {
    PlayIntoFile("card.raw");
    // A hard cut may by chance fall where the wave crosses zero. Three rounds make it unlikely
    // that this hides one.
    for (int end = 0; end < 3; ++end) {
        ASSERT_EQ(GGS4OpenDevice(), 0);
        ASSERT_EQ(Add(File({Flute() + Note(69, 127)})), 0);
        EXPECT_EQ(GGS4Play(GGS_PLAY_LOOP, 1, 0, 0, 0), 0);
        EXPECT_TRUE(Eventually([] { return Status().milliseconds > 300; }));
        GGS4Stop(0);
        GGS4CloseDevice();
        const Frames heard = ReadFile("card.raw");
        const auto last = std::find_if(heard.rbegin(), heard.rend(), [](auto& frame) { return frame.left != 0; });
        ASSERT_NE(last, heard.rend());
        // The last frame that isn't silent must be tiny. A cut without a fade would end somewhere
        // near the peak.
        EXPECT_LT(std::abs(last->left), Peak(heard) / 50);
    }
}

TEST_F(MidiPlayerTest, ACardOfAnyRateIsInTune) {
    for (const int times : {1, 2, 4}) {  // the usual rate
        win::testing::SetSoundCard({.rate = times * cardRate});
        ASSERT_EQ(GGS4OpenDevice(), 0);
        Add(File({Flute() + Note(69, 120)}));
        GGS4Play(0, 1, 0, 0, 0);
        const Frames heard = win::testing::HearSoundCard(times * cardRate / 5);
        Frames atUsualRate;
        // StrongestKey gets frames at the usual rate, so only every second or fourth is kept.
        // Without this a card of twice the rate would seem an octave low, at 57.
        for (size_t frame = 0; frame < heard.size(); frame += times) atUsualRate.push_back(heard[frame]);
        EXPECT_EQ(StrongestKey(atUsualRate), 69) << times;
        GGS4CloseDevice();
    }
}

TEST_F(MidiPlayerTest, KeepsTimeThroughTemposSeeksAndLoops) {
    OpenByHand();
    Add(twoNotes, 7);
    EXPECT_EQ(LengthOf(7), 750);
    const struct {
        int start;
        float tempo;
        // The song lasts 750 ms and loops. From 0, 900 + 100 ms end at 1000 - 750 = 250. At twice
        // the tempo, (260 + 100) * 2 = 720. A start of -9 counts as 0, and one of 2000 wraps to
        // 500, so that 150 ms later the song stands at 650.
        int skipped, key, standsAt;  // the key is that of the 100 ms after those skipped
    } cases[] = {{0, 1, 350, 69, 450}, {0, 1, 600, 76, 700}, {0, 1, 900, 69, 250},   {500, 1, 50, 76, 650},
                 {0, 2, 260, 76, 720}, {-9, 1, 50, 69, 150}, {2000, 1, 50, 76, 650}, {500, 0.5f, 300, 76, 700}};
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        GGS4SetMasterTempo(c.tempo);
        GGS4Play(GGS_PLAY_LOOP, 7, c.start, 0, 0);
        Hear(c.skipped);
        EXPECT_EQ(StrongestKey(Hear(100)), c.key);
        EXPECT_EQ(Status().milliseconds, c.standsAt);
    }

    GGS4Pause();
    EXPECT_EQ(PeakOfRest(), 0);
    // The song was paused at 700, and the 100 ms heard since haven't moved it.
    EXPECT_THAT(Status(), ::testing::FieldsAre(GGS_STATE::Paused, 7, 700));
    GGS4Restart();
    EXPECT_EQ(GGS4DeleteListItem(7), 0);
    // At half the tempo the 50 ms left of the song last 100, so these 80 still lie within the E.
    EXPECT_EQ(StrongestKey(Hear(80)), 76) << "a song outlives its place in the list";
    EXPECT_NE(GGS4Play(0, 7, 0, 0, 0), 0);
    GGS4Restart();
    // After the refused Play, Restart brings no sound back.
    EXPECT_EQ(PeakOfRest(), 0);
}

TEST_F(MidiPlayerTest, SetsTheLoudness) {
    OpenByHand();
    const auto peakOf = [](int key, int volume, int start = 0, int fade = 0) {
        GGS4Stop(0);
        Hear(10);
        GGS4SetMasterVolume(volume);
        GGS4Play(0, key, start, fade, 0);
        return Peak(Hear(200));
    };
    Add(twoNotes);
    const float full = peakOf(1, 0);
    EXPECT_GT(full, 0.03);
    EXPECT_NEAR(peakOf(1, -64) / full, 0.25, 0.02);
    EXPECT_EQ(peakOf(1, GGS_SILENT), 0);
    EXPECT_EQ(peakOf(1, INT32_MIN), 0);
    // After 200 of the 2000 ms the fade in has reached a tenth.
    EXPECT_LT(peakOf(1, 0, 0, 2000), full * 0.11);

    // Controller 7 sets the volume of the first channel to 0 before any note. A start at 500 skips
    // the A but must still obey it.
    Add(File({Bytes({0, 0xB0, 7, 0}) + Note(69, 100) + Note(76, 100)}), 2);
    EXPECT_LT(peakOf(2, 0, 500), full / 20) << "what comes before the start sets the channels";
    EXPECT_NEAR(peakOf(1, 0) / full, 1, 0.05) << "and the next song finds them as new";
    GGS4Stop(100);
    EXPECT_GT(Peak(Hear(50)), full / 2);
    // With the 50 ms before, this passes the end of the fade at 100. The A would sound until 500,
    // so the silence comes from Stop and not from the end of the note.
    Hear(55);
    EXPECT_EQ(Peak(Hear(50)), 0);
    EXPECT_EQ(Status().state, GGS_STATE::Stopped);
}

TEST_F(MidiPlayerTest, DoesNotShiftDrums) {
    OpenByHand();
    constexpr int cowbell = 56;
    // The 10 counts the bytes after it, 0xF7 included, and must be kept in step with them.
    const std::string makeFirstChannelDrums =
        Bytes({0, 0xF0, 10, 0x41, 0x10, 0x42, 0x12, 0x40, 0x11, 0x15, 1, 0x19, 0xF7});
    const auto hear = [](const std::string& track, int shift) {
        Add(File({track}));
        GGS4Play(0, 1, 0, 0, shift);
        return StrongestKey(Hear(100));
    };
    // A drum has no key of its own in the sound. The strongest one only serves as a mark to
    // compare by.
    const int plain = hear(Note(cowbell, 50, 9), 0);
    // On channel 9, counted from 0, another key is another instrument, which is why a shift would
    // be wrong there.
    EXPECT_NE(hear(Note(cowbell + 5, 50, 9), 0), plain);
    EXPECT_EQ(hear(Note(cowbell, 50, 9), 5), plain);
    const std::string chooseBankAndKit = Bytes({0, 0xB0, 0, 0, 0, 0xC0, 0});  // FluidSynth 2.4 needs the bank too
    EXPECT_EQ(hear(makeFirstChannelDrums + chooseBankAndKit + Note(cowbell, 50), 5), plain);
}

TEST_F(MidiPlayerTest, ReadsOddFilesAndRefusesDamagedOnes) {
    OpenByHand();
    // 100 ticks are a beat of 500 ms, so the rest of 20 ticks adds 100.
    const std::string note = Note(69, 100), track = Chunk("MTrk", note + End(20));
    const struct {
        const char* name;
        std::string file;
        int length;
    } cases[] = {
        {"a rest at the end", Header(1) + track, 600},
        {"a foreign chunk and a tail", Header(1) + Chunk("XFIH", "abc") + track + "tail", 600},
        {"wrapped", "RIFF....RMIDdata...." + Header(1) + track, 600},
        {"no mark at the end", Header(1) + Chunk("MTrk", note), 500},
        {"a size too large", Header(1) + "MTrk" + Bytes({0xFF, 0xFF, 0xFF, 0xFF}) + note + End(), 500},
        {"ticks of film frames", Header(1, 0xE728) + Chunk("MTrk", Tempo(0, 1) + note), 100},
        {"no time at all", File({Tempo(0, 0) + note}), 0},
        {"longer than an int", Header(1, 1) + Chunk("MTrk", Bytes({0xFF, 0xFF, 0xFF, 0x7F, 0xC0, 0})), INT32_MAX},
        {"no ticks", Header(1, 0) + track, -1},
        {"no tracks", Header(0), -1},
        {"no status", File({Bytes({0, 69, 100})}), -1},
        {"an endless number", File({Bytes({0x80, 0x80, 0x80, 0x80, 0, 0xC0, 0})}), -1},
        {"a text beyond the track", File({Bytes({0, 0xFF, 1, 0x7F})}), -1},
    };
    for (const auto& [name, file, length] : cases) {
        EXPECT_EQ(Add(file) == 0, length >= 0) << name;
        // A refused file also leaves its key empty: the song added before it is gone.
        EXPECT_EQ(LengthOf(1), length) << name;
        // Refused songs and the one of no length are played too; a loop over 0 ms must not hang.
        GGS4Play(GGS_PLAY_LOOP, 1, 0, 0, 0);
        Hear(20);
    }
    // Every shorter beginning of a good file must be refused, down to an empty one.
    for (size_t size = 0; size < twoNotes.size(); ++size) EXPECT_NE(Add(twoNotes.substr(0, size)), 0) << size;
}

TEST_F(MidiPlayerTest, SurvivesHostileSongsAndNumbers) {
    OpenByHand();
    // The fixed seed damages the songs in the same way on each run.
    std::mt19937 random(1);
    const int numbers[] = {0, 1, -1, 24, INT32_MIN, INT32_MAX};
    const float tempos[] = {1, 0, -1, 1e30f, NAN};
    const std::string song = File({Bytes({0, 0xF0, 5, 0x7E, 0x7F, 9, 1, 0xF7, 0, 0xE0, 0, 0, 0, 0xB0, 6, 127}) +
                                   Bytes({0, 0xA0, 60, 9, 0, 0xD0, 9}) + Note(0, 1) + Note(127, 1) + Tempo(1, 9)});
    int played = 0;
    for (int round = 0; round < 300; ++round) {
        std::string file = song;
        for (int change = 0; change < 2; ++change) file[random() % file.size()] = static_cast<char>(random());
        Add(file);
        GGS4SetMasterTempo(tempos[random() % 5]);
        GGS4SetMasterVolume(numbers[random() % 6]);
        played += GGS4Play(GGS_PLAY_LOOP, 1, numbers[random() % 6], numbers[random() % 6], numbers[random() % 6]) == 0;
        ASSERT_TRUE(std::ranges::all_of(Hear(5), [](StereoFrame frame) { return std::isfinite(frame.left); }));
    }
    // Guards the test itself: if nearly all songs were refused, the rounds would prove little.
    EXPECT_GT(played, 30);
}

}  // namespace
