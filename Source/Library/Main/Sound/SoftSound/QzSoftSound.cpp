/*
 * Gives soft sounds and their players out as handles. Each way to make one ends in NewSoftSound,
 * with a function that fills the record at once or on a loader thread; what that function captures
 * must therefore outlive the call. The operations go through FindSoftSamples, which waits for a
 * load and turns players away, and then work on the records' own samples. InitializeSoftSounds has
 * to register the type before a handle is made.
 */
#include "QzSoftSound.h"

#include "QzFillNewHandle.h"
#include "QzLog.h"
#include "QzSoundOutput.h"
#include "QzWindowSystem.h"

namespace qz {

namespace {

// A new handle that `fill` makes a soft sound or a player, at once or on a loader thread.
int NewSoftSound(bool asynchronous, const std::function<int(SoftSoundHandle&)>& fill) {
    if (IsSoundOutputOpen()) WaitWhileInactive();
    return FillNewHandle(FindHandleRecord<SoftSoundHandle>(NewHandle(HandleType::SoftSound)), asynchronous, fill);
}

int AddSoftSoundData(SoftSoundHandle& sound, SoftSoundParams params) {
    // Floats are read as 32 bits each, so another width here would make the length in frames
    // wrong.
    if (params.format.isFloat) params.format.pcm.bits = 32;
    if (params.isPlayer) {
        // Creating a player adds it to the list that ProcessSoftSoundPlayers walks under this
        // lock.
        const LibLockGuard guard(SoftSoundLock());
        sound.player = CreateSoftSoundPlayer(params.format);
        return sound.player ? 0
                            : AddErrorLogTextUtf16(u"ソフトサウンドプレイヤー用サウンドバッファの作成に失敗しました");
    }
    sound.samples = AllocSoftSamples(params.format, params.length);
    if (sound.samples) return 0;
    return AddErrorLogTextUtf16(u"ソフトハンドルの波形を格納するメモリ領域の確保に失敗しました in AddSoftSoundData");
}

int LoadSoftSoundCore(SoftSoundHandle& sound, DataStream& source, const SoundDecoderOptions& options) {
    sound.samples = DecodeSoftSamples(source, options);
    return sound.samples ? 0 : -1;
}

int Apply(int (*operation)(const SoftSamples&, SoftSamples&), int source, int destination) {
    // Both handles are looked up before anything is written. Apply takes no lock for the
    // operation, so neither handle may be deleted while it runs.
    const SoftSamples* from = FindSoftSamples(source);
    SoftSamples* to = FindSoftSamples(destination);
    return from && to ? operation(*from, *to) : -1;
}

}  // namespace

int InitializeSoftSounds() {
    constexpr int maximum = 8192;
    return RegisterHandleType<SoftSoundHandle>(maximum, u"SoftSound");
}

void TerminateSoftSounds() { UnregisterHandleType(HandleType::SoftSound); }

SoftSamples* FindSoftSamples(int handle) {
    SoftSoundHandle* sound = FindLoadedRecord<SoftSoundHandle>(handle);
    // This points into the record itself: writing through it changes the soft sound, and it
    // mustn't be kept beyond the handle.
    return sound && sound->samples ? &*sound->samples : nullptr;
}

int MakeSoftSound(int channels, int bits, int rate, int64_t length, bool isFloat) {
    return MakeSoftSoundWithParams({.format = {{channels, rate, bits}, isFloat}, .length = length},
                                   GetUseAsyncLoadFlag());
}

// The format is taken at once: its source may be gone, or not yet loaded, when a loader thread gets to it.
int MakeSoftSoundWithParams(const SoftSoundParams& params, bool asynchronous) {
    SoftSoundParams own = params;
    // This may wait on the calling thread for the source's load. It comes before the new handle is
    // made, so a bad source leaves none behind.
    if (params.formatSource >= 0 && GetSoftSoundFormat(params.formatSource, own.format) < 0) return -1;
    return NewSoftSound(asynchronous, [own](SoftSoundHandle& sound) { return AddSoftSoundData(sound, own); });
}

int LoadSoftSound(const SoundDecoderOptions& options, const std::u16string& path, bool asynchronous) {
    // The path is made full on the calling thread, while the file is opened only when the record
    // is filled.
    return NewSoftSound(asynchronous, [options, fullPath = MakeFullPath(path)](SoftSoundHandle& sound) {
        const auto file = StreamOpen(fullPath);
        return file ? LoadSoftSoundCore(sound, *file, options) : -1;
    });
}

int LoadSoftSound(const SoundDecoderOptions& options, std::span<const uint8_t> image, bool asynchronous) {
    // The caller's image may be gone by the time a loader thread gets to it.
    const auto copy = asynchronous ? std::make_shared<std::vector<uint8_t>>(image.begin(), image.end()) : nullptr;
    // The capture keeps the copy alive until the fill has run, and copies of the function share
    // it. A synchronous load reads the caller's memory directly.
    return NewSoftSound(asynchronous, [=](SoftSoundHandle& sound) {
        MemoryStream source(copy ? *copy : image);
        return LoadSoftSoundCore(sound, source, options);
    });
}

// The lookup lets a running load finish before the record goes, and gives -1 for a player.
int DeleteSoftSound(int handle) { return FindSoftSamples(handle) ? ReleaseHandle(handle) : -1; }

int GetSoftSoundFormat(int handle, SoftFormat& format) {
    const SoftSamples* samples = FindSoftSamples(handle);
    // On failure the caller's format stays as it was.
    if (samples) format = samples->format;
    return samples ? 0 : -1;
}

int64_t GetSoftSoundSampleCount(int handle) {
    const SoftSamples* samples = FindSoftSamples(handle);
    return samples ? samples->Length() : -1;
}

int ConvertSoftSoundIntToFloat(int source, int destination) { return Apply(ConvertIntToFloat, source, destination); }
int ConvertSoftSoundFloatToInt(int source, int destination) { return Apply(ConvertFloatToInt, source, destination); }
int CopySoftSoundData(int source, int destination) { return Apply(CopySamples, source, destination); }
int ResampleSoftSound(int source, int destination) { return Apply(Resample, source, destination); }
int TimeStretchSoundData(int source, int destination) { return Apply(TimeStretch, source, destination); }

}  // namespace qz
