/*
 * Opens the default render endpoint and keeps its buffer filled from the mixer. Open runs a chain
 * of steps, where each relies on what the earlier ones left in the fields: endpoint, client,
 * latency, format, services and finally the thread. The first step to fail ends the chain with a
 * result that tells the caller to try shared mode or to give up. In exclusive mode the device's
 * event drives the mixing, in shared mode a timer of half the latency. A refused exclusive format
 * can still be replaced while the client is initialized, so format_ is settled only after that
 * step.
 */
#include "QzWasapiDevice.h"

#include <algorithm>

#include "QzLog.h"
#include "QzWasapiOutput.h"

namespace qz {

namespace {

using win::FAILED;

// A reference time counts units of 100 ns, so a millisecond has 10,000 of them.
constexpr win::REFERENCE_TIME timesPerMillisecond = win::referenceTimesPerSecond / 1000;
// Only exclusive mode waits this long. If the event stays away, WasapiPlayThread returns without
// mixing and the thread waits again.
constexpr int longestEventWait = 2000;  // milliseconds
constexpr int glidesPerSecond = 60;     // so that a fade whose volume is set in every frame is even

class Q_CMMNotificationClient
    : public win::SingleInterface<win::IMMNotificationClient, win::IID_IMMNotificationClient> {
public:
    // The listener keeps a reference, so the flag must outlive the device that registers it.
    explicit Q_CMMNotificationClient(std::atomic<bool>& changed) : changed_(changed) {}

    win::HRESULT OnDeviceStateChanged(const char16_t*, win::DWORD) override { return win::S_OK; }
    win::HRESULT OnDeviceAdded(const char16_t*) override { return win::S_OK; }
    win::HRESULT OnDeviceRemoved(const char16_t*) override { return win::S_OK; }
    win::HRESULT OnPropertyValueChanged(const char16_t*, const win::GUID&) override { return win::S_OK; }
    win::HRESULT OnDefaultDeviceChanged(win::EDataFlow flow, win::ERole role, const char16_t*) override {
        // The system reports every flow and role separately. Only the pair that FindEndpoint asks
        // for counts, and the call comes on a thread of the system, so it does no more than set
        // the atomic flag.
        if (flow == win::eRender && role == win::eConsole) changed_ = true;
        return win::S_OK;
    }

private:
    std::atomic<bool>& changed_;
};

// What is offered to a device in exclusive mode that refuses the wanted format, in this order.
std::vector<win::WAVEFORMATEXTENSIBLE> CandidateFormats() {
    constexpr struct {
        int container, valid;
        bool isFloat;
    } widths[] = {{16, 16, false}, {24, 24, false}, {32, 24, false}, {32, 32, false}, {32, 32, true}};
    std::vector<win::WAVEFORMATEXTENSIBLE> formats;
    // The rate is the outer loop, so all five widths at 44100 are offered before any at 48000. A
    // sample of 24 valid bits comes both packed in 24 bits and in a container of 32.
    for (const int rate : {44100, 48000, 88200, 96000, 176400, 192000}) {
        for (const auto& [container, valid, isFloat] : widths) {
            formats.push_back(win::MakeExtensibleWaveFormat(2, rate, container, valid, isFloat));
        }
    }
    return formats;
}

// The valid bits are the upper ones of a sample, so the mixer fills it as if all were valid.
OutputFormat MixerFormatOf(const win::WAVEFORMATEXTENSIBLE& format) {
    // A glide lasts a sixtieth of a second: 800 frames at 48000.
    return {.rate = static_cast<int>(format.Format.nSamplesPerSec),
            .channels = format.Format.nChannels,
            .containerBits = format.Format.wBitsPerSample,
            .validBits = format.Format.wBitsPerSample,
            .isFloat = format.SubFormat == win::KSDATAFORMAT_SUBTYPE_IEEE_FLOAT,
            .glideFrames = static_cast<int>(format.Format.nSamplesPerSec) / glidesPerSecond};
}

void LogFormat(const win::WAVEFORMATEXTENSIBLE& format) {
    // The log shows the real valid bits, such as 24 in a container of 32, which the mixer's form
    // leaves out.
    OutputFormat output = MixerFormatOf(format);
    output.validBits = format.wValidBitsPerSample;
    LogOutputFormat(output);
}

void LogDeviceName(win::IMMDevice& endpoint) {
    ComPtr<win::IPropertyStore> properties;
    win::PROPVARIANT name;
    if (FAILED(endpoint.OpenPropertyStore(win::STGM_READ, properties.Receive()))) return;
    if (FAILED(properties->GetValue(win::PKEY_Device_FriendlyName, &name))) return;
    AddLogFormatUtf16(u"デバイス名 : %s", name.pwszVal);
    WinApi().PropVariantClear(&name);
}

double Milliseconds(win::REFERENCE_TIME time) { return static_cast<double>(time) / timesPerMillisecond; }

WasapiResult Fail(std::u16string_view message) {
    AddErrorLogTextUtf16(message);
    return WasapiResult::Unavailable;
}

template <class Service>
bool GetService(win::IAudioClient& client, const win::GUID& id, ComPtr<Service>& service) {
    // COM hands the pointer over with its reference already counted, so it goes straight into the
    // smart pointer, which is null afterwards if the service was refused.
    void* object = nullptr;
    if (!FAILED(client.GetService(id, &object))) *service.Receive() = static_cast<Service*>(object);
    return service;
}

}  // namespace

WasapiDevice::WasapiDevice(std::atomic<bool>& changed) : exclusive_(wasapiSettings.exclusiveMode) {
    *listener_.Receive() = new Q_CMMNotificationClient(changed);
}

WasapiDevice::~WasapiDevice() {
    // The thread ends first because its step uses the client and the renderer. The listener is
    // then unregistered, as it writes to a flag that this object doesn't own.
    thread_.Stop();
    if (enumerator_) enumerator_->UnregisterEndpointNotificationCallback(listener_);
}

WasapiResult WasapiDevice::Open() {
    using Self = WasapiDevice;
    const LogIndent indent;
    const auto chooseFormat = exclusive_ ? &Self::ChooseExclusiveFormat : &Self::ChooseSharedFormat;
    for (const auto step : {&Self::FindEndpoint, &Self::ChooseLatency, chooseFormat, &Self::InitializeClient,
                            &Self::GetServices, &Self::StartPlaying}) {
        if (const Failure failure = (this->*step)()) return *failure;
    }
    AddLogFormatUtf16(exclusive_ ? u"動作モード         : 排他モード" : u"動作モード         : 共有モード");
    return WasapiResult::Opened;
}

std::optional<OutputClock> WasapiDevice::ReadClock() {
    // The position counts in units of the frequency, so position divided by frequency gives
    // seconds.
    OutputClock now;
    if (FAILED(clock_->GetFrequency(&now.frequency)) || FAILED(clock_->GetPosition(&now.position, nullptr))) return {};
    return now;
}

WasapiDevice::Failure WasapiDevice::FindEndpoint() {
    if (FAILED(enumerator_.Create(win::CLSID_MMDeviceEnumerator, win::IID_IMMDeviceEnumerator))) {
        return Fail(u"IMMDeviceEnumerator の取得に失敗しました\n");
    }
    // Registered before the default endpoint is asked for, so that a change between the two calls
    // is noticed and not lost.
    enumerator_->RegisterEndpointNotificationCallback(listener_);
    if (FAILED(enumerator_->GetDefaultAudioEndpoint(win::eRender, win::eConsole, endpoint_.Receive()))) {
        return Fail(u"IMMDevice の取得に失敗しました\n");
    }
    LogDeviceName(*endpoint_);
    if (!ActivateClient()) return Fail(u"オーディオクライアントの取得に失敗しました\n");
    return {};
}

WasapiDevice::Failure WasapiDevice::ChooseLatency() {
    win::REFERENCE_TIME standard = 0, minimum = 0;
    if (FAILED(client_->GetDevicePeriod(&standard, &minimum))) return WasapiResult::Unavailable;
    // A negative wish, also the one without user settings, takes the device's standard period.
    // Others are raised to the minimum: with a minimum of 30,000 (3 ms), a wish of 0 gives 30,000
    // and one of 100,000 stays.
    const win::REFERENCE_TIME wanted = wasapiSettings.userFormat.value_or(WasapiUserFormat{}).latency;
    latency_ = wanted >= 0 ? std::max(wanted, minimum) : standard;
    AddLogFormatUtf16(u"デフォルト遅延時間 : %.3f ms", Milliseconds(standard));
    AddLogFormatUtf16(u"最小遅延時間       : %.3f ms", Milliseconds(minimum));
    AddLogFormatUtf16(u"遅延時間           : %.3f ms", Milliseconds(latency_));
    return {};
}

WasapiDevice::Failure WasapiDevice::ChooseSharedFormat() {
    win::WAVEFORMATEX* mixFormat = nullptr;
    if (FAILED(client_->GetMixFormat(&mixFormat))) {
        return Fail(u"WASAPI の共有モードのサウンドフォーマットの取得に失敗しました\n");
    }
    // The system allocates the mix format and leaves it to the caller to free, so it is copied
    // into format_ first.
    format_ = win::ExtendWaveFormat(*mixFormat);
    WinApi().CoTaskMemFree(mixFormat);
    LogFormat(format_);
    return {};
}

WasapiDevice::Failure WasapiDevice::ChooseExclusiveFormat() {
    const auto isSupported = [&](const win::WAVEFORMATEXTENSIBLE& format) {
        // Compared with S_OK and not tested with FAILED, since S_FALSE is a success code that
        // means the format isn't supported as it stands.
        return client_->IsFormatSupported(win::AUDCLNT_SHAREMODE_EXCLUSIVE, &format.Format, nullptr) == win::S_OK;
    };
    const int rate = wasapiSettings.userFormat.value_or(WasapiUserFormat{}).rate;
    format_ = win::MakeExtensibleWaveFormat(2, rate, 16, 16, false);
    if (!isSupported(format_)) {
        AddLogFormatUtf16(u"デバイスが指定のフォーマットに非対応だったため他のフォーマットでの初期化を試みます");
        const auto candidates = CandidateFormats();
        const auto found = std::ranges::find_if(candidates, isSupported);
        if (found == candidates.end()) {
            AddLogTextUtf16(u"WASAPI の排他モードがサポートするフォーマットが見つかりませんでした\n");
            AddLogTextUtf16(u"排他モードの初期化に失敗したので共有モードの初期化を試行します\n");
            return WasapiResult::TryShared;
        }
        format_ = *found;
    }
    LogFormat(format_);
    return {};
}

// A client that has refused once is of no use for another try.
WasapiDevice::Failure WasapiDevice::InitializeClient() {
    // The loop does nothing when the first try has worked. In shared mode a refusal is final, as
    // the format is the system's own; in exclusive mode every candidate gets a fresh client. If no
    // new client can be had, client_ is null, which ends the loop and is reported apart from a
    // refused format.
    win::HRESULT result = InitializeAligned();
    for (const win::WAVEFORMATEXTENSIBLE& candidate : CandidateFormats()) {
        if (!FAILED(result) || !exclusive_ || !client_) break;
        format_ = candidate;
        formatChanged_ = true;
        if (ActivateClient()) result = InitializeAligned();
    }
    if (!client_) return FailInThisMode(u"オーディオクライアントの再取得に失敗しました\n");
    if (!FAILED(result)) return {};
    return FailInThisMode(FormatLogLine(u"オーディオクライアントの初期化に失敗しました　エラーコード：%08x", result));
}

WasapiDevice::Failure WasapiDevice::GetServices() {
    if (!GetService(*client_, win::IID_IAudioClock, clock_)) return Fail(u"オーディオクロックの取得に失敗しました\n");
    if (formatChanged_) {
        AddLogFormatUtf16(u"フォーマットに変更があったためフォーマット情報を再出力");
        LogFormat(format_);
    }
    const win::HANDLE event = thread_.CreateEvent();
    if (!event) return FailInThisMode(u"イベントオブジェクトの作成に失敗しました\n");
    // Only an exclusive stream is opened with the event flag, and it needs the handle before it
    // starts. The event is made in shared mode too, because the play thread rests on it and is
    // stopped through it.
    if (exclusive_ && FAILED(client_->SetEventHandle(event))) {
        return FailInThisMode(u"イベントオブジェクトの設定に失敗しました\n");
    }
    if (!GetService(*client_, win::IID_IAudioRenderClient, renderer_)) {
        return FailInThisMode(u"オーディオレンダラーの取得に失敗しました\n");
    }
    return {};
}

WasapiDevice::Failure WasapiDevice::StartPlaying() {
    win::BYTE* data = nullptr;
    int silentFrames = 0;
    if (!FAILED(client_->GetBufferSize(&bufferFrames_)) && !FAILED(renderer_->GetBuffer(bufferFrames_, &data))) {
        silentFrames = static_cast<int>(bufferFrames_);
        // The whole buffer is filled with silence before the start, so the device has something to
        // play until the first pass. The mixer is told how many frames went ahead of its own; that
        // stays 0 if the buffer couldn't be had.
        std::fill_n(data, size_t{bufferFrames_} * format_.Format.nBlockAlign, 0);
        renderer_->ReleaseBuffer(bufferFrames_, 0);
    }
    if (SetupMixAccumulator(MixerFormatOf(format_), static_cast<int>(bufferFrames_), silentFrames) < 0) {
        return Fail(u"自前ミキシング作業用バッファの確保に失敗しました\n");
    }
    // Waking twice per latency refills a shared buffer before it runs dry. 100,000 units are 10 ms
    // and give a rest of 5 ms; a latency below 2 ms would give 0, which is raised to 1 so that the
    // thread still rests.
    const int halfLatency = std::max(static_cast<int>(latency_ / timesPerMillisecond / 2), 1);
    if (!thread_.Start(exclusive_ ? longestEventWait : halfLatency,
                       [this](bool signalled) { WasapiPlayThread(signalled); })) {
        return Fail(u"オーディオ再生用スレッドの作成に失敗しました\n");
    }
    // The thread is already waiting when the device begins to signal. If the start fails, the
    // destructor stops the thread.
    if (FAILED(client_->Start())) return Fail(u"オーディオクライアントの開始に失敗しました\n");
    return {};
}

bool WasapiDevice::ActivateClient() {
    // The old client is let go before another is asked for. On failure the field stays null, and
    // InitializeClient tests for that.
    client_.Reset();
    void* object = nullptr;
    if (FAILED(endpoint_->Activate(win::IID_IAudioClient, win::CLSCTX_INPROC_SERVER, nullptr, &object))) return false;
    *client_.Receive() = static_cast<win::IAudioClient*>(object);
    return true;
}

// Tries a second time with the latency that the device names, when it can't have this one.
win::HRESULT WasapiDevice::InitializeAligned() {
    const auto initialize = [&] {
        // Shared mode takes no period of its own, so 0 is passed. An exclusive stream driven by
        // events needs a period equal to the buffer's duration, hence latency_ twice.
        if (!exclusive_) return client_->Initialize(win::AUDCLNT_SHAREMODE_SHARED, 0, latency_, 0, &format_.Format, {});
        return client_->Initialize(win::AUDCLNT_SHAREMODE_EXCLUSIVE, win::AUDCLNT_STREAMFLAGS_EVENTCALLBACK, latency_,
                                   latency_, &format_.Format, {});
    };
    const win::HRESULT result = initialize();
    if (result != win::AUDCLNT_E_BUFFER_SIZE_NOT_ALIGNED) return result;

    AddLogFormatUtf16(
        u"オーディオクライアントの初期化が AUDCLNT_E_BUFFER_SIZE_NOT_ALIGNED "
        u"エラーで失敗しました、遅延時間を調整します");
    win::UINT frames = 0;
    // After this error the client still answers with the next aligned buffer size. 480 frames at
    // 48000 per second make a latency of 100,000 units, or 10 ms.
    if (FAILED(client_->GetBufferSize(&frames))) return result;
    AddLogFormatUtf16(u"オーディオクライアントのバッファサンプル数 : %d sample", frames);
    latency_ = frames * win::referenceTimesPerSecond / format_.Format.nSamplesPerSec;
    AddLogFormatUtf16(u"調整後の遅延時間   : %.1f μs ( %.3f ms )", Milliseconds(latency_ * 1000),
                      Milliseconds(latency_));
    // The retry needs a new client. If there is none, the first error is returned and client_ is
    // null.
    return ActivateClient() ? initialize() : result;
}

WasapiResult WasapiDevice::FailInThisMode(std::u16string_view message) const {
    // In shared mode there is nothing left to fall back on, so TryShared is never returned there
    // and the caller's loop ends.
    if (!exclusive_) return Fail(message);
    AddLogTextUtf16(message);
    AddLogTextUtf16(u"排他モードでの初期化に失敗したので共有モードでの初期化を試行します\n");
    return WasapiResult::TryShared;
}

// One pass. Sounds move on only as they are mixed, so a pass that fails loses nothing.
void WasapiDevice::WasapiPlayThread(bool signalled) {
    win::UINT waiting = 0;
    if (exclusive_ ? !signalled : FAILED(client_->GetCurrentPadding(&waiting))) return;
    // In exclusive mode waiting stays 0 and each event refills the whole buffer. In shared mode
    // only the played part is free: with 1056 frames of which 576 wait, 480 are mixed. The min
    // keeps the unsigned difference from wrapping.
    const win::UINT frames = bufferFrames_ - std::min(waiting, bufferFrames_);
    win::BYTE* data = nullptr;
    if (frames == 0 || FAILED(renderer_->GetBuffer(frames, &data))) return;
    MixSoundBuffers(data, data + format_.Format.wBitsPerSample / 8, format_.Format.nBlockAlign,
                    static_cast<int>(frames));
    renderer_->ReleaseBuffer(frames, 0);
}

}  // namespace qz
