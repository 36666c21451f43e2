#include "GameFrame.h"
#include "ProgramTest.h"
#include "QzGraphics.h"
#include "ScriptPicture.h"
#include "ScriptScreen.h"
#include "TestDevice.h"

namespace {

using namespace script;

// The screen is blurred and its hue turned, while a picture with filters of its own moves over it.
class FilteredGame : public ProgramTest {
protected:
    FilteredGame() {
        game.basic.screenWidth = 160;
        game.basic.screenHeight = 128;
        WritePicture("Data/Flag.png", PaintPicture(48, 32, [](int x, int y) {
                         return std::min(x * 16u, 255u) << 24 | (y / 8 % 2 ? 0x2040E0 : 0xF0C020) | x << 8;
                     }));
        AddOpening({line::ColorFilter{.layer = 0, .hue = 120, .saturation = 30},
                    line::BlurFilter{.layer = 1, .blur = 1}, ShowImage(1, "Flag.png", {.y = 16}),
                    Effect(1, PictureEffectKind::TurnHue, 60, 0, -20), Effect(1, PictureEffectKind::Blur, 3),
                    Effect(1, PictureEffectKind::Invert), Effect(1, PictureEffectKind::Level, 10, 240, 20, 250),
                    MovePictures(1, {.x = 96, .y = 16, .frames = 24})});
    }

    static TestPicture PlayMoments() {
        std::vector<TestPicture> moments;
        for (int i = 0; i < 2; ++i) {
            EXPECT_TRUE(Frames(6));
            moments.push_back(TakePicture());
        }
        return Sheet(moments, 2);
    }
    static constexpr const char* storedMoments = TEST_DATA "/filtered.png";
};

TEST_F(FilteredGame, LooksRightInSoftware) {
    WriteAndStart();
    EXPECT_TRUE(LooksLike(PlayMoments(), storedMoments, 1));
}

class FilteredGameOnDevice : public FilteredGame, public testing::WithParamInterface<TestDevice> {
protected:
    DeviceAtHand device{GetParam()};
};
INSTANTIATE_TEST_SUITE_P(On, FilteredGameOnDevice, allDevices, testing::PrintToStringParamName());

TEST_P(FilteredGameOnDevice, LooksAsInSoftwareAndKeepsItsPixelsOnTheCard) {
    WriteAndStart();
    ASSERT_TRUE(device.Draws());
    // Software rounds down in each of the eight passes that the picture goes through.
    EXPECT_TRUE(LooksLike(PlayMoments(), storedMoments, 8));

    const auto before = win::testing::CountGraphics();
    ASSERT_TRUE(Frames(3));
    const auto after = win::testing::CountGraphics();
    EXPECT_EQ(after.readBacks, before.readBacks);
    EXPECT_EQ(after.creations, before.creations);
    EXPECT_EQ(after.compiles, before.compiles);
}

}  // namespace
