/*
 * Turns raw rows into finished PNG, JPEG and TIFF files with libpng, libjpeg and libtiff, and
 * returns them as bytes. The PNG and JPEG writers work in memory, while the TIFF writer goes
 * through a temporary file that is read back. Each function sets up its library's state, describes
 * the picture, writes the rows and frees the state again, in the order the library demands.
 */
#include "PictureFiles.h"

#include <cstdio>
#include <cstdlib>

#include <jpeglib.h>
#include <png.h>
#include <tiffio.h>
#include <unistd.h>

namespace pictures {

Bytes Png(const PngParts& parts) {
    Bytes file;
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    // libpng hands over the file piece by piece; the pointer given to png_set_write_fn comes back
    // here as the vector to append to.
    const auto write = [](png_structp png, png_bytep bytes, size_t count) {
        auto& file = *static_cast<Bytes*>(png_get_io_ptr(png));
        file.insert(file.end(), bytes, bytes + count);
    };
    png_set_write_fn(png, &file, write, nullptr);
    png_set_filter(png, 0, parts.filters);
    png_set_IHDR(png, info, parts.width, parts.height, parts.depth, parts.colorType,
                 parts.interlaced ? PNG_INTERLACE_ADAM7 : PNG_INTERLACE_NONE, 0, 0);
    std::vector<png_color> colors;
    // Three bytes make one colour, so the default palette of 12 bytes gives four.
    for (size_t i = 0; i < parts.palette.size(); i += 3) {
        colors.push_back({parts.palette[i], parts.palette[i + 1], parts.palette[i + 2]});
    }
    // The palette is filled by default, so the colour type and not its size decides whether it is
    // written.
    if (parts.colorType == PNG_COLOR_TYPE_PALETTE)
        png_set_PLTE(png, info, colors.data(), static_cast<int>(colors.size()));
    if (!parts.transparency.empty()) {
        const Bytes& bytes = parts.transparency;
        // Joins two bytes, high one first, and gives 0 past the end: from 0x12, 0x34 sample(0) is
        // 0x1234 and sample(1) is 0.
        const auto sample = [&](size_t i) {
            return static_cast<png_uint_16>(2 * i + 1 < bytes.size() ? bytes[2 * i] << 8 | bytes[2 * i + 1] : 0);
        };
        // The fields are index, red, green, blue and grey. Sample 0 serves as both red and grey;
        // for palette pictures libpng takes the alpha bytes instead of this key.
        const png_color_16 key{0, sample(0), sample(1), sample(2), sample(0)};
        png_set_tRNS(png, info, bytes.data(), static_cast<int>(bytes.size()), &key);
    }
    png_write_info(png, info);
    // The row size follows from the data, so rows must hold exactly height rows of equal length:
    // 12 bytes for 3 rows make 4 each.
    const size_t rowBytes = parts.rows.size() / parts.height;
    std::vector<png_bytep> rows;
    for (uint32_t y = 0; y < parts.height; ++y) rows.push_back(const_cast<png_bytep>(&parts.rows[y * rowBytes]));
    png_write_image(png, rows.data());
    png_write_end(png, info);
    png_destroy_write_struct(&png, &info);
    return file;
}

Bytes Jpeg(uint32_t width, uint32_t height, int channels, const Bytes& rows, bool progressive) {
    jpeg_compress_struct info;
    jpeg_error_mgr errors;
    info.err = jpeg_std_error(&errors);
    jpeg_create_compress(&info);
    unsigned char* bytes = nullptr;
    unsigned long size = 0;
    // libjpeg allocates this buffer and may replace it while it grows. Pointer and size are final
    // only after jpeg_finish_compress, and the buffer is freed below with std::free.
    jpeg_mem_dest(&info, &bytes, &size);
    info.image_width = width;
    info.image_height = height;
    info.input_components = channels;
    info.in_color_space = channels == 1   ? JCS_GRAYSCALE
                          : channels == 3 ? JCS_RGB
                          : channels == 4 ? JCS_CMYK
                                          : JCS_UNKNOWN;
    jpeg_set_defaults(&info);
    jpeg_set_quality(&info, 100, TRUE);
    if (progressive) jpeg_simple_progression(&info);
    std::vector<jpeg_scan_info> scans;  // one scan holds four channels at the most
    for (int i = 0; i < channels; ++i) scans.push_back({1, {i}, 0, 63, 0, 0});
    // With five channels this makes five scans, each with all 64 coefficients of one channel. It
    // comes after jpeg_simple_progression and so replaces that script. libjpeg keeps the pointer,
    // so the vector must live until compression has finished.
    if (channels > 4) {
        info.scan_info = scans.data();
        info.num_scans = channels;
    }
    jpeg_start_compress(&info, TRUE);
    while (info.next_scanline < height) {
        // libjpeg advances next_scanline itself. With a width of 2 and 3 channels, row 1 starts at
        // byte 6.
        auto* row = const_cast<JSAMPROW>(&rows[size_t{info.next_scanline} * width * channels]);
        jpeg_write_scanlines(&info, &row, 1);
    }
    jpeg_finish_compress(&info);
    jpeg_destroy_compress(&info);
    const Bytes file(bytes, bytes + size);
    std::free(bytes);
    return file;
}

Bytes CodedTiff(TiffParts parts) {
    FILE* file = std::tmpfile();
    // TIFFClose closes the descriptor it was given. The duplicate keeps `file` open for reading
    // back, but shares its position, hence the rewind below.
    TIFF* tiff = TIFFFdOpen(dup(fileno(file)), "", "w");
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, parts.width);
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, parts.height);
    TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 8);
    TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, parts.samples);
    TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, parts.samples < 3 ? PHOTOMETRIC_MINISBLACK : PHOTOMETRIC_RGB);
    TIFFSetField(tiff, TIFFTAG_ORIENTATION, parts.orientation);
    TIFFSetField(tiff, TIFFTAG_COMPRESSION, parts.compression);
    TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, parts.rowsAreCoded ? parts.height : parts.rowsPerStrip);
    if (parts.alphaKind != 0) TIFFSetField(tiff, TIFFTAG_EXTRASAMPLES, 1, &parts.alphaKind);
    // Coded rows go into the file untouched by libtiff's encoder, as strip 0, and the loop below
    // is then skipped. That is why the strip was declared as high as the whole picture.
    if (parts.rowsAreCoded) TIFFWriteRawStrip(tiff, 0, parts.rows.data(), parts.rows.size());
    for (uint32_t y = 0; !parts.rowsAreCoded && y < parts.height; ++y) {
        TIFFWriteScanline(tiff, &parts.rows[y * parts.width * parts.samples], y, 0);
    }
    TIFFClose(tiff);
    Bytes bytes;
    std::rewind(file);
    for (int byte; (byte = std::fgetc(file)) != EOF;) bytes.push_back(static_cast<uint8_t>(byte));
    std::fclose(file);
    return bytes;
}

}  // namespace pictures
