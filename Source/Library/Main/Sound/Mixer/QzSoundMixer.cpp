#include "QzSoundMixer.h"

#include <algorithm>
#include <cmath>

#include "QzLog.h"
#include "QzSound.h"
#include "QzSoundMixRows.h"
#include "QzThread.h"

namespace qz {

namespace {

class MixerVoice;

struct Mixer {
    std::optional<OutputFormat> format;  // none while no output uses the mixer
    std::vector<MixerVoice*> playList;
    LibBuffer<MixFrame> accumulator;
    int capacity = 0;
    std::span<MixFrame> ending;  // behind the accumulator: the next frames of the voices that have just been stopped
    MixLimiter limiter;
    int64_t totalMixedFrames = 0;  // since the device was opened
    int silentFrames = 0;          // that the device got before them
};

// Guards the mixer and every voice, samples included. No other lock is taken inside it.
LibCriticalSection mixLock;
// Never destroyed: when the process ends without the library's end, the output's thread still mixes.
Mixer& mixer = *new Mixer;

float PanFactorOf(int pan) { return std::copysign(1 - GainOfLevel(-std::abs(pan)), static_cast<float>(pan)); }

class MixerVoice : public SoundVoice {
public:
    MixerVoice(const PcmFormat& format, std::shared_ptr<WaveDataBlock> block)
        : block_(std::move(block)), source_{.samples = block_->Bytes(), .format = format} {}
    ~MixerVoice() override { MixerVoice::Stop(ReverbTail::CutOff); }

    // The mixer waits from here to Unlock, so that it never reads what is half written.
    std::optional<LockedSpans> Lock(int64_t offset, int64_t size) override {
        mixLock.Lock();
        return GetBlockSpans(*block_, offset, size);
    }
    int Unlock(const LockedSpans&) override {
        mixLock.Unlock();
        return 0;
    }

    // A device takes its frames in blocks. By its clock each sound is heard equally long after it was started.
    int Play(bool loop) override {
        const auto clock = GetSoundOutputPlayPosition();
        const LibLockGuard guard(mixLock);
        source_.loop = loop;
        if (playing_) return 0;
        playing_ = true;
        heard_ = false;
        restFrames_ = clock && mixer.format ? (loop ? FramesUntilBeat() : FramesUntil(*clock)) : 0;
        mixer.playList.push_back(this);
        NoteStartTime();
        return 0;
    }
    int Stop(ReverbTail) override {
        const LibLockGuard guard(mixLock);
        if (playing_) std::erase(mixer.playList, this);
        if (playing_ && heard_ && mixer.format) {
            MixSource ending = source_;
            ending.GlideFrom(source_.VolumeNow(), mixer.format->glideFrames);
            ending.volume = {};
            MixSourceInto(ending, *mixer.format, mixer.ending);
        }
        playing_ = false;
        source_.glideLeft = 0;
        return 0;
    }
    int EndLoop() override {
        const LibLockGuard guard(mixLock);
        source_.loop = false;
        return 0;
    }

    int IsPlaying() override {
        const LibLockGuard guard(mixLock);
        return playing_;
    }

    // The mixer is a little ahead of what is heard. The device's clock knows better, for a voice that has kept its
    // rate.
    int64_t Position() override {
        const auto clock = frequencySet_ ? std::nullopt : GetSoundOutputPlayPosition();
        const LibLockGuard guard(mixLock);
        return (clock && playing_ && startTime_ ? FrameAt(*clock) : source_.Frame()) * source_.format.BlockAlign();
    }
    int SetPosition(int64_t offset) override {
        const LibLockGuard guard(mixLock);
        source_.place = uint64_t(offset / source_.format.BlockAlign()) << mixFractionBits;
        startTime_.reset();
        return 0;
    }

    int Frequency() override {
        const LibLockGuard guard(mixLock);
        return source_.Frequency();
    }
    int SetFrequency(int frequency) override {
        const LibLockGuard guard(mixLock);
        source_.frequency = frequency;
        frequencySet_ = true;
        return 0;
    }

    int SetVolume(const VoiceVolume& volume) override {
        const auto [level, pan] = volume.spatial ? CombineSideLevels(GetSideLevels(volume), volume.pan)
                                                 : LevelAndPan{volume.levels[0], volume.pan};
        const float gain = GainOfLevel(level), panFactor = PanFactorOf(pan);
        const MixFrame sides{gain * std::min(1 - panFactor, 1.0f), gain * std::min(1 + panFactor, 1.0f)};
        const LibLockGuard guard(mixLock);
        if (playing_ && heard_ && mixer.format) source_.GlideFrom(source_.VolumeNow(), mixer.format->glideFrames);
        source_.volume = sides;
        return 0;
    }
    void ComeInSoftly() override {
        const LibLockGuard guard(mixLock);
        constexpr int quicker = 8;  // or a beat at the beginning would lose its edge
        if (mixer.format) source_.GlideFrom({}, mixer.format->glideFrames / quicker);
    }

    // The following two are for the mixer, which holds its lock.
    bool MixInto(std::span<MixFrame> block) {
        const int64_t rest = std::min(restFrames_, std::ssize(block));
        restFrames_ -= rest;
        if (rest == std::ssize(block)) return true;
        block = block.subspan(rest);
        heard_ = true;
        playing_ = MixSourceInto(source_, *mixer.format, block);
        if (!playing_) source_.glideLeft = 0;
        return playing_;
    }

    void NoteStartTime() {
        if (!mixer.format) return;
        startTime_ =
            (mixer.totalMixedFrames + restFrames_) * source_.format.rate / mixer.format->rate - source_.Frame();
    }

private:
    // Tracks that begin together must stay together, however long the second takes to load.
    static int64_t FramesUntilBeat() {
        const int64_t beat = mixer.format->rate / 50;
        return (beat - mixer.totalMixedFrames % beat) % beat;
    }

    // Behind the silence that the device got first, the frame of this number is as far from being heard as any can be.
    static int64_t FramesUntil(const OutputClock& clock) {
        if (clock.frequency == 0) return 0;
        const auto now = static_cast<int64_t>(__uint128_t{clock.position} * mixer.format->rate / clock.frequency);
        return std::clamp<int64_t>(now - mixer.totalMixedFrames, 0, mixer.silentFrames);
    }

    int64_t FrameAt(const OutputClock& clock) const {
        if (clock.frequency == 0 || source_.Length() == 0) return 0;
        const auto now = static_cast<int64_t>(__uint128_t{clock.position} * source_.format.rate / clock.frequency);
        const int64_t elapsed = std::max<int64_t>(now - *startTime_, 0);
        return source_.loop ? elapsed % source_.Length() : std::min(elapsed, source_.Length());
    }

    const std::shared_ptr<WaveDataBlock> block_;
    MixSource source_;
    bool playing_ = false;
    bool heard_ = false;      // since it was started
    int64_t restFrames_ = 0;  // before its first one
    bool frequencySet_ = false;
    std::optional<int64_t> startTime_;  // when its first frame is heard, in its own frames on the device's clock
};

// Takes what is left of the stopped voices for this block.
void MixEnding(std::span<MixFrame> block) {
    const std::span ending = mixer.ending;
    const size_t count = std::min(block.size(), ending.size());
    for (size_t i = 0; i < count; ++i) {
        block[i].left += ending[i].left;
        block[i].right += ending[i].right;
    }
    std::ranges::copy(ending.subspan(count), ending.begin());
    std::ranges::fill(ending.last(count), MixFrame{});
}

}  // namespace

MixerOutput::~MixerOutput() {
    const LibLockGuard guard(mixLock);
    mixer = {};
}

std::unique_ptr<SoundVoice> MixerOutput::CreateVoice(const PcmFormat& format, std::shared_ptr<WaveDataBlock> block,
                                                     bool) {
    return std::make_unique<MixerVoice>(format, std::move(block));
}

void LogOutputFormat(const OutputFormat& format) {
    AddLogFormatUtf16(u"チャンネル数  　   : %d ch", format.channels);
    AddLogFormatUtf16(u"量子化ビット深度   : %d bit", format.containerBits);
    AddLogFormatUtf16(u"有効ビット深度　   : %d bit", format.validBits);
    AddLogFormatUtf16(u"サンプリングレート : %d Hz", format.rate);
    AddLogFormatUtf16(format.isFloat ? u"データ形式         : 浮動小数点型" : u"データ形式         : 整数型");
}

int SetupMixAccumulator(const OutputFormat& format, int frames, int silentFrames) {
    const bool makesSense = PcmFormat{.channels = 1, .rate = format.rate, .bits = 16}.IsPlayable() && frames > 0;
    const size_t size = size_t(frames) + format.glideFrames;
    LibBuffer<MixFrame> accumulator(
        static_cast<MixFrame*>(makesSense ? AllocLibMemory(sizeof(MixFrame) * size) : nullptr));
    if (!accumulator) return AddErrorLogTextUtf16(u"自前ミキシング処理用のメモリの確保に失敗しました\n");
    const LibLockGuard guard(mixLock);
    mixer.format = format;
    mixer.accumulator.swap(accumulator);
    mixer.capacity = frames;
    mixer.ending = {mixer.accumulator.get() + frames, size - frames};
    std::ranges::fill(mixer.ending, MixFrame{});
    mixer.limiter = {};
    mixer.totalMixedFrames = 0;
    mixer.silentFrames = silentFrames;
    for (MixerVoice* voice : mixer.playList) voice->NoteStartTime();
    return 0;
}

int MixSoundBuffers(uint8_t* left, uint8_t* right, int stride, int frames) {
    const LibLockGuard guard(mixLock);
    if (!mixer.format) return -1;
    // More frames than the accumulator holds are mixed in several rounds: nothing is allocated here.
    for (int64_t done = 0; done < frames; done += mixer.capacity) {
        const std::span block(mixer.accumulator.get(), std::min<int64_t>(frames - done, mixer.capacity));
        std::ranges::fill(block, MixFrame{});
        std::erase_if(mixer.playList, [&](MixerVoice* voice) { return !voice->MixInto(block); });
        MixEnding(block);
        LimitPeaks(mixer.limiter, *mixer.format, block);
        WriteMixFrames(block, *mixer.format, left + done * stride, right + done * stride, stride);
        mixer.totalMixedFrames += std::ssize(block);
    }
    return 0;
}

int GetSoundDelay() {
    const auto clock = IsSoundOutputOpen() ? GetSoundOutputPlayPosition() : std::nullopt;
    const LibLockGuard guard(mixLock);
    if (!clock || clock->frequency == 0 || !mixer.format) return 0;
    const double mixed = static_cast<double>(mixer.silentFrames + mixer.totalMixedFrames) / mixer.format->rate;
    const double heard = static_cast<double>(clock->position) / static_cast<double>(clock->frequency);
    return static_cast<int>(std::lround(std::max(mixed - heard, 0.0) * 1000));
}

}  // namespace qz
