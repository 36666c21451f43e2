#include "QzSoundLoad.h"
#include "QzLoopText.h"
#include "SoundTest.h"

using namespace qz;
using namespace std::string_literals;
using testing::HasSubstr;

namespace {

class SoundLoadTest : public SoundTest {
protected:
    static bool IsStream(int sound) { return FindSound(sound)->stream != nullptr; }
};

TEST_F(SoundLoadTest, ReadsLoopTexts) {
    const auto wide = [](const std::string& text, bool bigEndian) {
        std::string bytes = bigEndian ? "\xFE\xFF" : "\xFF\xFE";
        for (const char letter : text) bytes += bigEndian ? std::string{'\0', letter} : std::string{letter, '\0'};
        return bytes;
    };
    const std::pair<std::string, std::optional<LoopArea>> cases[] = {
        {"LOOPSTART=1000\r\nLOOPLENGTH=500", LoopArea{1000, 1500}},
        {"\x83\x4C LOOPSTART = 7,LOOPEND = x9;", LoopArea{7, 9}},  // a character whose second byte is "L"
        {"\xEF\xBB\xBFLOOPSTART=1 LOOPEND=2", LoopArea{1, 2}},
        {wide("LOOPSTART=1 LOOPEND=2", false), LoopArea{1, 2}},
        {wide("LOOPSTART=1 LOOPEND=2", true), LoopArea{1, 2}},
        {"LOOPSTART=1000LOOPEND=2000", {}},
        {"LOOPSTART=500\nLOOPEND=500", {}},
        {"Loop: LOOPSTART=1 LOOPEND=2", {}},
        {"LOOPSTART=1", {}},
        {"LOOPSTART=1 LOOPEND=", {}},
        {"LOOPSTART=1 LOOPEND=4294967298", {}},
        {"LOOPSTART=2000000000 LOOPLENGTH=2000000000", {}},
        {std::string(240, ' ') + "LOOPSTART=1 LOOPEND=2", {}},
        {"", {}},
    };
    for (const auto& [text, loop] : cases) {
        Write("a.b_loop.txt", text);
        EXPECT_EQ(ReadLoopTextFile(MakeLoopTextFileName(u"a.b.ogg")), loop) << text;
    }
}

TEST_F(SoundLoadTest, TakesTheLoopFromTheCallerTheTextOrTheFile) {
    Write("song.wav", wave::File(wave::Ramp(0, 9000), {}, wave::LoopChunk(1000, 3000)));
    const auto plays = [&](const SoundLoadParams& params, const Samples& expected) {
        const int sound = LoadSoundFileWithParams(params, u"song.wav");
        PlaySoundHandle(sound, SoundPlayType::Once);
        const auto result = Hears(expected);
        ReleaseHandle(sound);
        return result;
    };
    EXPECT_TRUE(plays({}, Stretches({{0, 3000}, {1000, 3000}})));
    Write("song_loop.txt", "LOOPSTART=4000 LOOPEND=9000"s);
    EXPECT_TRUE(plays({}, Stretches({{0, 9000}, {4000, 9000}})));
    EXPECT_TRUE(plays({.loopTime = {250, 500}, .loopSamples = {1, 2}}, Stretches({{0, 4000}, {2000, 4000}})));
    EXPECT_TRUE(plays({.ignoreLoopTags = true}, Stretches({{0, 9000}}, 100)));
    SetSoundLoadIgnoreLoopTags(true);
    EXPECT_TRUE(plays(FillSoundLoadParams(), Stretches({{0, 9000}}, 100)));
}

TEST_F(SoundLoadTest, StreamsWhatIsLongAndWhatIsMusic) {
    EXPECT_FALSE(IsStream(Load(wave::File(Samples(18099), {.rate = 100}))));
    EXPECT_TRUE(IsStream(Load(wave::File(Samples(18100), {.rate = 100}))));
    EXPECT_EQ(SetSoundLoadDataType(SoundDataType{4}), -1);
    EXPECT_FALSE(IsStream(LoadRamp(10, SoundDataType{1})));

    for (const char* name : {"a.WAV", "a.ogg"}) Write(name, wave::File(wave::Ramp(0, 10)));
    EXPECT_EQ(FindSound(LoadBgmFile("a.WAV"))->stream->ring->buffer.size, 13 * 16000);
    EXPECT_EQ(FindSound(LoadBgmFile("a.ogg"))->stream->ring->buffer.size, 16000);
    EXPECT_EQ(FillSoundLoadParams().dataType, SoundDataType::Decoded);

    Load(wave::File(Samples(88200), {.channels = 2, .rate = 44100}));
    EXPECT_EQ(DumpHandlesOfType(HandleType::Sound), 0);
    EXPECT_THAT(Log(), HasSubstr("Type:Stream SamplePerSec:100 BitsPerSample:16 Channels:1"));
    EXPECT_THAT(Log(), HasSubstr("Type:Normal SamplePerSec:44100 BitsPerSample:16 Channels:2 Samples:44100"));
}

TEST_F(SoundLoadTest, AFailedLoadSaysWhyAndLeavesNothing) {
    const int blocks = GetLibMemoryBlockCount();
    Write("noise.wav", "no sound at all"s);
    EXPECT_EQ(LoadSoundFileWithParams({}, u"noise.wav"), -1);
    EXPECT_EQ(LoadSoundFileWithParams({}, u"none.wav"), -1);
    EXPECT_EQ(LoadBgmFile("noise.wav"), -1);
    EXPECT_EQ(LoadBgmFile("no"), -1);
    EXPECT_EQ(Load("", SoundDataType::Image), -1);
    EXPECT_EQ(LoadRamp(10, SoundDataType::Decoded, 11), -1);
    EXPECT_EQ(GetLibMemoryBlockCount(), blocks);
    for (const char* text :
         {"音声ファイルのＰＣＭへの変換に失敗しました", "Sound File Setup Error : ", "Sound File Load Error : ",
          "音声データのオープンに失敗しました", "Sound File Open Error : ", "イメージのセットアップに失敗しました"}) {
        EXPECT_THAT(Log(), HasSubstr(text));
    }
}

TEST_F(SoundLoadTest, BuffersAndDuplicatesOverlap) {
    const int sound = Load(wave::File({1, 10, 100, 1000}), SoundDataType::Decoded, 2);
    PlaySoundHandle(sound, SoundPlayType::Once);
    EXPECT_TRUE(Hears({1}));
    PlaySoundHandle(sound, SoundPlayType::Once, false);                // from where the first one is
    EXPECT_EQ(PlaySoundHandle(sound, SoundPlayType::Once, false), 0);  // no buffer is free
    EXPECT_TRUE(Hears({20}));
    PlaySoundHandle(sound, SoundPlayType::Once);
    EXPECT_TRUE(Hears({101}));

    const int duplicate = DuplicateSoundHandle(sound);
    PlaySoundHandle(duplicate, SoundPlayType::Once);
    EXPECT_TRUE(Hears({1011}));
    ReleaseHandle(sound);
    DeleteSoundWhenStopped(duplicate);
    PumpWindowMessages();
    EXPECT_TRUE(Hears({10, 100, 1000, 0}));

    PlaySoundHandle(duplicate, SoundPlayType::Once, false);
    EXPECT_TRUE(Hears({1, 10, 100, 1000})) << "one that has ended begins anew";
    PumpWindowMessages();
    EXPECT_EQ(CheckSoundHandlePlaying(duplicate), -1);
}

TEST_F(SoundLoadTest, TheSystemStartsOnceKeepsWhatIsKeptAndIsSilentWithoutAnOutput) {
    Write("a.wav", wave::File(wave::Ramp(0, 10)));
    const int kept = LoadSoundFileWithParams({.keep = true}, u"a.wav"), other = LoadRamp(10);
    EXPECT_EQ(InitializeSoundSystem(), -1);
    EXPECT_EQ(DeleteAllSoundHandles(), 0);
    EXPECT_EQ(CheckSoundHandlePlaying(kept), 0);
    EXPECT_EQ(CheckSoundHandlePlaying(other), -1);

    ShutdownSoundSystem();
    const SoundOutputOpener broken = [] { return SoundOutputOpening(); };
    EXPECT_EQ(InitializeSoundSystem({&broken, 1}), -1);
    EXPECT_EQ(PlaySoundHandle(kept, SoundPlayType::Once), -1);
    EXPECT_EQ(LoadRamp(10), -1);
    EXPECT_EQ(DeleteAllSoundHandles(), -1);
    EXPECT_EQ(PumpWindowMessages(), 0);
}

}  // namespace
