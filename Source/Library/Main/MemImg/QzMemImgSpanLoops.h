// The loops behind QzMemImgSpanFunctions.h. Two source files include this one, each for its kind of processor, and so
// every function here exists twice. Channels are worked on in lanes of 16 bits, as many at once as a register holds.
#pragma once

#include <immintrin.h>

#include <cstring>
#include <type_traits>
#include <utility>

#include "QzMemImgSpanFunctions.h"

namespace qz {
namespace {

#ifdef SPAN_ROWS_FOR_AVX2
constexpr size_t vectorBytes = 32;
#else
constexpr size_t vectorBytes = 16;
#endif
typedef uint32_t Words __attribute__((vector_size(vectorBytes)));
typedef int32_t SignedWords __attribute__((vector_size(vectorBytes)));
typedef uint16_t Lanes __attribute__((vector_size(vectorBytes)));
typedef int16_t SignedLanes __attribute__((vector_size(vectorBytes)));

// The upper 16 bits of the products.
#ifdef SPAN_ROWS_FOR_AVX2
inline Lanes MultiplyHigh(Lanes a, Lanes b) { return (Lanes)_mm256_mulhi_epu16((__m256i)a, (__m256i)b); }
inline Lanes MultiplyHighSigned(Lanes a, Lanes b) { return (Lanes)_mm256_mulhi_epi16((__m256i)a, (__m256i)b); }
template <class Vector>
bool AllBitsSet(Vector mask) {
    return _mm256_movemask_epi8((__m256i)mask) == -1;
}
#else
inline Lanes MultiplyHigh(Lanes a, Lanes b) { return (Lanes)_mm_mulhi_epu16((__m128i)a, (__m128i)b); }
inline Lanes MultiplyHighSigned(Lanes a, Lanes b) { return (Lanes)_mm_mulhi_epi16((__m128i)a, (__m128i)b); }
template <class Vector>
bool AllBitsSet(Vector mask) {
    return _mm_movemask_epi8((__m128i)mask) == 0xFFFF;
}
#endif

template <class Vector>
Vector Load(const void* from) {
    Vector vector;
    std::memcpy(&vector, from, sizeof vector);
    return vector;
}

inline Lanes DivideBy255(Lanes x) { return (x + 1 + (x >> 8)) >> 8; }

// A share of up to 65536 parts of 65536, the whole.
struct Weight {
    Lanes part;
    Lanes whole;  // all bits, and a part of 0, for the whole
};

// Both round down. The way may be negative.
inline Lanes Weigh(Lanes value, const Weight& weight) {
    return MultiplyHigh(value, weight.part) + (value & weight.whole);
}
inline Lanes WeighWay(Lanes way, const Weight& weight) {
    // The multiplication takes parts from 32768 on for negative ones, 65536 too low.
    const Lanes added = weight.whole | (Lanes)((SignedLanes)weight.part >> 15);
    return MultiplyHighSigned(way, weight.part) + (way & added);
}

// below + (target - below) * parameter * part / 2^24, rounded down.
inline Lanes MoveBy24Bits(Lanes below, Lanes target, Lanes parameter, Lanes part) {
    const auto falls = target < below;
    const Lanes way = (falls ? below - target : target - below) * parameter;
    const Lanes high = MultiplyHigh(way, part);
    const auto rounded = ((high & 255) | way * part) != 0;
    return falls ? below - (high >> 8) + (Lanes)rounded : below + (high >> 8);
}

// below + (target - below) * parameter / 255, rounded toward below.
inline Lanes MoveBy255ths(Lanes below, Lanes target, Lanes parameter) {
    const auto falls = target < below;
    const Lanes way = DivideBy255((falls ? below - target : target - below) * parameter);
    return falls ? below - way : below + way;
}

struct Rgb32 {
    using Pixel = uint32_t;
    using Pixels = Words;
    using SignedPixels = SignedWords;
    typedef uint8_t Bytes __attribute__((vector_size(vectorBytes / sizeof(Pixel))));
    static constexpr int groups = 2;  // blue and red, green and alpha
    static constexpr int widths[groups] = {8, 8};

    static Pixels FetchWithAlpha(const void* source, Pixels& alpha) {
        const auto color = Load<Words>(source);
        alpha = color >> 24;
        return color;
    }
    static Lanes Channels(Words pixels, int group) { return (Lanes)((group ? pixels >> 8 : pixels) & 0x00FF00FF); }
    static Words Pack(const Lanes (&channels)[groups]) { return (Words)channels[0] | (Words)channels[1] << 8; }
    static Words KeepAlpha(Words pixels, Words below) { return (pixels & 0x00FFFFFF) | (below & 0xFF000000); }
    static Lanes ForEachChannel(Words values) { return (Lanes)(values | values << 16); }
    static Lanes Splat(const uint8_t (&channels)[3], int group) {
        return (Lanes)(Words{} + (group ? channels[1] : channels[0] | channels[2] << 16));
    }

    // These two take the lowest bits of green and red, and the fourth byte, for carries.
    static Words Add(Words a, Words b) {
        const Words sum = (a & 0x00FEFEFF) + (b & 0x00FEFEFF);
        const Words carries = sum & 0x01010100;
        return (carries - (carries >> 8)) | sum | ((a | b) & 0x00010100);
    }
    static Words Subtract(Words a, Words b) {
        const Words difference = (a | 0x01010100) - (b & 0xFEFEFEFF);
        const Words kept = difference & 0x01010100;
        return (kept - (kept >> 8)) & difference;
    }
};

struct Rgb16 {
    using Pixel = uint16_t;
    using Pixels = Lanes;
    using SignedPixels = SignedLanes;
    typedef uint8_t Bytes __attribute__((vector_size(vectorBytes / sizeof(Pixel))));
    static constexpr int groups = 3;  // blue, green, red
    static constexpr int widths[groups] = {5, 6, 5};

    static Pixels FetchWithAlpha(const void* source, Pixels& alpha) {
        const auto first = Load<Lanes>(source);
        const auto second = Load<Lanes>(static_cast<const uint8_t*>(source) + vectorBytes);
        constexpr auto lanes = std::make_index_sequence<sizeof(Lanes) / sizeof(Pixel)>();
        alpha = EveryOther<1>(first, second, lanes) & 255;
        return EveryOther<0>(first, second, lanes);
    }
    static Lanes Channels(Lanes pixels, int group) {
        return group == 0 ? pixels & 31 : group == 1 ? pixels >> 5 & 63 : pixels >> 11;
    }
    static Lanes Pack(const Lanes (&channels)[groups]) { return channels[0] | channels[1] << 5 | channels[2] << 11; }
    static Lanes KeepAlpha(Lanes pixels, Lanes) { return pixels; }
    static Lanes ForEachChannel(Lanes values) { return values; }
    static Lanes Splat(const uint8_t (&channels)[3], int group) { return Lanes{} + channels[group]; }

    static Lanes Add(Lanes a, Lanes b) {
        const Lanes sum = (a & 0xF7DF) + (b & 0xF7DF);
        const Lanes carries = sum & 0x0820;
        const Lanes fullRed = (Lanes)(sum < (a & 0xF7DF)) & 0xF800;
        return (carries - (carries >> 5)) | fullRed | sum | ((a | b) & 0x0820);
    }
    static Lanes Subtract(Lanes a, Lanes b) {
        const Lanes difference = (a | 0x0820) - (b & 0xF7DF);
        const Lanes kept = difference & 0x0820;
        const Lanes keptRed = (Lanes)((a | 0x0820) >= (b & 0xF7DF)) & 0xF800;
        return ((kept - (kept >> 5)) | keptRed) & difference;
    }

private:
    template <size_t offset, size_t... lane>
    static Lanes EveryOther(Lanes first, Lanes second, std::index_sequence<lane...>) {
        return __builtin_shufflevector(first, second, (2 * lane + offset)...);
    }
};

// `modified`: with brightness, inversion or weights. Without, there is nothing to ask about them.
template <class Format, SpanOperation operation, bool withAlpha, bool modified>
class SpanLoop {
public:
    static void Run(const SpanSettings& settings, const SpanRows& rows) {
        SpanLoop loop(settings);
        for (int row = 0; row < rows.height; ++row) {
            loop.RunRow(rows.destination + row * rows.destinationPitch, rows.source + row * rows.sourcePitch,
                        modified && rows.weights ? rows.weights + row * rows.weightPitch : nullptr, rows.width);
        }
    }

private:
    using Pixel = typename Format::Pixel;
    using Pixels = typename Format::Pixels;
    using SignedPixels = typename Format::SignedPixels;
    using Source = std::conditional_t<withAlpha, uint32_t, Pixel>;
    static constexpr int pixelsAtOnce = sizeof(Pixels) / sizeof(Pixel);
    static constexpr bool is16Bit = sizeof(Pixel) == 2;
    static constexpr bool adds = operation == SpanOperation::Add || operation == SpanOperation::Subtract;
    static constexpr bool moves = operation == SpanOperation::Move || operation == SpanOperation::MoveToProduct;

    explicit SpanLoop(const SpanSettings& settings)
        : settings_(settings),
          asItStands_(!modified && (operation == SpanOperation::Copy || (adds && settings.parameter == 255))),
          parameter_(Lanes{} + settings.parameter),
          inverted_(Pixels{} + static_cast<Pixel>(settings.inverted)) {
        for (int group = 0; group < Format::groups; ++group) bright_[group] = Format::Splat(settings.bright, group);

        // By the parameter and alpha in one multiplication, or else by alpha alone.
        const bool byParameter = moves || (adds && !is16Bit);
        forEachAlpha_ = byParameter ? parameter_ : Lanes{} + 256;
        const bool whole = !byParameter || (adds && settings.parameter == 255);
        // 65536 / 255 with enough bits that the product is exact for every channel.
        const int part = whole ? 0 : adds ? settings.parameter * 65536 / 255 + 1 : settings.parameter << 8;
        opaque_ = {Lanes{} + static_cast<uint16_t>(part), Lanes{} - static_cast<uint16_t>(whole)};
        weight_ = opaque_;
    }

    void RunRow(uint8_t* destination, const uint8_t* source, const uint8_t* weights, int count) {
        if constexpr (operation == SpanOperation::Copy && !withAlpha && !modified) {
            if (!settings_.keyed && !settings_.solid) {
                std::memcpy(destination, source, count * sizeof(Pixel));
                return;
            }
        }
        const size_t sourceStep = settings_.solid ? 0 : pixelsAtOnce * sizeof(Source);
        for (; count >= pixelsAtOnce; count -= pixelsAtOnce) {
            Combine(destination, source, weights);
            destination += sizeof(Pixels);
            source += sourceStep;
            if (weights) weights += pixelsAtOnce;
        }
        if (count == 0) return;

        uint8_t lastPixels[sizeof(Pixels)] = {};
        uint8_t lastSource[pixelsAtOnce * sizeof(Source)] = {};
        uint8_t lastWeights[pixelsAtOnce] = {};
        std::memcpy(lastPixels, destination, count * sizeof(Pixel));
        std::memcpy(lastSource, source, count * sizeof(Source));
        if (weights) std::memcpy(lastWeights, weights, count);
        Combine(lastPixels, lastSource, weights ? lastWeights : nullptr);
        std::memcpy(destination, lastPixels, count * sizeof(Pixel));
    }

    void Combine(uint8_t* destination, const uint8_t* source, const uint8_t* weights) {
        const auto below = Load<Pixels>(destination);
        SignedPixels leftAlone{};
        Pixels color;
        bool allOpaque = true;
        if constexpr (withAlpha) {
            Pixels alpha;
            color = Format::FetchWithAlpha(source, alpha);
            leftAlone = (SignedPixels)alpha < settings_.skippedBelow;
            if (AllBitsSet(leftAlone)) return;
            isOpaque_ = (SignedPixels)alpha > settings_.opaqueAbove;
            allOpaque = AllBitsSet(isOpaque_);
            alpha_ = Format::ForEachChannel(alpha);
        } else {
            color = Load<Pixels>(source);
            if (settings_.keyed) leftAlone = color == static_cast<Pixel>(settings_.key);
        }

        Pixels result = color;
        if (!asItStands_ || !allOpaque) {
            TakeWeight(weights);
            Lanes channels[Format::groups];
            for (int group = 0; group < Format::groups; ++group) {
                const Lanes from = Format::Channels(modified ? color ^ inverted_ : color, group);
                channels[group] = CombineChannels(group, Format::Channels(below, group), from, modified && weights);
            }
            result = Format::Pack(channels);
            if constexpr (!adds) result = Format::KeepAlpha(result, below);
            if (withAlpha && asItStands_) result = isOpaque_ ? color : result;
        }
        if constexpr (operation == SpanOperation::Add) result = Format::Add(below, result);
        if constexpr (operation == SpanOperation::Subtract) result = Format::Subtract(below, result);
        // What moves by its alpha stays where it is at 0.
        const bool staysByItself = withAlpha && (moves || operation == SpanOperation::Copy);
        if (!staysByItself && (withAlpha || settings_.keyed)) result = leftAlone ? below : result;
        std::memcpy(destination, &result, sizeof result);
    }

    void TakeWeight(const uint8_t* weights) {
        if (weights) {
            const auto bytes = Load<typename Format::Bytes>(weights);
            const Lanes weight = Format::ForEachChannel(__builtin_convertvector(bytes, Pixels));
            weight_ = {ByOpacity(weight << 8, weight * alpha_), Lanes{}};
        } else if (withAlpha && asItStands_) {
            weight_ = {alpha_ * forEachAlpha_, Lanes{}};
        } else if (withAlpha) {
            weight_ = {ByOpacity(opaque_.part, alpha_ * forEachAlpha_), (Lanes)isOpaque_ & opaque_.whole};
        }
    }

    Lanes ByOpacity(Lanes opaque, Lanes others) const {
        if constexpr (withAlpha) return (SignedLanes)isOpaque_ ? opaque : others;
        return opaque;
    }

    Lanes Brighten(Lanes value, int group) const {
        return modified && settings_.brightened ? DivideBy255(value * bright_[group]) : value;
    }

    // `weighted`: the weight doesn't hold the parameter.
    Lanes CombineChannels(int group, Lanes below, Lanes from, bool weighted) const {
        const int width = Format::widths[group];
        if constexpr (adds && is16Bit) {
            from = weighted ? Weigh(Brighten(from, group), weight_) : Brighten(Weigh(from, weight_), group);
            return DivideBy255(from * parameter_);
        }
        from = Brighten(from, group);
        if constexpr (adds) return weighted ? Weigh(from * parameter_, weight_) >> 8 : Weigh(from, weight_);
        if constexpr (operation == SpanOperation::Multiply) return Weigh(from * below, weight_) >> width;
        if constexpr (operation == SpanOperation::Copy) return below + WeighWay(from - below, weight_);

        Lanes target = from;
        if constexpr (operation == SpanOperation::MoveToProduct) target = from * below >> width;
        if (weighted) return MoveBy24Bits(below, target, parameter_, weight_.part);
        Lanes moved = below + WeighWay(target - below, weight_);
        if constexpr (operation == SpanOperation::MoveToProduct && is16Bit) {
            // Green keeps five more bits of the product here.
            if (group == 1 && !settings_.brightened) {
                const Lanes way = (from * below >> 1) - (below << 5);
                moved = below + (Lanes)((SignedLanes)WeighWay(way, weight_) >> 5);
            }
        }
        return is16Bit ? ByOpacity(MoveBy255ths(below, target, parameter_), moved) : moved;
    }

    const SpanSettings settings_;
    const bool asItStands_;  // the operation takes the colours of opaque pixels without a change
    Lanes parameter_;
    Pixels inverted_;
    Lanes bright_[Format::groups];
    Lanes forEachAlpha_;  // times the alpha gives the part
    Weight opaque_;
    // Of the pixels in hand:
    SignedPixels isOpaque_;
    Lanes alpha_;
    Weight weight_;
};

template <class Format, SpanOperation operation>
constexpr void FillSpanFunctions(SpanFunction (&functions)[spanOperationCount][2][2]) {
    auto& chosen = functions[static_cast<size_t>(operation)];
    chosen[false][false] = SpanLoop<Format, operation, false, false>::Run;
    chosen[false][true] = SpanLoop<Format, operation, false, true>::Run;
    chosen[true][false] = SpanLoop<Format, operation, true, false>::Run;
    chosen[true][true] = SpanLoop<Format, operation, true, true>::Run;
}
template <size_t... operation>
constexpr SpanFunctionSet MakeSpanFunctionSet(std::index_sequence<operation...>) {
    SpanFunctionSet set{};
    (FillSpanFunctions<Rgb16, static_cast<SpanOperation>(operation)>(set.rgb16), ...);
    (FillSpanFunctions<Rgb32, static_cast<SpanOperation>(operation)>(set.rgb32), ...);
    return set;
}
constexpr SpanFunctionSet spanFunctions = MakeSpanFunctionSet(std::make_index_sequence<spanOperationCount>());

}  // namespace
}  // namespace qz
