/*
 * Loads a picture by offering its bytes to one reader after another until one returns an image,
 * then mirrors it if asked. Files are read whole into memory first, movies excepted. NewImage and
 * FilledImage give an image its own pixel buffer once its sizes have been checked. A single flag
 * pairs the start and stop of the module, which make and release the WIC factory.
 */
#include <algorithm>
#include <cstring>

#include "QzBands.h"
#include "QzImageReaders.h"
#include "QzStream.h"

// From a picture's file to its pixels.
namespace qz {

namespace {

// In the order in which they are asked.
constexpr ImageReader readers[] = {
    LoadBmpImage, LoadJpegImage, DecodePngFromMemory, LoadPngImage,  LoadTgaImage,
    LoadDdsImage, LoadTiffImage, LoadRawBgraImage,    LoadQbimImage, DecodeImageWic,
};

bool moduleStarted = false;

std::optional<BaseImage> LoadImageThroughLoaders(std::span<const uint8_t> file) {
    for (const ImageReader read : readers) {
        if (auto image = read(file)) return image;
    }
    return std::nullopt;
}

// Ogg, AVI, MP4, MPEG, ASF and Matroska, by their first bytes.
bool IsMovie(DataStream& file) {
    using namespace std::string_view_literals;
    // The marks that hold zeros need the sv suffix, since a plain string would end at its first
    // zero. No mark may reach beyond the 12 bytes read below.
    constexpr std::pair<size_t, std::string_view> marks[] = {
        {0, "OggS"},
        {8, "AVI "},
        {4, "ftyp"},
        {4, "moov"},
        {4, "mdat"},
        {0, "\0\0\1\xBA"sv},
        {0, "\0\0\1\xB3"sv},
        {0, "\x30\x26\xB2\x75"},
        {0, "\x1A\x45\xDF\xA3"},
    };
    char start[12] = {};
    file.Read(start, 1, sizeof start);
    return std::ranges::any_of(
        marks, [&](const auto& mark) { return std::string_view(start + mark.first, 4) == mark.second; });
}

// A movie may be huge, and is left unread.
std::optional<std::vector<uint8_t>> ReadPictureFile(const std::u16string& path) {
    const auto file = StreamOpen(path);
    return file && !IsMovie(*file) ? ReadWholeFile(*file) : std::nullopt;
}

}  // namespace

std::optional<BaseImage> NewImage(const ColorFormat& format, int64_t width, int64_t height, int rowUnit) {
    // Sizes come in 64 bits and are checked before they are narrowed to int.
    const auto bytes = CheckedImageBytes(width, height, format.bytesPerPixel, rowUnit);
    if (!bytes) return std::nullopt;
    BaseImage image{.format = format,
                    .width = static_cast<int>(width),
                    .height = static_cast<int>(height),
                    .pitch = bytes->pitch,
                    .pixels = OwnPixels(AllocLibBuffer<uint8_t>(bytes->size))};
    if (!image.pixels) return std::nullopt;
    return image;
}

std::optional<BaseImage> FilledImage(BaseImage image, std::span<const uint8_t> data) {
    const bool plain = image.format.block == BlockFormat::None;
    const int64_t rowBytes = int64_t{image.width} * image.format.bytesPerPixel;
    // All of this has to hold before the size is computed. Blocks have 0 bytes per pixel, so the
    // test of the pitch means something for plain pixels alone.
    const bool sound = CheckedImageBytes(image.width, image.height, 1) && image.mipLevels >= 0 &&
                       image.mipLevels <= 32 && (image.cubeFaces == 0 || image.cubeFaces == 6) &&
                       (!plain || image.pitch >= rowBytes);
    const size_t size = sound ? GetBaseImageDataSize(image) : 0;
    // Longer data is accepted and its rest ignored; shorter data would make the copy read past its
    // end.
    if (size == 0 || size > data.size()) return std::nullopt;
    image.pixels = OwnPixels(AllocLibBuffer<uint8_t>(size));
    if (!image.pixels) return std::nullopt;
    std::memcpy(image.pixels.get(), data.data(), size);
    return image;
}

int LoadImageToBaseImage(const ImageSource& source, BaseImage& image, bool mirror) {
    image = {};
    const auto file = source.fromMemory ? std::nullopt : ReadPictureFile(source.fileName);
    if (!source.fromMemory && !file) return -1;
    auto loaded = LoadImageThroughLoaders(file ? *file : source.memory);
    if (!loaded) return -1;
    // Blocks are expanded to pixels before the mirroring. The caller's image is set last, so it
    // stays empty on failure.
    if (mirror && (ExpandDxtBaseImage(*loaded) != 0 || MirrorBaseImageHorizontally(*loaded) != 0)) return -1;
    image = *std::move(loaded);
    return 0;
}

std::u16string MakeAlphaFileName(std::u16string_view fileName) {
    std::u16string name(fileName);
    // cat.png becomes cat_a.png. Without a dot rfind returns npos, which min cuts to the length,
    // so cat becomes cat_a.
    return name.insert(std::min(name.rfind(u'.'), name.size()), u"_a");
}

// Returns 0 when both images were loaded, 1 when only the picture was, and -1 when not even that.
int LoadImageWithAlphaFile(const ImageSource& source, const ImageSource* alphaSource, BaseImage& image,
                           BaseImage* alphaImage, bool mirror) {
    if (LoadImageToBaseImage(source, image, mirror) != 0) return -1;
    // A picture from memory has no file name from which to make that of the alpha file.
    if (!alphaImage || (!alphaSource && source.fromMemory)) return 1;
    const int result = alphaSource ? LoadImageToBaseImage(*alphaSource, *alphaImage, mirror)
                                   : LoadImageToBaseImage(MakeAlphaFileName(source.fileName), *alphaImage, mirror);
    return result == 0 ? 0 : 1;
}

int InitializeBaseImageModule() {
    // Starts are not counted: a second one fails, and one stop ends the module.
    if (moduleStarted) return -1;
    CreateWicFactory();
    moduleStarted = true;
    return 0;
}

int TerminateBaseImageModule() {
    if (!moduleStarted) return -1;
    ReleaseWicFactory();
    StopBandThreads();
    moduleStarted = false;
    return 0;
}

}  // namespace qz
