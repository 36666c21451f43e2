#include <fcntl.h>
#include <sys/stat.h>

#include <csignal>

#include "OutputTest.h"

using namespace qz;
using namespace hearing;
using testing::HasSubstr;

namespace {

class WasapiOutputTest : public OutputTest {
protected:
    static constexpr int bufferFrames = rampRate * 50 / 1000;

    static void ChangeDevice(const win::SoundCard& card) {
        win::testing::SetSoundCard(card);
        win::TellDefaultDeviceChanged(win::eRender, win::eConsole);
        PumpWindowMessages();
    }

    bool PumpUntilLogged(const std::string& text) {
        return Eventually([&] { return PumpWindowMessages() == 0 && TakeLog().find(text) != std::string::npos; });
    }

    // The mixer is a little ahead of its time, and a busy machine behind.
    static void ExpectToEndInRealTime() {
        const int sound = LoadTone(200);
        const auto start = std::chrono::steady_clock::now();
        PlaySoundHandle(sound, SoundPlayType::Once);
        EXPECT_TRUE(Eventually([&] { return CheckSoundHandlePlaying(sound) == 0; }));
        const std::chrono::duration<double> taken = std::chrono::steady_clock::now() - start;
        EXPECT_THAT(taken.count(), testing::AllOf(testing::Gt(0.1), testing::Lt(3)));
    }
};

TEST_F(WasapiOutputTest, MusicGoesOnFromDeviceToDevice) {
    StartOn({.rate = rampRate});
    PlaySoundHandle(Load(wave::Ramp(0, 30000), {}, SoundDataType::Image), SoundPlayType::Loop);
    Samples heard = Hear(1000);
    heard.erase(heard.begin(), heard.end() - 500);  // among them the first few, which come in softly
    ASSERT_EQ(heard, wave::Ramp(500 - bufferFrames, 1000 - bufferFrames));

    TakeLog();
    win::TellDefaultDeviceChanged(win::eRender, win::eCommunications);
    win::TellDefaultDeviceChanged(win::eCapture, win::eConsole);
    PumpWindowMessages();
    EXPECT_EQ(TakeLog(), "");

    for (const win::SoundCard& card : {win::SoundCard{u"Surround", rampRate, 6}, {u"Headset", rampRate, 1, 16}}) {
        ChangeDevice(card);
        EXPECT_THAT(TakeLog(), HasSubstr(std::to_string(card.channels) + " ch"));
        const int last = heard.back();
        heard = WithoutSilence(Hear(3000));
        ASSERT_EQ(heard, wave::Ramp(heard.at(0) - 1, heard.at(0) - 1 + 3000 - bufferFrames));
        EXPECT_THAT(heard[0] - 1 - last, testing::AllOf(testing::Ge(0), testing::Le(bufferFrames)))
            << "only what the old device held is lost";
    }
}

TEST_F(WasapiOutputTest, KeepsTimeWhileNoDeviceOpensAndTakesTheNextThatDoes) {
    StartOn({.rate = rampRate});
    PlaySoundHandle(Load(Samples(900, 1234), {}, SoundDataType::Image), SoundPlayType::Loop);
    win::testing::FailCall("IMMDeviceEnumerator::GetDefaultAudioEndpoint");
    ChangeDevice({.name = u"Headset", .rate = rampRate});
    EXPECT_THAT(TakeLog(), HasSubstr("IMMDevice の取得に失敗しました"));
    ExpectToEndInRealTime();
    EXPECT_TRUE(PumpUntilLogged("Headset"));
    EXPECT_TRUE(Eventually([] { return Hear(80) == Samples(80, 1234); }));
}

TEST_F(WasapiOutputTest, ASoundCardComesAndGoesDuringPlay) {
    std::filesystem::create_symlink("no/such/file", "card");
    const auto plugIn = [](const char* file) {
        std::filesystem::create_symlink(file, "next");
        std::filesystem::rename("next", "card");
    };
    PlayIntoFile("card");
    ASSERT_EQ(InitializeLibrary(), 0);
    EXPECT_THAT(TakeLog(), HasSubstr("No sound card"));
    const int64_t setClock = win::ClockNow();
    std::this_thread::sleep_for(std::chrono::milliseconds(30));
    EXPECT_EQ(win::ClockNow() - setClock, 100) << "no thread has looked at the clock of the test";
    ExpectToEndInRealTime();

    // A card that is a pipe works for as long as its other end is open.
    ASSERT_EQ(mkfifo("pipe", 0600), 0);
    signal(SIGPIPE, SIG_IGN);
    const int otherEnd = open("pipe", O_RDONLY | O_NONBLOCK);
    fcntl(otherEnd, F_SETPIPE_SZ, 1 << 20);
    const auto drain = [&] {
        win::StereoFrame frames[4096];
        return Frames(frames, frames + std::max<ssize_t>(read(otherEnd, frames, sizeof frames), 0) / sizeof *frames);
    };
    PlaySoundHandle(LoadTone(100), SoundPlayType::Loop);
    plugIn("pipe");
    EXPECT_TRUE(PumpUntilLogged("Default device (disk)"));
    EXPECT_TRUE(Eventually([&] { return Peak(drain()) > 0.4; }));
    plugIn("no/such/file");
    close(otherEnd);
    EXPECT_TRUE(PumpUntilLogged("No sound card"));
    ExpectToEndInRealTime();

    plugIn("card.raw");
    EXPECT_TRUE(PumpUntilLogged("Default device (disk)"));
    ExpectToEndInRealTime();
    TerminateLibrary();
    EXPECT_EQ(StrongestKey(ReadFile("card.raw")), 69);
}

}  // namespace
