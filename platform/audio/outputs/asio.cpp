#include "asio.h"

#include <algorithm>

#include "failures.h"
#include "samples.h"
#include "single_interface.h"
#include "sound_device.h"
#include "testing_registry.h"
#include "testing_sound.h"

namespace win {

namespace {

constexpr GUID driverId{0x7D0A5100, 0x1A2B, 0x3C4D, {0x5E, 0x6F, 0, 0, 0, 0, 0, 0xA5}};
constexpr const char16_t* driverIdText = u"{7D0A5100-1A2B-3C4D-5E6F-0000000000A5}";
constexpr LONG shortestHalf = 64, longestHalf = 4096, preferredHalf = 256;
constexpr int channelCount = 2;

struct SampleType {
    ASIOSampleType type;
    SampleLayout layout;
    int unusedBits = 0;  // the upper ones
};

constexpr SampleType sampleTypes[] = {
    {ASIOSTInt16LSB, {1, 2}},         {ASIOSTInt24LSB, {1, 3}},       {ASIOSTInt32LSB, {1, 4}},
    {ASIOSTFloat32LSB, {1, 4, true}}, {ASIOSTInt32LSB16, {1, 4}, 16}, {ASIOSTInt32LSB18, {1, 4}, 14},
    {ASIOSTInt32LSB20, {1, 4}, 12},   {ASIOSTInt32LSB24, {1, 4}, 8},
};

class AsioDriver;

testing::AsioCard card;
AsioDriver* loadedDriver = nullptr;

class AsioDriver final : public SingleInterface<IASIO, driverId>, SoundDevice {
public:
    AsioDriver() {
        loadedDriver = this;
        PlayAt(rate_);
    }

    ~AsioDriver() override {
        speaker_->Remove(*this);
        loadedDriver = nullptr;
    }

    BOOL init(HWND) override { return !MustFail("IASIO::init"); }

    ASIOError getBufferSize(LONG* minimum, LONG* maximum, LONG* preferred, LONG* granularity) override {
        if (MustFail("IASIO::getBufferSize")) return ASE_NotPresent;
        *minimum = shortestHalf;
        *maximum = longestHalf;
        *preferred = preferredHalf;
        *granularity = 1;
        return ASE_OK;
    }

    ASIOError getChannelInfo(ASIOChannelInfo* info) override {
        if (MustFail("IASIO::getChannelInfo") || info->isInput) return ASE_NotPresent;
        info->type = card.sampleType;
        return ASE_OK;
    }

    ASIOError setSampleRate(double rate) override {
        return MustFail("IASIO::setSampleRate") || !TakeRate(rate) ? ASE_NoClock : ASE_OK;
    }

    ASIOError getSampleRate(double* rate) override {
        const auto guard = speaker_->Hold();
        *rate = rate_;
        return MustFail("IASIO::getSampleRate") ? ASE_NoClock : ASE_OK;
    }

    ASIOError createBuffers(ASIOBufferInfo* infos, LONG count, LONG size, const ASIOCallbacks* callbacks) override {
        const auto type = std::ranges::find(sampleTypes, card.sampleType, &SampleType::type);
        if (MustFail("IASIO::createBuffers") || type == std::end(sampleTypes)) return ASE_NotPresent;
        if (!buffers_[0].empty() || size < shortestHalf || size > longestHalf) return ASE_InvalidMode;
        const auto isOutput = [](auto& info) {
            return !info.isInput && (info.channelNum == 0 || info.channelNum == 1);
        };
        if (!std::ranges::all_of(std::span(infos, count), isOutput)) return ASE_InvalidParameter;

        type_ = *type;
        halfFrames_ = size;
        callbacks_ = *callbacks;
        const size_t halfSize = halfFrames_ * type_.layout.FrameSize();
        for (auto& buffer : buffers_) buffer.assign(2 * halfSize, 0);
        for (ASIOBufferInfo& info : std::span(infos, count)) {
            info.buffers[0] = buffers_[info.channelNum].data();
            info.buffers[1] = buffers_[info.channelNum].data() + halfSize;
        }
        // A driver begins by asking whether its host understands a request to start anew.
        constexpr LONG isSupported = 1, resetRequest = 3;
        callbacks_.asioMessage(isSupported, resetRequest, nullptr, nullptr);
        return ASE_OK;
    }

    ASIOError disposeBuffers() override {
        stop();
        for (auto& buffer : buffers_) buffer.clear();
        callbacks_ = {};
        return ASE_OK;
    }

    ASIOError start() override {
        if (MustFail("IASIO::start") || buffers_[0].empty()) return ASE_InvalidMode;
        const auto guard = speaker_->Hold();
        played_ = 0;
        speaker_->Add(*this);
        return ASE_OK;
    }

    ASIOError stop() override {
        speaker_->Remove(*this);
        return ASE_OK;
    }

    ASIOError outputReady() override { return ASE_OK; }

    void AnnounceRate(double rate) {
        const auto guard = speaker_->Hold();
        TakeRate(rate);
        if (callbacks_.sampleRateDidChange) callbacks_.sampleRateDidChange(rate);
    }

private:
    bool TakeRate(double rate) {
        if (!CanPlayAt(rate)) return false;
        const auto guard = speaker_->Hold();
        PlayAt(rate_ = rate);
        return true;
    }

    // While one half plays, the other is filled.
    StereoFrame NextFrame() override {
        if (played_ % halfFrames_ == 0) callbacks_.bufferSwitch(played_ == 0 ? 1 : 0, true);
        const auto read = [&](int channel) {
            return type_.layout.ReadChannel(buffers_[channel].data(), played_, 0) * (1 << type_.unusedBits);
        };
        const StereoFrame frame{read(0), read(1)};
        played_ = (played_ + 1) % (2 * halfFrames_);
        return frame;
    }

    double rate_ = speaker_->Rate();
    SampleType type_{};
    ASIOCallbacks callbacks_;
    std::vector<uint8_t> buffers_[channelCount];
    size_t halfFrames_ = 0;
    size_t played_ = 0;  // frames, from the start of the first half
};

}  // namespace

void testing::InstallAsioDriver(const AsioCard& newCard) {
    card = newCard;
    const std::u16string key = u"Software\\ASIO\\" + card.key;
    SetRegistryValue(HKEY_LOCAL_MACHINE, key, u"CLSID", driverIdText);
    if (!card.description.empty()) SetRegistryValue(HKEY_LOCAL_MACHINE, key, u"Description", card.description);
    SetRegistryValue(HKEY_CLASSES_ROOT, std::u16string(u"CLSID\\") + driverIdText + u"\\InprocServer32", u"",
                     card.file);
}

void testing::AnnounceAsioRate(double rate) {
    if (loadedDriver) loadedDriver->AnnounceRate(rate);
}

extern const ComClass asioDriverClass{driverId, []() -> IUnknown* { return new AsioDriver; }};

}  // namespace win
