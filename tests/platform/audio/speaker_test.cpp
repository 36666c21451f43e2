#include "speaker.h"

#include <gtest/gtest.h>

#include "Hearing.h"

using namespace win;
using namespace hearing;

namespace {

// 100 Hz on the left, and half as loud on the right.
struct Hum final : SoundSource {
    static float At(int frame) { return static_cast<float>(std::sin(2 * std::numbers::pi * 100 * frame / cardRate)); }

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
        for (int frame = 0; const auto& [left, right] : win::testing::HearSoundCard(cardRate)) {
            error = std::max({error, std::abs(left - Hum::At(frame++)), std::abs(left - 2 * right)});
        }
        return error;
    };
    EXPECT_LT(hearError(), 1e-6);

    hum.level = 1.4f;
    EXPECT_EQ(Peak(win::testing::HearSoundCard(cardRate)), 1);
    EXPECT_LT(hearError(), 0.005);

    hum.level = 1;
    EXPECT_NEAR(Peak(win::testing::HearSoundCard(cardRate / 10)), 0.74, 0.01);
    win::testing::HearSoundCard(cardRate * 19 / 10);
    EXPECT_LT(hearError(), 1e-6);
}

}  // namespace
