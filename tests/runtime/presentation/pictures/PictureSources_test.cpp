#include "PictureSources.h"

#include <fstream>

#include "../../../Library/Graphics/RecordingBackEnd.h"
#include "BuiltinText.h"
#include "PictureFilters.h"
#include "PictureTest.h"
#include "RunState.h"
#include "SoftwareScreen.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using PictureSources = PictureTest;

TEST_F(PictureSources, EachNameDivisionAndPatternIsShownOrReported) {
    Write("Data/broken.png", std::string("no picture"));
    Write("Data/film.mp4", std::string("that nothing here can play"));
    Paint("large.png", 101, 101, [](int, int) { return green; });
    runState.testPlay = true;
    struct Case {
        PictureSettings settings;
        std::string error;
        uint32_t color = black;
        int width = -1;  // -1: the picture is gone
    };
    const Case cases[] = {
        {{.source = "FOUR.png", .divX = 2, .divY = 2, .pattern = 3}, "", blue, 10},
        {{.source = "four.png", .divX = 2, .divY = 2, .pattern = 0}, "", black, 10},
        {{.source = "four.png", .divX = 2, .divY = 2, .pattern = 5}, "ID1 Pattern 5(Max4)", black, 10},
        {{.source = "four.png", .divX = 0, .divY = 2, .pattern = 2}, "W0 H2", blue, 20},
        {{.source = "four.png", .divX = 21}, "W21 split H1 split Size X=20 Y=20", red, 20},
        {{.source = "large.png", .divX = 99, .divY = 101, .zoomX = 500, .zoomY = 500}, "", green, 1},
        {{.source = "large.png", .divX = 100, .divY = 100}, "10,000"},
        {{.source = "<CUT/X12-18/Y 10-99>four.png"}, "", cyan, 6},
        {{.source = "<CUT/X5-99/Y0-9>four.png", .divX = 2, .pattern = 2}, "", green, 5},
        {{.source = "<CUT/X9-2/Y0-9>four.png"}, "", black, 0},
        {{.source = "<CUT/X0-9/Y0-9four.png"}, "Cannot find"},
        {{.source = "<OTHER>"}, "Cannot find"},
        {{.source = "none.png"}, "Data/none.png"},
        {{.source = "broken.png"}, "is no image file"},
        {{.source = "film.mp4"}, "the package ffmpeg"},
        {{.source = "../Data/red.png"}, "../Data/red.png"},
        {{.source = ""}, ""},
        {{.source = "<<ERROR>>"}, ""},
        {{Op::ShowShape, "red.png", 90, 60}, "", red, 90},
        {{Op::ShowShape, "<SQUARE>FRAME", 9, 9}, "", black, 9},
        {{Op::ShowShape, "<GRADY-090-090>", 9, 9}, "", green, 9},
        {{Op::ShowShape, "<GRADY-090-09>", 9, 9}, "no such shape > <GRADY-090-09>"},
        {{Op::ShowShape, "<TRI-NORTH>", 9, 9}, "<TRI-NORTH>", black, 9},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.settings.source);
        Clear();
        Show(1, test.settings);
        Update();
        EXPECT_EQ(Drawn(2, 2), test.color);
        EXPECT_EQ(Ask(1, Info::Width), test.width);
        const auto errors = TakeErrors();
        ASSERT_EQ(errors.size(), test.error.empty() ? 0u : 1u);
        EXPECT_THAT(errors, testing::Each(HasSubstr(test.error)));
    }
    Clear();
    EXPECT_EQ(Graphs(), 0);
}

TEST_F(PictureSources, AnImageIsLoadedOnceAndGoesWithItsLastPicture) {
    ShowPictures(1, 2, {.source = "four.png", .divX = 2, .divY = 2});
    Show(3, {.source = "four.png"});
    EXPECT_EQ(Graphs(), 5 + 2);
    Erase(1, 1);
    Show(2);
    Update();
    EXPECT_EQ(Graphs(), 5 + 2 + 2);
    Show(3, {Op::ShowString, ""});
    Update();
    EXPECT_EQ(Graphs(), 2);

    // Given up and taken again in one frame, and erased at once: it stays.
    const int graph = FindPicture(2)->SourceGraph();
    Show(2, {Op::ShowShape, "<LINE>"});
    Show(4);
    Update();
    Erase(4);
    Update();
    EXPECT_EQ(Show(5).SourceGraph(), graph);
}

TEST_F(PictureSources, UnusedImagesMakeRoomBeforeAPictureIsRefused) {
    Paint("large.png", 101, 101, [](int, int) { return green; });
    for (const int number : {1, 2, 3, 4}) Show(number, {.source = "large.png", .divX = 99, .divY = 95 + number});
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("32000")));
    Erase(1);
    EXPECT_FALSE(Show(4, {.source = "large.png", .divX = 99, .divY = 99}).erased);
}

TEST_F(PictureSources, UnusedImagesGoWhenTheyHoldMoreThan128Megabytes) {
    Show(1, {.source = "four.png"});
    const std::function<void()> occasions[] = {
        [] { Update(); }, [divX = 1]() mutable { Show(3, {.source = "blue.png", .divX = divX++}); }};
    for (const auto& occasion : occasions) {
        for (const int rows : {4096, 4097}) {
            Show(2);
            Erase(2);
            PictureImage& unused = pictureImageCache.entries.find("red.png")->second->image;
            unused.graphWidth = 8192;
            unused.graphHeight = rows;
            occasion();
            EXPECT_EQ(pictureImageCache.entries.contains("red.png"), rows == 4096);
        }
    }
    EXPECT_EQ(Drawn(5, 5), blue);
    Erase(3);
    EXPECT_EQ(Drawn(15, 5), green);
}

TEST_F(PictureSources, ScreenshotsShowTheLatestCapture) {
    Show(1, {.source = "four.png"});
    Draw();
    Show(2, {.source = "<CUT/X10-20/Y0-10><SCREENSHOT>", .x = 100});
    Show(3, {.source = "<SCREENSHOT>", .x = 200});
    Effect(3, {Fx::Invert});
    EXPECT_EQ(Drawn(105, 5), green);
    EXPECT_EQ(Pixel(205, 5), cyan);

    Update();
    Show(1, {.source = "blue.png"});
    Draw();
    Show(4, {.source = "<SCREENSHOT>", .y = 200});
    EXPECT_EQ(Drawn(105, 5), blue);
    EXPECT_EQ(Pixel(115, 5), black);
    EXPECT_EQ(Pixel(205, 5), red | green);

    // The cache deletes no capture along with its entry.
    Clear();
    Show(1, {.source = "<SCREENSHOT>"});
    EXPECT_EQ(Drawn(5, 5), blue);
}

TEST_F(PictureSources, TheMapScreenshotFollowsEveryFrame) {
    Show(1, {.source = "<MAP_SCREENSHOT>", .x = 100});
    for (const uint32_t map : {red, green, blue}) {
        Update();
        qz::ClearDrawTarget();
        qz::DrawRectangle(0, 0, 10, 10, map, true);
        RefreshMapScreenshot();
        EXPECT_EQ(Drawn(105, 5), map);
        EXPECT_EQ(Graphs(), 2);
    }
}

TEST_F(PictureSources, AllImagesComeBackAfterALostDeviceAndAChangeOfMode) {
    Show(1, {.source = "<CUT/X0-5/Y0-5>four.png", .divX = 2, .divY = 2, .pattern = 3});
    Show(2, Shape("red.png", 90, 60, {.x = 20}));
    ApplyPictureEffect(1, 2, {Fx::Invert});
    Draw();
    Show(3, {.source = "<SCREENSHOT>", .y = 70});
    Show(4, {.source = "<MAP_SCREENSHOT>", .y = 140});
    Effect(4, {Fx::Invert});
    RefreshMapScreenshot();
    Draw();
    const TestPicture before = TakePicture();
    const int graphs = Graphs();
    EXPECT_THAT((std::array{Pixel(2, 2), Pixel(30, 80), Pixel(30, 150)}), ElementsAre(red | green, cyan, red));

    for (const auto& picture : pictureList.pictureRecords) {
        for (const int graph : {picture->SourceGraph(), picture->source->image.wholeGraph}) {
            qz::FillGraphColor(graph, 9, 9, 9, 255);
        }
    }
    ReloadPictureImages(GraphicsReload::DeviceLost);
    EXPECT_TRUE((Draw(), TakePicture()) == before);
    EXPECT_EQ(Graphs(), graphs);

    qz::DeleteAllGraphHandles();
    ReloadPictureImages(GraphicsReload::ModeChanged);
    EXPECT_TRUE((Draw(), TakePicture()) == before);
    EXPECT_EQ(Graphs(), graphs);
}

TEST_F(PictureSources, AFilterWorksOnACopyOfTheCachedImageWithItsAlpha) {
    WritePicture("Data/half.png", PaintPicture(20, 10, [](int x, int) { return x < 10 ? 0xFF000000 | red : 0; }));
    Show(1, {.source = "half.png"});
    Show(2, {.source = "half.png", .y = 10});
    std::filesystem::remove("Data/half.png");
    Effect(1, {Fx::Invert});
    EXPECT_THAT((std::array{Drawn(5, 5), Pixel(15, 5), Pixel(5, 15)}), ElementsAre(cyan, black, red));

    Paint("half.png", 20, 10, [](int, int) { return cyan; });
    RefreshPictureSource("HALF.PNG");
    EXPECT_EQ(Drawn(5, 5), red);
}

TEST_F(PictureSources, AHueTurnsAnyNumberOfDegreesEitherWay) {
    const auto turned = [](int degrees) {
        Show(1);
        Effect(1, {Fx::TurnHue, degrees});
        return Drawn(0, 0);
    };
    for (const int degrees : {-600, -240, 480}) EXPECT_EQ(turned(degrees), turned(120)) << degrees;
    EXPECT_NE(turned(-120), turned(120));
}

TEST(PictureFilters, AreThoseThatAreDocumented) {
    std::ifstream page(TEST_DOCS "/pictures.md");
    std::string row;
    while (std::getline(page, row) && !row.starts_with("| kind | filter")) continue;
    std::vector<int> documented, filters;
    while (std::getline(page, row) && row.starts_with('|')) {
        const int kind = std::atoi(row.c_str() + 1);
        if (kind != 0 && Fx{kind} != Fx::ResetFilters) documented.push_back(kind);
    }
    for (int kind = 0; kind < 2000; ++kind) {
        if (IsPictureFilter(Fx{kind})) filters.push_back(kind);
    }
    EXPECT_EQ(filters, documented);
}

TEST(PictureFilters, ADeviceCopiesTheImageWithItsAlpha) {
    const SoftwareScreen screen(64, 64);
    RecordingBackEnd device;
    qz::graphicsSystem.api = device.Api();
    const auto entry = std::make_shared<PictureImageEntry>();
    entry->image.Cut(qz::MakeEmptyGraph(8, 8));
    Game_Picture picture{.source = entry};

    AddPictureFilterStep(picture, {Fx::Invert});
    EXPECT_THAT(device.Calls(), testing::Contains("DrawGraph in mode 14 by 255"));
    EXPECT_NE(picture.SourceGraph(), entry->image.wholeGraph);
    EXPECT_EQ(qz::GetDrawTarget(), qz::backScreen);
    EXPECT_EQ(qz::drawState.blendMode, qz::BlendMode::None);
}

}  // namespace
