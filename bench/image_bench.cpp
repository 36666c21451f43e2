/*
 * Times PNG decoding and pixel format conversion, each beside a known library that does the same
 * job: libpng for decoding, SDL for conversion. One generated picture of 640 x 480 feeds them all,
 * and for decoding it is first packed into a PNG held in memory, so no disk access is counted.
 * Each benchmark makes its input before its timed loop. The benchmarks are not listed with macros:
 * a lambda that runs while static objects are initialised walks two tables and registers a pair of
 * them for each row.
 */
#include <SDL.h>
#include <benchmark/benchmark.h>
#include <png.h>

#include <cstring>
#include <string>
#include <vector>

#include "QzImageReaders.h"

// Decoding the pictures of a game and bringing their pixels into the screen's format.
namespace {

using namespace qz;
using Bytes = std::vector<uint8_t>;

constexpr int width = 640, height = 480;

// Something between a drawing and a photograph: soft shades, flat areas with hard edges, a little noise.
Bytes MakePicture(int channels) {
    // One byte per channel, packed without padding, so a row is width * channels bytes long.
    Bytes pixels(static_cast<size_t>(width) * height * channels);
    uint32_t random = 1;
    size_t i = 0;
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            // The seed is fixed, so each run gets the same picture. The product overflows and
            // wraps, which is well defined for unsigned numbers.
            random = random * 1103515245 + 12345;
            // Squares of 48 pixels in diagonal bands. At x = 48, y = 96 the sum is 1 + 2 = 3, so
            // that square is flat; its neighbour to the right has 4 and is shaded.
            const bool flat = (x / 48 + y / 48) % 3 == 0;
            // The shift binds before the mask, so the noise is 0 to 3, taken from the better mixed
            // upper bits.
            const int noise = flat ? 0 : random >> 16 & 3;
            const int shade[4] = {x * 255 / width, y * 255 / height, (x + y) & 0xFF, 255};
            // Flat squares are either fully opaque or fully transparent: x / 48 = 1 gives 255, x /
            // 48 = 2 gives 0.
            const int area[4] = {90, 140, 60, (x / 48) % 2 ? 255 : 0};
            for (int c = 0; c < channels; ++c) pixels[i++] = static_cast<uint8_t>(flat ? area[c] : shade[c] - noise);
        }
    }
    return pixels;
}

Bytes MakePng(int colorType) {
    // A palette image has one byte per pixel, which is the index.
    const int channels = colorType == PNG_COLOR_TYPE_RGB_ALPHA ? 4 : colorType == PNG_COLOR_TYPE_RGB ? 3 : 1;
    Bytes pixels = MakePicture(channels), file;
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    // libpng takes a plain function pointer, so the lambda captures nothing and finds the vector
    // through the pointer registered with it.
    const auto write = [](png_structp png, png_bytep bytes, size_t count) {
        auto& file = *static_cast<Bytes*>(png_get_io_ptr(png));
        file.insert(file.end(), bytes, bytes + count);
    };
    png_set_write_fn(png, &file, write, nullptr);
    png_set_IHDR(png, info, width, height, 8, colorType, PNG_INTERLACE_NONE, 0, 0);
    png_color palette[256];
    for (int i = 0; i < 256; ++i) palette[i] = {static_cast<png_byte>(i), static_cast<png_byte>(i / 2), 0};
    // The palette has to be set before png_write_info, which writes the chunks that come ahead of
    // the pixels. The other colour types leave it unused.
    if (colorType == PNG_COLOR_TYPE_PALETTE) png_set_PLTE(png, info, palette, 256);
    png_write_info(png, info);
    // Without interlacing one pass over the rows from top to bottom is enough.
    for (int y = 0; y < height; ++y) png_write_row(png, &pixels[static_cast<size_t>(y) * width * channels]);
    png_write_end(png, info);
    png_destroy_write_struct(&png, &info);
    return file;
}

void DecodeOurs(benchmark::State& state, int colorType) {
    const Bytes file = MakePng(colorType);
    for (auto _ : state) {
        auto image = DecodePngFromMemory(file);
        if (!image) state.SkipWithError("not decoded");
        benchmark::DoNotOptimize(image->pixels.get());
    }
}

// The same bytes in memory, blue first.
void DecodeLibpng(benchmark::State& state, int colorType) {
    const Bytes file = MakePng(colorType);
    for (auto _ : state) {
        // Starts again at the first byte for each iteration. libpng gets the address of this
        // variable, and the callback moves it forward by what was read.
        const uint8_t* position = file.data();
        png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
        png_infop info = png_create_info_struct(png);
        png_set_read_fn(png, &position, [](png_structp png, png_bytep bytes, size_t count) {
            auto& position = *static_cast<const uint8_t**>(png_get_io_ptr(png));
            std::memcpy(bytes, position, count);
            position += count;
        });
        png_read_info(png, info);
        // This has to come before png_read_update_info, so that the row size asked for below takes
        // the requested changes into account.
        png_set_bgr(png);
        png_read_update_info(png, info);
        const size_t rowBytes = png_get_rowbytes(png, info);
        LibBuffer<uint8_t> pixels = AllocLibBuffer<uint8_t>(rowBytes * height);
        std::vector<png_bytep> rows;
        // png_read_image wants one pointer per row. They all lead into the single buffer, rowBytes
        // apart.
        for (int y = 0; y < height; ++y) rows.push_back(&pixels[y * rowBytes]);
        png_read_image(png, rows.data());
        png_read_end(png, nullptr);
        png_destroy_read_struct(&png, &info, nullptr);
        benchmark::DoNotOptimize(pixels.get());
    }
}

// One pixel layout in both vocabularies: SDL's enumerator, and the bit count with channel masks
// for the library under test. The two must describe the same bytes, or the pair of benchmarks
// would do different work.
struct Format {
    SDL_PixelFormatEnum sdl;
    int bits;
    uint32_t red, green, blue, alpha;

    ColorFormat Ours() const {
        ColorFormat format;
        // With a palette the masks mean nothing, so they stay 0 in palette8.
        if (bits == 8) {
            SetupColorFormatPal8(format, false);
        } else {
            SetupColorFormatFromMasks(format, bits, red, green, blue, alpha);
        }
        return format;
    }
};

constexpr Format argb32{SDL_PIXELFORMAT_ARGB8888, 32, 0xFF0000, 0xFF00, 0xFF, 0xFF000000};
constexpr Format xrgb32{SDL_PIXELFORMAT_RGB888, 32, 0xFF0000, 0xFF00, 0xFF, 0};
constexpr Format abgr32{SDL_PIXELFORMAT_ABGR8888, 32, 0xFF, 0xFF00, 0xFF0000, 0xFF000000};
// The masks apply to the pixel as a little-endian number: red in the top byte is the last one in
// memory, which SDL, naming 24-bit formats by byte order, calls BGR.
constexpr Format rgb24{SDL_PIXELFORMAT_BGR24, 24, 0xFF0000, 0xFF00, 0xFF, 0};
constexpr Format rgb565{SDL_PIXELFORMAT_RGB565, 16, 0xF800, 0x7E0, 0x1F, 0};
constexpr Format palette8{SDL_PIXELFORMAT_INDEX8, 8, 0, 0, 0, 0};

void ConvertOurs(benchmark::State& state, const Format& from, const Format& to) {
    const ColorFormat source = from.Ours(), target = to.Ours();
    // Bits divided by 8 serve as the channel count. For 16 bits that makes two bytes, which are
    // read together as one pixel.
    const Bytes in = MakePicture(from.bits / 8);
    // Multiplied first and divided last: 640 * 480 * 16 / 8 = 614400 bytes for a 16-bit target.
    Bytes out(static_cast<size_t>(width) * height * to.bits / 8);
    for (auto _ : state) {
        ConvertPixelFormatRect({out.data(), width * to.bits / 8, target}, 0, 0,
                               {in.data(), width * from.bits / 8, source}, {0, 0, width, height});
        benchmark::ClobberMemory();
    }
}

void ConvertSdl(benchmark::State& state, const Format& from, const Format& to) {
    Bytes in = MakePicture(from.bits / 8), out(static_cast<size_t>(width) * height * to.bits / 8);
    // The surfaces only borrow the pixels. SDL_FreeSurface leaves them alone, and the vectors must
    // outlive the surfaces.
    const auto surface = [](Bytes& pixels, const Format& format) {
        return SDL_CreateRGBSurfaceWithFormatFrom(pixels.data(), width, height, format.bits, width * format.bits / 8,
                                                  format.sdl);
    };
    if (from.bits == 8) {
        // SDL_ConvertPixels refuses palettes; its blit is what does the work.
        SDL_Surface *source = surface(in, from), *target = surface(out, to);
        for (auto _ : state) {
            SDL_BlitSurface(source, nullptr, target, nullptr);
            benchmark::ClobberMemory();
        }
        SDL_FreeSurface(source);
        SDL_FreeSurface(target);
        return;
    }
    for (auto _ : state) {
        SDL_ConvertPixels(width, height, from.sdl, in.data(), width * from.bits / 8, to.sdl, out.data(),
                          width * to.bits / 8);
        benchmark::ClobberMemory();
    }
}

const int registered = [] {
    const std::pair<const char*, int> pngs[] = {{"Png/RGBA", PNG_COLOR_TYPE_RGB_ALPHA},
                                                {"Png/RGB", PNG_COLOR_TYPE_RGB},
                                                {"Png/Palette", PNG_COLOR_TYPE_PALETTE}};
    for (const auto& [name, colorType] : pngs) {
        benchmark::RegisterBenchmark((std::string(name) + "/ours").c_str(), DecodeOurs, colorType);
        benchmark::RegisterBenchmark((std::string(name) + "/libpng").c_str(), DecodeLibpng, colorType);
    }
    // Source first, target second, as in the names. Palettes appear just as sources, and
    // ConvertSdl chooses its path by the source alone.
    const struct {
        const char* name;
        const Format &from, &to;
    } conversions[] = {
        {"Convert/RGB24-ABGR32", rgb24, abgr32},   {"Convert/RGB24-ARGB32", rgb24, argb32},
        {"Convert/ARGB32-ABGR32", argb32, abgr32}, {"Convert/XRGB32-ABGR32", xrgb32, abgr32},
        {"Convert/XRGB32-ARGB32", xrgb32, argb32}, {"Convert/P8-ABGR32", palette8, abgr32},
        {"Convert/P8-ARGB32", palette8, argb32},   {"Convert/ARGB32-RGB24", argb32, rgb24},
        {"Convert/ARGB32-RGB565", argb32, rgb565}, {"Convert/RGB565-XRGB32", rgb565, xrgb32},
    };
    for (const auto& c : conversions) {
        benchmark::RegisterBenchmark((std::string(c.name) + "/ours").c_str(), ConvertOurs, c.from, c.to);
        benchmark::RegisterBenchmark((std::string(c.name) + "/SDL").c_str(), ConvertSdl, c.from, c.to);
    }
    // The value has no use; the constant exists so that its initialiser runs.
    return 0;
}();

}  // namespace
