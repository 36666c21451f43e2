/*
 * Opens an ASIO driver and feeds it from the library's own mixer. Open() runs its steps in order:
 * load the driver, choose the buffer size, sample type and rate, then create the buffers and
 * start. From then on the driver calls AsioBufferSwitch() whenever it wants a half filled, and
 * that mixes straight into the driver's memory. The callbacks reach the object through the static
 * pointer current, so one output can exist at a time. A step that fails returns its message, and
 * InitializeAsioOutput() then logs it, switches ASIO off and returns no output.
 */
#include "QzAsioOutput.h"

#include <algorithm>

#include "QzAsioDrivers.h"
#include "QzComPtr.h"
#include "QzLog.h"
#include "QzSoundMixer.h"
#include "QzWindow.h"
#include "asio.h"

namespace qz {

namespace {

using win::ASE_OK;

// The container is the room that a sample takes, and the valid bits are how much of it carries
// sound: type 24 puts 16 valid bits into 32.
struct SampleType {
    win::ASIOSampleType type;
    const char16_t* name;
    int containerBits = 0;  // 0: the mixer can't write such samples
    int validBits = 0;
    bool isFloat = false;
};

constexpr SampleType sampleTypes[] = {
    {0, u"ASIOSTInt16MSB"},
    {1, u"ASIOSTInt24MSB"},
    {2, u"ASIOSTInt32MSB"},
    {3, u"ASIOSTFloat32MSB"},
    {4, u"ASIOSTFloat64MSB"},
    {8, u"ASIOSTInt32MSB16"},
    {9, u"ASIOSTInt32MSB18"},
    {10, u"ASIOSTInt32MSB20"},
    {11, u"ASIOSTInt32MSB24"},
    {16, u"ASIOSTInt16LSB", 16, 16},
    {17, u"ASIOSTInt24LSB", 24, 24},
    {18, u"ASIOSTInt32LSB", 32, 32},
    {19, u"ASIOSTFloat32LSB", 32, 32, true},
    {20, u"ASIOSTFloat64LSB"},
    {24, u"ASIOSTInt32LSB16", 32, 16},
    {25, u"ASIOSTInt32LSB18", 32, 18},
    {26, u"ASIOSTInt32LSB20", 32, 20},
    {27, u"ASIOSTInt32LSB24", 32, 24},
    {32, u"ASIOSTDSDInt8LSB1"},
    {33, u"ASIOSTDSDInt8MSB1"},
    {40, u"ASIOSTDSDInt8NER8"},
};

// An unlisted type gets an empty name and 0 container bits, so ChooseSampleType() refuses it like
// a listed one that the mixer can't write.
SampleType FindSampleType(win::ASIOSampleType type) {
    const auto found = std::ranges::find(sampleTypes, type, &SampleType::type);
    return found != std::end(sampleTypes) ? *found : SampleType{type, u""};
}

bool IsPlayableRate(double rate) { return rate >= PcmFormat::minRate && rate <= PcmFormat::maxRate; }

class AsioOutput : public MixerOutput {
public:
    using Failure = const char16_t*;  // the message; null when a step has worked

    // The pointer is set before a driver is even loaded, so a callback that comes as early as the
    // start finds its output.
    explicit AsioOutput(const AsioSettings& settings) : settings_(settings) { current = this; }

    ~AsioOutput() override {
        // Stopping comes first, so that the driver no longer asks for sound when its buffers go.
        // The pointer is cleared last because callbacks read it until then. The driver itself is
        // released after this body, as a member.
        if (hasBuffers_) {
            driver_->stop();
            driver_->disposeBuffers();
        }
        current = nullptr;
    }

    Failure Open() {
        using Self = AsioOutput;
        if (!CanListAsioDrivers()) return u"ASIO の使用に必要な API が使用できませんでした\n";
        const LogIndent indent;
        // The order matters: each step uses the driver that the first one loaded, and the last one
        // needs the size, type and rate that the others chose. The first message ends the start.
        for (const auto step : {&Self::LoadDriver, &Self::ChooseBufferSize, &Self::ChooseSampleType, &Self::ChooseRate,
                                &Self::StartPlaying}) {
            if (const Failure failure = (this->*step)()) return failure;
        }
        return nullptr;
    }

private:
    Failure LoadDriver() {
        const std::vector<AsioDriverEntry> drivers = ListAsioDrivers();
        if (drivers.empty()) return u"ASIOドライバがみつかりませんでした\n";
        // With three drivers, an index of 7 picks number 2 and an index of -1 picks number 0.
        const win::GUID& id = drivers[std::clamp<int>(settings_.driverIndex, 0, std::ssize(drivers) - 1)].classId;
        AddLogFormatUtf16(u"ASIOドライバをロードします");
        // ASIO has no interface id of its own; a driver answers to its class id in both roles.
        if (win::FAILED(driver_.Create(id, id))) return u"ASIOドライバのロードに失敗しました\n";
        AddLogFormatUtf16(u"ASIOドライバをロードに成功しました");
        AddLogFormatUtf16(u"ASIOを初期化します");
        // Unlike the other calls, this one answers with a truth value, so 0 means failure here.
        if (!driver_->init(GetMainWindowHandle())) return u"ASIOの初期化に失敗しました\n";
        AddLogFormatUtf16(u"ASIOを初期化に成功しました");
        return nullptr;
    }

    Failure ChooseBufferSize() {
        win::LONG minimum = 0, maximum = 0, preferred = 0, granularity = 0;
        AddLogFormatUtf16(u"ASIOのバッファサイズを取得します");
        if (driver_->getBufferSize(&minimum, &maximum, &preferred, &granularity) != ASE_OK) {
            return u"ASIOの作成可能なバッファサイズの取得に失敗しました\n";
        }
        const int wanted = settings_.bufferFrames;
        // With limits of 64 and 2048, a wish for 4096 gives 2048 and a wish for 0 gives 64; -1
        // takes the driver's preference.
        bufferFrames_ = wanted >= 0 ? std::min(std::max(wanted, minimum), maximum) : preferred;
        AddLogFormatUtf16(u"ASIOのバッファサイズの取得に成功しました");
        AddLogFormatUtf16(u"\t最小バッファサイズ   : %d", minimum);
        AddLogFormatUtf16(u"\t最大バッファサイズ   : %d", maximum);
        AddLogFormatUtf16(u"\t優先バッファサイズ   : %d", preferred);
        AddLogFormatUtf16(u"\tバッファサイズの粒度 : %d", granularity);
        AddLogFormatUtf16(u"\t使用するバッファサイズ : %d", bufferFrames_);
        return nullptr;
    }

    Failure ChooseSampleType() {
        win::ASIOChannelInfo channel;
        AddLogFormatUtf16(u"ASIOのチャンネル情報を取得します");
        if (driver_->getChannelInfo(&channel) != ASE_OK) return u"ASIOのチャンネル情報の取得に失敗しました\n";
        const SampleType type = FindSampleType(channel.type);
        AddLogFormatUtf16(u"ASIOのチャンネル情報の取得に成功しました");
        AddLogFormatUtf16(u"\tフォーマットタイプ : %s", type.name);
        // Replaces the whole format, so the rate has to be filled in afterwards, by ChooseRate().
        format_ = {.containerBits = type.containerBits, .validBits = type.validBits, .isFloat = type.isFloat};
        return type.containerBits > 0 ? nullptr : u"ASIOのフォーマットタイプに対応していません\n";
    }

    Failure ChooseRate() {
        AddLogFormatUtf16(u"ASIOのサンプルレートを %dHz に設定します", settings_.rate);
        // A refusal is only logged. What counts is the rate read back below, which may be another
        // one than was asked for.
        AddLogFormatUtf16(driver_->setSampleRate(settings_.rate) == ASE_OK
                              ? u"ASIOのサンプルレートの設定に成功しました"
                              : u"ASIOのサンプルレートの設定に失敗しました");
        double rate = 0;
        AddLogFormatUtf16(u"ASIOのサンプルレートを取得します");
        if (driver_->getSampleRate(&rate) != ASE_OK || !IsPlayableRate(rate)) {
            return u"ASIOのサンプルレートの取得に失敗しました\n";
        }
        AddLogFormatUtf16(u"ASIOのサンプルレートの取得に成功しました");
        AddLogFormatUtf16(u"\tサンプルレート : %.3f", rate);
        // The mixer works with whole rates, so a fraction is cut off: 44100.5 becomes 44100.
        format_.rate = static_cast<int>(rate);
        return nullptr;
    }

    Failure StartPlaying() {
        // Static, because the driver keeps using the table after this function has returned.
        static constexpr win::ASIOCallbacks callbacks{AsioBufferSwitch, AsioSampleRateDidChange, AnswerMessage};
        AddLogFormatUtf16(u"ASIOのバッファを作成します");
        hasBuffers_ = driver_->createBuffers(channels_, std::ssize(channels_), bufferFrames_, &callbacks) == ASE_OK;
        if (!hasBuffers_) return u"ASIOのバッファー作成に失敗しました\n";
        AddLogFormatUtf16(u"ASIOのバッファの作成に成功しました");
        // The mixer has to be ready before the start, as the driver may ask for its first half
        // right away.
        if (SetupMixAccumulator(format_, bufferFrames_) < 0)
            return u"自前ミキシング作業用バッファの確保に失敗しました\n";
        AddLogFormatUtf16(u"ASIOのサウンドの再生を開始します");
        return driver_->start() == ASE_OK ? nullptr : u"ASIOのサウンドの再生の開始に失敗しました\n";
    }

    static void AsioBufferSwitch(win::LONG half, win::BOOL /*directProcess*/) {
        const auto samplesOf = [=](int channel) {
            return static_cast<uint8_t*>(current->channels_[channel].buffers[half]);
        };
        // The channels have separate buffers, so samples of one channel lie next to each other:
        // 24-bit containers are 3 bytes apart.
        MixSoundBuffers(samplesOf(0), samplesOf(1), current->format_.containerBits / 8, current->bufferFrames_);
        // Tells the driver that the half is filled, which lets some play it sooner. Others don't
        // support the call, so its answer is ignored.
        current->driver_->outputReady();
    }

    // Sets the mixer up again for the new rate with the same sample layout and buffer size. The
    // change stays in a local copy, as AsioBufferSwitch() needs only the layout from format_. An
    // unplayable rate leaves the mixer as it was.
    static void AsioSampleRateDidChange(double rate) {
        if (!IsPlayableRate(rate)) return;
        OutputFormat format = current->format_;
        format.rate = static_cast<int>(rate);
        SetupMixAccumulator(format, current->bufferFrames_);
    }

    static win::LONG AnswerMessage(win::LONG, win::LONG, void*, double*) { return 0; }  // none is understood

    static inline AsioOutput* current = nullptr;  // a driver doesn't tell its callbacks whose they are

    const AsioSettings settings_;
    ComPtr<win::IASIO> driver_;
    OutputFormat format_;  // with the rate that it had at the start
    int bufferFrames_ = 0;
    win::ASIOBufferInfo channels_[2] = {{.channelNum = 0}, {.channelNum = 1}};
    bool hasBuffers_ = false;
};

}  // namespace

SoundOutputOpening InitializeAsioOutput() {
    if (!asioSettings.use) return {};
    AddLogTextUtf16(u"ASIO の初期化を行います\n");
    auto output = std::make_unique<AsioOutput>(asioSettings);
    // On failure the output is destroyed on return, which also disposes of buffers that a late
    // step had created.
    if (const AsioOutput::Failure failure = output->Open()) {
        AddErrorLogTextUtf16(failure);
        asioSettings.use = false;
        return {};
    }
    AddLogTextUtf16(u"ASIO の初期化に成功しました\n");
    return {std::move(output)};
}

}  // namespace qz
