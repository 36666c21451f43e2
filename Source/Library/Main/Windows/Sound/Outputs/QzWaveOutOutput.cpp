/*
 * Plays the mixer's sound through waveOut with two blocks that take turns. Open sizes and prepares
 * them, mixes into both and queues them. From then on the driver's callback refills each block
 * that has been played and queues it again, until the destructor sets closing_.
 */
#include "QzWaveOutOutput.h"

#include "QzLog.h"
#include "QzSoundMixer.h"
#include "QzWinAPI.h"

namespace qz {

namespace {

constexpr int sampleSize = 2, frameSize = 2 * sampleSize;
constexpr int blocksPerSecond = 30;

class WaveOutOutput : public MixerOutput {
public:
    ~WaveOutOutput() override {
        // Set before the reset, which hands the queued blocks back as done; the callback would
        // otherwise write them again. Blocks must be out of the queue to be unprepared, and the
        // device is closed last.
        closing_ = true;
        if (!device_) return;
        WinApi().waveOutReset(device_);
        for (win::WAVEHDR& header : headers_) WinApi().waveOutUnprepareHeader(device_, &header, sizeof header);
        WinApi().waveOutClose(device_);
    }

    // Null, or the message for the step that failed.
    const char16_t* Open(const WaveOutSettings& settings) {
        const LogIndent indent;
        const OutputFormat format{.rate = settings.rate};
        // At 44100 the default is 1470 frames, or 33.333 ms.
        blockFrames_ = settings.blockFrames > 0 ? settings.blockFrames : format.rate / blocksPerSecond;
        LogOutputFormat(format);
        AddLogFormatUtf16(u"遅延時間           : %.3f ms", 1000.0 * blockFrames_ / format.rate);
        if (SetupMixAccumulator(format, blockFrames_) < 0) return u"自前ミキシング作業用バッファの確保に失敗しました\n";

        const win::WAVEFORMATEX waveFormat = win::MakePcmWaveFormat(format.channels, format.rate, format.containerBits);
        const auto open = WinApi().waveOutOpen;
        if (!open || open(&device_, win::WAVE_MAPPER, &waveFormat, WaveOutDone, this, win::CALLBACK_FUNCTION) != 0) {
            return u"waveOutOpen が失敗しました\n";
        }
        return StartBlocks();
    }

private:
    const char16_t* StartBlocks() {
        // 1470 frames of 4 bytes make 5880 bytes, and one allocation of 11,760 holds both blocks.
        const int64_t blockSize = int64_t{blockFrames_} * frameSize;
        samples_ = AllocWaveDataBlock(blockSize * std::ssize(headers_));
        if (!samples_) return u"waveOutWrite 用のバッファの確保に失敗しました\n";
        for (uint8_t* data = samples_->data.get(); win::WAVEHDR & header : headers_) {
            header = {.lpData = data, .dwBufferLength = static_cast<win::DWORD>(blockSize), .dwLoops = 1};
            data += blockSize;
            if (WinApi().waveOutPrepareHeader(device_, &header, sizeof header) != 0) {
                return u"waveOutPrepareHeader が失敗しました\n";
            }
        }
        // Writing starts only when both headers are prepared.
        for (win::WAVEHDR& header : headers_) {
            if (!MixAndWrite(header)) return u"waveOutWrite が失敗しました\n";
        }
        return nullptr;
    }

    bool MixAndWrite(win::WAVEHDR& header) {
        // The two channels are interleaved: the second begins 2 bytes in, and each moves on by 4
        // bytes per frame.
        MixSoundBuffers(header.lpData, header.lpData + sampleSize, frameSize, blockFrames_);
        return WinApi().waveOutWrite(device_, &header, sizeof header) == 0;
    }

    static void WaveOutDone(win::HWAVEOUT, win::UINT message, void* instance, win::WAVEHDR* header, uintptr_t) {
        auto& output = *static_cast<WaveOutOutput*>(instance);
        // The callback is also told of the opening and closing of the device; only a finished
        // block comes with a header.
        if (message == win::WOM_DONE && !output.closing_) output.MixAndWrite(*header);
    }

    win::HWAVEOUT device_ = nullptr;
    std::atomic<bool> closing_ = false;
    int blockFrames_ = 0;
    // The headers point into this memory, which is freed only after the destructor's body has
    // unprepared them.
    std::shared_ptr<WaveDataBlock> samples_;  // of both headers
    win::WAVEHDR headers_[2];
};

}  // namespace

SoundOutputOpening InitializeWaveOutOutput() {
    if (!waveOutSettings.use) return {};
    AddLogTextUtf16(u"MME waveOut の初期化を行います\n");
    auto output = std::make_unique<WaveOutOutput>();
    if (const char16_t* failure = output->Open(waveOutSettings)) {
        AddErrorLogTextUtf16(failure);
        waveOutSettings.use = false;
        return {};
    }
    AddLogTextUtf16(u"MME waveOut の初期化は正常に終了しました\n");
    return {std::move(output)};
}

}  // namespace qz
