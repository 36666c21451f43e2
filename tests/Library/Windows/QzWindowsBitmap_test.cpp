/*
 * Converts pictures both ways between the library's images and Windows bitmaps, and checks the
 * first pixel bytes that come out. The conversions answer 0 when both sides share one pixel
 * buffer, 1 when the pixels were copied and -1 when the bitmap is refused. The tests therefore
 * compare addresses as well as colours. The last test goes on to DIB sections, reads them back
 * through GDI, and makes their creation fail in two ways that the log tells apart.
 */
#include "QzWindowsBitmap.h"

#include <gmock/gmock.h>

#include "LibraryTest.h"
#include "QzWinAPI.h"
#include "StoredPicture.h"

namespace {

using namespace qz;
using Bytes = std::vector<uint8_t>;
using BitmapTest = LibraryTest;

// A negative height means that the rows run from the top down, a positive one that the bottom row
// comes first. `colors` fills the palette, or the three masks of BI_BITFIELDS.
win::BITMAPINFO Info(int width, int height, int bits, win::DWORD compression = win::BI_RGB,
                     std::initializer_list<win::DWORD> colors = {}) {
    win::BITMAPINFO info = {
        {.biWidth = width, .biHeight = height, .biBitCount = win::WORD(bits), .biCompression = compression}};
    std::ranges::copy(colors, info.bmiColors);
    return info;
}

Bytes FirstBytes(const void* pixels, size_t count) {
    return {static_cast<const uint8_t*>(pixels), static_cast<const uint8_t*>(pixels) + count};
}

TEST_F(BitmapTest, IsMadeOfAnImageWithoutACopyWhereTheRowsFit) {
    const auto withPalette = [](int width, int height, BaseImage& image) {
        CreateBaseImagePal8(width, height, image, false);
        image.format.palette[1] = {3, 2, 1, 0};
        return 0;
    };
    const struct {
        int (*create)(int, int, BaseImage&);
        bool copy, force24Bits;
        int result, bits;
        // Bitmap rows end on a multiple of four bytes. A pixel of 24 bits takes 3 bytes and 1 of
        // padding, so a pitch of 3 can't be shared and forces a copy.
        int pitch = 0;  // another one than its own
    } cases[] = {
        {CreateBaseImageRGB8, false, false, 0, 24},
        {CreateBaseImageRGB8, true, false, 1, 24},
        {CreateBaseImageRGB8, false, false, 1, 24, 3},
        {CreateBaseImageARGB8, false, false, 1, 24},
        {withPalette, false, false, 0, 8},
        {withPalette, false, false, 1, 8, 1},
        {withPalette, false, true, 1, 24},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        BaseImage image;
        c.create(1, 2, image);
        if (c.pitch) image.pitch = c.pitch;
        FillBaseImage(image, 1, 2, 3, 255);
        win::BITMAPINFO info;
        PixelMemory bits;
        ASSERT_EQ(ConvertBaseImageToBitmap(image, info, bits, c.copy, c.force24Bits), c.result);
        EXPECT_EQ(bits.get() == image.pixels.get(), c.result == 0);
        EXPECT_EQ(info.bmiHeader.biHeight, -2);
        ASSERT_EQ(info.bmiHeader.biBitCount, c.bits);
        // Byte 4 starts the second row, which shows that the rows lie where a bitmap expects them.
        // With 8 bits that byte is an index, so the colour is looked up in the palette first.
        EXPECT_EQ(FirstBytes(c.bits == 8 ? (void*)&info.bmiColors[bits[4]] : &bits[4], 3), (Bytes{3, 2, 1}));
    }
}

TEST_F(BitmapTest, BecomesAnImage) {
    // BI_RLE8, pairs of a count and an index: {2, 1, 0, 1} is two pixels of colour 1, then the end
    // of the bitmap.
    constexpr win::DWORD runs = 1;
    const struct {
        const char* what;
        win::BITMAPINFO info;
        Bytes bits;
        int result, depth = 0;  // without a copy
        uint32_t top = 0;
    } cases[] = {
        {"24 bits", Info(1, -2, 24), {3, 2, 1, 0, 9, 9, 9, 0}, 0, 24, 0x010203},
        {"15 bits", Info(1, -1, 16), {0, 0x7C, 0, 0}, 0, 16, 0xF80000},
        {"masks", Info(1, -1, 32, win::BI_BITFIELDS, {0xFF, 0xFF00, 0xFF0000}), {1, 2, 3, 0}, 0, 32, 0x010203},
        {"from the bottom", Info(1, 2, 24), {9, 9, 9, 0, 3, 2, 1, 0}, 1, 24, 0x010203},
        {"1 bit", Info(1, -1, 1, win::BI_RGB, {0, 0x010203}), {0x80, 0, 0, 0}, 1, 24, 0x010203},
        {"runs", Info(2, 1, 8, runs, {0, 0x010203}), {2, 1, 0, 1}, 1, 24, 0x010203},
        {"32 bits without masks", Info(1, -1, 32), {1, 2, 3, 4}, -1},
        {"too few rows", Info(1, -2, 24), {1, 2, 3, 4}, -1},
        {"too few rows from the bottom", Info(9, 9, 24), {1, 2, 3, 4}, -1},
        {"no height that can be", Info(1, INT32_MIN, 24), {1, 2, 3, 4}, -1},
    };
    for (auto c : cases) {
        for (const bool copy : {false, true}) {
            BaseImage image;
            const int result = ConvertBitmapToBaseImage(c.info, c.bits, image, copy);
            // Asking for a copy turns a 0 into a 1 and leaves the other results as they are.
            ASSERT_EQ(result, c.result == 0 ? copy : c.result) << c.what;
            if (result < 0) continue;
            EXPECT_EQ(image.pixels.get() == c.bits.data(), result == 0) << c.what;
            EXPECT_EQ(image.format.colorBits, c.depth) << c.what;
            EXPECT_EQ(GetBaseImagePixelARGB(image, 0, 0) & 0xFFFFFF, c.top) << c.what;
        }
    }
    EXPECT_THAT(Read("Log.txt"), testing::HasSubstr("ＤＩＢの作成に失敗しました3"));
}

TEST_F(BitmapTest, IsLoadedIntoASection) {
    WritePicture("two.png", PaintPicture(2, 1, [](int x, int) { return x ? 0xFF040506 : 0x80010203; }));
    win::BITMAPINFO info;
    PixelMemory bits;
    ASSERT_EQ(LoadImageToBitmap(u"two.png", info, bits, true), 0);
    // The last argument mirrors the picture: the right pixel comes first. The half transparent
    // pixel keeps its colour unblended.
    EXPECT_EQ(FirstBytes(bits.get(), 6), (Bytes{6, 5, 4, 3, 2, 1}));

    win::BITMAP made;
    win::HBITMAP section = LoadDIBGraphFile(u"two.png");
    ASSERT_TRUE(win::GetObjectW(section, sizeof made, &made));
    EXPECT_EQ(FirstBytes(made.bmBits, 6), (Bytes{3, 2, 1, 6, 5, 4}));
    win::DeleteObject(section);

    section = CreateDIBGraph(Info(1, 2, 8, win::BI_RGB, {0, 0x010203, 0x040506}), Bytes{1, 0, 0, 0, 2, 0, 0, 0});
    ASSERT_TRUE(win::GetObjectW(section, sizeof made, &made));
    // The source starts with its bottom row, the section with its top row, so the rows change
    // places.
    EXPECT_EQ(FirstBytes(made.bmBits, 8), (Bytes{2, 0, 0, 0, 1, 0, 0, 0}));
    win::DWORD color = 0;
    const win::HDC context = win::CreateCompatibleDC(nullptr);
    win::SelectObject(context, section);
    win::GetDIBColorTable(context, 2, 1, &color);
    EXPECT_EQ(color, 0x040506u);
    // The context goes first, as GDI doesn't delete a bitmap that is still selected into one.
    win::DeleteDC(context);
    win::DeleteObject(section);

    EXPECT_FALSE(LoadDIBGraphFile(u"none.png"));
    win::testing::FailCall("CreateDIBSection");
    EXPECT_FALSE(LoadDIBGraphFile(u"two.png"));
    EXPECT_THAT(Read("Log.txt"), testing::EndsWith("ＤＩＢの作成に失敗しました3\r\n"));
    // Passes the call on but keeps the address of the pixels, so the caller gets a section without
    // any. That must count as a failure too, with a number of its own in the log.
    winApiTable.CreateDIBSection = [](auto context, auto* info, auto usage, void**, auto file, auto offset) {
        void* keptBack;
        return win::CreateDIBSection(context, info, usage, &keptBack, file, offset);
    };
    EXPECT_FALSE(LoadDIBGraphFile(u"two.png"));
    EXPECT_THAT(Read("Log.txt"), testing::EndsWith("ＤＩＢの作成に失敗しました2\r\n"));
}

}  // namespace
