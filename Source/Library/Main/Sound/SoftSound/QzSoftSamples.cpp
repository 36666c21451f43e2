/*
 * Makes, decodes, converts, copies and resamples blocks of samples in memory. Each operation
 * checks that its two sides go together before it writes, so a refusal leaves the destination as
 * it was. Resampling works on floats: integers pass through float copies and come back limited to
 * their range. Copying a SoftSamples shares its block and doesn't copy the samples.
 */
#include "QzSoftSamples.h"

#include <algorithm>
#include <cmath>

#include "QzByteReader.h"
#include "QzLog.h"
#include "QzSoftSoundRows.h"
#include "QzSoundConvert.h"

namespace qz {

namespace {

// Bytes rest at 127 here, so 255 becomes 1 and 0 becomes -127/128.
constexpr float byteScale = 128, byteMiddle = 127, wordScale = 32768;

bool HaveSameShape(const SoftSamples& a, const SoftSamples& b) {
    return a.Length() == b.Length() && a.format.pcm.channels == b.format.pcm.channels;
}

bool AreConvertible(const SoftSamples& integers, const SoftSamples& floats) {
    return !integers.format.isFloat && floats.format.isFloat && HaveSameShape(integers, floats) &&
           floats.format.pcm.channels <= 2;
}

// What is no number is silence.
float Limit(float value, float silence, float lowest, float highest) {
    // The test is needed because clamp would pass a NaN on, and casting that to an integer is
    // undefined.
    return std::isnan(value) ? silence : std::clamp(value, lowest, highest);
}

}  // namespace

std::optional<SoftSamples> AllocSoftSamples(const SoftFormat& format, int64_t length) {
    // The length is limited before it is multiplied, so the byte count can't overflow. A length of
    // 0 passes.
    if (!format.pcm.IsPlayable() || length < 0 || length > INT32_MAX) return std::nullopt;
    auto block = AllocWaveDataBlock(length * format.pcm.BlockAlign());
    return block ? std::optional(SoftSamples{format, std::move(block)}) : std::nullopt;
}

std::optional<SoftSamples> DecodeSoftSamples(DataStream& source, const SoundDecoderOptions& options) {
    auto convert = OpenSoundDecoder(source, options);
    auto block = convert ? DecodeWholeSound(*convert) : nullptr;
    if (block) return SoftSamples{{convert->format}, std::move(block)};
    AddLogTextUtf16(convert ? u"ソフトサウンド用の音声ファイルを格納するメモリ領域の確保に失敗しました"
                            : u"ソフトサウンド用の音声ファイルのＰＣＭへの変換に失敗しました");
    return std::nullopt;
}

int ConvertIntToFloat(const SoftSamples& source, SoftSamples& destination) {
    if (!AreConvertible(source, destination)) return -1;
    const int sampleSize = source.format.pcm.bits / 8;
    const uint8_t* bytes = source.block->data.get();
    for (float& sample : destination.As<float>()) {
        // The low byte comes first: of 24 bits, the two bytes from offset 1 count.
        sample = sampleSize == 1 ? (*bytes - byteMiddle) / byteScale
                                 : LoadNumber<int16_t>(bytes + sampleSize - 2) / wordScale;
        bytes += sampleSize;
    }
    return 0;
}

int ConvertFloatToInt(const SoftSamples& source, SoftSamples& destination) {
    if (!AreConvertible(destination, source)) return -1;
    const int sampleSize = destination.format.pcm.bits / 8;
    uint8_t* bytes = destination.block->data.get();
    for (const float sample : source.As<float>()) {
        if (sampleSize == 1) {
            *bytes++ = static_cast<uint8_t>(Limit(sample * byteScale + byteMiddle, byteMiddle, 0, UINT8_MAX));
            continue;
        }
        // A sample of 1 would give 32768 and is held at 32767. The bytes below the upper 16 bits
        // become zeros.
        const auto word = static_cast<int16_t>(Limit(sample * wordScale, 0, INT16_MIN, INT16_MAX));
        bytes = std::fill_n(bytes, sampleSize - 2, 0);
        *bytes++ = static_cast<uint8_t>(word);
        *bytes++ = static_cast<uint8_t>(word >> 8);
    }
    return 0;
}

int CopySamples(const SoftSamples& source, SoftSamples& destination) {
    const bool isSameKind =
        source.format.isFloat == destination.format.isFloat && source.format.pcm.bits == destination.format.pcm.bits;
    if (!isSameKind || !HaveSameShape(source, destination)) return -1;
    // Two sides that share a block have nothing to copy, and copy mustn't write into the range
    // that it reads.
    if (source.block != destination.block) std::ranges::copy(source.block->Bytes(), destination.block->data.get());
    return 0;
}

int Resample(const SoftSamples& source, SoftSamples& destination) {
    const auto [channels, rate, bits] = source.format.pcm;
    // Equal lengths are refused, not copied, so a caller has to sort out that case first.
    if (source.format != destination.format || source.Length() == destination.Length() || channels > 2) return -1;
    if (source.format.isFloat) {
        ResampleFloats(source.As<float>(), destination.As<float>(), channels);
        return 0;
    }
    // Both float copies are made first, so running out of memory leaves the destination alone. The
    // inner call then takes the branch above.
    auto from = AllocSoftSamples(SoftFormat::Floats(channels, rate), source.Length());
    auto to = AllocSoftSamples(SoftFormat::Floats(channels, rate), destination.Length());
    if (!from || !to) return -1;
    ConvertIntToFloat(source, *from);
    Resample(*from, *to);
    return ConvertFloatToInt(*to, destination);
}

}  // namespace qz
