/*
 * Draws pictures and checks what is on the screen: by exact colours for blend modes, masks and
 * scales, by comparing two drawings that must be alike, and by a stored image for the look of many
 * kinds together. A test sets its globals, uses Show and Effect to place pictures, and then draws.
 * Fades, timed effects and the revealing of texts move on with Update, so the number of updates
 * before a drawing is part of what is tested. The final test feeds in random numbers and asks for
 * no particular look.
 */
#include "PictureDraw.h"

#include <climits>
#include <cmath>
#include <random>

#include "BasicGameData.h"
#include "Escapes.h"
#include "Game_Map.h"
#include "Game_ScreenState.h"
#include "Game_System.h"
#include "GlyphCache.h"
#include "MaskScreens.h"
#include "PictureTest.h"
#include "ScreenMetrics.h"

namespace {

using PictureDraw = PictureTest;

TEST_F(PictureDraw, ColorsBlendModesAndFadesGiveTheRightPixels) {
    Paint("grey.png", 8, 8, [](int, int) { return 0x646464u; });
    // The first part takes 102 / 255, or two fifths, from red, so 100 becomes 60. Green and blue
    // are expected to stay at 100.
    gameSystem.tone.current = {-102, 0, 50};
    struct Case {
        const char* what;
        PictureSettings settings;
        std::array<int, 3> color;  // of 100 over a ground of 200
        int number = 1, version = 306;
    };
    // An opacity of 51 is a fifth: 200 * 4/5 + 100 / 5 = 180, and added 200 + 100 / 5 = 220.
    // Multiplied it is 200 * 100 / 255 = 78, and inverted 255 - 100 = 155. A colour is in percent
    // of the image, and an unknown blend mode draws as usual.
    const Case cases[] = {
        {"plain", {}, {100, 100, 100}},
        {"opacity", {.opacity = 51}, {180, 180, 180}},
        {"colour", {.color = PictureColor{150, 0, 50}}, {150, 0, 50}},
        {"add", {.opacity = 51, .blend = 1}, {220, 220, 220}},
        {"subtract", {.blend = 2}, {100, 100, 100}},
        {"multiply", {.blend = 3}, {78, 78, 78}},
        {"inverted", {.blend = 4}, {155, 155, 155}},
        {"no blend", {.blend = 9}, {100, 100, 100}},
        {"the map's tone", {}, {60, 100, 100}, -5},
        {"but not in old games", {}, {100, 100, 100}, -5, 305},
    };
    // A copy, since the source is filled in below and the table is constant.
    for (Case test : cases) {
        Clear();
        basicGameData.version = test.version;
        test.settings.source = "grey.png";
        // The ground has to be there before the picture, which is blended with it.
        qz::DrawRectangle(0, 0, 8, 8, 0xC8C8C8, true);
        Show(test.number, test.settings);
        // A negative number puts a picture behind the characters, so the layer to draw follows
        // from its sign.
        DrawPictureRange(test.number < 0 ? PictureLayer::BehindCharacters : PictureLayer::BehindWindows);
        const auto seen = UnpackPictureColor(Pixel(4, 4));
        for (const int i : {0, 1, 2}) EXPECT_NEAR(seen[i], test.color[i], 2) << test.what;
    }

    Clear();
    Show(1, {.source = "blue.png", .opacity = 200, .frames = 99});
    // Over four frames a quarter of the opacity goes with each Update, from 200 by steps of 50.
    // The 99 frames given to Show don't slow this down.
    Erase(1, 4);
    for (const int alpha : {200, 150, 100, 50, 0}) {
        // Full blue over black leaves the opacity itself as the blue part of the pixel.
        EXPECT_NEAR(Drawn(4, 4), alpha, 2);
        Update();
    }
}

TEST_F(PictureDraw, EachPictureChoosesWhetherTheMaskCounts) {
    Show(1, {.source = "blue.png"});
    Show(2);
    FillMaskScreen(true);
    Effect(2, {Fx::MaskOn});
    // The filled mask hides picture 2, which heeds it, and not picture 1 below it.
    EXPECT_EQ(Drawn(5, 5), blue);
    // Drawn straight to the screen after the pictures: the mask must not stay in force once they
    // are done.
    qz::DrawRectangle(0, 0, 9, 9, green, true);
    EXPECT_EQ(Pixel(5, 5), green);
    Effect(2, {Fx::MaskOff});
    EXPECT_EQ(Drawn(5, 5), red);
}

TEST_F(PictureDraw, ADoubledScreenDoublesEveryKind) {
    screenMetrics.scale = 2;
    // Each covers 100 by 50 from 20, 20 in red. Half a turn about the middle keeps the rectangle
    // where it is, and the gradient has the same red at both ends.
    const PictureSettings kinds[] = {
        {.source = "red.png", .x = 20, .y = 20},
        {.source = "red.png", .x = 20, .y = 20, .angle = 1800},
        {.operation = Op::ShowCorners, .source = "red.png", .corners = {{{20, 20}, {120, 20}, {20, 70}, {120, 70}}}},
        Shape("red.png", 100, 50, {.x = 20, .y = 20}),
        Shape("red.png", 100, 50, {.tileFrame = true, .x = 20, .y = 20}),
        Shape("<GRADX-900-900>", 100, 50, {.x = 20, .y = 20}),
    };
    for (const int version : {229, 230}) {
        basicGameData.version = version;
        for (const auto& settings : kinds) {
            Clear();
            Show(1, settings);
            Draw();
            // Doubled, the picture reaches from 40, 40 up to 240, 140. The outer two points lie
            // just outside opposite corners, and the inner two just inside them.
            EXPECT_THAT((std::array{Pixel(38, 38), Pixel(42, 42), Pixel(237, 137), Pixel(242, 142)}),
                        testing::ElementsAre(black, red, red, black))
                << &settings - kinds;
        }
    }
}

TEST_F(PictureDraw, ANegativeZoomMirrorsAGradientAndLeavesAWindowFrameAsItIs) {
    // Nine fields of 3 by 3, with red growing by column and green by row. All differ, so a frame
    // that was mirrored would be noticed.
    Paint("frame.png", 9, 9, [](int x, int y) { return x / 3 * 0x700000u + y / 3 * 0x7000u + 0x40; });
    for (const int scale : {1, 2}) {
        screenMetrics.scale = scale;
        const auto look = [&](PictureSettings settings) {
            Clear();
            Show(1, settings);
            Draw();
            return TakePicture({0, 0, 80 * scale, 70 * scale});  // with the picture in its middle
        };
        for (const char* source : {"<GRADX-900-009>", "<GRADY-900-009>", "frame.png"}) {
            for (const bool tiled : {false, true}) {
                const auto show = [&](int x, int y, int zoom) {
                    // A picture of 40 by 30 at 20, 20 and one mirrored from 60, 50 cover the same
                    // rectangle, so whole drawings can be compared.
                    return look(
                        Shape(source, 40, 30, {.tileFrame = tiled, .x = x, .y = y, .zoomX = zoom, .zoomY = zoom}));
                };
                TestPicture upright = show(20, 20, 100);
                // With the picture in the middle, reversing all the pixels turns the drawing by
                // half, which is the same as mirroring it both ways. The frame is left out, as it
                // is to stay upright.
                if (source[0] == '<') std::ranges::reverse(upright.pixels);
                EXPECT_TRUE(show(60, 50, -100) == upright) << source;
            }
        }
    }
}

TEST_F(PictureDraw, ATextIsRevealedAtItsSpeed) {
    SelectDefaultFont();
    gameSystem.pictureTextSpeed = 30;
    Show(1, {Op::ShowString, "MMMM"});
    const int width = Ask(1, Info::Width);
    // Tells whether any ink is in the given quarter, one for each M. The two pixels left out at
    // each side keep a neighbour's edge from counting.
    const auto inked = [&](int quarter) {
        Draw();
        const auto part =
            TakePicture({width * quarter / 4 + 2, 0, width * (quarter + 1) / 4 - 2, Ask(1, Info::Height)});
        return std::ranges::any_of(part.pixels, [](uint32_t pixel) { return (pixel & 0xFFFFFF) != 0; });
    };
    // Two updates show the first letter and not the last; three more complete the text, and only
    // then does TextShown turn to 1.
    Update(2);
    EXPECT_TRUE(inked(0) && !inked(3));
    EXPECT_EQ(Ask(1, Info::TextShown), 0);
    Update(3);
    EXPECT_TRUE(inked(3));
    EXPECT_EQ(Ask(1, Info::TextShown), 1);

    // However fast it is, one that waits isn't all there, unless nothing follows.
    const auto isShown = [](EscapeCode wait, const std::string& rest, int frames) {
        Show(1, {Op::ShowString, "M" + MakeEscape(wait) + rest});
        while (frames-- > 0) Update(), Draw();
        return Ask(1, Info::TextShown) == 1;
    };
    // The second speed would show everything at once, so what holds a text back then is the wait
    // alone.
    for (const int speed : {30, 1'000'000}) {
        gameSystem.pictureTextSpeed = speed;
        for (const std::string rest : {"M", "MM"}) {
            EXPECT_TRUE(isShown(EscapeCode::AutoClose, rest, 5));
            // A wait for a key holds however many frames pass, as no key is pressed here.
            EXPECT_TRUE(!isShown(EscapeCode::KeyWait, rest, 30));
            // A pause ends by itself, somewhere after 8 frames and before 30.
            EXPECT_TRUE(!isShown(EscapeCode::Pause, rest, 8) && isShown(EscapeCode::Pause, rest, 30));
        }
        // With nothing left to reveal after it, the wait doesn't keep the text from counting as
        // shown.
        EXPECT_TRUE(isShown(EscapeCode::KeyWait, "", 5));
    }

    screenState.transition.fadesToBlack = true;  // so that it isn't drawn
    Show(1, {Op::ShowString, "M" + MakeEscape(EscapeCode::Pause) + "M"});
    // Counts the updates without any drawing, as the text must go on unseen too. The limit of 100
    // ends the loop if it never does.
    int frames = 0;
    while (Ask(1, Info::TextShown) == 0 && frames < 100) Update(), ++frames;
    EXPECT_TRUE(frames > 16 && frames < 30) << frames;
}

TEST_F(PictureDraw, ATextStaysInPlaceWhenTheSizeOfTextsChanges) {
    SelectDefaultFont();
    const PictureSettings text{
        .operation = Op::ShowString, .source = "M\nMM", .anchor = Anchor::Center, .x = 160, .y = 120};
    const auto look = [] {
        Update();
        Draw();
        return TakePicture();
    };
    Show(1, text);
    // The size changes while the text stands, so the first look shows the old picture adapted, and
    // the second one shown anew at the new size. Both must have the same pixels.
    gameSystem.fontSize *= 3;
    const TestPicture followed = look();
    Show(1, text);
    EXPECT_TRUE(look() == followed);
}

// Fills the screen place by place.
class Gallery : public PictureTest {
protected:
    void SetUp() override {
        PictureTest::SetUp();
        basicGameData.fontNames = {"BIZ UDGothic"};
        SelectDefaultFont();
        // Fixed here along with the font, since the edges of turned and zoomed pictures depend on
        // it and are compared with a stored image.
        qz::SetSamplingFilter(qz::SamplingFilter::Bilinear);
        // A soft disc whose quarters differ.
        WritePicture(
            "Data/disc.png", PaintPicture(24, 24, [](int x, int y) {
                // Opaque up to about 10.4 pixels from the centre, then falling to nothing at 12.
                const int alpha = std::clamp<int>((12 - std::hypot(x - 11.5, y - 11.5)) * 160, 0, 255);
                // The index counts the quarters by rows: upper left 0, upper right 1, lower left
                // 2, lower right 3.
                return uint32_t(alpha) << 24 | std::array{0xC04040, 0x40A040, 0x4050C0, 0xA0A0A0}[y / 12 * 2 + x / 12];
            }));
        // A border of 2 pixels around a checked middle, on which stretching and tiling look
        // different.
        Paint("skin.png", 18, 18, [](int x, int y) {
            if (std::min({x, y, 17 - x, 17 - y}) < 2) return 0xE0C060u;
            return (x / 3 + y / 3) % 2 ? 0x303070u : 0x6060A0u;
        });
        // The lowest number, so it lies under the others. Its gradient makes opacity and blend
        // modes visible.
        Show(-100'000, {Op::ShowShape, "<GRADY-112-333>", 320, 240});
    }

    // Puts a picture in the next place, eight to a row and 40 pixels apart: number 9 is centred at
    // 60, 60. Positions and corners in the settings are relative to that centre. TopLeft is the
    // default and is replaced by Center, so it can't be asked for here.
    void Add(PictureSettings settings, std::initializer_list<PictureEffect> effects = {}) {
        const int x = number_ % 8 * 40 + 20, y = number_ / 8 * 40 + 20;
        if (settings.source.empty()) settings.source = "disc.png";
        if (settings.anchor == Anchor::TopLeft) settings.anchor = Anchor::Center;
        settings.x += x;
        settings.y += y;
        for (auto& corner : settings.corners) corner = {corner.x + x, corner.y + y};
        Show(number_, settings);
        for (const auto& effect : effects) Effect(number_, effect);
        ++number_;
    }
    void AddShape(const char* name, PictureColor color) { Add(Shape(name, 30, 24, {.color = color})); }

    int number_ = 0;
};

TEST_F(Gallery, EveryKindOfPictureAndEffectLooksRight) {
    Add({});
    Add({.divX = 2, .divY = 2, .pattern = 2, .zoomX = 200, .zoomY = 200});
    Add({.source = "<CUT/X6-24/Y0-16>disc.png"});
    Add({.zoomX = -150, .zoomY = 70});
    Add({.zoomX = 150, .zoomY = 70, .angle = 300});
    // Held at its bottom, the disc would stand above the centre; 12 is half its height and brings
    // it back.
    Add({.anchor = Anchor::BottomCenter, .y = 12, .angle = 450});
    Add({.operation = Op::ShowCorners, .corners = {{{-8, -18}, {10, -12}, {-19, 18}, {19, 12}}}});
    // Set for this one Show and off again long before Draw, so a picture has to keep the choice it
    // was shown with.
    gameSystem.sharpPictures = 1;
    Add({.source = "<CUT/X10-14/Y10-14>disc.png", .zoomX = 700, .zoomY = 700});
    gameSystem.sharpPictures = 0;

    for (const int blend : {1, 2, 3, 4}) Add({.blend = blend});
    Add({.opacity = 100});
    Add({.color = PictureColor{200, 100, 30}});
    Add({Op::ShowShape, "skin.png", 36, 34});
    Add(Shape("skin.png", 36, 34, {.tileFrame = true}));

    AddShape("<SQUARE>", {100, 40, 40});
    AddShape("<SQUARE>FRAME", {100, 100, 100});
    AddShape("<CIRCLE>", {40, 100, 40});
    AddShape("<CIRCLE>FRAME", {100, 100, 100});
    AddShape("<LINE>", {100, 100, 0});
    AddShape("<GRADX-900-009>", {100, 100, 100});
    AddShape("<TRI-UP>", {0, 100, 100});
    AddShape("<TRI-RIGHT>", {100, 0, 100});
    AddShape("<TRI-DOWN>FRAME", {100, 100, 100});
    AddShape("<TRI-LEFT>", {100, 60, 0});

    for (const PictureEffect& effect : std::initializer_list<PictureEffect>{{Fx::Flash, 200, 200, 200, 8},
                                                                            {Fx::Pulse, 200, 0, 0, 8},
                                                                            {Fx::Tint, -60, -60, 100, 4},
                                                                            {Fx::Blink, 0, 200, 0, 6},
                                                                            {Fx::Shift, 14, -14, 0, 8},
                                                                            {Fx::Shake, 0, 7, 3, 4},
                                                                            {Fx::PivotScale, 20, 190, 60},
                                                                            {Fx::Breathing, 50, 0, 0, 4},
                                                                            {Fx::Zoom, 50, 150},
                                                                            {Fx::AngleOffset, 900, 0, 0, 8},
                                                                            {Fx::OpacityOffset, -170},
                                                                            {Fx::TurnHue, 120},
                                                                            {Fx::SetHue, 30, 60},
                                                                            {Fx::Blur, 5},
                                                                            {Fx::Invert},
                                                                            {Fx::Level, 60, 170, 0, 255}}) {
        Add({}, {effect});
    }
    Add({.angle = 900}, {{Fx::Orbit, 7, 0}});
    Add({.divX = 2, .divY = 2}, {{Fx::AnimateLoop, 1, 4, 0, 2}});
    Add({});
    // Over 8 frames, so the four updates below leave it half faded.
    Erase(number_ - 1, 8);
    Add({Op::ShowString, "Aa"});
    Add({.operation = Op::ShowString, .source = "絵", .zoomX = 120, .angle = -300, .color = PictureColor{100, 80, 20}});
    // Stops the timed effects in the middle of their course, where they can be seen; those of 8
    // frames are halfway.
    Update(4);
    Draw();
    // Added after a first Draw, so that there is a finished screen to take. At 12 percent a screen
    // of 320 by 240 is about 38 by 29 and fits its place. It is the 48th picture and fills the
    // last of 8 by 6 places.
    Add({.source = "<SCREENSHOT>", .zoomX = 12, .zoomY = 12});
    Draw();
    // The places follow from the order of the calls above, so adding, removing or moving one
    // changes the stored image that is needed.
    EXPECT_TRUE(LooksLike(TakePicture(), TEST_DATA "/gallery.png", 3, 40));
}

TEST_F(Gallery, AnyNumbersAreHarmless) {
    gameMap.mapData.header = {.width = 5, .height = 20};
    gameMap.loopX = gameMap.loopY = true;
    // A fixed seed: the generator gives the same numbers everywhere, so a failure can be repeated.
    std::mt19937 random(2);
    const auto any = [&] {
        // The limits of int, the special value keep, and numbers around usual bounds. 100 stands
        // twice and so comes up more often.
        constexpr int numbers[] = {INT_MIN, INT_MAX, keep, -1, 0, 1, 2, 3, 9, 100, 100, 255, 450, 40'000};
        return numbers[random() % std::size(numbers)];
    };
    const char* sources[] = {"disc.png",        "<CUT/X2147483647--9/Y1-9>disc.png",
                             "<CIRCLE>",        "<LINE>",
                             "<TRI-UP>FRAME",   "<GRADX-123-987>",
                             "<MAP_SCREENSHOT>"};
    // A tiny screen keeps the many rounds quick.
    screenMetrics = {.width = 32, .height = 32, .scale = 2, .frameUnit = 2};
    qz::SetDrawClipRect(0, 0, 32, 32);
    for (int round = 0; round < 5000; ++round) {
        // Three numbers only, so that most rounds meet a picture left by earlier ones.
        const int number = random() % 3;
        // In braces the values are evaluated from left to right, which keeps the sequence of
        // random numbers the same with every compiler.
        PictureSettings settings{static_cast<Op>(random() % 7),
                                 sources[random() % std::size(sources)],
                                 any(),
                                 any(),
                                 static_cast<Anchor>(random() % 7),
                                 random() % 2 == 0,
                                 random() % 2 == 0,
                                 any(),
                                 any()};
        for (auto& corner : settings.corners) corner = {any(), any()};
        settings.relative = random() % 2;
        for (int* value : {&settings.pattern, &settings.opacity, &settings.blend, &settings.zoomX, &settings.zoomY,
                           &settings.angle, &settings.frames, &settings.delay, &gameMap.displayX}) {
            // About half keep their defaults, so that one extreme number is also tried among
            // ordinary ones.
            if (random() % 2) *value = any();
        }
        (settings.operation < Op::Move ? ShowPictures : ChangePictures)(number, number, settings);
        Effect(number, {static_cast<Fx>(random() % 28), any(), any(), any(), any()});
        Update();
        RefreshMapScreenshot();
        DrawPictureRange(PictureLayer::BehindWindows);
        GetPictureInfo(number, round % 24);
        // Starts afresh now and then, so that changes and effects also meet numbers without a
        // picture.
        if (round % 100 == 0) Clear();
    }
    // Errors are to be expected from such settings and are dropped; what counts is that the loop
    // comes to its end.
    TakeErrors();
}

}  // namespace
