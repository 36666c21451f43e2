#include "Films.h"
#include "PictureList.h"
#include "ProgramTest.h"
#include "SaveGame.h"
#include "ScriptFlow.h"
#include "ScriptPicture.h"
#include "ScriptVariable.h"

namespace {

using namespace script;

class MovieInGame : public ProgramTest {
protected:
    static int ShownFrame() { return films::FrameOfGrey(TakePicture({4, 4, 5, 5}).At(0, 0) >> 8 & 0xFF); }
};

TEST_F(MovieInGame, IsWaitedForAndLoopsAndGoesOnAfterALoad) {
    Write("Data/Opening.mp4", films::Make({.name = "film.mp4", .codec = "mpeg4", .frames = 12, .rate = 24}));
    Write("Data/Sea_loop.ogv", films::Make({.name = "film.ogv", .frames = 20}));
    AddOpening(
        {ShowImage(1, "Opening.mp4"), AskPicture(V(0), 1, PictureInfoKind::MovieLength),
         Loop({Wait(1), AskPicture(V(1), 1, PictureInfoKind::MoviePosition), If(V(1), Is::Equal, V(0), Break())}),
         ShowImage(1, "Sea_loop.ogv")});
    WriteAndStart();
    ASSERT_TRUE(Frames(15));
    EXPECT_NEAR(ShownFrame(), 5, 1);
    ASSERT_TRUE(Frames(20));
    ASSERT_EQ(FindPicture(1)->sourceName, "Sea_loop.ogv");

    ASSERT_TRUE(Frames(70) && SaveGame("Now.sav"));
    const int saved = ShownFrame();
    EXPECT_NEAR(saved, 11, 3);  // in its second round
    ASSERT_TRUE(Frames(12) && LoadGame("Now.sav") && Frames(1));
    EXPECT_NEAR(ShownFrame(), saved, 1);
    ASSERT_TRUE(Frames(12));
    EXPECT_NEAR(ShownFrame(), saved + 5, 1);
}

TEST_F(MovieInGame, MayBeNamedAsATileSet) {
    Write("Data/Tiles.ogv", films::Make({.name = "film.ogv", .soundCodec = "libvorbis", .width = 256, .height = 64}));
    game.tilesets = {{.imageNames = {"Tiles.ogv"}}};
    WriteAndStart();
    EXPECT_TRUE(Frames(30));
}

}  // namespace
