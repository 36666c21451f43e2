#pragma once

#include "QzComPtr.h"
#include "QzPlayThread.h"
#include "QzSoundMixer.h"
#include "wasapi.h"

namespace qz {

enum class WasapiResult { Opened, TryShared, Unavailable };

// The default device of the moment, opened as `wasapiSettings` say, and the thread that fills it from the own mixer.
class WasapiDevice {
public:
    explicit WasapiDevice(std::atomic<bool>& changed);  // set, on any thread, when another device becomes the default
    ~WasapiDevice();

    WasapiResult Open();  // once; logs how it goes
    std::optional<OutputClock> ReadClock();

private:
    using Failure = std::optional<WasapiResult>;  // nothing when a step has worked

    Failure FindEndpoint();
    Failure ChooseLatency();
    Failure ChooseSharedFormat();
    Failure ChooseExclusiveFormat();
    Failure InitializeClient();
    Failure GetServices();
    Failure StartPlaying();

    bool ActivateClient();
    win::HRESULT InitializeAligned();
    WasapiResult FailInThisMode(std::u16string_view message) const;
    void WasapiPlayThread(bool signalled);

    const bool exclusive_;
    win::REFERENCE_TIME latency_ = 0;
    win::WAVEFORMATEXTENSIBLE format_;
    bool formatChanged_ = false;  // since it was logged
    win::UINT bufferFrames_ = 0;

    PlayThread thread_;  // its event must outlive the client
    ComPtr<win::IMMNotificationClient> listener_;
    ComPtr<win::IMMDeviceEnumerator> enumerator_;
    ComPtr<win::IMMDevice> endpoint_;
    ComPtr<win::IAudioClient> client_;
    ComPtr<win::IAudioClock> clock_;
    ComPtr<win::IAudioRenderClient> renderer_;
};

}  // namespace qz
