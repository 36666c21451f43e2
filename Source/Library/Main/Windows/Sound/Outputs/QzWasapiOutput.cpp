#include "QzWasapiOutput.h"

#include <algorithm>
#include <chrono>

#include "QzLog.h"
#include "QzWasapiDevice.h"

namespace qz {

namespace {

using namespace std::chrono_literals;
using RealClock = std::chrono::steady_clock;

// Stands in while no device can be opened. It mixes in real time for nobody, so that sounds go on and end.
class SilentDevice {
public:
    SilentDevice() {
        if (SetupMixAccumulator(format, blockFrames) < 0 || !thread_.CreateEvent()) return;
        thread_.Start(blockTime.count(), [this](bool) { CatchUp(); });
    }

    bool IsRetryDue() const { return RealClock::now() - since_ >= 1s; }

private:
    static constexpr OutputFormat format{};
    static constexpr std::chrono::milliseconds blockTime = 10ms, longestCatchUp = 50ms;
    static constexpr int blockFrames = format.rate * blockTime / 1s;
    static constexpr int sampleSize = format.containerBits / 8, frameSize = sampleSize * format.channels;

    void CatchUp() {
        uint8_t block[blockFrames * frameSize];
        const auto now = RealClock::now();
        // A long stall is not made up in full. After 200 ms without a pass, the start moves to 50
        // ms ago and five blocks of 10 ms are mixed.
        for (mixedUntil_ = std::max(mixedUntil_, now - longestCatchUp); mixedUntil_ < now; mixedUntil_ += blockTime) {
            MixSoundBuffers(block, block + sampleSize, frameSize, blockFrames);
        }
    }

    const RealClock::time_point since_ = RealClock::now();
    RealClock::time_point mixedUntil_ = since_;
    PlayThread thread_;
};

class WasapiOutput : public MixerOutput {
public:
    // A device that can't be opened in exclusive mode is tried again in shared mode.
    bool Open() {
        for (;;) {
            AddLogTextUtf16(u"WASAPI の初期化を行います\n");
            const WasapiResult result = device_.emplace(deviceChanged_).Open();
            if (result == WasapiResult::Opened) break;
            device_.reset();
            if (result == WasapiResult::Unavailable) return false;
            // The next round builds a device in shared mode, which can't answer TryShared, so the
            // loop ends. The setting stays cleared for later reopenings.
            wasapiSettings.exclusiveMode = false;
        }
        AddLogTextUtf16(u"WASAPI の初期化は正常に終了しました\n");
        return true;
    }

    std::optional<OutputClock> ReadClock() override { return device_ ? device_->ReadClock() : std::nullopt; }

    bool NeedsReopen() override { return deviceChanged_ || (standIn_ && standIn_->IsRetryDue()); }

    void Reopen() override {
        device_.reset();
        standIn_.reset();
        // Cleared after the old listener is gone and before the new one registers, so a change
        // during Open isn't lost.
        deviceChanged_ = false;
        if (!Open()) standIn_.emplace();
    }

private:
    std::atomic<bool> deviceChanged_ = false;
    std::optional<WasapiDevice> device_;
    std::optional<SilentDevice> standIn_;
};

}  // namespace

SoundOutputOpening InitializeWasapiOutput() {
    if (wasapiSettings.unavailable) return {};
    auto output = std::make_unique<WasapiOutput>();
    if (output->Open()) return {std::move(output)};
    wasapiSettings.unavailable = true;
    return {};
}

}  // namespace qz
