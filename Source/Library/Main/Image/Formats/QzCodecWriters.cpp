/*
 * Encodes images as JPEG or PNG, row by row, through libjpeg and libpng. WritePicture gets an
 * image of plain pixels, opens the file and hands both to an encoding function together with a
 * reusable row. Each library reports errors by a long jump back into its encoding function, which
 * then returns false; the encoder objects live in the calling lambdas, so their destructors still
 * run. The outcome goes to PictureFile::Finish, which ends the file either way.
 */
#include <png.h>

#include <vector>

#include "QzJpegErrors.h"
#include "QzPictureFile.h"

// JPEG and PNG files, through their libraries.
namespace qz {

namespace {

// One row in a format of whole bytes. These have every channel scaled up to 255.
void ReadRow(const BaseImage& image, int y, void (*setup)(ColorFormat&), std::vector<uint8_t>& row) {
    // The row is sized on the first call and keeps its size for the rest of the image. A pitch of
    // 0 will do, as only one row is converted.
    ColorFormat format;
    setup(format);
    row.resize(static_cast<size_t>(image.width) * format.bytesPerPixel);
    ConvertPixelFormatRect({row.data(), 0, format}, 0, 0, image, {0, y, image.width, y + 1});
}

// Writes libjpeg's output to a file, block by block.
struct JpegEncoder {
    // Zeroed, so that the destructor's jpeg_destroy_compress finds no memory manager to release if
    // creation never got that far.
    jpeg_compress_struct info{};
    JpegErrors errors;
    jpeg_destination_mgr destination{};  // libjpeg knows its address alone
    PictureFile& file;
    uint8_t block[4096];

    explicit JpegEncoder(PictureFile& file) : file(file) {
        // Has to be set before jpeg_create_compress, which may already report errors through it.
        info.err = errors.Manager();
        destination.init_destination = [](j_compress_ptr info) { Of(info).StartBlock(); };
        destination.empty_output_buffer = [](j_compress_ptr info) -> boolean {
            // libjpeg calls this when the block is full and expects all of it to be written,
            // whatever free_in_buffer says at that moment.
            Of(info).WriteBlock(sizeof block);
            return TRUE;
        };
        destination.term_destination = [](j_compress_ptr info) {
            // Only the used part of the last block is written: with 96 bytes free, 4096 - 96 =
            // 4000.
            Of(info).WriteBlock(sizeof block - info->dest->free_in_buffer);
        };
    }
    ~JpegEncoder() { jpeg_destroy_compress(&info); }
    // Not copyable, because libjpeg holds pointers to this object's own members.
    JpegEncoder(const JpegEncoder&) = delete;
    JpegEncoder& operator=(const JpegEncoder&) = delete;

    static JpegEncoder& Of(j_compress_ptr info) { return *static_cast<JpegEncoder*>(info->client_data); }
    void StartBlock() {
        destination.next_output_byte = block;
        destination.free_in_buffer = sizeof block;
    }
    void WriteBlock(size_t size) {
        // error_exit doesn't return but jumps back into EncodeJpeg, so the block is reused only
        // after a successful write.
        if (!file.Write(block, size)) info.err->error_exit(reinterpret_cast<j_common_ptr>(&info));
        StartBlock();
    }
};

// libjpeg's errors jump to the start of this function, so whatever has a destructor belongs to its caller.
bool EncodeJpeg(JpegEncoder& encoder, const BaseImage& image, int quality, std::vector<uint8_t>& row) {
    jpeg_compress_struct& info = encoder.info;
    // Must come before the first call into libjpeg, since any of them may jump here.
    if (setjmp(encoder.errors.jump)) return false;
    jpeg_create_compress(&info);
    info.client_data = &encoder;
    info.dest = &encoder.destination;
    info.image_width = static_cast<JDIMENSION>(image.width);
    info.image_height = static_cast<JDIMENSION>(image.height);
    info.input_components = 3;
    info.in_color_space = JCS_RGB;
    // The defaults depend on in_color_space, so that is set first; the quality then adjusts the
    // tables made here.
    jpeg_set_defaults(&info);
    jpeg_set_quality(&info, quality, TRUE);
    jpeg_start_compress(&info, TRUE);
    // jpeg_write_scanlines advances next_scanline, which therefore serves as the row counter.
    while (info.next_scanline < info.image_height) {
        // libjpeg wants red in the first byte. The format names count from the highest byte down,
        // so that is BGR8.
        ReadRow(image, static_cast<int>(info.next_scanline), SetupColorFormatBGR8, row);
        JSAMPROW samples = row.data();
        jpeg_write_scanlines(&info, &samples, 1);
    }
    jpeg_finish_compress(&info);
    return true;
}

// If libpng can't create its structure, info stays null too, and EncodePng needs to test only
// that. png_destroy_write_struct accepts null pointers inside.
struct PngEncoder {
    png_structp png = nullptr;
    png_infop info = nullptr;

    PngEncoder() {
        const auto stop = [](png_structp png, png_const_charp) { png_longjmp(png, 1); };
        const auto ignore = [](png_structp, png_const_charp) {};
        png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, stop, ignore);
        if (png) info = png_create_info_struct(png);
    }
    ~PngEncoder() { png_destroy_write_struct(&png, &info); }
    PngEncoder(const PngEncoder&) = delete;
    PngEncoder& operator=(const PngEncoder&) = delete;
};

// libpng's errors jump to the start of this function, so whatever has a destructor belongs to its caller.
bool EncodePng(PngEncoder& encoder, const BaseImage& image, int compressionLevel, PictureFile& file,
               std::vector<uint8_t>& row) {
    const png_structp png = encoder.png;
    if (!encoder.info || setjmp(png_jmpbuf(png))) return false;
    const auto write = [](png_structp png, png_bytep bytes, size_t size) {
        if (!static_cast<PictureFile*>(png_get_io_ptr(png))->Write(bytes, size)) png_error(png, "Write Error");
    };
    const bool hasAlpha = image.format.HasAlpha();
    // The empty flush function matters: with a null one libpng would use its default, which treats
    // the io pointer as a FILE.
    png_set_write_fn(png, &file, write, [](png_structp) {});
    png_set_filter(png, PNG_FILTER_TYPE_BASE, PNG_ALL_FILTERS);
    png_set_compression_level(png, compressionLevel);
    png_set_IHDR(png, encoder.info, static_cast<uint32_t>(image.width), static_cast<uint32_t>(image.height), 8,
                 hasAlpha ? PNG_COLOR_TYPE_RGB_ALPHA : PNG_COLOR_TYPE_RGB, PNG_INTERLACE_NONE,
                 PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    png_write_info(png, encoder.info);
    // ARGB8 rows have blue in the first byte, so libpng is told to swap; BGR8 rows already begin
    // with red.
    if (hasAlpha) png_set_bgr(png);
    for (int y = 0; y < image.height; ++y) {
        ReadRow(image, y, hasAlpha ? SetupColorFormatARGB8 : SetupColorFormatBGR8, row);
        png_write_row(png, row.data());
    }
    png_write_end(png, encoder.info);
    return true;
}

// `encode` gets the image in pixels, the file and a row to work in.
template <class Encode>
int WritePicture(const std::u16string& fileName, const BaseImage& original, Encode encode) {
    // The pixels are prepared before the file is opened, so an image that can't be converted
    // doesn't touch the disk.
    std::optional<BaseImage> storage;
    const BaseImage* image = ImageOfPixels(original, storage);
    if (!image) return -1;
    PictureFile file(fileName);
    if (!file.IsOpen()) return -1;
    std::vector<uint8_t> row;
    return file.Finish(encode(*image, file, row));
}

}  // namespace

int WriteBaseImageJpeg(const std::u16string& fileName, const BaseImage& image, int quality) {
    return WritePicture(fileName, image, [=](const BaseImage& image, PictureFile& file, std::vector<uint8_t>& row) {
        JpegEncoder encoder(file);
        return EncodeJpeg(encoder, image, quality, row);
    });
}

int WriteBaseImagePng(const std::u16string& fileName, const BaseImage& image, int compressionLevel) {
    return WritePicture(fileName, image, [=](const BaseImage& image, PictureFile& file, std::vector<uint8_t>& row) {
        PngEncoder encoder;
        return EncodePng(encoder, image, compressionLevel, file, row);
    });
}

}  // namespace qz
