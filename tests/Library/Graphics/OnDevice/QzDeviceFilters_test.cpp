/*
 * Runs the graph filters and blends on real devices and compares the pixels with those of the
 * processor's versions. MakePicture gives a picture that its seed repeats exactly, GraphOf uploads
 * it, ImageOf reads the result back, and AreNear compares the two within a tolerance. The expected
 * image is the same picture sent through FilterOnProcessor or BlendBaseImagesSoftware and pasted
 * where the filter should have written. Further tests cover where filters may read and write, what
 * drawing state they must leave alone, and what happens when shaders or textures can't be made.
 */
#include <functional>
#include <vector>

#include "DeviceTest.h"
#include "QzGraph.h"
#include "QzGraphPass.h"
#include "QzGraphicsBackEnd.h"
#include "QzGraphicsCamera.h"
#include "QzImageBlend.h"
#include "QzImageFilter.h"
#include "QzMaskScreen.h"
#include "QzPixelChange.h"
#include "QzRect.h"
#include "QzShadowMap.h"
#include "QzTextureFormat.h"
#include "testing.h"

namespace qz {
namespace {

constexpr int width = 22, height = 14;
// Without renderTarget the graph can't be drawn onto directly. Tests use this form for sources,
// and also as a destination to see that this works too.
constexpr GraphCreateSettings plain{.colorBits = 32, .alphaChannel = true};
constexpr GraphCreateSettings target{.colorBits = 32, .alphaChannel = true, .renderTarget = true};

// Colours by chance, beside greys, black, white and pure ones. The first rows are clear and partly clear.
BaseImage MakePicture(uint32_t seed, int columns = width, int rows = height, bool premultiplied = false) {
    BaseImage image;
    CreateBaseImageARGB8(columns, rows, image);
    for (int y = 0; y < rows; ++y) {
        for (int x = 0; x < columns; ++x) {
            // The same seed gives the same picture, so a test can make it again as the expected
            // image instead of keeping a copy. The multiplication wraps, as unsigned numbers do.
            seed = seed * 1664525 + 1013904223;
            const uint32_t colors[] = {0, 0xFFFFFF, (seed >> 24) * 0x010101, 0xFF0000, 0x00FFFF, 0x808080};
            // Four bits choose the colour: 0 to 5 take one from the list, and 6 to 15 take 24 bits
            // by chance.
            const uint32_t color = (seed >> 20) % 16 < std::size(colors) ? colors[(seed >> 20) % 16] : seed * 31 >> 8;
            // Alpha by row is 0, 64, 128, 192, and 255 from the fifth row on.
            const uint32_t pixel = std::min(y * 64u, 255u) << 24 | color;
            PixelRow(image, y)[x] = premultiplied ? PremultiplyPixel(pixel) : pixel;
        }
    }
    return image;
}

RECT WholeOf(const BaseImage& image) { return {0, 0, image.width, image.height}; }

int GraphOf(const BaseImage& image, const GraphCreateSettings& settings = target) {
    const int graph = MakeGraphWithSettings(settings, image.width, image.height);
    // A failed transfer is reported here, but the graph is returned all the same.
    EXPECT_EQ(TransferBaseImageToGraph(WholeOf(image), 0, 0, graph, image), 0);
    return graph;
}

BaseImage ImageOf(int graph, std::optional<RECT> area = {}) {
    BaseImage image;
    EXPECT_TRUE(ReadGraphRectToBaseImage(graph, area.value_or(AreaOfPicture(graph)), image));
    return image;
}

// Nothing is clipped, so the image has to fit into the other at x, y. The forced bits make the
// alpha opaque for results read from the screen.
void Paste(const BaseImage& image, int x, int y, BaseImage& onto, uint32_t forcedBits = 0) {
    for (int row = 0; row < image.height; ++row) {
        for (int i = 0; i < image.width; ++i) PixelRow(onto, y + row)[x + i] = PixelRow(image, row)[i] | forcedBits;
    }
}

::testing::AssertionResult AreNear(const BaseImage& got, const BaseImage& wanted, int tolerance) {
    // The sizes must agree first, because the loop below reads both images by the size of one.
    if (WholeOf(got) != WholeOf(wanted)) return ::testing::AssertionFailure() << "the sizes differ";
    // Goes through single bytes: i / 4 is the pixel and i % 4 the channel. The first pixel with a
    // channel beyond the tolerance ends the comparison and is reported in full.
    for (int i = 0; i < 4 * got.width * got.height; ++i) {
        const int x = i / 4 % got.width, y = i / 4 / got.width;
        if (std::abs(got.Pixel(x, y)[i % 4] - wanted.Pixel(x, y)[i % 4]) <= tolerance) continue;
        return ::testing::AssertionFailure()
               << (::testing::Message() << "(" << x << ", " << y << ") is " << std::hex << PixelRow(got, y)[x]
                                        << " in place of " << PixelRow(wanted, y)[x]);
    }
    return ::testing::AssertionSuccess();
}

// What the processor makes of the image. `below` is what the destination has there.
void FilterOnProcessor(BaseImage& image, const GraphFilter& any, const BaseImage& below) {
    // Picks the processor's version by the filter's type. Two types need a second image: the clip
    // filter shows what lies below, and the gradient map reads its colours back from the map
    // graph. A type without a matching FilterImage leaves the image as it was.
    std::visit(
        [&]<class Filter>(const Filter& filter) {
            if constexpr (std::is_same_v<Filter, BrightClipFilter>) {
                FilterImage(image, filter, below);
            } else if constexpr (std::is_same_v<Filter, GradientMapFilter>) {
                FilterImage(image, filter, ImageOf(filter.mapGraph));
            } else if constexpr (requires { FilterImage(image, filter); }) {
                FilterImage(image, filter);
            }
        },
        any);
}

class DeviceFilters : public DeviceTest {
protected:
    // These tests compile many shaders, and draw few pixels with each.
    DeviceFilters() { setenv("GALLIVM_PERF", "nopt", true); }
    void SetUp() override {
        DeviceTest::SetUp();
        ASSERT_TRUE(Start());
    }
    bool IsDirect3D9() const { return api == GraphicsApi::Direct3D9; }
    void CompareFilters(bool premultiplied) const;
    void CompareBlends(bool premultiplied) const;
};
INSTANTIATE_TEST_SUITE_P(On, DeviceFilters, allDevices, ::testing::PrintToStringParamName());

void DeviceFilters::CompareFilters(bool premultiplied) const {
    // The map is a derived graph inside a larger one, so a filter that forgot the offset 3, 2
    // would read other colours.
    const int map = CreateDerivedGraph(3, 2, 11, 2, GraphOf(MakePicture(5), plain));
    const FilterColor orange{PackScreenColor(255, 128, 0), 200}, navy{PackScreenColor(0, 0, 128)};
    const int turnedHue = IsDirect3D9() ? 4 : 0;  // between two passes it has 8 bits
    const struct {
        // Carries the line of the table entry into the failure message, as the entries have no
        // names.
        int line;
        GraphFilter filter;
        int tolerance = 0;
    } cases[] = {
        // The processor rounds down in each direction.
        {__LINE__, GaussFilter{8, 100}, 3},
        {__LINE__, GaussFilter{16, 900}, 3},
        {__LINE__, GaussFilter{32, 5000}, 3},
        {__LINE__, GaussFilter{8, 0}},
        {__LINE__, DownScaleFilter{2}, 2},
        {__LINE__, DownScaleFilter{3}, 2},
        {__LINE__, DownScaleFilter{8}, 2},
        {__LINE__, HsbFilter{HueChange::Turn, -70, 40, -30}, turnedHue},
        {__LINE__, HsbFilter{HueChange::TurnForward, 300, -100, 90}, turnedHue},
        {__LINE__, HsbFilter{HueChange::Replace, 200, 255, 0}},
        {__LINE__, BrightnessScaleFilter{40, 200}, 1},
        {__LINE__, BrightnessScaleFilter{90, 90}, 1},
        {__LINE__, BrightnessScaleFilter{200, 40}, 1},
        {__LINE__, InvertFilter{}},
        {__LINE__, LevelFilter{30, 220, 220, 10, 240}},
        {__LINE__, LevelFilter{128, 128, 40, 0, 255}},
        {__LINE__, LevelFilter{200, 100, 0, 300, -5}},
        {__LINE__, MonoFilter{-60, 400}, 2},
        {__LINE__, BrightClipFilter{false, 128}},
        {__LINE__, BrightClipFilter{true, 127}},
        {__LINE__, BrightClipFilter{false, 90, orange}},
        {__LINE__, BrightClipFilter{true, 90, navy}},
        {__LINE__, TwoColorFilter{128, navy, orange}},
        {__LINE__, GradientMapFilter{map, false}},
        {__LINE__, GradientMapFilter{map, true}},
        {__LINE__, ReplacementFilter{0xFFFF0000, 0x80123456}},
        {__LINE__, PremultipliedAlphaFilter{}, 2},
        {__LINE__, InterpolatedAlphaFilter{}, 1},
    };
    // Copies, because setForm writes into the filter.
    for (auto [line, filter, tolerance] : cases) {
        // Filters with a premultiplied field get the form under test and return it, the others
        // return false. So the plain round runs the whole table, and the premultiplied round skips
        // the filters that have no such form.
        const auto setForm = [&](auto& each) {
            if constexpr (requires { each.premultiplied; }) return each.premultiplied = premultiplied;
            return false;
        };
        if (std::visit(setForm, filter) != premultiplied) continue;
        BaseImage image = MakePicture(1, width, height, premultiplied), wanted = MakePicture(2);
        const int source = GraphOf(image, plain), destination = GraphOf(wanted);
        EXPECT_EQ(ApplyGraphFilterTo(source, destination, filter), 0);
        // This has to come before the paste, since the clip filter needs the destination as it
        // was. The result may be smaller than the destination, and the rest must then keep the
        // second picture.
        FilterOnProcessor(image, filter, wanted);
        Paste(image, 0, 0, wanted);
        // Premultiplied colours are allowed one step more, as the bool counts as 1.
        EXPECT_TRUE(AreNear(ImageOf(destination), wanted, tolerance + premultiplied)) << "line " << line;
    }
}
TEST_P(DeviceFilters, EachGivesWhatTheProcessorGives) { CompareFilters(false); }
TEST_P(DeviceFilters, EachGivesThatOfPremultipliedColoursToo) { CompareFilters(true); }

void DeviceFilters::CompareBlends(bool premultiplied) const {
    std::vector<GraphBlend> blends;
    for (int type = 0; type <= static_cast<int>(GraphBlendType::MultipleAOnly); ++type) {
        // Odd types blend at full strength and even ones at 190, so both occur without doubling
        // the work.
        blends.push_back({static_cast<GraphBlendType>(type), type % 2 ? 255 : 190});
    }
    const auto addMix = [&](int red, int green, int blue, int alpha) {
        blends.push_back({.type = GraphBlendType::RgbaMix,
                          .mix = {MixChannel{red}, MixChannel{green}, MixChannel{blue}, MixChannel{alpha}}});
    };
    // Each way to a shader, with the graphs changing places: the table, the two kinds of built names, the general one.
    addMix(7, 4, 4, 6);
    addMix(6, 6, 6, 0);
    addMix(4, 5, 6, 3);
    addMix(5, 0, 7, 2);
    addMix(3, 3, 3, 4);
    // 9 and -1 lie outside the channel numbers 0 to 7 that the other mixes use, and the processor
    // and the device have to agree on them too.
    addMix(4, 9, -1, 3);
    // The driver that compiles quickly gets each channel at each place of the table, and every built name.
    for (int i = 0; i < 4 && GetParam().driver == std::string("softpipe"); ++i) {
        // The channels move round by one place each time: 0 1 2 3, 1 2 3 0, 2 3 0 1, 3 0 1 2.
        addMix(i, (i + 1) % 4, (i + 2) % 4, (i + 3) % 4);
        addMix(0, 1, 2, 4 + i);
        for (const int grey : {0, 1, 2}) addMix(grey, grey, grey, 4 + i);
    }

    // The layer is 27 by 15, larger than the picture of 22 by 14, so that the blend can start
    // inside it.
    const int layer = GraphOf(MakePicture(7, width + 5, height + 1, premultiplied), plain);
    // What the processor has to blend: the layer from 3, 1 on, the same corner that the device is
    // given.
    const BaseImage above = ImageOf(layer, RECT{3, 1, 3 + width, 1 + height});
    for (GraphBlend& blend : blends) {
        blend.premultiplied = premultiplied;
        BaseImage image = MakePicture(1, width, height, premultiplied);
        const int graph = GraphOf(image);
        // The graph is both source and destination here.
        EXPECT_EQ(ApplyGraphBlendRect(graph, layer, graph, WholeOf(image), {3, 1}, 0, 0, blend), 0);
        // From 6 on, 22 columns would end at 28, but the layer has only 27. The call returns 0 and
        // must change nothing, or the comparison below fails.
        EXPECT_EQ(ApplyGraphBlendRect(graph, layer, graph, WholeOf(image), {6, 1}, 0, 0, blend), 0)
            << "it isn't covered";
        BlendBaseImagesSoftware(image, above, blend);
        // A mix only moves channels about, so it has to match exactly, while the other types
        // calculate and may be off by 3.
        EXPECT_TRUE(AreNear(ImageOf(graph), image, blend.type == GraphBlendType::RgbaMix ? 0 : 3))
            << "blend " << &blend - blends.data();
    }
}
TEST_P(DeviceFilters, EachBlendGivesWhatTheProcessorGives) { CompareBlends(false); }
TEST_P(DeviceFilters, EachBlendGivesThatOfPremultipliedColoursToo) { CompareBlends(true); }

TEST_P(DeviceFilters, YuvComesFromColoursAndFromPlanes) {
    // A picture's blue, or its blue and green, as a graph of one or two channels.
    const auto planeOf = [](const BaseImage& image, int channels) {
        BaseImage plane;
        CreateBaseImageWithFormat(image.width, image.height,
                                  GetTextureColorFormat(channels == 1 ? TextureFormat::R8 : TextureFormat::Rg8), plane);
        for (int i = 0; i < image.width * image.height; ++i) {
            // Takes the first one or two bytes of each pixel, which are blue and then green.
            std::copy_n(image.Pixel(i % image.width, i / image.width), channels,
                        plane.Pixel(i % image.width, i / image.width));
        }
        return GraphOf(plane, {.channelCount = channels, .channelBits = 8});
    };
    // The three bits of the form cover all eight combinations: two choose the size of the
    // chrominance and the filter's switches, the third chooses planes of one and two channels over
    // ordinary graphs.
    for (int form = 0; form < 8; ++form) {
        const bool inPlanes = form & 4;
        BaseImage luma = MakePicture(1, 24, 12);
        const BaseImage chroma = MakePicture(2, form & 1 ? 12 : 6, form & 2 ? 12 : 6);
        const YuvToRgbFilter filter{inPlanes ? planeOf(chroma, 2) : GraphOf(chroma, plain), (form & 1) != 0,
                                    (form & 2) != 0};
        // With the alpha on the right, only the left half of the 24 columns is picture. Otherwise
        // the area starts off the corner, at 5, 3, so that the chrominance has to be read at the
        // matching place.
        const RECT area = filter.alphaOnRight ? RECT{0, 0, 12, 12} : RECT{5, 3, 24, 11};
        const int destination = MakeGraphWithSettings(target, Width(area), Height(area));
        EXPECT_EQ(
            ApplyGraphFilterRect(inPlanes ? planeOf(luma, 1) : GraphOf(luma, plain), destination, area, 0, 0, filter),
            0);
        FilterImage(luma, filter, chroma);
        // Uploading the processor's result and reading it back with the area cuts out the part
        // that the device was asked for.
        EXPECT_TRUE(AreNear(ImageOf(destination), ImageOf(GraphOf(luma), area), 1)) << "form " << form;
    }

    // Without a graph of chrominance, Y is red, U green and V blue.
    const int both = MakeGraphWithSettings(target, 2, 1);
    FillGraphRect(both, 0, 0, 1, 1, 100, 128, 178, 255);
    FillGraphRect(both, 1, 0, 1, 1, 60, 128, 128, 255);
    EXPECT_EQ(ApplyGraphFilterRect(both, both, {0, 0, 1, 1}, 0, 0, YuvToRgbFilter{.alphaOnRight = true}), 0);
    EXPECT_EQ(ApplyGraphFilterRect(both, both, {1, 0, 2, 1}, 1, 0, YuvToRgbFilter{}), 0);
    const BaseImage colors = ImageOf(both);
    // Y is 100 and V is 50 above the middle of 128: red is 100 + 1.402 * 50 or 0xAA, green 100 -
    // 0.714 * 50 or 0x40, and blue stays 0x64. The alpha 0x3C is the 60 in the pixel to the right.
    EXPECT_EQ(PixelRow(colors, 0)[0], 0x3CAA4064u);
    // With U and V in the middle, what remains is the grey of Y, 60.
    EXPECT_EQ(PixelRow(colors, 0)[1], 0xFF3C3C3Cu);
}

TEST_P(DeviceFilters, TheScalersKeepARampStraightAndDrawAtTheCorner) {
    const auto ramp = [](int side, int first, int step) {
        BaseImage image;
        CreateBaseImageARGB8(side, side, image);
        for (int i = 0; i < side * side; ++i) {
            // Red rises with x and blue with y, so one picture checks both directions.
            PixelRow(image, i / side)[i % side] =
                0xFF000000 | (first + step * (i % side)) << 16 | (first + step * (i / side));
        }
        return image;
    };
    const int source = GraphOf(ramp(12, 4, 16), plain);
    for (const GraphFilter& filter : {GraphFilter(BicubicFilter{24, 24}), GraphFilter(Lanczos3Filter{24, 24})}) {
        const int whole = GraphOf(MakePicture(1, 20, 20)), part = CreateDerivedGraph(1, 1, 18, 18, whole);
        // The position 9, 9 has no effect: the scalers draw from the corner of the destination.
        // The result of 24 is also larger than the part of 18 and must be cut at its edge.
        EXPECT_EQ(ApplyGraphFilterRect(source, part, {0, 0, 12, 12}, 9, 9, filter), 0);
        // At twice the size each step is half of 16. Pixel 6 lies at 2.75 in the source, and 4 +
        // 16 * 2.75 is 48. From there on the six source pixels that Lanczos reads lie inside the
        // picture.
        EXPECT_TRUE(AreNear(ImageOf(part, RECT{6, 6, 18, 18}), ramp(12, 48, 8), 1));
        // The part ends at column 18 of the whole, so column 19 must keep its picture.
        EXPECT_TRUE(AreNear(ImageOf(whole, RECT{19, 0, 20, 20}),
                            ImageOf(GraphOf(MakePicture(1, 20, 20)), RECT{19, 0, 20, 20}), 0));
    }
}

TEST_P(DeviceFilters, FloatsKeepTheirRangeBetweenFilters) {
    GraphCreateSettings floats = target;
    floats.floatChannels = true;
    floats.channelCount = 4;
    floats.channelBits = 32;
    const BaseImage image = MakePicture(1);
    const int graph = GraphOf(image, floats), result = GraphOf(image);
    // Red becomes 8 r - 3, anywhere from -3 to 5, which only a float channel can keep.
    EXPECT_EQ(ApplyGraphFilter(graph, FloatColorScaleFilter{{8, 4, 2, 1}, {-3, 0, 1, 0}}), 0);
    // Undoes the first filter and inverts: -0.125 * (8 r - 3) + 0.625 is 1 - r, and green and blue
    // come to the same.
    EXPECT_EQ(ApplyGraphFilterTo(graph, result, FloatColorScaleFilter{{-0.125, -0.25, -0.5, 1}, {0.625, 1, 1.5, 0}}),
              0);
    BaseImage wanted = MakePicture(1);
    // On Direct3D 9 the result is expected to keep the picture it had, though both calls return 0.
    if (!IsDirect3D9()) FilterImage(wanted, InvertFilter());
    EXPECT_TRUE(AreNear(ImageOf(result), wanted, 0));
}

TEST_P(DeviceFilters, SsaoTintsWhatLiesJustBehindAnEdge) {
    constexpr int side = 32;
    GraphCreateSettings withDepth = target;
    withDepth.depthBits = 24;
    const int scene = MakeGraphWithSettings(withDepth, side, side), normals = MakeGraphWithSettings(plain, side, side);
    FillGraphColor(normals, 128, 128, 0, 255);
    // A white wall whose right half stands 5 nearer, seen without perspective.
    SelectDrawTarget(scene);
    ClearDrawTarget();
    // 32 pixels span the width of the view, and depth is the distance times 0.01. The depths 0.5
    // and 0.45 below are therefore 50 and 45 away.
    SetUserProjectionMatrixD({{{2.0 / side, 0, 0, 0}, {0, 2.0 / side, 0, 0}, {0, 0, 0.01, 0}, {0, 0, 0, 1}}});
    // Drawing in 2D has to write depth here, as the filter reads it from the scene.
    drawState.depthSettings2D = {.enabled = true, .write = true};
    for (const auto& [left, depth] : {std::pair{0, 0.5f}, {side / 2, 0.45f}}) {
        drawState.depth2D = depth;
        // The fields are set directly, so the change has to be marked, or the second wall might be
        // drawn at the first one's depth.
        drawState.changed = true;
        DrawRectangle(left, 0, side, side, PackScreenColor(255, 255, 255), true);
    }
    const int result = MakeGraphWithSettings(target, side, side);
    EXPECT_EQ(ApplyGraphFilterTo(normals, result, SsaoFilter{scene, {8, 0.1f, 20, 2}, PackScreenColor(255, 0, 0), 1}),
              0);
    const BaseImage image = ImageOf(result);
    const uint32_t* row = PixelRow(image, side / 2);
    if (IsDirect3D9()) {
        EXPECT_EQ(row[1], 0u) << "it does nothing there";
        return;
    }
    EXPECT_EQ(row[1], 0xFFFFFFFF);
    // The last pixel left of the edge belongs to the farther wall. The tint is red, so alpha and
    // red stay full while blue falls.
    EXPECT_EQ(row[side / 2 - 1] >> 16, 0xFFFFu);
    EXPECT_LT(row[side / 2 - 1] & 0xFF, 200u);
    // The nearer wall isn't darkened by the one behind it.
    EXPECT_EQ(row[side / 2 + 3], 0xFFFFFFFF);
}

TEST_P(DeviceFilters, EveryPlaceGetsItsRectangleAndNothingElse) {
    GraphCreateSettings inPieces = plain, sampled = target;
    // A picture of 40 by 30 then needs several textures, and the area crosses from one to the
    // next.
    inPieces.maximumTextureSize = 16;
    sampled.multisampleCount = 4;
    const auto make = [](const GraphCreateSettings& settings, uint32_t seed) {
        return GraphOf(MakePicture(seed, 40, 30), settings);
    };
    const auto partOf = [](int graph, int x, int y) { return CreateDerivedGraph(x, y, 30, 22, graph); };
    // Each gives the source, the destination, and the whole graph that this lies in.
    using Graphs = std::array<int, 3>;
    const auto onto = [](int source, int whole) { return Graphs{source, whole, whole}; };
    const auto inPlace = [](int graph) { return Graphs{graph, graph, graph}; };
    const std::pair<const char*, std::function<Graphs()>> places[] = {
        {"in place", [&] { return inPlace(make(target, 1)); }},
        {"in place, no target", [&] { return inPlace(make(plain, 1)); }},
        {"in place, with samples", [&] { return inPlace(make(sampled, 1)); }},
        {"onto another", [&] { return onto(make(plain, 1), make(target, 2)); }},
        {"onto one with samples", [&] { return onto(make(plain, 1), make(sampled, 2)); }},
        {"from and onto pieces", [&] { return onto(make(inPieces, 1), make(inPieces, 2)); }},
        {"onto the screen",
         [&] { return DrawGraphAt(0, 0, make(plain, 2), false), onto(make(target, 1), backScreen); }},
        {"between parts",
         [&] {
             // Kept in a variable, as the test reads the whole graph afterwards to see that
             // nothing outside the part has changed.
             const int whole = make(target, 2);
             return Graphs{partOf(make(plain, 1), 7, 5), partOf(whole, 2, 6), whole};
         }},
        {"between parts of one",
         [&] {
             const int whole = make(target, 2);
             return Graphs{partOf(whole, 7, 5), partOf(whole, 2, 6), whole};
         }},
    };
    const int dirt = make(target, 3);
    // Moved to 9, 7 this area overlaps itself, so a filter in place must not read pixels that it
    // has already written.
    const RECT area{3, 2, 21, 15};
    const POINT to{9, 7};
    for (const GraphFilter& filter : {GraphFilter(GaussFilter{16, 900}), GraphFilter(BrightClipFilter{true, 100}),
                                      GraphFilter(DownScaleFilter{2})}) {
        for (const auto& [name, makeGraphs] : places) {
            // Other filters run first over other sizes, so that anything they leave in shared work
            // graphs would show in the result.
            ApplyGraphFilterRect(dirt, dirt, {0, 0, 32, 16}, 0, 0, GaussFilter());
            ApplyGraphFilterRect(dirt, dirt, {0, 0, 16, 8}, 0, 0, InvertFilter());
            const auto [source, destination, whole] = makeGraphs();
            const GraphRecord* part = LookupGraph(destination);
            // Both are read before the filter runs, as it may overwrite the source.
            BaseImage image = ImageOf(source, area), wanted = ImageOf(whole);
            FilterOnProcessor(image, filter,
                              ImageOf(destination, RECT{to.x, to.y, to.x + Width(area), to.y + Height(area)}));
            // Scaling down in place is expected to clear the old area before the smaller picture
            // goes in. This applies to one and the same handle, not to two parts of one graph.
            if (source == destination && std::holds_alternative<DownScaleFilter>(filter)) {
                for (int y = area.top; y < area.bottom; ++y)
                    std::fill_n(PixelRow(wanted, y) + area.left, Width(area), 0);
            }
            // A derived graph adds its own corner: the part at 2, 6 puts the result at 11, 13 of
            // the whole. The screen has no graph record, so its offset is 0 and its alpha reads as
            // opaque.
            Paste(image, to.x + (part ? part->x : 0), to.y + (part ? part->y : 0), wanted, part ? 0 : 0xFF000000);
            EXPECT_EQ(ApplyGraphFilterRect(source, destination, area, to.x, to.y, filter), 0);
            EXPECT_TRUE(AreNear(ImageOf(whole), wanted, 3)) << name << ", filter " << filter.index();
        }
    }
}

// What is the same on every driver, so that the fast ones are enough.
using FilterRuns = DeviceFilters;
// The alias has the fixture's behaviour but its own suite name, so the tests below run on this
// shorter list of devices.
INSTANTIATE_TEST_SUITE_P(On, FilterRuns, fastDevices, ::testing::PrintToStringParamName());

TEST_P(FilterRuns, AShadowMapIsFilteredLikeAGraph) {
    const int map = MakeShadowMap(width, height), graph = GraphOf(MakePicture(1));
    BaseImage wanted = MakePicture(1);
    // The picture goes in inverted and comes out inverted again, 255 - (255 - x) being x, so what
    // remains is the blur that was done in the map.
    EXPECT_EQ(ApplyGraphFilterTo(graph, map, InvertFilter()), 0);
    EXPECT_EQ(ApplyGraphFilter(map, GaussFilter()), 0);
    EXPECT_EQ(ApplyGraphFilterTo(map, graph, InvertFilter()), 0);
    FilterImage(wanted, GaussFilter());
    const BaseImage got = ImageOf(graph);
    for (int x = 0; x < width; ++x)
        EXPECT_NEAR(ChannelsOf(PixelRow(got, 5)[x]).red, ChannelsOf(PixelRow(wanted, 5)[x]).red, 3);
}

TEST_P(FilterRuns, ABlendGraphMayBeTheDestination) {
    BaseImage image = MakePicture(1);
    const int source = GraphOf(image, plain), layer = GraphOf(MakePicture(2));
    const GraphBlend blend{GraphBlendType::Darken};
    // The result replaces the very graph that is being read as the layer, so the blend can't
    // simply draw into it.
    EXPECT_EQ(ApplyGraphBlendRect(source, layer, layer, WholeOf(image), {}, 0, 0, blend), 0);
    BlendBaseImagesSoftware(image, MakePicture(2), blend);
    EXPECT_TRUE(AreNear(ImageOf(layer), image, 2));
}

TEST_P(FilterRuns, DrawingGoesOnAsIfNothingHadHappened) {
    const int picture = GraphOf(MakePicture(1), plain), other = GraphOf(MakePicture(2));
    // Draws once before and once after the given step, with a clip area, blend mode, sampling
    // filter and mask of its own. A filter that didn't put one of these back would change the
    // second draw.
    const auto drawWith = [&](auto between) {
        const int canvas = GraphOf(MakePicture(3, 40, 30));
        SelectDrawTarget(canvas);
        SetDrawClipRect(4, 3, 30, 25);
        ChangeDrawBlendMode(BlendMode::Alpha, 128);
        SetSamplingFilter(SamplingFilter::Nearest);
        EXPECT_EQ(SetupMaskScreen(), 0);
        ClearMaskScreen(false);
        // Writes columns 8 to 11 of the mask by hand, which is why the device is told to update
        // its image next.
        for (int y = 0; y < 30; ++y) std::fill_n(&maskScreen.pixels[y * maskScreen.width + 8], 4, 255);
        backEnd->UpdateMaskImage({0, 0, 40, 30});
        DrawGraphStretched(0, 0, 33, 20, picture, true);
        between();
        DrawGraphStretched(6, 9, 40, 30, picture, true);
        CloseMaskScreen();
        return ImageOf(canvas);
    };
    const BaseImage filtered = drawWith([&] {
        ApplyGraphFilter(other, LevelFilter{0, 255, 100, 20, 200});
        ApplyGraphFilter(other, GaussFilter{8, 0});
    });
    // The same drawing with nothing in between has to give the same pixels exactly.
    EXPECT_TRUE(AreNear(filtered, drawWith([] {}), 0));

    BaseImage wanted = MakePicture(2);
    // Only the level filter appears here, as a blur of strength 0 changes nothing. The clip area
    // and the half strength set above must not show either.
    FilterImage(wanted, LevelFilter{0, 255, 100, 20, 200});
    EXPECT_TRUE(AreNear(ImageOf(other), wanted, 0)) << "nor do the settings touch the filter";
}

TEST_P(FilterRuns, WhatTheyNeedIsMadeOnceAndAgainWhenItHasGone) {
    const LevelFilter level{0, 255, 180};
    BaseImage wanted = MakePicture(1);
    FilterImage(wanted, level);
    // From nothing at all to the loss of the graphs, the shaders, the device and the screen mode.
    const std::function<void()> losses[] = {
        [] {}, [] { DeleteAllGraphHandles(); }, [] { ReleaseHandlesOfType(HandleType::Shader); },
        [] { EXPECT_EQ(RestoreGraphicsDevice(), 0); }, [] { EXPECT_EQ(RequestScreenMode(80, 60, 32, 0), 0); }};
    for (const auto& lose : losses) {
        SCOPED_TRACE(&lose - losses);
        lose();
        // Made after the loss, which may have deleted the graphs of the round before.
        const int graph = GraphOf(MakePicture(1));
        // A single bar, so that both filters run even if the first fails, and a -1 from either one
        // remains in the result.
        const auto filter = [&] { return ApplyGraphFilter(graph, level) | ApplyGraphFilter(graph, GaussFilter{8, 0}); };
        EXPECT_EQ(filter(), 0);
        EXPECT_TRUE(AreNear(ImageOf(graph), wanted, 0));
        const auto before = win::testing::CountGraphics();
        // The second run may create, compile and read back nothing, since the first has made all
        // that it needs.
        filter();
        const auto after = win::testing::CountGraphics();
        EXPECT_EQ(std::tie(after.creations, after.compiles, after.readBacks),
                  std::tie(before.creations, before.compiles, before.readBacks));
    }
}

TEST_P(FilterRuns, ThePictureStaysWhenAShaderOrAWorkGraphCantBeMade) {
    const int graph = GraphOf(MakePicture(1));
    win::testing::FailCall(IsDirect3D9() ? "IDirect3DDevice9::CreatePixelShader" : "ID3D11Device::CreatePixelShader");
    // Without its shader the filter returns 0 and leaves the picture alone, but without a work
    // graph it returns -1.
    EXPECT_EQ(ApplyGraphFilter(graph, InvertFilter()), 0);
    win::testing::FailCall(IsDirect3D9() ? "IDirect3DDevice9::CreateTexture" : "ID3D11Device::CreateTexture2D");
    EXPECT_EQ(ApplyGraphFilter(graph, InvertFilter()), -1);
    BaseImage wanted = MakePicture(1);
    EXPECT_TRUE(AreNear(ImageOf(graph), wanted, 0));

    // The failures aren't remembered: with the calls working again, the same filter does its work.
    EXPECT_EQ(ApplyGraphFilter(graph, InvertFilter()), 0);
    FilterImage(wanted, InvertFilter());
    EXPECT_TRUE(AreNear(ImageOf(graph), wanted, 0));
}

TEST_P(FilterRuns, AGraphWithoutATextureIsRefused) {
    for (const bool isTarget : {false, true}) {
        const int whole = GraphOf(MakePicture(1)),
                  broken = isTarget ? CreateRenderTargetGraph(8, 8, true) : MakeEmptyGraph(8, 8);
        LookupGraph(broken)->source->parts.front().texture.reset();  // as when it can't be made again for a new device
        // Refused in place, as the destination and as the source, and the intact graph must keep
        // its picture through all three.
        EXPECT_EQ(ApplyGraphFilter(broken, InvertFilter()), -1);
        EXPECT_EQ(ApplyGraphFilterTo(whole, broken, InvertFilter()), -1);
        EXPECT_EQ(ApplyGraphFilterTo(broken, whole, InvertFilter()), -1);
        EXPECT_TRUE(AreNear(ImageOf(whole), MakePicture(1), 0));
    }
}

// A Direct3D 9 device with the poor set of abilities, on which the filters have to fall back to
// the processor.
class FiltersWithoutShaders : public LibraryOnDevice {
protected:
    FiltersWithoutShaders() : LibraryOnDevice({GraphicsApi::Direct3D9, "softpipe", TestDevice::poor}) {}
};

TEST_F(FiltersWithoutShaders, TheProcessorDoesTheWork) {
    ASSERT_TRUE(Start());
    BaseImage image = MakePicture(1), opaque = MakePicture(1);
    const int graph = GraphOf(image);
    EXPECT_EQ(ApplyGraphFilter(graph, GaussFilter()), 0);
    FilterImage(image, GaussFilter());
    // No tolerance, as the same code has made both images.
    EXPECT_TRUE(AreNear(ImageOf(graph), image, 0));

    EXPECT_EQ(ApplyGraphFilterTo(graph, backScreen, InvertFilter()), 0);
    FilterImage(image, InvertFilter());
    // Covers the whole of this picture, so only its size matters. The alpha is forced because the
    // screen reads back as opaque.
    Paste(image, 0, 0, opaque, 0xFF000000);
    EXPECT_TRUE(AreNear(ImageOf(backScreen, WholeOf(image)), opaque, 0));
}

}  // namespace
}  // namespace qz
