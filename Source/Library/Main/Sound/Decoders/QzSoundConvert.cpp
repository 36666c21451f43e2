/*
 * Picks a decoder for a sound and turns its pieces, whatever their size, into one continuous run
 * of bytes. Reading and skipping both go through TakeDecodedSound, which steps the decoder only
 * when the last piece is used up and keeps `position` at the first byte not yet taken.
 */
#include "QzSoundConvert.h"

#include <algorithm>

#include "QzStereoFold.h"

namespace qz {

namespace {

// No real sound is longer, and the sum of three such lengths can still be turned into milliseconds.
constexpr int64_t maxPcmSize = int64_t{1} << 48;

// Passes over samples up to this byte, or to the end.
void SkipTo(SoundConvert& convert, int64_t position) {
    while (convert.position < position && !convert.atEnd) TakeDecodedSound(convert, position - convert.position);
}

}  // namespace

std::optional<SoundConvert> OpenSoundDecoder(DataStream& source, const SoundDecoderOptions& options) {
    for (const SoundDecoderMethod& method : soundDecoderMethods) {
        if (options.skippedMethods & method.bit) continue;
        // A decoder that refused the file may have moved the source.
        source.Seek(0, SeekOrigin::Start);
        auto decoder = method.open(source, options);
        if (!decoder) continue;
        if (options.foldsToStereo) decoder = FoldToStereo(std::move(decoder));
        // Asked after the fold, so that it describes the samples that the steps will deliver.
        const PcmFormat format = decoder->Format();
        if (format.IsPlayable()) return SoundConvert{.decoder = std::move(decoder), .format = format};
    }
    return std::nullopt;
}

std::span<const uint8_t> TakeDecodedSound(SoundConvert& convert, int64_t limit) {
    if (convert.atEnd || limit <= 0) return {};
    if (convert.piece.empty()) {
        const auto piece = convert.decoder->Step();
        convert.piece = piece.first(convert.format.WholeBlocks(std::ssize(piece)));
        convert.atEnd = convert.piece.empty();
    }
    const auto taken = convert.piece.first(std::min(limit, std::ssize(convert.piece)));
    convert.piece = convert.piece.subspan(taken.size());
    convert.position += std::ssize(taken);
    return taken;
}

int64_t ReadDecodedSound(SoundConvert& convert, std::span<uint8_t> destination) {
    int64_t written = 0;
    while (written < std::ssize(destination) && !convert.atEnd) {
        const auto piece = TakeDecodedSound(convert, std::ssize(destination) - written);
        std::ranges::copy(piece, destination.begin() + written);
        written += std::ssize(piece);
    }
    return written;
}

void SeekSoundDecoder(SoundConvert& convert, int64_t sample) {
    const int blockAlign = convert.format.BlockAlign();
    const int64_t position = sample * blockAlign;
    // With 4 bytes a frame, position 4000 and 800 bytes left, samples 1000 to 1200 are reached
    // without moving the decoder.
    const bool isInPiece = position >= convert.position && position <= convert.position + std::ssize(convert.piece);
    if (!isInPiece) {
        convert.piece = {};
        // The decoder may land early, and SkipTo decodes the rest away: Opus asked for sample
        // 48000 aims at 36000, so 12000 frames are dropped.
        convert.position = convert.decoder->Seek(sample) * blockAlign;
        convert.atEnd = false;
    }
    SkipTo(convert, position);
}

int64_t GetSoundDecoderPcmSize(const SoundConvert& convert) {
    return convert.format.WholeBlocks(std::clamp<int64_t>(convert.decoder->PcmSize(), 0, maxPcmSize));
}

std::shared_ptr<WaveDataBlock> DecodeWholeSound(SoundConvert& convert) {
    auto samples = AllocWaveDataBlock(GetSoundDecoderPcmSize(convert));
    if (!samples) return nullptr;
    SeekSoundDecoder(convert, 0);
    // The block was allocated for the size that the decoder announced, which may be an upper
    // bound; this sets what was really read.
    samples->size = ReadDecodedSound(convert, samples->Bytes());
    return samples;
}

}  // namespace qz
