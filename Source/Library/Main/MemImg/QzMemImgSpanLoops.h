// The loops behind QzMemImgSpanFunctions.h. Several source files include this one, each for its kind of processor and
// with the size of its registers as SPAN_VECTOR_BYTES, and so every function here exists that many times. Channels are
// worked on in lanes of 16 bits, as many at once as a register holds.
#pragma once

#include <immintrin.h>

#include <cstring>
#include <type_traits>
#include <utility>

#include "QzMemImgSpanFunctions.h"

namespace qz {
namespace {

// These are views of the same register. A cast between them keeps the bits and converts no values,
// which the functions below rely on.
typedef uint32_t Words __attribute__((vector_size(SPAN_VECTOR_BYTES)));
typedef uint16_t Lanes __attribute__((vector_size(SPAN_VECTOR_BYTES)));
typedef int16_t SignedLanes __attribute__((vector_size(SPAN_VECTOR_BYTES)));

// The value is cut to 16 bits, so -1 sets every bit of a lane.
inline Lanes InAllLanes(int value) { return Lanes{} + static_cast<uint16_t>(value); }

// MultiplyHigh: the upper 16 bits of the products. Select: the first where the mask's bits are set. HasNone and
// HasAll: whether no bit under the mask is set, and whether all are.
#if SPAN_VECTOR_BYTES == 64
inline Lanes MultiplyHigh(Lanes a, Lanes b) { return (Lanes)_mm512_mulhi_epu16((__m512i)a, (__m512i)b); }
inline Lanes MultiplyHighSigned(Lanes a, Lanes b) { return (Lanes)_mm512_mulhi_epi16((__m512i)a, (__m512i)b); }
template <class Vector>
Vector Select(SignedLanes mask, Vector chosen, Vector other) {
    // This goes by the top bit of each lane. Masks from comparisons have the same bit throughout a
    // lane, so the result agrees with the narrower registers.
    return (Vector)_mm512_mask_blend_epi16(_mm512_movepi16_mask((__m512i)mask), (__m512i)other, (__m512i)chosen);
}
inline Words AddBytes(Words a, Words b) { return (Words)_mm512_adds_epu8((__m512i)a, (__m512i)b); }
inline bool HasNone(Lanes bits, Lanes mask) { return _mm512_test_epi16_mask((__m512i)bits, (__m512i)mask) == 0; }
inline bool HasAll(Lanes bits, Lanes mask) { return _mm512_test_epi16_mask((__m512i)~bits, (__m512i)mask) == 0; }
#elif SPAN_VECTOR_BYTES == 32
inline Lanes MultiplyHigh(Lanes a, Lanes b) { return (Lanes)_mm256_mulhi_epu16((__m256i)a, (__m256i)b); }
inline Lanes MultiplyHighSigned(Lanes a, Lanes b) { return (Lanes)_mm256_mulhi_epi16((__m256i)a, (__m256i)b); }
template <class Vector>
Vector Select(SignedLanes mask, Vector chosen, Vector other) {
    // This goes by the top bit of each byte, so a lane of the mask must be all ones or all zeros.
    return (Vector)_mm256_blendv_epi8((__m256i)other, (__m256i)chosen, (__m256i)mask);
}
inline Words AddBytes(Words a, Words b) { return (Words)_mm256_adds_epu8((__m256i)a, (__m256i)b); }
inline bool HasNone(Lanes bits, Lanes mask) { return _mm256_testz_si256((__m256i)bits, (__m256i)mask); }
// testc is true when no bit of the mask is missing from `bits`, so nothing has to be inverted
// first.
inline bool HasAll(Lanes bits, Lanes mask) { return _mm256_testc_si256((__m256i)bits, (__m256i)mask); }
#else
inline Lanes MultiplyHigh(Lanes a, Lanes b) { return (Lanes)_mm_mulhi_epu16((__m128i)a, (__m128i)b); }
inline Lanes MultiplyHighSigned(Lanes a, Lanes b) { return (Lanes)_mm_mulhi_epi16((__m128i)a, (__m128i)b); }
template <class Vector>
Vector Select(SignedLanes mask, Vector chosen, Vector other) {
    return (chosen & (Vector)mask) | (other & ~(Vector)mask);
}
inline Words AddBytes(Words a, Words b) { return (Words)_mm_adds_epu8((__m128i)a, (__m128i)b); }
// A lane without bits under the mask compares as all ones, and each of its bytes gives one bit of
// the result, so 16 such bytes make 0xFFFF.
inline bool HasNone(Lanes bits, Lanes mask) { return _mm_movemask_epi8((__m128i)((bits & mask) == 0)) == 0xFFFF; }
inline bool HasAll(Lanes bits, Lanes mask) { return HasNone(~bits, mask); }
#endif

// Going through memcpy allows addresses that aren't aligned, which rows of pixels often have.
template <class Vector>
Vector Load(const void* from) {
    Vector vector;
    std::memcpy(&vector, from, sizeof vector);
    return vector;
}

// This is x / 255 rounded down, exact for products of two values up to 255: 254 gives 0, 255 gives
// 1 and 65025 gives 255. Values close to 65535 would overflow in the sum.
inline Lanes DivideBy255(Lanes x) { return (x + 1 + (x >> 8)) >> 8; }

// below + (target - below) * parameter * part / 2^24, rounded down.
inline Lanes MoveBy24Bits(Lanes below, Lanes target, Lanes parameter, Lanes part) {
    // Unsigned lanes hold no negative difference, so it is taken from the larger value and `falls`
    // remembers the direction. Times the parameter it is at most 65025 and still fits.
    const auto falls = target < below;
    const Lanes way = (falls ? below - target : target - below) * parameter;
    const Lanes high = MultiplyHigh(way, part);
    // When the value falls, dropping a fraction of the way would round the result up, so 1 more is
    // taken off; `rounded` is -1 as a lane. With below 10, target 0, parameter 128 and part 32768
    // the way is 2.5, and 10 - 2 - 1 gives 7.
    const auto rounded = ((high & 255) | way * part) != 0;
    return falls ? below - (high >> 8) + (Lanes)rounded : below + (high >> 8);
}

// below + (target - below) * parameter / 255, rounded toward below.
inline Lanes MoveBy255ths(Lanes below, Lanes target, Lanes parameter) {
    const auto falls = target < below;
    // With below 10, target 0 and parameter 128, the way is 1280 / 255, cut to 5. A parameter of
    // 255 reaches the target exactly.
    const Lanes way = DivideBy255((falls ? below - target : target - below) * parameter);
    return falls ? below - way : below + way;
}

// A pixel has blue in its lowest byte, then green, red and alpha. Taking every second byte gives
// each channel a lane of 16 bits, enough for the product of two channels.
struct Rgb32 {
    using Pixel = uint32_t;
    using Pixels = Words;
    typedef uint8_t Bytes __attribute__((vector_size(SPAN_VECTOR_BYTES / sizeof(Pixel))));
    static constexpr int groups = 2;  // blue and red, green and alpha
    static constexpr int widths[groups] = {8, 8};

    // The colours and, under `AlphaMask`, the alpha.
    static Words FetchWithAlpha(const void* source, Words& alpha) { return alpha = Load<Words>(source); }
    static Lanes AlphaMask() { return (Lanes)(Words{} + 0xFF000000); }
    static Lanes AlphaOfEachChannel(Words alpha) { return ForEachChannel(alpha >> 24); }
    static Lanes Channels(Words pixels, int group) { return group ? (Lanes)pixels >> 8 : (Lanes)pixels & 255; }
    // Channels must be 255 or less here, or their upper bits would spill into the neighbouring
    // byte.
    static Words Pack(const Lanes (&channels)[groups]) { return (Words)(channels[0] | channels[1] << 8); }
    static Words KeepAlpha(Words pixels, Words below) { return (pixels & 0x00FFFFFF) | (below & 0xFF000000); }
    // Each pixel has two lanes, so its value is put into both. It must fit in 16 bits.
    static Lanes ForEachChannel(Words values) { return (Lanes)(values | values << 16); }
    // In group 1 the lane of the fourth byte gets 0, so brightness clears that byte.
    static Lanes Splat(const uint8_t (&channels)[3], int group) {
        return (Lanes)(Words{} + (group ? channels[1] : channels[0] | channels[2] << 16));
    }

    // These two take the lowest bits of green and red, and the fourth byte, for carries.
    static Words Add(Words a, Words b) {
        // With the lowest bits of green and red cleared, a carry lands in a free bit and can't
        // disturb the next channel's sum. AddBytes holds the overflowing channel at 255, while the
        // carry stays as the next one's lowest bit: blue 200 + 100 alone gives 0x0001FF. The
        // destination's fourth byte is not kept.
        const Words evenA = a & 0x00FEFEFF, evenB = b & 0x00FEFEFF;
        return AddBytes(evenA, evenB) | ((evenA + evenB) & 0x01010100) | ((a | b) & 0x00010100);
    }
    static Words Subtract(Words a, Words b) {
        // The bit set above each channel is there to be borrowed when the channel goes below 0.
        const Words difference = (a | 0x01010100) - (b & 0xFEFEFEFF);
        // A bit that is still set means there was no borrow, and it becomes a mask of 0xFF for the
        // channel below it. For blue 5 - 10 with the rest 0, bit 8 is gone, the mask is 0x00FFFF00
        // and blue ends at 0.
        const Words kept = difference & 0x01010100;
        return (kept - (kept >> 8)) & difference;
    }
};

// A pixel fills just one lane, so each channel gets a register of its own. A source with alpha has
// 4 bytes a pixel, the colour before the alpha, and so two registers are read for one of pixels.
struct Rgb16 {
    using Pixel = uint16_t;
    using Pixels = Lanes;
    typedef uint8_t Bytes __attribute__((vector_size(SPAN_VECTOR_BYTES / sizeof(Pixel))));
    static constexpr int groups = 3;  // blue, green, red
    static constexpr int widths[groups] = {5, 6, 5};

    static Lanes FetchWithAlpha(const void* source, Lanes& alpha) {
        const auto first = Load<Lanes>(source);
        const auto second = Load<Lanes>(static_cast<const uint8_t*>(source) + SPAN_VECTOR_BYTES);
        constexpr auto lanes = std::make_index_sequence<sizeof(Lanes) / sizeof(Pixel)>();
        alpha = EveryOther<1>(first, second, lanes);
        return EveryOther<0>(first, second, lanes);
    }
    static Lanes AlphaMask() { return InAllLanes(255); }
    static Lanes AlphaOfEachChannel(Lanes alpha) { return alpha & 255; }
    static Lanes Channels(Lanes pixels, int group) {
        return group == 0 ? pixels & 31 : group == 1 ? pixels >> 5 & 63 : pixels >> 11;
    }
    static Lanes Pack(const Lanes (&channels)[groups]) { return channels[0] | channels[1] << 5 | channels[2] << 11; }
    static Lanes KeepAlpha(Lanes pixels, Lanes) { return pixels; }
    static Lanes ForEachChannel(Lanes values) { return values; }
    static Lanes Splat(const uint8_t (&channels)[3], int group) { return InAllLanes(channels[group]); }

    static Lanes Add(Lanes a, Lanes b) {
        // Bits 5 and 11, the lowest of green and red, are cleared to catch the carries of blue and
        // green.
        const Lanes sum = (a & 0xF7DF) + (b & 0xF7DF);
        const Lanes carries = sum & 0x0820;
        // Red has no bit above it. Its overflow shows in a sum that wrapped around and became
        // smaller than what was added to.
        const Lanes fullRed = (Lanes)(sum < (a & 0xF7DF)) & 0xF800;
        // A carry fills the channel below it with ones: blue 20 + 20 sets bit 5, and 0x20 - 1 is
        // 31. Bit 5 itself stays in the sum as the lowest bit of green.
        return (carries - (carries >> 5)) | fullRed | sum | ((a | b) & 0x0820);
    }
    static Lanes Subtract(Lanes a, Lanes b) {
        const Lanes difference = (a | 0x0820) - (b & 0xF7DF);
        const Lanes kept = difference & 0x0820;
        // A borrow by red would leave the 16 bits, so it is found by comparing instead.
        const Lanes keptRed = (Lanes)((a | 0x0820) >= (b & 0xF7DF)) & 0xF800;
        // No mask covers bit 5, so the lowest bit of green ends at 0: taking 0 from 0xFFFF gives
        // 0xFFDF.
        return ((kept - (kept >> 5)) | keptRed) & difference;
    }

private:
    template <size_t offset, size_t... lane>
    static Lanes EveryOther(Lanes first, Lanes second, std::index_sequence<lane...>) {
        // Indices run on from the first register into the second: with 8 lanes, an offset of 1
        // takes 1, 3, 5 and so on up to 15.
        return __builtin_shufflevector(first, second, (2 * lane + offset)...);
    }
};

// `modified`: with brightness, inversion or weights. Without it, the loop is compiled with no test for them.
template <class Format, SpanOperation operation, bool withAlpha, bool modified>
class SpanLoop {
public:
    static void Run(const SpanSettings& settings, const SpanRows& rows) {
        // With registers of 32 bytes and pixels of 4, rows of fewer than 8 pixels go to the plain
        // set. That set has registers of 16 bytes, where this test is false, so the call can't
        // lead back here.
        if (SPAN_VECTOR_BYTES > 16 && rows.width < pixelsAtOnce) {  // too short for such wide registers
            const auto& functions = is16Bit ? plainSpanFunctions.rgb16 : plainSpanFunctions.rgb32;
            return functions[static_cast<size_t>(operation)][withAlpha][modified](settings, rows);
        }
        if constexpr (operation == SpanOperation::Copy && !withAlpha && !modified) {
            // With a key, pixels have to be compared and some left out, so a transparent copy
            // takes the general way.
            if (!settings.transparent) return CopyRows(settings, rows);
        }
        SpanLoop loop(settings);
        // A solid colour is read from the loop object itself. Its rows must have a source pitch of
        // 0, or later rows would read past that register.
        const uint8_t* source = settings.solid ? reinterpret_cast<const uint8_t*>(&loop.color_) : rows.source;
        for (int row = 0; row < rows.height; ++row) {
            loop.RunRow(rows.destination + row * rows.destinationPitch, source + row * rows.sourcePitch,
                        modified && rows.weights ? rows.weights + row * rows.weightPitch : nullptr, rows.width);
        }
    }

private:
    using Pixel = typename Format::Pixel;
    using Pixels = typename Format::Pixels;
    using Source = std::conditional_t<withAlpha, uint32_t, Pixel>;
    static constexpr int pixelsAtOnce = sizeof(Pixels) / sizeof(Pixel);
    static constexpr bool is16Bit = sizeof(Pixel) == 2;
    static constexpr bool adds = operation == SpanOperation::Add || operation == SpanOperation::Subtract;
    static constexpr bool moves = operation == SpanOperation::Move || operation == SpanOperation::MoveToProduct;
    static constexpr bool multiplies = operation == SpanOperation::Multiply;

    // Where opaque pixels can't be weighed by anything, and aren't taken as they stand either.
    static constexpr bool canBeWhole = modified || multiplies || (adds && is16Bit);

    // Copies without reading the destination.
    static void CopyRows(const SpanSettings& settings, const SpanRows& rows) {
        const Pixels color = Pixels{} + static_cast<Pixel>(settings.color);
        const uint8_t* from = settings.solid ? reinterpret_cast<const uint8_t*>(&color) : rows.source;
        uint8_t* to = rows.destination;
        // The last store is set back so that it ends with the row, and may overlap the one before.
        // 10 pixels of 4 bytes with registers of 16 are stored at 0, 16 and 24.
        const ptrdiff_t rowBytes = rows.width * sizeof(Pixel), last = rowBytes - sizeof(Pixels);
        const ptrdiff_t fromStep = settings.solid ? 0 : sizeof(Pixels), fromLast = settings.solid ? 0 : last;
        const ptrdiff_t toPitch = rows.destinationPitch, fromPitch = rows.sourcePitch;
        for (int left = rows.height; left > 0; --left, to += toPitch, from += fromPitch) {
            // The row is shorter than a register, and a full store would run over the pixels
            // behind it.
            if (last < 0) {
                std::memcpy(to, from, rowBytes);
                continue;
            }
            const uint8_t* next = from;
            for (ptrdiff_t i = 0; i < last; i += sizeof(Pixels), next += fromStep)
                std::memcpy(to + i, next, sizeof(Pixels));
            std::memcpy(to + last, from + fromLast, sizeof(Pixels));
        }
    }

    // Works out once for each run what doesn't depend on single pixels: the weight of an opaque
    // one, and the factor that makes a weight of any other alpha.
    explicit SpanLoop(const SpanSettings& settings)
        : settings_(settings),
          asItStands_(!modified && (operation == SpanOperation::Copy || (adds && settings.parameter == 255))),
          parameter_(InAllLanes(settings.parameter)),
          inverted_(Pixels{} + static_cast<Pixel>(settings.inverted)),
          key_(Pixels{} + static_cast<Pixel>(settings.key)),
          color_(Pixels{} + static_cast<Pixel>(settings.color)) {
        for (int group = 0; group < Format::groups; ++group) bright_[group] = Format::Splat(settings.bright, group);

        // By the parameter and alpha in one multiplication, or else by alpha alone.
        const bool byParameter = moves || (adds && !is16Bit);
        // Either factor keeps the product within 16 bits. Alpha 128 times 256 gives 32768, a half;
        // with a parameter of 128 it gives 16384, a quarter.
        forEachAlpha_ = byParameter ? parameter_ : InAllLanes(256);
        // A weight of 1 would be 65536, more than a lane holds, so a mask stands for it.
        const bool whole = !byParameter || (adds && settings.parameter == 255);
        // 65536 / 255 with enough bits that the product is exact for every channel.
        const int part = whole ? 0 : adds ? settings.parameter * 65536 / 255 + 1 : settings.parameter << 8;
        // Adding with parameter 128 has a part of 32897, and a channel of 255 then gives 128.
        // Moving uses 32768 for the same parameter.
        opaque_ = {.part = InAllLanes(part), .whole = InAllLanes(whole ? -1 : 0), .isOpaque = SignedLanes{} - 1};
        // No alpha reaches 256, so without transparency even 255 is weighed, as 255 / 256: plain
        // copying of white onto black gives 254.
        opaqueAlpha_ = InAllLanes(settings.transparent ? 255 : 256);
    }

    void RunRow(uint8_t* destination, const uint8_t* source, const uint8_t* weights, int count) const {
        const size_t sourceBytes = settings_.solid ? 0 : sizeof(Source);  // from pixel to pixel
        if (count < pixelsAtOnce) {
            // Combine reads and writes whole registers, so a short row is worked on in padded
            // copies. Just `count` pixels go back, and those behind the row aren't touched.
            uint8_t pixels[sizeof(Pixels)] = {}, from[pixelsAtOnce * sizeof(Source)] = {}, by[pixelsAtOnce] = {};
            std::memcpy(pixels, destination, count * sizeof(Pixel));
            std::memcpy(from, source, count * sizeof(Source));
            if (weights) std::memcpy(by, weights, count);
            Combine(pixels, pixels, from, weights ? by : nullptr);
            std::memcpy(destination, pixels, count * sizeof(Pixel));
            return;
        }
        // The last vector of pixels may overlap the one before it, so it is computed from the destination as it was
        // before.
        const int last = count - pixelsAtOnce;
        // With 10 pixels and 8 at once, `last` is 2: pixels 0 to 7 are drawn, then 2 to 9. Without
        // this copy, pixels 2 to 7 would be blended twice.
        const auto belowLast = Load<Pixels>(destination + last * sizeof(Pixel));
        for (int i = 0; i < last; i += pixelsAtOnce) {
            uint8_t* const pixels = destination + i * sizeof(Pixel);
            Combine(pixels, pixels, source + i * sourceBytes, weights ? weights + i : nullptr);
        }
        Combine(destination + last * sizeof(Pixel), &belowLast, source + last * sourceBytes,
                weights ? weights + last : nullptr);
    }

    // `belowIt` is apart from `destination` because the last vector of a row must see the pixels
    // from before the loop.
    void Combine(uint8_t* destination, const void* belowIt, const uint8_t* source, const uint8_t* weights) const {
        const bool drawsEmpty = multiplies && settings_.drawsEmpty;
        Pixels color, alpha{};
        bool allOpaque = !withAlpha;
        if constexpr (withAlpha) {
            color = Format::FetchWithAlpha(source, alpha);
            if (settings_.transparent) {
                if (HasNone((Lanes)alpha, Format::AlphaMask()) && !drawsEmpty) return;
                allOpaque = HasAll((Lanes)alpha, Format::AlphaMask());
            }
        } else {
            color = Load<Pixels>(source);
        }
        const auto below = Load<Pixels>(belowIt);

        Pixels result = color;
        if (!asItStands_ || !allOpaque) {
            const Weight weight = WeightOf(alpha, weights);
            Lanes channels[Format::groups];
            for (int group = 0; group < Format::groups; ++group) {
                const Lanes from = Format::Channels(modified ? color ^ inverted_ : color, group);
                channels[group] =
                    CombineChannels(group, Format::Channels(below, group), from, weight, modified && weights);
            }
            result = Format::Pack(channels);
            // Adding and subtracting bring in the pixel below later, so the fourth byte is put
            // back for the other operations alone.
            if constexpr (!adds) result = Format::KeepAlpha(result, below);
            // WeightOf leaves the weight of opaque pixels inexact when asItStands_ is set, so
            // their result is replaced with the source's own pixels.
            if (withAlpha && asItStands_) result = Select(weight.isOpaque, color, result);
        }
        if constexpr (operation == SpanOperation::Add) result = Format::Add(below, result);
        if constexpr (operation == SpanOperation::Subtract) result = Format::Subtract(below, result);
        if constexpr (withAlpha) {
            // An operation that interpolates by alpha leaves pixels of alpha 0 unchanged anyway.
            const bool leavesEmpty = (adds || multiplies) && !drawsEmpty;
            // A weight of 0 would turn empty pixels black when multiplying, and subtracting 0
            // still changes the lowest bits, so the destination is put back.
            if (leavesEmpty && settings_.transparent && !allOpaque) {
                result = Select(Format::AlphaOfEachChannel(alpha) == 0, below, result);
            }
        } else if (settings_.transparent) {
            // The key is compared with the source as it was read, before inversion and brightness,
            // and with the whole pixel, including the fourth byte of a 32-bit one.
            result = Select((SignedLanes)(color == key_), below, result);
        }
        std::memcpy(destination, &result, sizeof result);
    }

    // What the channels of each pixel are scaled by.
    struct Weight {
        Lanes part;   // in 65536ths
        Lanes whole;  // all bits set, with a `part` of 0, for a weight of exactly 1
        SignedLanes isOpaque;

        Lanes ByOpacity(Lanes opaque, Lanes others) const {
            return withAlpha ? Select(isOpaque, opaque, others) : opaque;
        }
        // Both round down. `way`, a difference of two channels, may be negative.
        Lanes Of(Lanes value) const {
            // A value of 200 with a part of 32768 gives 100. For a weight of 1 the part is 0, and
            // the mask adds the value itself.
            const Lanes share = MultiplyHigh(value, part);
            return canBeWhole ? share + (value & whole) : share;
        }
        Lanes OfWay(Lanes way) const {
            // The signed multiplication reads a part of 32768 or more as negative, 65536 too low; `low` corrects that.
            const auto low = (Lanes)((SignedLanes)part >> 15);
            // A way of -100 with a part of 49152, read as -16384, gives 25. Adding the way makes
            // it -75, which is three quarters.
            return MultiplyHighSigned(way, part) + (way & (canBeWhole ? low | whole : low));
        }
    };

    Weight WeightOf(Pixels alphaBits, const uint8_t* weights) const {
        Weight weight = opaque_;
        Lanes alpha{};
        if constexpr (withAlpha) {
            alpha = Format::AlphaOfEachChannel(alphaBits);
            weight.isOpaque = alpha == opaqueAlpha_;
        }
        if (modified && weights) {
            const auto bytes = Load<typename Format::Bytes>(weights);
            const Lanes byImage = Format::ForEachChannel(__builtin_convertvector(bytes, Pixels));
            // The image's value takes the parameter's place, as one part has room for two factors
            // of 8 bits; CombineChannels brings the parameter in later. An opaque pixel gets value
            // / 256, so even a value of 255 stays below 1.
            weight.part = weight.ByOpacity(byImage << 8, byImage * alpha);
            weight.whole = Lanes{};
        } else if (withAlpha) {
            weight.part = alpha * forEachAlpha_;
            // Alpha 255 times the factor would fall short of the opaque part. With asItStands_
            // this can be left out, since Combine replaces those pixels.
            if (!asItStands_) weight.part = Select(weight.isOpaque, opaque_.part, weight.part);
            weight.whole = (Lanes)weight.isOpaque & opaque_.whole;
        }
        return weight;
    }

    Lanes Brighten(Lanes value, int group) const {
        return modified && settings_.brightened ? DivideBy255(value * bright_[group]) : value;
    }

    // `weighted`: the weight doesn't hold the parameter.
    Lanes CombineChannels(int group, Lanes below, Lanes from, const Weight& weight, bool weighted) const {
        const int width = Format::widths[group];
        if constexpr (adds && is16Bit) {
            // Both steps round down, so their order shows in the result and has to stay as it is.
            from = weighted ? weight.Of(Brighten(from, group)) : Brighten(weight.Of(from), group);
            return DivideBy255(from * parameter_);
        }
        from = Brighten(from, group);
        // In the weighted case two shifts, by 16 bits and by 8, divide by 2^24. This is just the
        // amount; Combine adds it to the destination or takes it away.
        if constexpr (adds) return weighted ? weight.Of(from * parameter_) >> 8 : weight.Of(from);
        // The shift divides by 256, 64 or 32, not by the largest channel value, so white times
        // white gets slightly darker: 255 * 255 >> 8 is 254.
        if constexpr (multiplies) return weight.Of(from * below) >> width;
        // A negative difference wraps around in unsigned lanes, and OfWay reads it as signed
        // again.
        if constexpr (operation == SpanOperation::Copy) return below + weight.OfWay(from - below);

        Lanes target = from;
        if constexpr (operation == SpanOperation::MoveToProduct) target = from * below >> width;
        if (weighted) return MoveBy24Bits(below, target, parameter_, weight.part);
        Lanes moved = below + weight.OfWay(target - below);
        if constexpr (operation == SpanOperation::MoveToProduct && is16Bit) {
            // Green keeps five more bits of the product here.
            if (group == 1 && !settings_.brightened) {
                // With from 18, below 63 and a part of 49056, the way is 567 - 2016 = -1449.
                // Weighed it is -1085, shifted -34, and green becomes 29; the product cut to 17
                // beforehand would give 28.
                const Lanes way = (from * below >> 1) - (below << 5);
                moved = below + (Lanes)((SignedLanes)weight.OfWay(way) >> 5);
            }
        }
        // Opaque 16-bit pixels move by 255ths, so they reach the target at parameter 255. The
        // others have alpha in their part and use `moved`.
        return is16Bit ? weight.ByOpacity(MoveBy255ths(below, target, parameter_), moved) : moved;
    }

    const SpanSettings settings_;
    const bool asItStands_;  // the operation takes the colours of opaque pixels without a change
    Lanes parameter_;
    Pixels inverted_, key_, color_;
    Lanes bright_[Format::groups];
    Lanes opaqueAlpha_;   // the alpha that counts as opaque, if any
    Lanes forEachAlpha_;  // times any other alpha gives the part
    Weight opaque_;
};

template <class Format, SpanOperation operation>
constexpr void FillSpanFunctions(SpanFunction (&functions)[spanOperationCount][2][2]) {
    // The indices are alpha first and `modified` second, the same order in which
    // SpanPainter::ChooseFunction looks a function up.
    auto& chosen = functions[static_cast<size_t>(operation)];
    chosen[false][false] = SpanLoop<Format, operation, false, false>::Run;
    chosen[false][true] = SpanLoop<Format, operation, false, true>::Run;
    chosen[true][false] = SpanLoop<Format, operation, true, false>::Run;
    chosen[true][true] = SpanLoop<Format, operation, true, true>::Run;
}
template <size_t... operation>
constexpr SpanFunctionSet MakeSpanFunctionSet(std::index_sequence<operation...>) {
    // Operations are made from indices by a cast, so SpanOperation must count from 0 without gaps
    // and agree with spanOperationCount.
    SpanFunctionSet set{};
    (FillSpanFunctions<Rgb16, static_cast<SpanOperation>(operation)>(set.rgb16), ...);
    (FillSpanFunctions<Rgb32, static_cast<SpanOperation>(operation)>(set.rgb32), ...);
    return set;
}
// This table brings all the loops into being: 6 operations, 2 formats and 4 variants make 48 for
// each kind of processor.
constexpr SpanFunctionSet spanFunctions = MakeSpanFunctionSet(std::make_index_sequence<spanOperationCount>());

}  // namespace
}  // namespace qz
