/*
 * Checks the stream of runs that an image can carry beside its pixels, telling which stretches of
 * a row are empty, translucent or opaque. The fixture paints one small picture, Load turns it into
 * an image with or without a stream, and Drawn blits that onto a grey target and returns the
 * pixels. The tests look at the bytes themselves, then compare drawing with and without the
 * stream, and finally check which changes to an image stop the stream from being used.
 */
#include <gmock/gmock.h>

#include "MemImgTestImages.h"
#include "QzBaseImage.h"

namespace {

using namespace qz;
using testing::ElementsAre;

constexpr uint32_t below = 0x808080;

class TransStreamTest : public testing::Test {
protected:
    // Two rows of 70 pixels. In the lower one a translucent pixel and two opaque ones follow an empty one.
    TransStreamTest() {
        CreateBaseImageARGB8(70, 2, picture);
        FillBaseImage(picture, 9, 9, 9, 0);
        FillBaseImageRect(picture, 1, 1, 1, 1, 200, 100, 50, 128);
        FillBaseImageRect(picture, 2, 1, 2, 1, 200, 100, 50, 255);
    }

    MemImg Load(MemImgOptions options) const {
        const MemImg image = MakeImage(70, 2, options);
        // Without an alpha channel, emptiness has to be told by the transparent colour, which the
        // last argument switches on.
        MemImgCopyFromBaseImage(picture, nullptr, image, 0, 0, 70, 2, 0, 0, !options.alpha);
        return image;
    }

    static std::vector<uint32_t> Drawn(const MemImg& source, int x = 1, const MemImg* blendImage = nullptr) {
        // One column and one row larger than the picture, so that at x = 1 and y = 1 it just fits
        // and nothing is cut off.
        const MemImg target = MakeImage(71, 3, {.colorType = source.base->colorType}, below);
        MemImgBlit(target, source, x, 1, true, blendImage);
        std::vector<uint32_t> pixels;
        // Pixel (x, y) ends up at index y * 71 + x. The top byte is masked out, so it plays no
        // part in comparisons.
        for (int i = 0; i < 71 * 3; ++i) pixels.push_back(GetPixel(target, i % 71, i / 71) & 0xFFFFFF);
        return pixels;
    }

    BaseImage picture;
    const MemImgOptions streamed{.colorType = MemImgColorType::RGB32, .alpha = true, .transStream = true};
};

TEST_F(TransStreamTest, TellsTheRunsOfEachRow) {
    const MemImg image = Load(streamed);
    // The upper row is 70 empty pixels. The lower one has 1 empty, 1 translucent, 2 opaque and 66
    // empty ones.
    EXPECT_THAT(std::span(image.base->transStream.get(), 9),
                ElementsAre(0x3F, 0x05, 0xC0, 0x00, 0x80, 0x41, 0x3F, 0x01, 0xC0));
}

TEST_F(TransStreamTest, DrawsWhatRowsDraw) {
    const MemImg weights = MakeImage(70, 2, {.colorType = MemImgColorType::Channel8}, 255);
    // This lowers the weight of the second opaque pixel, so a run of one kind no longer has one
    // weight.
    SetPixel(weights, 3, 1, 100);
    for (const auto type : {MemImgColorType::RGB16, MemImgColorType::RGB32}) {
        for (const bool alpha : {false, true}) {
            // Pixel (0, 0) is empty, so its value is the one that empty pixels get in this colour
            // type. It serves as the transparent colour below.
            const uint32_t key = GetPixel(Load({.colorType = type}), 0, 0);
            const MemImg plain = Load({.colorType = type, .alpha = alpha, .transparentColor = key});
            const MemImg withStream =
                Load({.colorType = type, .alpha = alpha, .transparentColor = key, .transStream = true});
            // Without a valid stream the comparisons below would pass without testing anything.
            ASSERT_TRUE(withStream.base->transStreamValid);
            for (const BlendMode mode : {BlendMode::None, BlendMode::Alpha, BlendMode::Add}) {
                ResetDrawState(mode, 150);
                EXPECT_EQ(Drawn(withStream), Drawn(plain));
                EXPECT_EQ(Drawn(withStream, 1, &weights), Drawn(plain, 1, &weights));
            }
        }
    }
}

// Multiplied row by row, empty pixels turn black.
TEST_F(TransStreamTest, IsWalkedOnlyWhileItDescribesAllThatIsDrawn) {
    // One column narrower than the image, so the runs for 70 pixels do not fit its rows.
    const auto viewOf = [](const MemImg& image) {
        MemImg view;
        MemImgMakeView(view, image, 0, 0, 69, 2);
        return view;
    };
    const struct {
        const char* what;
        std::function<void(MemImg&)> change;
        bool walked;
    } cases[] = {
        {"as it was loaded", [](MemImg&) {}, true},
        {"partly outside",
         [](MemImg&) {
             // The picture reaches column 70 of the target, and this area ends before it.
             MemImgSetDrawArea({0, 0, 70, 3});
         },
         false},
        {"a view", [&](MemImg& image) { image = viewOf(image); }, false},
        {"filled", [](MemImg& image) { MemImgFill(image, nullptr, 0); }, false},
        {"copied into", [&](MemImg& image) { MemImgCopy(image, Load(streamed), nullptr, 0, 0); }, false},
        {"drawn on", [](MemImg& image) { MemImgDrawLine(image, 5, 1, 9, 1, 1); }, false},
        {"loaded through a view",
         [&](MemImg& image) { MemImgCopyFromBaseImage(picture, nullptr, viewOf(image), 0, 0, 69, 2, 0, 0, false); },
         false},
    };
    for (const auto& c : cases) {
        ResetDrawState(BlendMode::Multiply);
        MemImg image = Load(streamed);
        // The change comes after the reset, since one of the cases sets a draw area that has to
        // last until Drawn.
        c.change(image);
        // Index 71 + 1 is the target's pixel (1, 1), where the empty pixel (0, 0) of the picture
        // lands. Walking the stream skips it and leaves the grey.
        EXPECT_EQ(Drawn(image)[71 + 1], c.walked ? below : 0) << c.what;
    }
}

}  // namespace
