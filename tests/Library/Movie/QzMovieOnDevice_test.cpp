/*
 * Checks movie frames on graphics devices: their colours, their return after the device is
 * restored, their alpha, and the draw settings that a conversion has to leave alone. Each test
 * runs once for each entry of fastDevices, on a screen of 64 by 48 that is asked for before the
 * library starts. Whether the device converts a film is read from the format of its graph.
 */
#include "MovieTest.h"
#include "QzGraph.h"
#include "QzGraphicsState.h"
#include "QzMask.h"
#include "TestDevice.h"

// Frames that a graphics device turns from planes into colours.
namespace {

using namespace qz;

class MovieOnDevice : public MovieTest, public testing::WithParamInterface<TestDevice> {
protected:
    void SetUp() override {
        SetVSyncWait(false);
        RequestScreenMode(64, 48, 32, 0);
        Start();
        ASSERT_TRUE(device_.Draws());
    }

    static bool HasPlanes(int graph) { return LookupGraph(graph)->source->format.isRenderTarget; }

private:
    DeviceAtHand device_{GetParam()};
};
INSTANTIATE_TEST_SUITE_P(On, MovieOnDevice, fastDevices, testing::PrintToStringParamName());

TEST_P(MovieOnDevice, HasItsColoursAndIsBackAfterTheDeviceWasLost) {
    const struct {
        Film film;
        bool byProcessor = false, byDirectShow = false;
    } rows[] = {
        {{"film.ogv"}},
        {{.name = "odd.ogv", .width = 61, .height = 45, .pixels = "yuv444p"}},
        {{.name = "odd.avi", .codec = "mjpeg", .width = 61, .height = 45, .pixels = "yuvj420p"}},
        {{"film.mp4", "mpeg4"}, true},
        {{"film.mp4", "mpeg4"}, false, true},
    };
    for (const auto& [film, byProcessor, byDirectShow] : rows) {
        SCOPED_TRACE(film.name);
        movieLoadSettings.convertsOnProcessor = byProcessor;
        if (byDirectShow) win::testing::FailCall("MFCreateSourceReaderFromURL");
        const int graph = Load(film);
        // With convertsOnProcessor set, the graph already holds colours and needs no render
        // target.
        EXPECT_EQ(HasPlanes(graph), !byProcessor);
        EXPECT_THAT(Shown(graph, 4, 4), IsAbout(0));
        for (int bar = 0; bar < 4; ++bar) EXPECT_THAT(Shown(graph, 16 * bar + 6, 38), IsAbout(films::bars[bar])) << bar;

        SeekGraphMovie(graph, 1000);
        EXPECT_EQ(ShownFrame(graph), 25);
        ASSERT_EQ(RestoreGraphicsDevice(), 0);
        // No seek comes between, so the frame must come back by itself: 1000 / 40 = 25.
        EXPECT_EQ(ShownFrame(graph), 25);
        DeleteGraphHandle(graph);
    }
}

TEST_P(MovieOnDevice, IsConvertedInTheMiddleOfADrawWhichKeepsItsSettings) {
    const int graph = Load({"film.ogv"}), part = CreateDerivedGraph(0, 0, 32, 16, graph),
              target = CreateRenderTargetGraph(32, 32, false);
    // The part has to keep the film alive from here on.
    DeleteGraphHandle(graph);
    SelectDrawTarget(target);
    FillGraphColor(target, 0, 0, 50, 255);
    SetDrawClipRect(0, 0, 8, 8);
    ChangeDrawBlendMode(BlendMode::Add, 255);
    SeekGraphMovie(part, 800);
    DrawGraphAt(0, 0, part, true);
    // Frame 20 has grey 100, and adding it to the 50 of blue gives 0x64, 0x64, 0x96; at x = 12 the
    // clip keeps the bare fill.
    EXPECT_THAT(TakePicture().At(4, 4), IsAbout(0x646496));
    EXPECT_THAT(TakePicture().At(12, 4), IsAbout(0x000032));

    SelectDrawTarget(backScreen);
    ClearDrawTarget();
    SetupMaskScreen();
    ClearMaskScreen(true);
    SeekGraphMovie(part, 1600);
    DrawGraphAt(0, 0, part, true);
    CloseMaskScreen();
    // The mask hides the drawn frame, but the conversion to frame 40 mustn't be masked, as the
    // next check shows.
    EXPECT_THAT(TakePicture().At(4, 4), IsAbout(0));
    EXPECT_EQ(ShownFrame(part), 40);

    const auto before = win::testing::CountGraphics();
    GetGraphMoviePosition(part);
    EXPECT_EQ(win::testing::CountGraphics().draws, before.draws) << "a frame is converted once";
}

TEST_P(MovieOnDevice, TakesItsAlphaFromTheRightHalf) {
    movieLoadSettings.alphaOnRight = true;
    const int graph = Load(alphaFilm);
    EXPECT_TRUE(HasPlanes(graph));
    // The alpha 0x80 comes from 32 pixels to the right and halves 0xC04000.
    EXPECT_THAT(Shown(graph, 8, 8), IsAbout(0x602000));
    EXPECT_THAT(Shown(graph, 8, 40), IsAbout(0));
}

}  // namespace
