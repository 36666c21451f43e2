/*
 * Turns a sound file, or its image in memory, into a filled sound handle. The public functions
 * copy the shared settings, and LoadNewSound makes the handle and passes it to a core function.
 * That one either decodes the whole sound into buffers or adds it to the sound as a stream;
 * decoding also falls back to a stream when a sound is too long or carries its own loop.
 * FinishLoad comes after the samples or the stream are in place, since it needs the format. The
 * lock is taken only to store results, not while decoding.
 */
#include "QzSoundLoad.h"

#include <algorithm>

#include "QzChar.h"
#include "QzCharString.h"
#include "QzFillNewHandle.h"
#include "QzLog.h"
#include "QzLoopText.h"
#include "QzReshapedLoad.h"
#include "QzSoundOutput.h"
#include "QzSoundStream.h"
#include "QzSystem.h"

namespace qz {

namespace {

// Compared with whole seconds, the fraction cut off: a sound of 180.9 seconds is still decoded,
// one of 181 is streamed.
constexpr int maxDecodedSeconds = 180;

// Each load works on a copy taken when it is requested, so a later change doesn't reach a load
// that is still running.
SoundLoadParams loadSettings;

// The first buffer and duplicates of it, up to `count` in all. None without a first.
std::vector<SoundBuffer> SetupSoundHandleBuffers(std::optional<SoundBuffer> first, int count) {
    std::vector<SoundBuffer> buffers;
    // The limit is tested before the next duplicate is made, so none is made in vain: a count of 3
    // gives the first and two duplicates, a count of 0 still gives the first. A duplicate that
    // fails ends the loop, and the sound makes do with fewer buffers.
    for (auto next = std::move(first); next; next = DuplicateSoundBuffer(buffers.front())) {
        buffers.push_back(std::move(*next));
        if (std::ssize(buffers) >= std::min(count, maxSoundBuffers)) break;
    }
    if (buffers.empty()) AddLogTextUtf16(u"DirectSoundBuffer の作成に失敗しました\n");
    return buffers;
}

// Needs at least one buffer. The sound is touched only once every buffer has been loaded, so a
// failure leaves it empty.
int MakeNormalSound(SoundHandle& sound, std::vector<SoundBuffer> buffers) {
    for (SoundBuffer& buffer : buffers) {
        if (LoadSoundBuffer(buffer) < 0) return -1;
    }
    const LibLockGuard guard(SoundLock());
    // Format and block are read from the first buffer before the move below empties the vector.
    sound.format = buffers.front().format;
    sound.samples = buffers.front().block;
    sound.buffers = std::move(buffers);
    return 0;
}

// `BetterStreamed` isn't an error: the caller goes on to make a stream from the same image.
enum class Decoding { Done, Failed, BetterStreamed };

Decoding LoadDecoded(const SoundLoadParams& params, SoundHandle& sound, std::span<const uint8_t> image, int count) {
    MemoryStream source(image);
    auto convert = OpenSoundDecoder(source, params.decoder);
    if (!convert) {
        AddLogTextUtf16(u"音声ファイルのＰＣＭへの変換に失敗しました");
        return Decoding::Failed;
    }
    // The size is asked before anything is decoded, so a long sound costs no memory. At 44100 Hz
    // with 4 bytes per sample a second takes 176400 bytes; 31928400 bytes give 181 and exceed the
    // limit.
    const int64_t size = GetSoundDecoderPcmSize(*convert);
    const bool isLong = size / convert->format.BytesPerSecond() > maxDecodedSeconds || size > INT32_MAX;
    // A loop from the caller or ignored tags make WantsFileLoop false, and then a loop in the file
    // doesn't prevent decoding.
    if (isLong || (params.WantsFileLoop() && GetSoundDecoderLoopArea(*convert))) return Decoding::BetterStreamed;
    auto samples = DecodeWholeSound(*convert);
    if (!samples) {
        AddLogTextUtf16(u"音声ファイルを格納するメモリ領域の確保に失敗しました");
        return Decoding::Failed;
    }
    auto buffers = SetupSoundHandleBuffers(CreateSoundBuffer(convert->format, samples, sound.is3D), count);
    // Without a buffer a stream is tried instead, while a buffer that can't be loaded makes the
    // whole load fail.
    if (buffers.empty()) return Decoding::BetterStreamed;
    return MakeNormalSound(sound, std::move(buffers)) == 0 ? Decoding::Done : Decoding::Failed;
}

// The start of the area becomes the loop point, to which playing returns, and its end becomes the
// loop start, where it jumps back. An area from 500 to 500 is refused before anything is set.
int SetSoundHandleLoopAreaSamples(SoundHandle& sound, LoopArea area) {
    if (area.start >= area.end || SetLoopPointCore(sound, area.start) < 0) return -1;
    return SetLoopStartCore(sound, area.end);
}

int SetSoundHandleLoopAreaTime(SoundHandle& sound, LoopArea area) {
    if (area.start >= area.end || SetLoopPointTimeCore(sound, area.start) < 0) return -1;
    return SetLoopStartTimeCore(sound, area.end);
}

// A loop that doesn't fit the sound is no reason to refuse the sound.
int FinishLoad(const SoundLoadParams& params, SoundHandle& sound) {
    const LibLockGuard guard(SoundLock());
    sound.settings.frequency = sound.format.rate;
    if (!params.ignoreLoopTags) {
        // The results are dropped on purpose. For a stream, `loopSamples` may by now hold the
        // file's own loop, so `params` must be the object that was given to the function that
        // added the stream.
        params.loopTime.IsSet() ? SetSoundHandleLoopAreaTime(sound, params.loopTime)
                                : SetSoundHandleLoopAreaSamples(sound, params.loopSamples);
    }
    // Comes after the loop is set, because the jumps noted for a prepared stream depend on it.
    if (sound.stream) PrepareStreamSound(sound);
    return 0;
}

int LoadSoundFileCore(SoundLoadParams params, SoundHandle& sound, const std::u16string& path, int bufferCount,
                      int ringHost) {
    // Too many buffers are cut down here, whereas LoadSoundFromMemoryImageCore refuses them: a
    // file asked for with 12 gets 10.
    bufferCount = std::min(bufferCount, maxSoundBuffers);
    const bool readsLoopText = params.readsLoopText && params.WantsFileLoop();
    const auto loop = readsLoopText ? ReadLoopTextFile(MakeLoopTextFileName(path)) : std::nullopt;
    if (loop) {
        params.loopSamples = *loop;
        // A loop from the text file calls for a stream, as one inside the sound file does. The
        // streamed types stay as they are.
        if (params.dataType == SoundDataType::Decoded) params.dataType = SoundDataType::Image;
    }
    if (params.Reshapes()) return LoadReshapedFile(params, sound, path, bufferCount, loop);
    if (params.dataType != SoundDataType::Decoded) {
        return AddStreamSoundFile(params, path, 0, sound, ringHost) < 0 ? -1 : FinishLoad(params, sound);
    }
    const auto image = ReadWholeFile(path);
    if (!image) {
        AddLogFormatUtf16(u"File Open Error : %s", path.c_str());
        return AddErrorLogFormatUtf16(u"Sound File Load Error : %s", path.c_str());
    }
    if (LoadSoundFromMemoryImageCore(params, sound, *image, bufferCount, -1) == 0) return 0;
    return AddErrorLogFormatUtf16(u"Sound File Setup Error : %s", path.c_str());
}

// A new handle that `load` fills, at once or on a loader thread.
int LoadNewSound(const SoundLoadParams& params, bool asynchronous, std::function<int(SoundHandle&)> load) {
    SoundHandle* sound = IsSoundOutputOpen() ? CreateSoundHandle(params.is3D, params.keep) : nullptr;
    return FillNewHandle(sound, asynchronous, load);
}

}  // namespace

int SetSoundLoadDataType(SoundDataType type) {
    // The cast turns negative values into huge ones, so one comparison rejects both ends of the
    // range.
    if (static_cast<unsigned>(type) > static_cast<unsigned>(SoundDataType::File)) return -1;
    loadSettings.dataType = type < SoundDataType::Image ? SoundDataType::Decoded : type;
    return 0;
}

int SetSoundLoadIgnoreLoopTags(bool ignore) {
    loadSettings.ignoreLoopTags = ignore;
    return 0;
}

SoundLoadParams FillSoundLoadParams() { return loadSettings; }

void ResetSoundLoadSettings() { loadSettings = {}; }

int LoadSoundFromMemoryImageCore(SoundLoadParams params, SoundHandle& sound, std::span<const uint8_t> image,
                                 int bufferCount, int ringHost) {
    if (bufferCount > maxSoundBuffers) return -1;
    if (params.Reshapes()) return LoadReshapedImage(params, sound, image, bufferCount);
    if (params.dataType == SoundDataType::Decoded) {
        const Decoding result = LoadDecoded(params, sound, image, bufferCount);
        if (result != Decoding::BetterStreamed) return result == Decoding::Done ? FinishLoad(params, sound) : -1;
        // From here on the sound is treated as if a stream had been asked for.
        params.dataType = SoundDataType::Image;
    }
    return AddStreamSoundImage(params, image, 0, sound, ringHost) < 0 ? -1 : FinishLoad(params, sound);
}

int LoadSoundFileWithParams(const SoundLoadParams& params, const std::u16string& path, int bufferCount, int ringHost,
                            bool asynchronous) {
    // The full path is made now, on the calling thread, so that a later change of the current
    // directory doesn't lead a loader thread to another file.
    return LoadNewSound(params, asynchronous, [=, fullPath = MakeFullPath(path)](SoundHandle& sound) {
        return LoadSoundFileCore(params, sound, fullPath, bufferCount, ringHost);
    });
}

int LoadSoundImageWithParams(const SoundLoadParams& params, std::span<const uint8_t> image, int bufferCount,
                             int ringHost, bool asynchronous) {
    // The caller's image may be gone by the time a loader thread gets to it.
    const auto copy = asynchronous ? std::make_shared<std::vector<uint8_t>>(image.begin(), image.end()) : nullptr;
    // The lambda shares ownership of the copy, which thus lives as long as the load may need it.
    // The caller's span is used only when the load runs at once.
    return LoadNewSound(params, asynchronous, [=](SoundHandle& sound) {
        return LoadSoundFromMemoryImageCore(params, sound, copy ? *copy : image, bufferCount, ringHost);
    });
}

int LoadSoundFromMemoryImage(const void* image, size_t size, int bufferCount, int ringHost) {
    return LoadSoundImageWithParams(FillSoundLoadParams(), {static_cast<const uint8_t*>(image), size}, bufferCount,
                                    ringHost, GetUseAsyncLoadFlag());
}

int LoadBgmFile(const char* name, bool readsLoopText) {
    return LoadBgmFileW(NarrowToWide(name).c_str(), readsLoopText);
}

int LoadBgmFileW(const char16_t* name, bool readsLoopText) {
    const std::u16string path = name;
    // The length is checked first, so that the pointer can't fall before the name. For "song.wav"
    // the comparison begins at index 5.
    const bool isWave = path.size() >= 3 && CharCodeStrCmpI(charCode::wide, name + path.size() - 3, u"wav") == 0;
    SoundLoadParams params = FillSoundLoadParams();
    params.dataType = isWave ? SoundDataType::File : SoundDataType::Image;
    params.readsLoopText = readsLoopText;
    return LoadSoundFileWithParams(params, path, 1, -1, GetUseAsyncLoadFlag());
}

int DuplicateSoundHandle(int source, int bufferCount) {
    SoundHandle* original = FindSound(source);
    if (!original || original->stream) return -1;
    const SoundLoadParams params{.keep = original->keep, .is3D = original->is3D};
    // The lambda refers to local variables, so this load must not be asynchronous. The pitch rate
    // is carried over, but not the original's volume, pan or frequency settings.
    return LoadNewSound(params, false, [&](SoundHandle& sound) {
        const int count = sound.is3D ? 1 : bufferCount;
        auto buffers = SetupSoundHandleBuffers(DuplicateSoundBuffer(original->buffers.front()), count);
        if (buffers.empty()) return AddErrorLogTextUtf16(u"複製サウンドの DirectSoundBuffer の作成に失敗しました\n");
        sound.pitchRate = original->pitchRate;
        return MakeNormalSound(sound, std::move(buffers)) < 0 ? -1 : FinishLoad(params, sound);
    });
}

}  // namespace qz
