// Opens the files of a stream sound and gives it its ring buffer.
#include "QzLog.h"
#include "QzSoundLoad.h"
#include "QzSoundStream.h"
#include "QzWaveFile.h"

namespace qz {

namespace {

// A memory stream that owns its bytes. A vector that is moved leaves them where they are.
class FileImageStream : public MemoryStream {
public:
    explicit FileImageStream(std::vector<uint8_t> image) : MemoryStream(image), image_(std::move(image)) {}

private:
    std::vector<uint8_t> image_;
};

std::unique_ptr<DataStream> ReadStreamWhole(DataStream& source) {
    source.Seek(0, SeekOrigin::End);
    const int64_t size = source.Tell();
    source.Seek(0, SeekOrigin::Start);
    if (size >= 0 && size <= INT32_MAX) {
        std::vector<uint8_t> image(size);
        if (size == 0 || source.Read(image.data(), 1, image.size()) == image.size()) {
            return std::make_unique<FileImageStream>(std::move(image));
        }
    } else {
        AddLogTextUtf16(u"ストリームの読み込みに必要なメモリの確保に失敗しました");
    }
    AddLogTextUtf16(u"音声データの読み込みに失敗しました");
    return nullptr;
}

std::unique_ptr<DataStream> DecodeToWaveImage(DataStream& source, const SoundDecoderOptions& options) {
    auto convert = OpenSoundDecoder(source, options);
    const auto samples = convert ? DecodeWholeSound(*convert) : nullptr;
    if (samples) return std::make_unique<FileImageStream>(BuildWaveFileImage(convert->format, samples->Bytes()));
    AddLogTextUtf16(u"音声データの変換に失敗しました");
    return nullptr;
}

std::optional<SoundStreamEntry> OpenEntry(std::unique_ptr<DataStream> source, const SoundDecoderOptions& options) {
    if (!source) return std::nullopt;
    auto convert = OpenSoundDecoder(*source, options);
    if (convert) return SoundStreamEntry{.source = std::move(source), .convert = std::move(*convert)};
    AddLogTextUtf16(u"音声データのオープンに失敗しました");
    return std::nullopt;
}

std::optional<SoundStreamEntry> OpenEntry(std::unique_ptr<DataStream> source, const SoundLoadParams& params) {
    if (params.dataType == SoundDataType::File) return OpenEntry(std::move(source), params.decoder);
    if (params.dataType == SoundDataType::Image) return OpenEntry(ReadStreamWhole(*source), params.decoder);
    return OpenEntry(DecodeToWaveImage(*source, params.decoder), SoundDecoderOptions{});
}

// An empty stream on the host's ring, where that fits, or else on a new one. Null on failure.
std::unique_ptr<SoundStream> CreateStream(const PcmFormat& format, bool fromFile, bool is3D, int ringHost) {
    const SoundHandle* host = FindHandleRecord<SoundHandle>(ringHost);
    if (host && host->stream && !host->stream->isGuest && host->format == format) {
        return std::make_unique<SoundStream>(SoundStream{.ring = host->stream->ring, .isGuest = true});
    }
    auto buffer = CreateSoundBuffer(format, AllocWaveDataBlock(GetStreamRingSize(format, fromFile)), is3D);
    if (!buffer) {
        AddLogTextUtf16(u"ストリーム風サウンドバッファの作成に失敗しました\n");
        return nullptr;
    }
    auto ring = std::make_shared<StreamRing>(StreamRing{.buffer = std::move(*buffer), .fromFile = fromFile});
    return std::make_unique<SoundStream>(SoundStream{.ring = std::move(ring)});
}

int AddEntry(SoundHandle& sound, SoundStreamEntry entry, bool fromFile, int ringHost) {
    const LibLockGuard guard(SoundLock());
    const PcmFormat format = entry.convert.format;
    if (!sound.stream) {
        sound.stream = CreateStream(format, fromFile, sound.is3D, ringHost);
        if (!sound.stream) return -1;
        sound.format = format;
    }
    if (format != sound.format) {
        return AddErrorLogTextUtf16(u"フォーマットの違う音声データは同時に使うことは出来ません");
    }
    SoundStream& stream = *sound.stream;
    stream.totalSamples += GetSoundDecoderPcmSize(entry.convert) / format.BlockAlign();
    stream.entries.push_back(std::move(entry));
    // The ring may hold the silence that followed the former last entry.
    if (stream.place.fill && stream.playedThrough) stream.place = {};
    stream.playedThrough = false;
    return 0;
}

int CheckRoomForEntry(SoundHandle& sound) {
    const LibLockGuard guard(SoundLock());
    if (sound.samples) {
        return AddErrorLogTextUtf16(u"ストリーム風サウンドではないサウンドデータが渡されました in AddStreamSound\n");
    }
    if (!sound.stream) return 0;
    if (CheckStreamSoundPlaying(sound)) {
        return AddErrorLogTextUtf16(u"既に再生中のストリームサウンドデータにデータを追加しようとしました\n");
    }
    if (sound.stream->entries.size() == maxStreamEntries) {
        return AddErrorLogTextUtf16(u"ストリーム風サウンドの制御データ領域がいっぱいです\n");
    }
    return 0;
}

int AddStreamSound(SoundLoadParams& params, std::unique_ptr<DataStream> source, uint8_t repeatCount, SoundHandle& sound,
                   int ringHost) {
    if (CheckRoomForEntry(sound) < 0) return -1;
    auto entry = OpenEntry(std::move(source), params);
    if (!entry) return -1;
    entry->repeatCount = repeatCount;
    if (params.WantsFileLoop()) params.loopSamples = GetSoundDecoderLoopArea(entry->convert).value_or(LoopArea{});
    return AddEntry(sound, std::move(*entry), params.dataType == SoundDataType::File, ringHost);
}

}  // namespace

int AddStreamSoundFile(SoundLoadParams& params, const std::u16string& path, uint8_t repeatCount, SoundHandle& sound,
                       int ringHost) {
    auto file = StreamOpen(path);
    if (!file) return AddErrorLogFormatUtf16(u"Sound File Open Error : %s", path.c_str());
    if (AddStreamSound(params, std::move(file), repeatCount, sound, ringHost) == 0) return 0;
    return AddErrorLogFormatUtf16(u"Sound File Setup Error : %s", path.c_str());
}

int AddStreamSoundImage(SoundLoadParams& params, std::span<const uint8_t> image, uint8_t repeatCount,
                        SoundHandle& sound, int ringHost) {
    if (params.dataType == SoundDataType::File) params.dataType = SoundDataType::Image;
    if (AddStreamSound(params, std::make_unique<MemoryStream>(image), repeatCount, sound, ringHost) == 0) return 0;
    return AddErrorLogTextUtf16(u"ＷＡＶファイルのストリームイメージのセットアップに失敗しました \n");
}

int ConvertSoundHandleToStream(SoundHandle& sound) {
    const LibLockGuard guard(SoundLock());
    if (sound.stream) return 0;
    auto entry = OpenEntry(std::make_unique<FileImageStream>(BuildWaveFileImage(sound.format, sound.samples->Bytes())),
                           SoundDecoderOptions{});
    if (!entry || AddEntry(sound, std::move(*entry), false, -1) < 0) {
        return AddErrorLogTextUtf16(u"ストリームサウンドハンドルの作成に失敗しました\n");
    }
    const int64_t position = GetSoundBufferPosition(sound.buffers[sound.currentBuffer]);
    const bool hasEnded = position >= sound.samples->size;
    SetStreamSoundCurrentPosition(sound, hasEnded ? 0 : position);
    ApplySoundSettings(sound, sound.stream->ring->buffer);
    sound.buffers.clear();
    sound.samples.reset();
    return 0;
}

}  // namespace qz
