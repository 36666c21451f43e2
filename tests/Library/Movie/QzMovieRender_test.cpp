/*
 * Feeds samples of raw video to the DirectShow renderer and reads back the frame it keeps. A test
 * sets a media type built by VideoType, passes bytes through Send, and looks at the picture with
 * Corners, which gives an empty list when there is no new frame. Frames are 4 by 2 pixels unless a
 * test of refused types says otherwise, so whole samples can be written out by hand.
 */
#include "QzMovieRender.h"

#include "MovieTest.h"

namespace {

using namespace qz;
using namespace win;
using Bytes = std::vector<uint8_t>;

AM_MEDIA_TYPE VideoType(const GUID& subtype, int width = 4, int height = 2) {
    AM_MEDIA_TYPE type{.majortype = MEDIATYPE_Video, .subtype = subtype, .formattype = FORMAT_VideoInfo};
    type.AppendFormat(VIDEOINFOHEADER{.bmiHeader = {.biWidth = width, .biHeight = height}});
    // The palette follows the header: index 1 is red, 2 is blue, and the rest are black.
    if (subtype == MEDIASUBTYPE_RGB8) type.AppendFormat(std::array<uint32_t, 256>{0, 0xFF0000, 0x0000FF});
    return type;
}

class MovieRender : public ::testing::Test {
protected:
    HRESULT Send(const Bytes& bytes) {
        const Reference<CMemAllocator> allocator(new CMemAllocator);
        // One buffer of exactly the sample's size, since the renderer is to judge the length. It
        // can be had only after the Commit.
        ALLOCATOR_PROPERTIES properties{1, static_cast<LONG>(bytes.size()), 1, 0};
        allocator->SetProperties(&properties, &properties);
        allocator->Commit();
        IMediaSample* sample = nullptr;
        allocator->GetBuffer(&sample);
        BYTE* data = nullptr;
        sample->GetPointer(&data);
        std::ranges::copy(bytes, data);
        return renderer->DoRenderSample(Reference<IMediaSample>(sample).get());
    }

    // The corners of the new frame, row by row.
    std::vector<uint32_t> Corners(const MovieLoadParams& params = {}, uint32_t mask = 0xFFFFFF) {
        MoviePicture picture;
        std::vector<uint32_t> corners;
        renderer->CreatePicture(picture, params);
        renderer->TakeNewFrame(picture);
        picture.Deliver([&](const MovieFrame& frame) {
            BaseImage colors;
            CreateBaseImageARGB8(4, 2, colors);
            CopyBaseImageTo(0, 0, *frame.image, colors);
            // Corners 0 to 3 are (0, 0), (3, 0), (0, 1) and (3, 1).
            for (const int corner : {0, 1, 2, 3}) {
                corners.push_back(GetBaseImagePixelARGB(colors, corner % 2 * 3, corner / 2) & mask);
            }
            return true;
        });
        return corners;
    }

    const Reference<Q_CMovieRender> renderer{NewMovieRender()};
};

Bytes Rows(const Bytes& firstPixel, const Bytes& secondPixel) {
    Bytes bytes;
    // Two rows of four pixels. At this width the rows of each RGB format fill whole groups of four
    // bytes, so they need no padding.
    for (int i = 0; i < 8; ++i) std::ranges::copy(i < 4 ? firstPixel : secondPixel, std::back_inserter(bytes));
    return bytes;
}

TEST_F(MovieRender, TakesColoursWithTheBottomRowFirstUnlessTheHeightIsNegative) {
    const struct {
        GUID subtype;
        Bytes blue, red;
        // Five bits reach 31 << 3 = 0xF8 at most; as the mask 0xF8F8F8 this keeps the low bits out
        // of the comparison.
        uint32_t full = 0xFF;
    } rows[] = {
        {MEDIASUBTYPE_RGB24, {255, 0, 0}, {0, 0, 255}},
        {MEDIASUBTYPE_RGB32, {255, 0, 0, 9}, {0, 0, 255, 9}},
        {MEDIASUBTYPE_RGB565, {31, 0}, {0, 0xF8}, 0xF8},
        {MEDIASUBTYPE_RGB555, {31, 0}, {0, 0x7C}, 0xF8},
        {MEDIASUBTYPE_RGB8, {2}, {1}},
    };
    for (const auto& [subtype, blue, red, full] : rows) {
        for (const int height : {2, -2}) {
            const AM_MEDIA_TYPE type = VideoType(subtype, 4, height);
            ASSERT_EQ(renderer->SetMediaType(&type), S_OK);
            // A positive height means that the bottom row comes first, so both orders must give
            // red above blue.
            Bytes sample = height > 0 ? Rows(blue, red) : Rows(red, blue);
            EXPECT_EQ(Send(sample), S_OK);
            EXPECT_THAT(Corners({}, full * 0x010101), ::testing::ElementsAre(full << 16, full << 16, full, full));
            sample.pop_back();
            EXPECT_EQ(Send(sample), E_INVALIDARG);
            // The last good frame was taken already, so a refused sample must leave nothing new.
            EXPECT_THAT(Corners(), ::testing::IsEmpty());
        }
    }
    const AM_MEDIA_TYPE type = VideoType(MEDIASUBTYPE_RGB32);
    renderer->SetMediaType(&type);
    Send(Rows({0, 0, 0, 9}, {0, 0, 0, 9}));
    // The full mask keeps the top byte, where the fourth byte of each pixel, 9, becomes its alpha.
    EXPECT_THAT(Corners({.alphaOf32Bits = true}, ~0u), ::testing::Each(0x09000000));
}

TEST_F(MovieRender, TakesYuvOfVideoRangeWithTheTopRowFirst) {
    // In video range 41 gives a red of 1.164 * (41 - 16) + 1.596 * (240 - 128) = 208, or 0xD0, and
    // 81 gives 254, about 0xFF.
    constexpr uint8_t a = 81, b = 41, u = 90, v = 240;  // red in the top left corner, and darker elsewhere
    const std::pair<GUID, Bytes> rows[] = {
        {FourCcSubtype("YV12"), {a, b, b, b, b, b, b, b, v, v, u, u}},
        {FourCcSubtype("NV12"), {a, b, b, b, b, b, b, b, u, v, u, v}},
        {FourCcSubtype("NV11"), {a, b, b, b, b, b, b, b, u, v, u, v}},
        {FourCcSubtype("YUY2"), {a, u, b, v, b, u, b, v, b, u, b, v, b, u, b, v}},
        {FourCcSubtype("UYVY"), {u, a, v, b, u, b, v, b, u, b, v, b, u, b, v, b}},
        {FourCcSubtype("YVYU"), {a, v, b, u, b, v, b, u, b, v, b, u, b, v, b, u}},
    };
    for (const auto& [subtype, sample] : rows) {
        const AM_MEDIA_TYPE type = VideoType(subtype);
        ASSERT_EQ(renderer->SetMediaType(&type), S_OK);
        // After this refusal the whole sample must still be accepted.
        EXPECT_EQ(Send({sample.begin(), sample.end() - 1}), E_INVALIDARG);
        EXPECT_EQ(Send(sample), S_OK);
        EXPECT_THAT(Corners(),
                    ::testing::ElementsAre(IsAbout(0xFF0000), IsAbout(0xD00000), IsAbout(0xD00000), IsAbout(0xD00000)));
    }
}

TEST_F(MovieRender, RefusesOtherTypes) {
    const auto changed = [](void (*change)(AM_MEDIA_TYPE&)) {
        // This type needs its palette to the last byte, so dropping a single one already makes the
        // format too short.
        AM_MEDIA_TYPE type = VideoType(MEDIASUBTYPE_RGB8);
        change(type);
        return type;
    };
    // The last three have a negative width, which unlike a negative height is refused; a height
    // that can't be negated in 32 bits; and 256 MiB of pixels.
    const std::pair<AM_MEDIA_TYPE, HRESULT> rows[] = {
        {changed([](AM_MEDIA_TYPE& type) { type.formattype = FORMAT_WaveFormatEx; }), E_INVALIDARG},
        {changed([](AM_MEDIA_TYPE& type) { type.majortype = MEDIATYPE_Audio; }), E_FAIL},
        {changed([](AM_MEDIA_TYPE& type) { type.format.pop_back(); }), E_INVALIDARG},
        {changed([](AM_MEDIA_TYPE& type) { type.format.clear(); }), E_INVALIDARG},
        {VideoType(FourCcSubtype("I420")), E_FAIL},
        {VideoType(MEDIASUBTYPE_RGB32, -4, 2), E_INVALIDARG},
        {VideoType(MEDIASUBTYPE_RGB32, 4, INT32_MIN), E_INVALIDARG},
        {VideoType(MEDIASUBTYPE_RGB32, 8192, 8192), E_INVALIDARG},
    };
    for (const auto& [type, result] : rows) {
        EXPECT_EQ(renderer->CheckMediaType(&type), result);
        EXPECT_EQ(renderer->SetMediaType(&type), result);
    }
    EXPECT_EQ(renderer->CheckMediaType(nullptr), E_POINTER);
    EXPECT_EQ(renderer->DoRenderSample(nullptr), E_POINTER);
    for (const GUID& id : {IID_IBaseFilter, IID_IAMovieSetup, IID_IQualProp, IID_IQualityControl}) {
        EXPECT_TRUE(Query<IUnknown>(static_cast<IBaseFilter&>(*renderer), id));
    }
}

}  // namespace
