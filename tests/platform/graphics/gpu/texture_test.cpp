#include "CardTest.h"

namespace win::gpu {
namespace {

using CardTextures = CardTest;
INSTANTIATE_TEST_SUITE_P(On, CardTextures, bothDrivers, DriverName);

TEST_P(CardTextures, OfEveryFormatBeginEmptyAndKeepWhatIsWritten) {
    for (int number = 0; number < static_cast<int>(Format::Count); ++number) {
        SCOPED_TRACE(number);
        const auto format = static_cast<Format>(number);
        const auto texture = Texture::Create({.format = format, .width = 22, .height = 14, .levels = 3});
        ASSERT_TRUE(texture);
        const Layout layout = LayoutOf(format);
        const RECT all = {0, 0, 11, 7}, part = {4, 4, 11, 7};
        // A pitch of whole texels, and one that OpenGL has no words for.
        for (const size_t pitch : {layout.RowBytes(16), layout.RowBytes(11) + 1}) {
            std::vector<uint8_t> written(pitch * 7), expected(pitch * 7), read(pitch * 7, 0);
            // As floats these lie between 0 and 1, and a depth of 24 bits keeps them in its upper three bytes.
            for (size_t i = 0; i < written.size(); ++i) written[i] = 0x30 + i % 11;
            texture->Write({1}, part, written.data(), pitch);
            layout.CopyRows(7, 3, written.data(), pitch, &expected[layout.OffsetOf(4, 4, pitch)], pitch);
            texture->Read({1}, all, read.data(), pitch);
            for (size_t i = 0; i < read.size() && format == Format::Depth24; ++i) {
                if (i % pitch % 4 == 0) read[i] = expected[i];
            }
            EXPECT_EQ(read, expected);
        }
    }
}

TEST_P(CardTextures, ShowTheirChannelsAsTheFormatSays) {
    const struct {
        Format format;
        uint32_t texel, shown;
        bool missingAreOne = false;
    } cases[] = {
        {Format::Bgra8, 0x10203040, 0x10403020},
        {Format::Bgrx8, 0x10203040, 0xFF403020},
        {Format::Bgr565, 0xF800, red},
        {Format::Bgra5551, 0x001F, 0x00FF0000},
        {Format::Bgrx4, 0x00F0, green},
        {Format::Grey8, 0x40, 0xFF404040},
        {Format::GreyAlpha8, 0x8040, 0x80404040},
        {Format::R8, 0x40, 0xFF000040},
        {Format::Rg8, 0x8040, 0xFFFF8040, true},
    };
    for (const auto& c : cases) {
        const Surface source = {
            Texture::Create({.format = c.format, .width = 1, .height = 1, .missingChannelsAreOne = c.missingAreOne})};
        source.texture->Write({}, source.Area(), &c.texel, 4);
        Stretch(source, source.Area(), target, target.Area());
        EXPECT_EQ(Read(target)[9], c.shown) << static_cast<int>(c.format);
    }
}

TEST_P(CardTextures, AreCopiedAndStretchedAlsoWithinThemselves) {
    const Surface source = Make(2, {red, green, blue, white});
    Stretch(source, source.Area(), target, {0, 0, 6, 4});
    EXPECT_EQ(Take(), "rrrg rrrg bbbw bbbw");
    // Smoothing takes nothing from outside the area.
    Stretch(source, {1, 0, 2, 1}, target, {0, 0, 4, 1}, true);
    EXPECT_EQ(Take(), "gggg .... .... ....");

    Copy(source, source.Area(), target, {0, 0});
    Copy(target, {0, 0, 2, 2}, target, {1, 1});
    Stretch(target, {0, 0, 2, 1}, target, {0, 3, 4, 4});
    EXPECT_EQ(Take(), "rg.. brg. .bw. rrgg");
    Copy(source, source.Area(), target, {3, 0});
    EXPECT_THAT(testing::TakeGraphicsErrors(), HasOneError("doesn't fit"));
}

TEST_P(CardTextures, AreRefusedBeyondWhatTheCardHas) {
    testing::graphics.largestTexture = 64;
    EXPECT_EQ(FindCard()->largestTexture, 64);
    EXPECT_TRUE(Texture::Create({.width = 64, .height = 1, .levels = 7}));
    EXPECT_FALSE(Texture::Create({.width = 65, .height = 1}));
    EXPECT_FALSE(Texture::Create({.width = 64, .height = 1, .levels = 8}));
    EXPECT_FALSE(Texture::Create({.width = 4, .height = 2, .shape = Shape::Cube}));
    EXPECT_FALSE(CanDrawTo(Format::Dxt1) || CanDrawTo(Format::Grey8));
}

}  // namespace
}  // namespace win::gpu
