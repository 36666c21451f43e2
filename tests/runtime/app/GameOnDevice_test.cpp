// What a game needs of a graphics card beyond what software gives it.
#include <set>

#include "CommandsClients.h"
#include "GameFrame.h"
#include "Program.h"
#include "ProgramTest.h"
#include "QzGraph.h"
#include "ScriptFlow.h"
#include "ScriptPicture.h"
#include "TestDevice.h"
#include "testing.h"

namespace {

using namespace script;
using win::testing::CountGraphics;

// The opaque colour that the tests expect wherever the plain ground of the map shows, with alpha
// in the top byte.
constexpr uint32_t grass = 0xFF208020;

// Each test runs once for every device in fastDevices. The base is built first, then the device
// member, and only then does the constructor body set the monitor and the 160 by 120 screen. The
// game itself starts later, in Begin, so a test can still change the game data before that.
class GameOnDevice : public ProgramTest, public testing::WithParamInterface<TestDevice> {
protected:
    GameOnDevice() {
        win::testing::SetMonitors({{{0, 0, 640, 480}}});
        game.basic.screenWidth = 160;
        game.basic.screenHeight = 120;
        game.basic.colorBits = 32;
    }

    // The opening is written into the game before Start, and the ten frames afterwards carry it
    // past its waits, so a test finds its pictures already on screen when this returns.
    // Stripes.png alternates blue and white columns of one pixel, which makes any blending between
    // neighbours visible.
    void Begin(const Script& opening) {
        AddOpening({Wait(2), opening});
        WriteGame();
        WritePicture("Data/Stripes.png",
                     PaintPicture(32, 32, [](int x, int) { return x % 2 ? 0xFFFFFFFF : 0xFF0000FF; }));
        ASSERT_TRUE(Start());
        ASSERT_TRUE(device.Draws());
        ASSERT_TRUE(Frames(10));
    }

    DeviceAtHand device{GetParam()};
};

TEST_P(GameOnDevice, ComesThroughEveryChangeOfModeWithTheSamePictureAndNoMoreObjects) {
    Begin({ShowImage(1, "Stripes.png"), ShowImage(2, "Stripes.png", {.x = 40}), Effect(2, PictureEffectKind::Invert),
           Wait(1), ShowImage(3, "<SCREENSHOT>", {.y = 40, .zoomX = 25}),
           ShowImage(4, "<MAP_SCREENSHOT>", {.x = 50, .y = 40, .zoomX = 25}),
           ShowShape(5, "<SQUARE>", 40, 40, {.x = 100}), Effect(5, PictureEffectKind::MaskOn),
           Effect(MaskEffectKind::ProtectAll), ShowText(6, "Text", {.y = 80})});
    const TestPicture before = TakePicture();
    const auto pressF11 = [] { Press(SDL_SCANCODE_F11); };
    // The device loss comes last, and the next round then goes on from whatever mode this one
    // ended in.
    const std::function<void()> changes[] = {pressF11, [] { SetWindowMode(WindowMode::FullScreen); }, pressF11,
                                             [] { Press(SDL_SCANCODE_F4); }, [] { qz::RestoreGraphicsDevice(); }};
    std::vector<int> objects;
    for (int round = 0; round < 3; ++round) {
        for (const auto& change : changes) {
            change();
            ASSERT_TRUE(device.Draws());
            // Captures are taken after the present, from the first one on.
            ASSERT_TRUE(DrawGameFrame());
            qz::PresentBackScreenDirect();
            // The pointer difference gives the position of the change in the array, from 0 to 4.
            EXPECT_TRUE(TakePicture() == before) << "change " << &change - changes;
        }
        objects.push_back(CountGraphics().liveObjects);
    }
    // The counts are compared between the ends of the first and the third round, so objects that
    // the first round creates once and keeps are allowed, while growth with each round is not.
    EXPECT_EQ(objects.front(), objects.back());
    EXPECT_EQ(EndProgram(), 0);
    EXPECT_EQ(CountGraphics().liveObjects, 0);
}

TEST_P(GameOnDevice, KeepsAPictureOfTheMapToItself) {
    Begin({ShowImage(1, "<MAP_SCREENSHOT>", {.x = 5, .zoomX = 25}), Wait(2), Effect(1, PictureEffectKind::Invert)});
    // The counts are taken after Begin has drawn its ten frames, so what the picture needs once is
    // already made. Five further frames must then neither read back from the device nor create
    // anything.
    const win::testing::GraphicsCounts before = CountGraphics();
    ASSERT_TRUE(Frames(5));
    const win::testing::GraphicsCounts after = CountGraphics();
    EXPECT_EQ(after.readBacks, before.readBacks);
    EXPECT_EQ(after.creations, before.creations);
    // The picture covers x from 5 to 44, a quarter of the 160 pixels, so this pixel lies inside
    // it. The XOR flips the three colour channels and leaves alpha: 0xFF208020 becomes 0xFFDF7FDF.
    EXPECT_EQ(TakePicture().At(7, 2), grass ^ 0xFFFFFF);
}

TEST_P(GameOnDevice, FiltersAStripOfCellsThatIsLongerThanItsTexturesMayBe) {
    constexpr int cells = 5, width = 4'000;
    // The strip is 20,000 pixels long. The integer division gives the number of the cell, so each
    // cell has one flat colour, and the last is 4 * 0x300000 = 0xC00000.
    WritePicture("Data/Strip.png",
                 PaintPicture(cells * width, 4, [](int x, int) { return 0xFF000000 + x / width * 0x300000; }));
    Begin({ShowImage(1, "Strip.png", {.pattern = cells, .divX = cells}), Effect(1, PictureEffectKind::Invert)});
    // Pattern 5 is the last cell, and 0xC00000 inverted is 0x3FFFFF. A strip cut off or shrunk to
    // fit would show another colour here.
    EXPECT_EQ(TakePicture().At(2, 2), 0xFF3FFFFF);
}

TEST_P(GameOnDevice, SmoothsPicturesButNotTheGround) {
    game.tilesets[0].imageNames = {"Ground.png"};
    WritePicture("Data/Ground.png", PaintPicture(256, 32, [](int x, int) { return x % 2 ? grass : 0xFF000000; }));
    Begin({Effect(MapEffectKind::Zoom, 0, 0, 300), ShowImage(1, "Stripes.png", {.y = 100, .zoomX = 300})});
    const TestPicture picture = TakePicture();
    std::set<uint32_t> ofGround, ofPicture;
    // Thirty pixels at 300 percent span ten source columns. Row 2 shows only the ground, and row
    // 110 crosses the picture, which begins at row 100.
    for (int x = 0; x < 30; ++x) {
        ofGround.insert(picture.At(x, 2));
        ofPicture.insert(picture.At(x, 110));
    }
    EXPECT_EQ(ofGround, (std::set{0xFF000000, grass}));
    EXPECT_GT(ofPicture.size(), 2u);
}

// Each masked draw of its own costs two copies.
TEST_P(GameOnDevice, DrawsAllTilesThroughTheMaskTogether) {
    WritePicture("Data/Light.png", PaintPicture(60, 60, [](int, int) { return 0xFF000000; }));
    // With everything protected, the 60 by 60 image opens the mask from (50, 30) to (109, 89), and
    // the ground shows only there. The four pixels below test the first and last open corner and
    // their neighbours just outside.
    Begin({Effect(MaskEffectKind::ProtectAll), Effect(MaskEffectKind::PutImage, "Light.png", 50, 30),
           Effect(MapEffectKind::MaskOn)});
    const TestPicture picture = TakePicture();
    EXPECT_EQ(picture.At(49, 30), 0xFF000000);
    EXPECT_EQ(picture.At(50, 30), grass);
    EXPECT_EQ(picture.At(109, 89), grass);
    EXPECT_EQ(picture.At(110, 89), 0xFF000000);
    const int before = CountGraphics().draws;
    ASSERT_TRUE(Frames(1));
    EXPECT_LT(CountGraphics().draws - before, 20);
}

TEST_P(GameOnDevice, InvertsTheColourOfText) {
    Begin(ShowText(1, "\\f[60]I", {.blend = 4, .green = 0, .blue = 0}));
    // The mask keeps the upper four bits of each channel, so red must be below 16 and green and
    // blue at least 240. Soft edges of the letter drop out of the count.
    const auto isCyan = [](uint32_t pixel) { return (pixel & 0xF0F0F0) == 0x00F0F0; };
    EXPECT_GT(std::ranges::count_if(TakePicture().pixels, isCyan), 50);
}

// Only the rows that can be seen may cost time.
TEST_P(GameOnDevice, DrawsCirclesOfAnySize) {
    // At 15,000 percent the circle is 135 million pixels wide and centred on the screen, so even a
    // pixel near the corner lies deep inside it.
    Begin({ShowShape(1, "<CIRCLE>", 900'000, 800'000,
                     {.x = 80, .y = 60, .zoomX = 15'000, .anchor = PictureAnchor::Center})});
    EXPECT_EQ(TakePicture().At(2, 2), 0xFFFFFFFF);
}

INSTANTIATE_TEST_SUITE_P(, GameOnDevice, fastDevices, testing::PrintToStringParamName());

}  // namespace
