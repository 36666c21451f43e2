#include "OutputTest.h"
#include "QzSoundOutput.h"

using namespace qz;
using namespace hearing;
using testing::HasSubstr;
using testing::Not;

namespace {

struct Failure {
    const char* call;
    int nth = 1, times = 1;
};
constexpr Failure noEndpoint{"IMMDeviceEnumerator::GetDefaultAudioEndpoint"};

const std::string shared = "\t動作モード         : 共有モード", exclusive = "\t動作モード         : 排他モード";
const std::string directSound = ":DirectSound の初期化は正常に終了しました", none = "サウンド関連の終了処理";

struct Start {
    std::vector<Failure> failures;
    std::vector<std::string> log;  // its last text tells the output
};

class SoundOutputsTest : public OutputTest {
protected:
    void ExpectStart(const Start& start, const WasapiSettings& settings = {}) {
        SCOPED_TRACE(start.log.front());
        ShutdownSoundSystem();
        wasapiSettings = settings;
        TakeLog();
        for (const auto& [call, nth, times] : start.failures) win::testing::FailCall(call, nth, times);
        const bool opens = start.log.back() != none;
        EXPECT_EQ(InitializeSoundSystem(), opens ? 0 : -1);
        win::testing::Reset();
        EXPECT_TRUE(HasInOrder(TakeLog(), start.log));
        if (!opens) return;
        PlaySoundHandle(Load(Samples(rampRate, 8192)), SoundPlayType::Once);
        EXPECT_NEAR(win::testing::HearSoundCard(3000).back().right, 0.25, 1e-4);
    }

    // The tone lasts 200 ms. Its energy tells that none of it is missing.
    void ExpectToneInFile(const std::string& logLine) {
        PlayIntoFile("card.raw");
        ASSERT_EQ(InitializeLibrary(), 0);
        for (const int sound : {LoadTone(200), Load(Samples(rampRate / 20))}) {
            PlaySoundHandle(sound, SoundPlayType::Once);
            EXPECT_TRUE(Eventually([&] { return CheckSoundHandlePlaying(sound) == 0; }));
        }
        TerminateLibrary();
        EXPECT_TRUE(HasInOrder(TakeLog(), {logLine, "Default device (disk)"}));
        const Frames heard = ReadFile("card.raw");
        EXPECT_EQ(StrongestKey(heard), 69);
        double energy = 0;
        for (const auto& [left, right] : heard) energy += left * right;
        EXPECT_NEAR(energy, cardRate * 0.2 * 0.125, 5);
    }
};

TEST_F(SoundOutputsTest, AToneReachesTheSoundCardByWasapi) { ExpectToneInFile("WASAPI の初期化を行います"); }

TEST_F(SoundOutputsTest, AToneReachesTheSoundCardByDirectSound) {
    win::testing::FailCall(noEndpoint.call);
    ExpectToneInFile("DirectSound の初期化を行います");
}

TEST_F(SoundOutputsTest, DirectSoundStandsInForEveryFailureOfWasapi) {
    StartOn({});
    const Start starts[] = {
        {{}, {"\tデバイス名 : No sound card", shared, ":WASAPI の初期化は正常に終了しました"}},
        {{{"IMMDevice::OpenPropertyStore"}}, {shared}},
        {{{"IPropertyStore::GetValue"}}, {shared}},
        {{{"IAudioRenderClient::GetBuffer", 1, 3}, {"IAudioClient::GetCurrentPadding", 1, 3}}, {shared}},
        {{{"CoCreateInstance"}}, {"\tIMMDeviceEnumerator の取得に失敗しました", directSound}},
        {{noEndpoint}, {"\tIMMDevice の取得に失敗しました", ":DirectSound の初期化を行います", directSound}},
        {{{"IMMDevice::Activate"}}, {"オーディオクライアントの取得に失敗しました", directSound}},
        {{{"IAudioClient::GetDevicePeriod"}}, {directSound}},
        {{{"IAudioClient::GetMixFormat"}}, {"共有モードのサウンドフォーマットの取得に失敗しました", directSound}},
        {{{"IAudioClient::Initialize"}}, {"初期化に失敗しました　エラーコード：80004005", directSound}},
        {{{"IAudioClient::GetService", 1}}, {"オーディオクロックの取得に失敗しました", directSound}},
        {{{"IAudioClient::GetService", 2}}, {"オーディオレンダラーの取得に失敗しました", directSound}},
        {{{"IAudioClient::GetBufferSize"}}, {"自前ミキシング作業用バッファの確保に失敗しました", directSound}},
        {{{"CreateThread"}}, {"オーディオ再生用スレッドの作成に失敗しました", directSound}},
        {{{"IAudioClient::Start"}}, {"オーディオクライアントの開始に失敗しました", directSound}},
    };
    for (const Start& start : starts) ExpectStart(start);

    ShutdownSoundSystem();
    EXPECT_EQ(InitializeSoundSystem(), 0);
    EXPECT_EQ(InitializeSoundOutput(soundOutputs), -1);
    const std::string log = TakeLog();
    EXPECT_TRUE(HasInOrder(log, {"DirectSound の終了処理は正常に終了しました", directSound}));
    EXPECT_THAT(log, Not(HasSubstr("WASAPI"))) << "a later start doesn't try it again";
}

TEST_F(SoundOutputsTest, DirectSoundDoesWithoutWhatItCan) {
    StartOn({});
    constexpr const char* create = "IDirectSound::CreateSoundBuffer";
    const Start starts[] = {
        {{},
         {"インターフェースの取得を行います....  成功", "初期化処理...  成功", "デバイスを列挙します",
          "\tModule Name :                   Description : No sound card ", "レート:768.00KHz", "レート:0.10KHz",
          "メモリ領域:0.00KB", "Primary    16bit = OK  8bit = OK ", "Secondary  MONO = OK   STEREO = OK ",
          directSound}},
        {{{"CoCreateInstance"}}, {"DirectSoundインターフェースの取得に失敗しました", none}},
        {{{"IDirectSound::Initialize"}}, {"...  初期化に失敗しました", "エラーコード 88780078", none}},
        {{{"IDirectSound::SetCooperativeLevel"}}, {"協調レベルの設定に失敗しました", none}},
        {{{create}}, {"プライマリサウンドバッファの作成に失敗しました", none}},
        {{{"IDirectSoundBuffer::SetFormat"}}, {"フォーマット設定に失敗しました", directSound}},
        {{{create, 2, 2}}, {"無音バッファの作成に失敗しました", directSound}},
        {{{"IDirectSoundBuffer::Lock"}}, {"無音バッファのロックに失敗しました", directSound}},
        {{{create, 3, 2}}, {"BEEP音用のサウンドバッファの作成に失敗しました", none}},
    };
    for (const Start& start : starts) ExpectStart(start, {.unavailable = true});

    win::testing::HideModule("DSound.DLL");
    ExpectStart({{}, {"DSOUND.DLL のロードに失敗しました", directSound}}, {.unavailable = true});
    win::testing::HideFunction("DirectSoundEnumerateW");
    ExpectStart({{}, {"列挙用関数のポインタ取得に失敗しました", directSound}}, {.unavailable = true});

    EXPECT_THAT(win::testing::PrimarySoundFormat(), testing::FieldsAre(1, 2, 44100, 176400, 4, 16, 0));
    win::testing::SetSoundCard({.channels = 1, .bits = 8});
    ExpectStart({{}, {"16bit = NO  8bit = OK", "MONO = OK   STEREO = NO", directSound}}, {.unavailable = true});
    EXPECT_THAT(win::testing::PrimarySoundFormat(), testing::FieldsAre(1, 1, 44100, 44100, 1, 8, 0));
}

TEST_F(SoundOutputsTest, TheExclusiveModeSearchesAFormatOrGivesWayToTheSharedOne) {
    StartOn({});
    constexpr const char *supports = "IAudioClient::IsFormatSupported", *initialize = "IAudioClient::Initialize";
    const std::string retry = "排他モードでの初期化に失敗したので共有モードでの初期化を試行します";
    const std::string again = "フォーマット情報を再出力", lost = "オーディオクライアントの再取得に失敗しました";
    // The card takes 48000 Hz only, which the sixth candidate is the first to have.
    const Start starts[] = {
        {{}, {"他のフォーマットでの初期化を試みます", ": 16 bit", ": 48000 Hz", "整数型", exclusive}},
        {{{supports, 1, 7}}, {": 24 bit", ": 24 bit", exclusive}},
        {{{supports, 1, 8}}, {": 32 bit", ": 24 bit", exclusive}},
        {{{supports, 1, 31}}, {"フォーマットが見つかりませんでした", "排他モードの初期化に失敗したので", shared}},
        {{{initialize, 1, 10}}, {"整数型", again, ": 32 bit", "浮動小数点型", exclusive}},
        {{{initialize, 1, 31}}, {"エラーコード：80004005", retry, "WASAPI の初期化を行います", shared}},
        {{{initialize, 1, 32}}, {retry, "エラーコード：80004005", directSound}},
        {{{initialize}, {"IMMDevice::Activate", 2}}, {lost, retry, shared}},
        {{{"CreateEventA"}}, {"イベントオブジェクトの作成に失敗しました", retry, shared}},
        {{{"IAudioClient::SetEventHandle"}}, {"イベントオブジェクトの設定に失敗しました", retry, shared}},
        {{{"IAudioClient::GetService", 2}}, {"オーディオレンダラーの取得に失敗しました", retry, shared}},
        {{{"IAudioClient::GetService", 1}}, {"オーディオクロックの取得に失敗しました", directSound}},
    };
    for (const Start& start : starts) ExpectStart(start, {.exclusiveMode = true});

    const WasapiSettings shortest{.exclusiveMode = true, .userFormat = {{.latency = 0, .rate = 48000}}};
    ExpectStart(
        {{}, {"\t遅延時間           : 3.000 ms", "NOT_ALIGNED", "160 sample", "3333.3 μs ( 3.333 ms )", exclusive}},
        shortest);
    ExpectStart({{{"IMMDevice::Activate", 2}}, {"160 sample", lost, retry, shared}}, shortest);
}

}  // namespace
