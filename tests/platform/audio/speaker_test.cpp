/*
 * Listens to the mixed sound at the card, first with a sine as a source and then with an audio
 * client whose writer falls behind. The first test pulls the frames by hand and compares them with
 * the sine. The second lets the card play into a file in real time and looks at the recording for
 * sudden steps.
 */
#include "speaker.h"

#include <gtest/gtest.h>

#include "Hearing.h"
#include "TemporaryFolder.h"
#include "audio_client.h"

using namespace win;
using namespace hearing;

namespace {

// 100 Hz on the left, and half as loud on the right.
struct Hum final : SoundSource {
    static float At(int frame) { return static_cast<float>(std::sin(2 * std::numbers::pi * 100 * frame / cardRate)); }

    // Adds to the block instead of replacing it, as other sources share it. `frame` lives on
    // between blocks, or the sine would jump at their borders.
    bool MixInto(std::span<StereoFrame> block) override {
        for (auto& [left, right] : block) {
            left += level * At(frame);
            right += level * At(frame++) / 2;
        }
        return true;
    }

    float level = 1;
    int frame = 0;
};

TEST(Speaker, TurnsALoudSumDownWithoutBendingItAndComesBackSlowly) {
    win::testing::SetSoundCard({.rate = cardRate});
    Hum hum;
    const auto speaker = Speaker::Get();
    speaker->Add(hum);
    // How far the next second is from the hum at full scale.
    const auto hearError = [] {
        float error = 0;
        // Counting from 0 again fits only because a second holds 100 whole periods. Whatever is
        // heard in between must also be whole periods, such as a tenth of a second.
        for (int frame = 0; const auto& [left, right] : win::testing::HearSoundCard(cardRate)) {
            error = std::max({error, std::abs(left - Hum::At(frame++)), std::abs(left - 2 * right)});
        }
        return error;
    };
    EXPECT_LT(hearError(), 1e-6);

    hum.level = 1.4f;
    EXPECT_EQ(Peak(win::testing::HearSoundCard(cardRate)), 1);
    // The second before was left for settling. By now 1.4 is scaled by 1 / 1.4, and the wave has
    // its old shape at full scale.
    EXPECT_LT(hearError(), 0.005);

    hum.level = 1;
    // The gain was about 0.71 and has crept up only a little after a tenth of a second.
    EXPECT_NEAR(Peak(win::testing::HearSoundCard(cardRate / 10)), 0.74, 0.01);
    win::testing::HearSoundCard(cardRate * 19 / 10);
    EXPECT_LT(hearError(), 1e-6);
}

class StalledWriter : public TemporaryFolder {};

TEST_F(StalledWriter, IsHeardFadingOutAndIn) {
    using namespace std::chrono_literals;
    constexpr float level = 0.5f;
    PlayIntoFile("card.raw");
    IAudioClient* client = NewAudioClient(Speaker::Get());
    const auto format = MakeExtensibleWaveFormat(2, Speaker::Get()->Rate(), 32, 32, true);
    ASSERT_EQ(client->Initialize(AUDCLNT_SHAREMODE_SHARED, 0, 0, 0, &format.Format, nullptr), S_OK);
    void* service = nullptr;
    ASSERT_EQ(client->GetService(IID_IAudioRenderClient, &service), S_OK);
    auto* renderer = static_cast<IAudioRenderClient*>(service);
    UINT size = 0, waiting = 0;
    client->GetBufferSize(&size);
    // Fills whatever is free: `size - waiting` frames of two samples each.
    const auto fillBuffer = [&] {
        BYTE* data = nullptr;
        client->GetCurrentPadding(&waiting);
        ASSERT_EQ(renderer->GetBuffer(size - waiting, &data), S_OK);
        std::fill_n(reinterpret_cast<float*>(data), 2 * (size - waiting), level);
        renderer->ReleaseBuffer(size - waiting, 0);
    };
    fillBuffer();
    client->Start();
    for (int stall = 0; stall < 2; ++stall) {
        EXPECT_TRUE(Eventually([&] { return client->GetCurrentPadding(&waiting) == S_OK && waiting == 0; }));
        std::this_thread::sleep_for(50ms);
        // Some 200 ms of steady writing, so the sound can return fully before the next stall.
        for (int pass = 0; pass < 40; ++pass, std::this_thread::sleep_for(5ms)) fillBuffer();
    }
    renderer->Release();
    client->Release();

    Frames heard = ReadFile("card.raw");
    const auto isSilent = [](const StereoFrame& frame) { return frame.left == 0; };
    // Without the silence at the start, the next silent frame marks a gap.
    heard.erase(heard.begin(), std::ranges::find_if_not(heard, isSilent));
    EXPECT_EQ(Peak(heard), level);
    EXPECT_FALSE(std::all_of(std::ranges::find_if(heard, isSilent), heard.end(), isSilent))
        << "the writer didn't stall";
    EXPECT_TRUE(isSilent(heard.back()));
    float step = 0;
    for (size_t i = 1; i < heard.size(); ++i) step = std::max(step, std::abs(heard[i].left - heard[i - 1].left));
    // A hard stop would be a step of 0.5; a ramp has to stay below 0.01 a frame.
    EXPECT_LT(step, level / 50);
}

}  // namespace
