/*
 * Times copies of several kinds, the filling of a large screen, and the conversion between 16 and
 * 32 bits; the last two run beside pixman alone. Each row of the table of copies goes to Ours,
 * Pixman and Sdl, which put the same settings into the terms of their library before the loop and
 * time only the drawing. The sources come from MakePicture, and the rows are registered by a
 * lambda during static initialisation. A change to the picture, the ground colour or a setting has
 * to reach all three functions, or their times no longer compare.
 */
#include <SDL.h>
#include <benchmark/benchmark.h>
#include <pixman.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <memory>
#include <string>
#include <vector>

#include "QzGraphics.h"
#include "QzMemImg.h"

// The software renderer beside pixman and SDL's blitter. All three draw the same picture of 32-bit pixels, an opaque
// disc with a soft edge, on the same ground.
namespace {

using qz::BlendMode;
using Pixels = std::vector<uint32_t>;

// Small enough for the caches: the drawing is measured, not the memory.
constexpr int width = 320, height = 240;

struct Size {
    int width, height;
};

Pixels MakePicture() {
    Pixels pixels(width * height);
    uint32_t noise = 1;
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            // Each axis is scaled by its own half, so the distance is 0 in the middle and 1 where
            // the shape touches the borders.
            const double distance = std::hypot((x - width / 2) / (width / 2.0), (y - height / 2) / (height / 2.0));
            // Opaque up to a distance of 0.8, then falling to 0 at 1. The pixel at x = 304, y =
            // 120 has a distance of 144 / 160 = 0.9 and an alpha of 127.
            const auto alpha = static_cast<uint32_t>(std::clamp((1 - distance) * 5, 0.0, 1.0) * 255);
            noise = noise * 1664525 + 1013904223;
            // The shift leaves 24 bits of noise for the colours, so it can't reach into the alpha
            // byte.
            pixels[y * width + x] = alpha << 24 | noise >> 8;
        }
    }
    return pixels;
}

// pixman expects colours already multiplied by their alpha, while the other two get them as they
// are. The parameter is a copy of its own, changed in place and handed back.
Pixels Premultiplied(Pixels pixels) {
    for (uint32_t& pixel : pixels) {
        const uint32_t alpha = pixel >> 24;
        // The shift to the left comes last: a channel of 200 at alpha 127 gives 25400 / 255 = 99,
        // which is then put back in its place.
        const auto scaled = [&](int shift) { return (pixel >> shift & 255) * alpha / 255 << shift; };
        pixel = alpha << 24 | scaled(16) | scaled(8) | scaled(0);
    }
    return pixels;
}

// One kind of copy. The size is that of the target; the source always has the full picture, so a
// different size means scaling. The defaults are an unscaled copy with alpha at full strength.
struct Copy {
    const char* name;
    BlendMode mode = BlendMode::None;
    int strength = 255;
    bool alpha = true;
    Size size = {width, height};
};

void Ours(benchmark::State& state, const Copy& copy) {
    const Pixels pixels = MakePicture();
    qz::MemImg source, target;
    qz::MemImgCreate(source, width, height, {.colorType = qz::MemImgColorType::RGB32, .alpha = copy.alpha});
    qz::MemImgCreate(target, copy.size.width, copy.size.height, {.colorType = qz::MemImgColorType::RGB32});
    // Row by row, since the image has a pitch of its own that need not equal the width of the
    // picture.
    for (int y = 0; y < height; ++y) std::memcpy(source.Row(y), &pixels[y * width], width * sizeof(uint32_t));
    qz::MemImgFill(target, nullptr, 0x405060);
    // These settings are given without an image, so each benchmark sets them all rather than
    // inherit them from the one before.
    qz::MemImgSetDrawArea({0, 0, copy.size.width, copy.size.height});
    qz::MemImgSetBlendMode(copy.mode, copy.strength);
    qz::MemImgSetBright(0xFFFFFF);
    for (auto _ : state) {
        qz::MemImgBlitScaled(target, source, {0, 0, copy.size.width, copy.size.height}, copy.alpha);
        benchmark::ClobberMemory();
    }
}

void Pixman(benchmark::State& state, const Copy& copy) {
    using Image = std::unique_ptr<pixman_image_t, decltype(&pixman_image_unref)>;
    // pixman works directly on these two vectors. They are declared before the images, and so are
    // destroyed after them.
    Pixels pixels = Premultiplied(MakePicture());
    Pixels ground(copy.size.width * copy.size.height, 0x405060);
    const auto wrap = [](pixman_format_code_t format, Size size, Pixels& bits) {
        return Image(pixman_image_create_bits(format, size.width, size.height, bits.data(), size.width * 4),
                     pixman_image_unref);
    };
    const Image source = wrap(copy.alpha ? PIXMAN_a8r8g8b8 : PIXMAN_x8r8g8b8, {width, height}, pixels);
    const Image target = wrap(PIXMAN_x8r8g8b8, copy.size, ground);
    // Stretches 8 bits to 16: 255 * 257 = 65535 is full strength, 254 * 257 = 65278 just below it.
    const pixman_color_t strength{0, 0, 0, static_cast<uint16_t>(copy.strength * 257)};
    // At full strength there is no mask at all, so just AlphaCopyAt254 draws through one.
    const Image mask(copy.strength < 255 ? pixman_image_create_solid_fill(&strength) : nullptr,
                     [](pixman_image_t* image) { return image ? pixman_image_unref(image) : 0; });
    // Only the width is compared, here and in Sdl, so a row of the table that scales has to change
    // the width.
    if (copy.size.width != width) {
        pixman_transform_t scale;
        // The transform leads from target to source, so enlarging to 480 takes steps of 320 / 480,
        // about 0.67, and reducing to 240 steps of 1.33.
        pixman_transform_init_scale(&scale, pixman_double_to_fixed(double{width} / copy.size.width),
                                    pixman_double_to_fixed(double{height} / copy.size.height));
        pixman_image_set_transform(source.get(), &scale);
        pixman_image_set_filter(source.get(), PIXMAN_FILTER_NEAREST, nullptr, 0);
    }
    // Add is asked for first, because the added copy has alpha as well and would otherwise be
    // drawn with OVER.
    const pixman_op_t operation = copy.mode == BlendMode::Add ? PIXMAN_OP_ADD
                                  : copy.alpha                ? PIXMAN_OP_OVER
                                                              : PIXMAN_OP_SRC;
    for (auto _ : state) {
        pixman_image_composite32(operation, source.get(), mask.get(), target.get(), 0, 0, 0, 0, 0, 0, copy.size.width,
                                 copy.size.height);
        benchmark::ClobberMemory();
    }
}

void Sdl(benchmark::State& state, const Copy& copy) {
    using Surface = std::unique_ptr<SDL_Surface, decltype(&SDL_FreeSurface)>;
    Pixels pixels = MakePicture();
    Pixels ground(copy.size.width * copy.size.height, 0x405060);
    const auto wrap = [](uint32_t format, Size size, Pixels& bits) {
        return Surface(
            SDL_CreateRGBSurfaceWithFormatFrom(bits.data(), size.width, size.height, 32, size.width * 4, format),
            SDL_FreeSurface);
    };
    const Surface source =
        wrap(copy.alpha ? SDL_PIXELFORMAT_ARGB8888 : SDL_PIXELFORMAT_RGB888, {width, height}, pixels);
    const Surface target = wrap(SDL_PIXELFORMAT_RGB888, copy.size, ground);
    SDL_SetSurfaceBlendMode(source.get(), copy.mode == BlendMode::Add ? SDL_BLENDMODE_ADD
                                          : copy.alpha                ? SDL_BLENDMODE_BLEND
                                                                      : SDL_BLENDMODE_NONE);
    // The strength fits SDL's range as it is, with 255 leaving the alpha unchanged.
    SDL_SetSurfaceAlphaMod(source.get(), static_cast<uint8_t>(copy.strength));
    for (auto _ : state) {
        if (copy.size.width == width)
            SDL_BlitSurface(source.get(), nullptr, target.get(), nullptr);
        else
            SDL_BlitScaled(source.get(), nullptr, target.get(), nullptr);
        benchmark::ClobberMemory();
    }
}

// The screen of a large game, which no cache holds.
constexpr Size screen = {1920, 1080};

qz::MemImg MakeScreen(qz::MemImgColorType type, bool alpha) {
    qz::MemImg image;
    qz::MemImgCreate(image, screen.width, screen.height, {.colorType = type, .alpha = alpha});
    // Writes the pixels once before any timing, so the first touch of fresh memory is not counted.
    qz::MemImgFill(image, nullptr, 0x405060);
    return image;
}

void OurFill(benchmark::State& state) {
    // The const covers the handle, not the pixels behind it.
    const qz::MemImg image = MakeScreen(qz::MemImgColorType::RGB32, false);
    for (auto _ : state) {
        qz::MemImgFill(image, nullptr, 0x102030);
        benchmark::ClobberMemory();
    }
}
BENCHMARK(OurFill)->Name("Fill/ours");

void PixmanFill(benchmark::State& state) {
    const qz::MemImg image = MakeScreen(qz::MemImgColorType::RGB32, false);
    for (auto _ : state) {
        // pixman_fill counts its stride in 32-bit units, hence the pitch in bytes divided by 4.
        pixman_fill(reinterpret_cast<uint32_t*>(image.Row(0)), image.base->pitch / 4, 32, 0, 0, screen.width,
                    screen.height, 0x102030);
        benchmark::ClobberMemory();
    }
}
BENCHMARK(PixmanFill)->Name("Fill/pixman");

// A 16-bit screen to the pixels that filters work on, and back.
void OurConvert565(benchmark::State& state) {
    const qz::MemImg narrow = MakeScreen(qz::MemImgColorType::RGB16, false);
    const qz::MemImg wide = MakeScreen(qz::MemImgColorType::RGB32, true);
    for (auto _ : state) {
        // Each iteration is a round trip, so the time covers both directions.
        qz::MemImgCopy(wide, narrow, nullptr, 0, 0);
        qz::MemImgCopy(narrow, wide, nullptr, 0, 0);
        benchmark::ClobberMemory();
    }
}
BENCHMARK(OurConvert565)->Name("Convert565/ours");

void PixmanConvert565(benchmark::State& state) {
    const auto make = [](pixman_format_code_t format) {
        // With no bits given, pixman allocates the memory itself and frees it with the image.
        return std::shared_ptr<pixman_image_t>(
            pixman_image_create_bits(format, screen.width, screen.height, nullptr, 0), pixman_image_unref);
    };
    const auto copy = [](const auto& to, const auto& from) {
        // SRC without a mask replaces the target, so all that remains of the work is the change of
        // format.
        pixman_image_composite32(PIXMAN_OP_SRC, from.get(), nullptr, to.get(), 0, 0, 0, 0, 0, 0, screen.width,
                                 screen.height);
    };
    const auto narrow = make(PIXMAN_r5g6b5), wide = make(PIXMAN_a8r8g8b8);
    for (auto _ : state) {
        copy(wide, narrow);
        copy(narrow, wide);
        benchmark::ClobberMemory();
    }
}
BENCHMARK(PixmanConvert565)->Name("Convert565/pixman");

// Must stand above registered, whose initialiser walks it.
const Copy copies[] = {
    {.name = "PlainCopy", .alpha = false},
    {.name = "AlphaCopy"},
    {.name = "AlphaCopyAt254", .mode = BlendMode::Alpha, .strength = 254},
    {.name = "AddedCopy", .mode = BlendMode::Add},
    {.name = "EnlargedCopy", .alpha = false, .size = {480, 360}},
    {.name = "ReducedCopy", .alpha = false, .size = {240, 180}},
};

const bool registered = [] {
    for (const Copy& copy : copies) {
        const auto add = [&](const char* who, void (*draw)(benchmark::State&, const Copy&)) {
            // The names group the rivals, as in PlainCopy/ours, PlainCopy/pixman and
            // PlainCopy/sdl.
            benchmark::RegisterBenchmark((std::string(copy.name) + "/" + who).c_str(), draw, copy);
        };
        add("ours", Ours);
        add("pixman", Pixman);
        add("sdl", Sdl);
    }
    return true;
}();

}  // namespace
