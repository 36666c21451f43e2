#include "QzReshapedLoad.h"

#include <cmath>

#include "QzLog.h"
#include "QzWaveFile.h"

namespace qz {

namespace {

// The log tells a step that failed by its number.
enum Step { None = 0, ToFloats = 1, Octaves = 2, Pitch = 3, Stretch = 4, Load = 7 };

// -1 where the rate makes no sense.
int64_t ScaleLength(int64_t length, float rate) {
    const float scaled = static_cast<float>(length) * rate;
    return scaled >= 0 && scaled <= static_cast<float>(INT32_MAX) ? static_cast<int64_t>(scaled) : -1;
}

// The samples stretched to the length, or as they are if they have it. Nothing when it is 0 or less.
std::optional<SoftSamples> StretchedTo(const SoftSamples& samples, int64_t length) {
    if (length <= 0) return std::nullopt;
    if (length == samples.Length()) return samples;
    auto stretched = AllocSoftSamples(samples.format, length);
    if (stretched) TimeStretch(samples, *stretched);
    return stretched;
}

// Stretches the sound to `length` and resamples it to its old length, which makes it higher by the ratio of the two.
bool ShiftPitch(SoftSamples& samples, int64_t length) {
    const auto stretched = StretchedTo(samples, length);
    if (stretched && length != samples.Length()) Resample(*stretched, samples);
    return stretched.has_value();
}

Step ChangePitch(SoftSamples& samples, float rate) {
    if (!std::isfinite(rate) || samples.Length() == 0) return Pitch;
    for (; rate > 2; rate /= 2) {
        if (!ShiftPitch(samples, 2 * samples.Length())) return Octaves;
    }
    return ShiftPitch(samples, ScaleLength(samples.Length(), rate)) ? None : Pitch;
}

// Gives the step that failed. The samples in between are plain values without handles, so that nothing here waits for
// an asynchronous load.
Step BuildSoundFromSoftSound(SoundHandle& sound, SoundLoadParams params, const SoftSamples& source, int bufferCount) {
    const auto [channels, rate, bits] = source.format.pcm;
    auto samples = AllocSoftSamples(SoftFormat::Floats(channels, rate), source.Length());
    if (!samples || ConvertIntToFloat(source, *samples) < 0) return ToFloats;
    if (const Step failed = params.pitchRate ? ChangePitch(*samples, *params.pitchRate) : None) return failed;
    if (params.stretchRate) samples = StretchedTo(*samples, ScaleLength(samples->Length(), *params.stretchRate));
    if (!samples) return Stretch;

    params.dataType = SoundDataType::Decoded;
    params.pitchRate = params.stretchRate = std::nullopt;
    const auto image = BuildWaveFileImage(samples->format.pcm, samples->block->Bytes(), samples->format.isFloat);
    return LoadSoundFromMemoryImageCore(params, sound, image, bufferCount, -1) < 0 ? Load : None;
}

}  // namespace

int LoadReshapedFile(SoundLoadParams params, SoundHandle& sound, const std::u16string& path, int bufferCount,
                     std::optional<LoopArea> textLoop) {
    const auto file = StreamOpen(path);
    const auto source = file ? DecodeSoftSamples(*file, {}) : std::nullopt;
    if (!source) return AddErrorLogFormatUtf16(u"Sound File Load Error 2 : %s", path.c_str());
    if (textLoop && params.stretchRate) {
        params.loopSamples = {ScaleLength(textLoop->start, *params.stretchRate),
                              ScaleLength(textLoop->end, *params.stretchRate)};
    }
    const int failed = BuildSoundFromSoftSound(sound, params, *source, bufferCount);
    return failed ? AddErrorLogFormatUtf16(u"Sound File Setup Error %d : %s", failed, path.c_str()) : 0;
}

int LoadReshapedImage(const SoundLoadParams& params, SoundHandle& sound, std::span<const uint8_t> image,
                      int bufferCount) {
    MemoryStream file(image);
    const auto source = DecodeSoftSamples(file, params.decoder);
    const int failed = source ? BuildSoundFromSoftSound(sound, params, *source, bufferCount) : ToFloats;
    return failed ? AddErrorLogFormatUtf16(u"LoadSoundFromMemoryImageCore Error %d", failed) : 0;
}

}  // namespace qz
