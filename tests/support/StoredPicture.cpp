/*
 * Makes, stores and compares pictures whose pixels are 32-bit numbers with alpha in the top byte
 * and blue in the lowest. PaintPicture does the work for most of the others: TakePicture, Shrink
 * and Sheet each hand it a function that gives the color at x and y. LooksLike ties the rest
 * together. It reads the stored PNG back, counts the pixels that differ and, on failure, writes
 * the evidence with Sheet and WritePicture.
 */
#include "StoredPicture.h"

#include <png.h>

#include <cstdlib>
#include <filesystem>

#include "QzBaseImage.h"
#include "QzGraph.h"
#include "QzGraphics.h"

namespace {

constexpr int channelShifts[] = {0, 8, 16, 24};

int Channel(uint32_t color, int shift) { return color >> shift & 0xFF; }

TestPicture ReadPicture(const std::string& path) {
    png_image image{.version = PNG_IMAGE_VERSION};
    if (!png_image_begin_read_from_file(&image, path.c_str())) return {};
    // Set after the header is read, which fills in a format of its own. The bytes B, G, R, A make
    // 0xAARRGGBB on a little-endian machine.
    image.format = PNG_FORMAT_BGRA;
    TestPicture picture{static_cast<int>(image.width), static_cast<int>(image.height)};
    picture.pixels.resize(size_t{image.width} * image.height);
    // A file that can't be read gives a picture of 0 x 0, so LooksLike reports it as one of the
    // wrong size.
    return png_image_finish_read(&image, nullptr, picture.pixels.data(), 0, nullptr) ? picture : TestPicture{};
}

// The limit itself still passes: with a tolerance of 3, channels of 10 and 13 agree, and 10 and 14
// differ. Alpha counts like the colors.
bool Differ(uint32_t a, uint32_t b, int tolerance) {
    for (const int shift : channelShifts) {
        if (a != b && std::abs(Channel(a, shift) - Channel(b, shift)) > tolerance) return true;
    }
    return false;
}

}  // namespace

TestPicture PaintPicture(int width, int height, const std::function<uint32_t(int, int)>& color) {
    TestPicture picture{width, height, std::vector<uint32_t>(static_cast<size_t>(width) * height)};
    uint32_t* pixel = picture.pixels.data();
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) *pixel++ = color(x, y);
    }
    return picture;
}

void WritePicture(const std::string& path, const TestPicture& picture) {
    // A bare file name has no parent path, so the path is made absolute first.
    std::filesystem::create_directories(std::filesystem::absolute(path).parent_path());
    png_image image{.version = PNG_IMAGE_VERSION,
                    .width = static_cast<png_uint_32>(picture.width),
                    .height = static_cast<png_uint_32>(picture.height),
                    .format = PNG_FORMAT_BGRA};
    EXPECT_TRUE(png_image_write_to_file(&image, path.c_str(), false, picture.pixels.data(), 0, nullptr)) << path;
}

TestPicture TakePicture() {
    int width = 0, height = 0;
    qz::QueryGraphSize(qz::GetDrawTarget(), &width, &height);
    return TakePicture({0, 0, width, height});
}

TestPicture TakePicture(const qz::RECT& area) {
    qz::BaseImage image;
    qz::CreateBaseImageXRGB8(area.right - area.left, area.bottom - area.top, image);
    qz::CopyDrawTargetToBaseImage(area.left, area.top, area.right, area.bottom, image, 0, 0);
    // The image has no alpha of its own. Alpha is compared too, so it is made opaque here.
    return PaintPicture(image.width, image.height,
                        [&](int x, int y) { return qz::GetBaseImagePixelARGB(image, x, y) | 0xFF000000; });
}

// Columns and rows left over are dropped: 5 pixels with a divisor of 2 give 2.
TestPicture Shrink(const TestPicture& picture, int divisor) {
    return PaintPicture(picture.width / divisor, picture.height / divisor, [&](int x, int y) {
        // The top left pixel of the block. In a picture 8 wide with a divisor of 2, the pixel (1,
        // 1) starts at (8 + 1) * 2 = 18, which is column 2 of row 2.
        const uint32_t* corner = &picture.pixels[(y * picture.width + x) * divisor];
        uint32_t color = 0;
        for (const int shift : channelShifts) {
            uint32_t sum = 0;
            for (int i = 0; i < divisor * divisor; ++i)
                sum += Channel(corner[i / divisor * picture.width + i % divisor], shift);
            // The mean is rounded down and is at most 255, so it stays within its channel.
            color |= sum / (divisor * divisor) << shift;
        }
        return color;
    });
}

TestPicture Sheet(const std::vector<TestPicture>& pictures, int columns) {
    const int width = pictures.at(0).width, height = pictures[0].height, count = std::ssize(pictures);
    // The rows are rounded up: 5 pictures in 2 columns take (5 + 1) / 2 = 3 rows, and the cell
    // left over is black.
    return PaintPicture(columns * width, (count + columns - 1) / columns * height, [&](int x, int y) {
        const int index = y / height * columns + x / width;
        return index < count ? pictures[index].At(x % width, y % height) : 0xFF000000;
    });
}

testing::AssertionResult LooksLike(const TestPicture& drawn, const std::string& storedPath, int tolerance, int others) {
    // The variable only has to exist, whatever its value. The comparison below still runs, now
    // against the file just written.
    if (std::getenv("STORE_PICTURES")) WritePicture(storedPath, drawn);
    const TestPicture stored = ReadPicture(storedPath);
    const bool sameSize = stored.width == drawn.width && stored.height == drawn.height;
    int differing = 0;
    for (size_t i = 0; sameSize && i < drawn.pixels.size(); ++i)
        differing += Differ(drawn.pixels[i], stored.pixels[i], tolerance);
    if (sameSize && differing <= others) return testing::AssertionSuccess();

    const std::string both =
        testing::TempDir() + "drawn-and-stored-" + std::filesystem::path(storedPath).filename().string();
    // Sheet takes its cell size from the first picture, so with another size only the drawn one is
    // written.
    WritePicture(both, sameSize ? Sheet({drawn, stored}, 2) : drawn);
    return testing::AssertionFailure() << (sameSize ? std::to_string(differing) + " pixels differ from "
                                                    : "there is no picture of this size at ")
                                       << storedPath << ": see " << both;
}
