/*
 * Turns compressed WAVE and MP3 data into PCM with the system's audio compression manager, whose
 * functions are looked up at run time and shared in `acm`. `LoadAcmFunctions` has to succeed
 * first, as the openers return null without it. An opener gathers a format block and the data, for
 * MP3 with a table of frames, and hands them to an `AcmDecoder`. That asks the manager for a
 * fitting PCM format, converts a slice or more in each `Step`, and in `Seek` reuses a running
 * conversion where it can or begins another.
 */
#include "QzAcmDecoder.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "QzMp3Frames.h"
#include "QzWaveChunks.h"
#include "QzWaveFormatWin.h"
#include "modules.h"
#include "msacm.h"

namespace qz {

using namespace win;

namespace {

// Either complete or empty: a failed load resets it. That is why a check of `module` is enough
// before the other pointers are called.
struct AcmFunctions {
    HMODULE module = nullptr;
    decltype(&acmFormatSuggest) formatSuggest = nullptr;
    decltype(&acmStreamOpen) streamOpen = nullptr;
    decltype(&acmStreamClose) streamClose = nullptr;
    decltype(&acmMetrics) metrics = nullptr;
    decltype(&acmStreamPrepareHeader) prepareHeader = nullptr;
    decltype(&acmStreamConvert) convert = nullptr;
    decltype(&acmStreamUnprepareHeader) unprepareHeader = nullptr;
    decltype(&acmStreamSize) streamSize = nullptr;
};
AcmFunctions acm;

template <class Function>
bool FindAcmFunction(const char* name, Function& function) {
    function = reinterpret_cast<Function>(GetProcAddress(acm.module, name));
    return function != nullptr;
}

struct CompressedSound {
    std::vector<uint8_t> formatBlock;  // a WAVEFORMATEX and what its codec adds
    std::vector<uint8_t> data;
    std::optional<int64_t> samples;       // where they have been counted
    std::vector<FrameStart> frameStarts;  // empty for blocks of one size

    // Reads the block in place, so it must hold at least a whole `WAVEFORMATEX`; both functions
    // that build one see to that.
    const WAVEFORMATEX& Format() const { return *reinterpret_cast<const WAVEFORMATEX*>(formatBlock.data()); }
};

// A run through the compressed data. It can't go back or leap, only begin again somewhere else.
struct Conversion {
    struct Closer {
        // Closing goes through the function table, so each stream has to be gone before
        // `UnloadAcmFunctions` empties it.
        void operator()(HACMSTREAM open) const { acm.streamClose(open, 0); }
    };
    using Stream = std::unique_ptr<AcmStream, Closer>;

    Stream stream;                   // null when it couldn't be opened
    int64_t began = 0;               // the sample
    // Places in the whole sound, not counts since the conversion began: `Begin` sets them to its
    // entry point.
    int64_t used = 0, produced = 0;  // in bytes
};

// A seek begins a conversion a little before its goal. Beside the one that is heard, a second one works its way from
// there towards the loop target a slice a step, so that the jump back has next to nothing left to convert.
class AcmDecoder : public SoundDecoder {
public:
    explicit AcmDecoder(CompressedSound sound) : sound_(std::move(sound)) {}

    bool Open() {
        // Only the tag is fixed. The manager fills in the rate, channels and sample size that suit
        // the source.
        output_.wFormatTag = WAVE_FORMAT_PCM;
        if (acm.formatSuggest(nullptr, &sound_.Format(), &output_, sizeof output_, ACM_FORMATSUGGESTF_WFORMATTAG) !=
                0 ||
            !Format().IsPlayable()) {
            return false;
        }
        main_ = Begin({});
        ahead_ = Begin({});
        if (!main_.stream || !ahead_.stream) return false;
        // `MostBytesFrom` asks the stream of `main_`, so this can't come before the streams are
        // open. Counted samples give the size; without them it is the manager's own estimate for
        // all the data.
        pcmSize_ = sound_.samples ? *sound_.samples * output_.nBlockAlign : MostBytesFrom(std::ssize(sound_.data));
        // Large enough for the most that one slice can produce, even where that exceeds a second
        // of sound.
        piece_.resize(std::max(Format().BytesPerSecond(), MostBytesFrom(SliceSize())));
        return true;
    }

    PcmFormat Format() const override { return PcmFormatOf(output_); }
    int64_t PcmSize() const override { return pcmSize_; }
    std::optional<LoopArea> FileLoopArea() const override { return std::nullopt; }

    void SetLoopTarget(int64_t sample) override {
        loopTarget_ = sample;
        // A conversion already on its way to the new target is kept, so setting the same target
        // again loses no work.
        if (!LeadsTo(ahead_, sample)) ahead_ = Begin(EntryBefore(sample));
    }

    std::span<const uint8_t> Step() override {
        // Has to come first: both conversions write to the start of `piece_`, and the bytes
        // returned must be those of `main_`.
        LookAhead();
        // A codec may take in a slice and put out nothing yet, so the loop goes on until bytes
        // appear or the data ends. An empty span therefore means the end. The next step overwrites
        // the bytes.
        const int64_t before = main_.produced;
        while (main_.produced == before && ConvertSlice(main_, std::ssize(piece_))) continue;
        return std::span(piece_).first(main_.produced - before);
    }

    int64_t Seek(int64_t sample) override {
        // Tries the cheapest way first: stay with `main_`, then take over `ahead_` and start a new
        // one for the next loop, and only then begin afresh. The result is the sample where the
        // conversion stands, which may be before the one asked for, so the caller has the rest to
        // pass over.
        if (!LeadsTo(main_, sample)) {
            main_ = LeadsTo(ahead_, sample) ? std::exchange(ahead_, Begin(EntryBefore(loopTarget_)))
                                            : Begin(EntryBefore(sample));
        }
        return main_.produced / output_.nBlockAlign;
    }

private:
    // A block that is larger than the usual slice must still fit.
    int64_t SliceSize() const { return std::max<int64_t>(2048, sound_.Format().nBlockAlign); }

    // Where a conversion may begin and sound right by this sample. A frame of MP3 needs bytes of those before it.
    FrameStart EntryBefore(int64_t sample) const {
        constexpr int64_t runUpBytes = 4096;
        const std::vector<FrameStart>& starts = sound_.frameStarts;
        // Finds the last frame that starts at or before the sample, then goes back by the run-up
        // in bytes. With starts at 0, 1152, 2304 and 3456, sample 3000 lies in the frame at 2304;
        // if that begins at byte 834, the run-up reaches past the start and the first frame is the
        // entry. Stepping back by one relies on the table beginning at sample 0 and byte 0.
        if (!starts.empty()) {
            const auto holding =
                std::ranges::upper_bound(starts, std::max<int64_t>(sample, 0), {}, &FrameStart::sample) - 1;
            return *(std::ranges::upper_bound(starts, std::max<int64_t>(holding->offset - runUpBytes, 0), {},
                                              &FrameStart::offset) -
                     1);
        }
        const int64_t blockSize = sound_.Format().nBlockAlign;
        const int64_t blockSamples = MostBytesFrom(blockSize) / output_.nBlockAlign;
        // No answer from the manager leaves nothing to divide by, so the conversion begins at the
        // start of the data.
        if (blockSamples == 0) return {};
        // Blocks of one size need no table. With 1024 bytes and 2036 samples a block, sample 50000
        // lies in block 24, and the run-up is 4096 / 1024 = 4 blocks, so the entry is block 20:
        // byte 20480, sample 40720. The minimum holds a sample beyond the end to the data there
        // is.
        const int64_t holding = std::min(sample / blockSamples, std::ssize(sound_.data) / blockSize);
        const int64_t block = std::max<int64_t>(holding - runUpBytes / blockSize, 0);
        return {block * blockSize, block * blockSamples};
    }

    // The conversion began early enough for the sample, has yet to reach it, and is as near as a new one would be.
    bool LeadsTo(const Conversion& conversion, int64_t sample) const {
        // For sample 50000 with its entry at 40720, a conversion from 0 that stands at 45000 will
        // do. At 30000 a new one would be nearer, and at 60000 it has gone too far.
        const int64_t next = conversion.produced / output_.nBlockAlign;
        const int64_t entry = EntryBefore(sample).sample;
        return conversion.stream && conversion.began <= entry && entry <= next && next <= sample;
    }

    Conversion Begin(FrameStart entry) const {
        HACMSTREAM stream = nullptr;
        // The flag admits codecs that can't keep up with playback. On failure `stream` stays null,
        // and `ConvertSlice` treats such a conversion as ended.
        acm.streamOpen(&stream, nullptr, &sound_.Format(), &output_, nullptr, 0, 0, ACM_STREAMOPENF_NONREALTIME);
        return {.stream = Conversion::Stream(stream),
                .began = entry.sample,
                .used = entry.offset,
                .produced = entry.sample * output_.nBlockAlign};
    }

    int64_t MostBytesFrom(int64_t sourceSize) const {
        DWORD size = 0;
        const HACMSTREAM stream = main_.stream.get();
        return stream && acm.streamSize(stream, sourceSize, &size, ACM_STREAMSIZEF_SOURCE) == 0 ? size : 0;
    }

    void LookAhead() {
        constexpr int64_t closeEnough = 10240;
        // The remaining way also limits the output, so `ahead_` can't pass the target, which would
        // make it useless to `Seek`. With 15000 bytes to go it converts at most 15000; from 10240
        // down it rests.
        const int64_t way = loopTarget_ * output_.nBlockAlign - ahead_.produced;
        if (way > closeEnough) ConvertSlice(ahead_, std::min(way, std::ssize(piece_)));
    }

    // Converts a slice into the start of `piece_`. False when the conversion gets no further.
    bool ConvertSlice(Conversion& conversion, int64_t room) {
        ACMSTREAMHEADER header{
            .pbSrc = sound_.data.data() + conversion.used,
            .cbSrcLength = static_cast<DWORD>(std::min(SliceSize(), std::ssize(sound_.data) - conversion.used)),
            .pbDst = piece_.data(),
            .cbDstLength = static_cast<DWORD>(room),
        };
        const HACMSTREAM stream = conversion.stream.get();
        // A length of 0 means that all the data has been used.
        if (!stream || header.cbSrcLength == 0 || acm.prepareHeader(stream, &header, 0) != 0) return false;
        // The flag makes the manager take whole blocks only. What it leaves over isn't counted in
        // `used` and is offered again with the next slice.
        acm.convert(stream, &header, ACM_STREAMCONVERTF_BLOCKALIGN);
        acm.unprepareHeader(stream, &header, 0);
        conversion.used += header.cbSrcLengthUsed;
        conversion.produced += header.cbDstLengthUsed;
        // Without this a remainder shorter than a block would be offered for ever, and the loop in
        // `Step` wouldn't end.
        return header.cbSrcLengthUsed > 0;
    }

    const CompressedSound sound_;
    // Filled by `Open`. Most methods divide by its `nBlockAlign`, so a decoder whose `Open` failed
    // is never handed out.
    WAVEFORMATEX output_;
    int64_t pcmSize_ = 0;
    Conversion main_, ahead_;
    int64_t loopTarget_ = 0;  // a sample
    std::vector<uint8_t> piece_;
};

std::unique_ptr<SoundDecoder> OpenAcmDecoder(CompressedSound sound) {
    auto decoder = std::make_unique<AcmDecoder>(std::move(sound));
    return decoder->Open() ? std::move(decoder) : nullptr;
}

// The size that the format names for its codec's part is not believed beyond the chunk.
std::vector<uint8_t> ReadFormatBlock(DataStream& source, const Chunk& chunk) {
    // The older 16-byte format ends before `cbSize`. The block is padded with zeros to the full 18
    // bytes, so that field can be read and says 0.
    constexpr int64_t plainSize = sizeof(WAVEFORMATEX), sizeWithoutExtra = 16;
    auto block = ReadSoundSource(source, chunk.body, std::min(chunk.size, plainSize + UINT16_MAX));
    block.resize(std::max(std::ssize(block), plainSize));
    auto& format = *reinterpret_cast<WAVEFORMATEX*>(block.data());
    // A chunk of 50 bytes that names 100 extra ones is held to 50 - 18 = 32.
    format.cbSize = std::min<int64_t>(format.cbSize, std::ssize(block) - plainSize);
    if (chunk.size == sizeWithoutExtra && format.wFormatTag == WAVE_FORMAT_PCM && format.nChannels > 0) {
        // Derived from the block: 4 bytes for 2 channels give 16 bits.
        format.wBitsPerSample = format.nBlockAlign / format.nChannels * 8;
    }
    return block;
}

std::vector<uint8_t> MakeMp3FormatBlock(const Mp3Frame& first) {
    constexpr DWORD usualSize = 32;
    constexpr WORD codecDelay = 700;
    // A bit rate of 128 becomes 128 * 1000 / 8 = 16000 bytes a second. The block size of 1 tells
    // that frames differ in length, and it makes `SliceSize` fall back to its 2048 bytes.
    const MPEGLAYER3WAVEFORMAT format{
        .wfx = {.wFormatTag = WAVE_FORMAT_MPEGLAYER3,
                .nChannels = static_cast<WORD>(first.channels),
                .nSamplesPerSec = static_cast<DWORD>(first.rate),
                .nAvgBytesPerSec = static_cast<DWORD>(first.bitRate * 1000 / 8),
                .nBlockAlign = 1,
                .cbSize = sizeof(MPEGLAYER3WAVEFORMAT) - sizeof(WAVEFORMATEX)},
        .wID = MPEGLAYER3_ID_MPEG,
        .fdwFlags = first.isPadded ? MPEGLAYER3_FLAG_PADDING_ON : MPEGLAYER3_FLAG_PADDING_ISO,
        .nBlockSize = static_cast<WORD>(first.size),
        .nFramesPerBlock = 1,
        .nCodecDelay = codecDelay,
    };
    DWORD size = 0;
    acm.metrics(nullptr, ACM_METRIC_MAX_SIZE_FORMAT, &size);
    // Codecs may read as many bytes as the largest format known to the manager, so the block has
    // at least that size, with zeros behind the structure. If the query leaves 0, the usual size
    // still holds the 30 bytes copied here.
    std::vector<uint8_t> block(std::max(size, usualSize));
    std::memcpy(block.data(), &format, sizeof format);
    return block;
}

std::unique_ptr<SoundDecoder> OpenMp3Data(std::span<const uint8_t> data) {
    // Null when the scan finds no MP3. Otherwise the decoder owns the bytes it plays, so `data`
    // need only last for this call.
    auto frames = ScanMp3Frames(data);
    return frames ? OpenAcmDecoder({MakeMp3FormatBlock(frames->first), std::move(frames->data), frames->samples,
                                    std::move(frames->starts)})
                  : nullptr;
}

}  // namespace

int LoadAcmFunctions() {
    if (acm.module) return 0;
    acm.module = LoadLibraryA("msacm32.dll");
    // Stops at the first function that can't be found. The table is then emptied again, so a later
    // call starts from nothing and `module` is never set beside a null function.
    const bool isComplete =
        acm.module && FindAcmFunction("acmFormatSuggest", acm.formatSuggest) &&
        FindAcmFunction("acmStreamOpen", acm.streamOpen) && FindAcmFunction("acmStreamClose", acm.streamClose) &&
        FindAcmFunction("acmMetrics", acm.metrics) && FindAcmFunction("acmStreamPrepareHeader", acm.prepareHeader) &&
        FindAcmFunction("acmStreamConvert", acm.convert) &&
        FindAcmFunction("acmStreamUnprepareHeader", acm.unprepareHeader) &&
        FindAcmFunction("acmStreamSize", acm.streamSize);
    if (!isComplete) UnloadAcmFunctions();
    return isComplete ? 0 : -1;
}

int UnloadAcmFunctions() {
    if (acm.module) FreeLibrary(acm.module);
    // Clears the pointers together with the module, so the openers refuse files again; calling
    // this twice does no harm.
    acm = {};
    return 0;
}

std::unique_ptr<SoundDecoder> OpenAcmWaveDecoder(DataStream& source, const SoundDecoderOptions&) {
    ChunkReader chunks(source);
    if (!acm.module || !chunks.HasTag(0, "RIFF") || !chunks.HasTag(8, "WAVE")) return nullptr;
    // The search range is one byte long, so the chunk must begin exactly at `at`. The data chunk
    // below may stand anywhere behind the format.
    const auto chunkAt = [&](std::string_view name, int64_t at) { return chunks.Find(name, at, at + 1); };
    const auto notes = chunkAt("bext", firstChunk);
    const auto format = chunkAt("fmt ", notes ? notes->Next() : firstChunk);
    const auto data = format ? chunks.Find("data", format->Next()) : std::nullopt;
    if (!data || data->size > INT32_MAX) return nullptr;
    CompressedSound sound{ReadFormatBlock(source, *format), ReadSoundSource(source, data->body, data->size)};

    // The size of MP3 data says little about its length, so its frames are counted.
    if (sound.Format().wFormatTag == WAVE_FORMAT_MPEGLAYER3) return OpenMp3Data(sound.data);
    return OpenAcmDecoder(std::move(sound));
}

std::unique_ptr<SoundDecoder> OpenAcmMp3Decoder(DataStream& source, const SoundDecoderOptions&) {
    if (!acm.module) return nullptr;
    // Files of every later kind come by here, and may be large.
    if (const auto* memory = dynamic_cast<MemoryStream*>(&source)) return OpenMp3Data(memory->Data());
    return OpenMp3Data(ReadSoundSource(source, 0, MeasureSoundSource(source)));
}

}  // namespace qz
