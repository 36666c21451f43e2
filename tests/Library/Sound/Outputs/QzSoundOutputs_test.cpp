/*
 * Makes the start of the sound system fail at chosen Windows calls and checks which output then
 * takes over. Tables of Start pair the calls to fail with the log texts to find in order.
 * ExpectStart runs one row: it restarts the system with those failures, compares the log and, if
 * an output opened, plays a constant level to prove that it works. The settings are globals that a
 * failed start changes, so the tests set them anew where a row needs them.
 */
#include "OutputTest.h"
#include "QzAsioDrivers.h"
#include "QzSoundOutput.h"

using namespace qz;
using namespace hearing;
using testing::HasSubstr;
using testing::Not;

namespace {

// Passed on to FailCall: nth is the first call to fail and times how many fail from there.
// {create, 2, 2} lets the first pass and fails the second and third.
struct Failure {
    const char* call;
    int nth = 1, times = 1;
};
constexpr Failure noEndpoint{"IMMDeviceEnumerator::GetDefaultAudioEndpoint"};

const std::string shared = "\t動作モード         : 共有モード", exclusive = "\t動作モード         : 排他モード";
// none is what the log ends with when no output opened, and ExpectStart takes it as the sign that
// the start must return -1.
const std::string directSound = ":DirectSound の初期化は正常に終了しました", none = "サウンド関連の終了処理";
const std::string asio = ":ASIO の初期化に成功しました", waveOut = ":MME waveOut の初期化は正常に終了しました";
const std::string xaudio2 = ":XAudio2 の初期化は正常に終了しました";

struct Start {
    std::vector<Failure> failures;
    // Must not be empty, as ExpectStart reads the first and the last text.
    std::vector<std::string> log;  // its last text tells the output
};

class SoundOutputsTest : public OutputTest {
protected:
    // The order counts. The old system ends first and its log is thrown away, so only the new
    // start is compared. Failures are armed just before the start, and Reset lifts them right
    // after, so that they don't hit the sound played at the end.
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
        // 8192 of 32768 is a quarter of full scale. The last of 4000 frames is taken, to leave
        // time for the output's delay.
        PlaySoundHandle(Load(Samples(rampRate, 8192)), SoundPlayType::Once);
        EXPECT_NEAR(win::testing::HearSoundCard(4000).back().right, 0.25, 1e-4);
    }
};

TEST_F(SoundOutputsTest, AToneReachesTheSoundCardByWasapi) {
    ExpectToneInFile({"WASAPI の初期化を行います", "Default device (disk)"});
}

TEST_F(SoundOutputsTest, AToneReachesTheSoundCardByDirectSound) {
    win::testing::FailCall(noEndpoint.call);
    ExpectToneInFile({"DirectSound の初期化を行います", "Default device (disk)"});
}

TEST_F(SoundOutputsTest, DirectSoundStandsInForEveryFailureOfWasapi) {
    StartOn({});
    // Rows two to four show what WASAPI can do without: the device's properties, and three failed
    // turns of filling its buffer. From CoCreateInstance on, each failure leads to DirectSound.
    // GetService is called first for the clock, then for the renderer.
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

    // ExpectStart would assign wasapiSettings anew. Here the system restarts with what the last
    // failure left in them, so WASAPI stays out.
    ShutdownSoundSystem();
    EXPECT_EQ(InitializeSoundSystem(), 0);
    EXPECT_EQ(InitializeSoundOutput(soundOutputs), -1);
    const std::string log = TakeLog();
    EXPECT_TRUE(HasInOrder(log, {"DirectSound の終了処理は正常に終了しました", directSound}));
    EXPECT_THAT(log, Not(HasSubstr("WASAPI"))) << "a later start doesn't try it again";
}

TEST_F(SoundOutputsTest, DirectSoundDoesWithoutWhatItCan) {
    StartOn({});
    // Buffers are created in the order primary, silent, beep. The primary one gets a single try
    // and the others two, hence times = 2 in their rows. Only the silent one can be missed.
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

    // The fields are tag, channels, rate, bytes a second, frame size, bits and extra size: 44100 *
    // 4 = 176400. A card with one channel of 8 bits gets 44100 * 1.
    EXPECT_THAT(win::testing::PrimarySoundFormat(), testing::FieldsAre(1, 2, 44100, 176400, 4, 16, 0));
    win::testing::SetSoundCard({.channels = 1, .bits = 8});
    ExpectStart({{}, {"16bit = NO  8bit = OK", "MONO = OK   STEREO = NO", directSound}}, {.unavailable = true});
    EXPECT_THAT(win::testing::PrimarySoundFormat(), testing::FieldsAre(1, 1, 44100, 44100, 1, 8, 0));
}

TEST_F(SoundOutputsTest, TheExclusiveModeSearchesAFormatOrGivesWayToTheSharedOne) {
    StartOn({});
    // Initialize runs 31 times in exclusive mode. After 31 failures the shared mode gets the 32nd
    // call and works; with 32 failures that one is lost too and DirectSound takes over.
    constexpr const char *supports = "IAudioClient::IsFormatSupported", *initialize = "IAudioClient::Initialize";
    const std::string retry = "排他モードでの初期化に失敗したので共有モードでの初期化を試行します";
    // After a failed Initialize the client is fetched by a second Activate. If that fails too, the
    // exclusive mode is given up without trying more formats.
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

    // A latency of 0 is raised to 3 ms, which is 144 frames at 48000 Hz. That is refused as not
    // aligned, and 160 frames are taken instead: 160 / 48000 s = 3333.3 μs. The new size needs a
    // new client, so the second Activate matters here as well.
    const WasapiSettings shortest{.exclusiveMode = true, .userFormat = {{.latency = 0, .rate = 48000}}};
    ExpectStart(
        {{}, {"\t遅延時間           : 3.000 ms", "NOT_ALIGNED", "160 sample", "3333.3 μs ( 3.333 ms )", exclusive}},
        shortest);
    ExpectStart({{{"IMMDevice::Activate", 2}}, {"160 sample", lost, retry, shared}}, shortest);
}

TEST_F(SoundOutputsTest, TheOutputsAreTriedInTheirOrderAndOneThatFailedIsNotTriedAgain) {
    StartOn({});
    InstallAsioDriver();
    midiMode = MidiMode::DirectMusic;
    asioSettings.use = waveOutSettings.use = true;
    // The one failure hits DirectMusic, which is first in line. The mode falls back to MCI, and
    // ASIO is next.
    ExpectStart({{{"CoCreateInstance"}}, {"DirectSound8", "Loader8 オブジェクトの作成に失敗", "前バージョン", asio}});
    EXPECT_EQ(midiMode, MidiMode::Mci);
    // The search now runs ASIO, waveOut, WASAPI, XAudio2, DirectSound. An output that failed is
    // switched off in its settings, so the next row needs to fail only the one after it.
    ExpectStart({{{"IASIO::start"}}, {"再生の開始に失敗しました", "遅延時間           : 33.333 ms", waveOut}});
    xaudio2Settings.use = true;
    ExpectStart({{{"waveOutOpen"}}, {"waveOutOpen が失敗しました", shared}});
    ExpectStart({{noEndpoint}, {"IMMDevice の取得に失敗しました", xaudio2}});
    ExpectStart({{noEndpoint, {"XAudio2Create"}}, {"エラーコード 80004005", directSound}});
    // WASAPI is back because ExpectStart resets its settings. XAudio2 is not: when the endpoint
    // fails once more, DirectSound follows at once.
    ExpectStart({{}, {shared}});
    ExpectStart({{noEndpoint}, {directSound}});
}

TEST_F(SoundOutputsTest, WaveOutGivesWayAtEveryStep) {
    StartOn({});
    // 480 frames at 48000 Hz are 10 ms. With 0 frames no buffer can be made, and WASAPI follows.
    const std::pair<WaveOutSettings, Start> starts[] = {
        {{true, 480, 48000}, {{}, {"\tチャンネル数", ": 16 bit", ": 48000 Hz", "整数型", ": 10.000 ms", waveOut}}},
        {{true, 0, 0}, {{}, {"自前ミキシング作業用バッファの確保に失敗しました", shared}}},
        {{true}, {{{"waveOutPrepareHeader", 2}}, {"waveOutPrepareHeader が失敗しました", shared}}},
        {{true}, {{{"waveOutWrite", 2}}, {"waveOutWrite が失敗しました", ":WASAPI の初期化を行います", shared}}},
    };
    for (const auto& [settings, start] : starts) {
        // Assigned whole for each row, as a failed start switches waveOut off.
        waveOutSettings = settings;
        ExpectStart(start);
    }
}

TEST_F(SoundOutputsTest, AsioFindsItsDriverInTheRegistry) {
    StartOn({});
    const auto expect = [&](int driverIndex, const Start& start) {
        asioSettings = {.use = true, .driverIndex = driverIndex};
        ExpectStart(start);
    };
    const std::string noDriver = ":ASIOドライバがみつかりませんでした";
    expect(0, {{}, {"\tASIOドライバの列挙を開始します", noDriver, shared}});
    win::testing::InstallAsioDriver({.file = u"gone.dll"});
    expect(0, {{}, {"No.0 のドライバのパスは gone.dll です", "存在が確認できませんでした", noDriver, shared}});

    // One before it whose class can't be made, and one after it whose id is none.
    InstallAsioDriver();
    // The registry now lists A, Card and Z. A has a well-formed id but no class that can be made;
    // {1} is no id at all, so Z is left out and Card becomes No.1.
    for (const auto& [key, id] : {std::pair{u"A", u"{00000001-0002-0003-0405-060708090a0B}"}, {u"Z", u"{1}"}}) {
        const std::u16string list = u"software\\asio\\", classes = u"clsid\\";
        win::testing::SetRegistryValue(win::HKEY_LOCAL_MACHINE, list + key, u"clsid", id);
        win::testing::SetRegistryValue(win::HKEY_CLASSES_ROOT, classes + id + u"\\InprocServer32", u"", u"asio.dll");
    }
    win::testing::SetRegistryValue(win::HKEY_LOCAL_MACHINE, u"software\\asio\\A", u"description", u"The first");
    EXPECT_THAT(ListAsioDrivers(),
                testing::ElementsAre(testing::FieldsAre(win::GUID{1, 2, 3, {4, 5, 6, 7, 8, 9, 10, 11}}, u"The first"),
                                     testing::Field(&AsioDriverEntry::name, u"Card")));
    // -1 counts as the first entry, whose driver can't be loaded, and 7 as the last, which is
    // Card.
    expect(-1, {{}, {":ASIOドライバのロードに失敗しました", shared}});
    expect(7, {{}, {"No.1 のCLSIDは {7d0a5100-1a2b", "No.1 のドライバをリストに追加しました", asio}});

    ShutdownSoundSystem();
    // Drops the functions already looked up, so that the next start searches for CLSIDFromString
    // and misses it.
    ReleaseWinApiTable();
    win::testing::HideFunction("CLSIDFromString");
    expect(1, {{}, {"ASIO の使用に必要な API が使用できませんでした", shared}});
}

TEST_F(SoundOutputsTest, AsioGivesWayAtEveryStep) {
    StartOn({});
    InstallAsioDriver();
    // Only a refused sample rate can be borne: the driver's own 48000 Hz is used then. The other
    // failures lead to WASAPI.
    const Start starts[] = {
        {{}, {"使用するバッファサイズ : 64", "フォーマットタイプ : ASIOSTInt16LSB", "レート : 44100.000", asio}},
        {{{"IASIO::setSampleRate"}}, {"レートの設定に失敗しました", "レート : 48000.000", asio}},
        {{{"IASIO::init"}}, {":ASIOの初期化に失敗しました", shared}},
        {{{"IASIO::getBufferSize"}}, {":ASIOの作成可能なバッファサイズの取得に失敗しました", shared}},
        {{{"IASIO::getChannelInfo"}}, {":ASIOのチャンネル情報の取得に失敗しました", shared}},
        {{{"IASIO::getSampleRate"}}, {":ASIOのサンプルレートの取得に失敗しました", shared}},
        {{{"IASIO::createBuffers"}}, {":ASIOのバッファー作成に失敗しました", shared}},
    };
    for (const Start& start : starts) {
        asioSettings = {.use = true, .bufferFrames = 1};
        ExpectStart(start);
    }
}

TEST_F(SoundOutputsTest, AsioPlaysEverySampleTypeThatTheMixerCanWriteAndFollowsANewRate) {
    StartOn({});
    for (const int type : {-1, 0, 3, 5, 20, 32, 41}) {
        InstallAsioDriver(type);
        asioSettings.use = true;
        ExpectStart({{}, {":ASIOのフォーマットタイプに対応していません", shared}});
    }
    for (const int type : {16, 17, 18, 19, 24, 25, 26, 27}) {
        InstallAsioDriver(type);
        asioSettings.use = true;
        ExpectStart({{}, {asio}});
        // The sound from ExpectStart may still play and would mix into this one.
        DeleteAllSoundHandles();
        PlaySoundHandle(Load(Samples(rampRate, -8192)), SoundPlayType::Once);
        EXPECT_NEAR(win::testing::HearSoundCard(1000).back().left, -0.25, 1e-4) << type;
    }
    DeleteAllSoundHandles();

    PlaySoundHandle(LoadTone(1000), SoundPlayType::Loop);
    // The tone must keep its pitch, key 69, after the change to 96000. 0, 1e30 and NaN can't serve
    // as rates and must not disturb it either.
    for (const double rate : {96000.0, 0.0, 1e30, std::nan("")}) {
        win::testing::AnnounceAsioRate(rate);
        EXPECT_EQ(StrongestKey(win::testing::HearSoundCard(cardRate / 5)), 69) << rate;
    }
}

TEST_F(SoundOutputsTest, XAudio2TakesTheNewestVersionThatIsWhole) {
    StartOn({});
    const auto expect = [&](const Start& start) {
        xaudio2Settings.use = true;
        ExpectStart(start, {.unavailable = true});
    };
    const std::string noMaster = "XAudio2MasteringVoiceの作成に失敗しました",
                      noRoom = "失敗、X3DAudio、XAudio2は使用しません";
    expect({{}, {"\tXAudio2_8.dll を使用します", "....  成功 Ver2.8", xaudio2}});
    expect({{{"IXAudio2::CreateMasteringVoice"}}, {noMaster, ":DirectSound の初期化を行います", directSound}});
    // 2.8 counts as whole only with this function. Without it the start goes on to DirectSound,
    // not to 2.7.
    win::testing::HideFunction("CreateAudioReverb");
    expect({{}, {"....  初期化に失敗しました", directSound}});

    // The earlier versions are made by CoCreateInstance: one failure leads from 2.7 to 2.6, two
    // use up both. The device details can be missed.
    const Start earlier[] = {
        {{},
         {"成功 Ver2.7", "初期化処理...  成功", "読み込み中... 成功", "\tDevice Name : No sound card", "チャンネル数:2",
          "ビット精度:32bit", "レート:48000Hz", xaudio2}},
        {{{"CoCreateInstance"}, {"IXAudio2::GetDeviceDetails"}}, {"成功 Ver2.6", xaudio2}},
        {{{"CoCreateInstance", 1, 2}}, {"XAudio2インターフェースの取得に失敗しました", directSound}},
        {{{"IXAudio2::Initialize"}}, {"...  初期化に失敗しました", "エラーコード 80004005", directSound}},
        {{{"IXAudio2::CreateMasteringVoice"}}, {noMaster, directSound}},
    };
    for (const Start& start : earlier) {
        // Hidden again for each start, as the Reset in ExpectStart brings it back.
        win::testing::HideModule("XAudio2_8.dll");
        expect(start);
    }
    for (const char* module : {"XAudio2_8.dll", "X3DAudio1_7.dll"}) win::testing::HideModule(module);
    expect({{}, {noRoom, directSound}});
}

TEST_F(SoundOutputsTest, DirectMusicThatIsThereButDoesNotStartEndsTheSearch) {
    StartOn({});
    // Objects are made in the order loader, performance, DirectMusic. Without a performance WASAPI
    // still gets its turn, but once there is one, a later failure ends the search with no output
    // at all.
    const Start starts[] = {
        {{}, {"DirectSound8 の初期化を行います", "Output port  Device0:Software synthesizer "}},
        {{{"IDirectMusic::EnumPort", 1, INT32_MAX}}, {"DirectSound8 の初期化を行います"}},
        {{{"CoCreateInstance", 2}}, {"DirectMusicPerformance オブジェクトの作成に失敗しました", shared}},
        {{{"CoCreateInstance", 3}}, {"DirectMusic オブジェクトの取得に失敗しました", none}},
        {{{"IDirectMusic::QueryInterface"}}, {"DirectMusic8 オブジェクトの取得に失敗しました", none}},
        {{{"IDirectMusicPerformance8::InitAudio"}}, {"DirectMusicPerformanceオブジェクトの初期化に失敗しました", none}},
        {{{"IDirectSound::CreateSoundBuffer", 1, 2}}, {"BEEP音用のサウンドバッファの作成に失敗しました", none}},
    };
    for (const Start& start : starts) {
        midiMode = MidiMode::DirectMusicWithReverb;
        ExpectStart(start);
    }
    xaudio2Settings.use = true;
    ExpectStart({{}, {"Output port", "デバイスを列挙します", directSound}}, {.unavailable = true});
    // With DirectMusic running, DirectSound is the output and the wish for XAudio2 is dropped.
    EXPECT_FALSE(xaudio2Settings.use);
}

}  // namespace
