/*
 * Starts DirectMusic and uses the DirectSound object that comes with it for the sounds.
 * InitializeDirectMusicOutput() creates the loader and performance, logs the ports, then starts
 * the audio; only after that does GetDirectMusic() give the music code something to play with.
 * DirectMusicOutput inherits the making of voices from DirectSoundOutput, which works once
 * InitAudio has filled in directSound_.
 */
#include "QzDirectMusicOutput.h"

#include "QzDirectSoundOutput.h"
#include "QzOutputSteps.h"
#include "QzWasapiOutput.h"
#include "QzXAudio2Output.h"

namespace qz {

namespace {

using win::FAILED;

DirectMusic* openMusic = nullptr;

// The two objects serve only to list the ports in the log and are released on return. Failing to
// get them still ends the start.
bool LogPorts() {
    ComPtr<win::IDirectMusic> music;
    ComPtr<win::IDirectMusic8> music8;
    if (FAILED(music.Create(win::CLSID_DirectMusic, win::IID_IDirectMusic))) {
        return FailStep(u"DirectMusic オブジェクトの取得に失敗しました\n");
    }
    if (!music8.Query(*music, win::IID_IDirectMusic8))
        return FailStep(u"DirectMusic8 オブジェクトの取得に失敗しました\n");
    win::DMUS_PORTCAPS port;
    // The end of the list is reported by S_FALSE, which is no failure code, so the loop has to
    // compare with S_OK.
    for (int index = 0; music8->EnumPort(index, &port) == win::S_OK; ++index) {
        const std::u16string description(port.wszDescription, std::size(port.wszDescription));  // it may fill them all
        AddLogFormatUtf16(u"%s  Device%d:%s ",
                          port.dwClass == win::DMUS_PC_OUTPUTCLASS ? u"Output port" : u"Input port", index,
                          description.c_str());
    }
    return true;
}

class DirectMusicOutput : public DirectSoundOutput {
public:
    ~DirectMusicOutput() override {
        // Takes the performance out of reach before it is shut down. Without a performance, as
        // after a failed CreateObjects(), there is nothing to stop.
        openMusic = nullptr;
        if (!music_.performance) return;
        // A null segment stops whatever is playing. CloseDown() has to come before the performance
        // is released.
        music_.performance->Stop(nullptr, nullptr, 0, 0);
        music_.performance->CloseDown();
    }

    bool CreateObjects() {
        if (FAILED(music_.loader.Create(win::CLSID_DirectMusicLoader, win::IID_IDirectMusicLoader8))) {
            AddLogTextUtf16(u"DirectMusicLoader8 オブジェクトの作成に失敗しました\n");
            return FailStep(u"前バージョンでの初期化処理に移ります\n");
        }
        return !FAILED(
                   music_.performance.Create(win::CLSID_DirectMusicPerformance, win::IID_IDirectMusicPerformance8)) ||
               FailStep(u"DirectMusicPerformance オブジェクトの作成に失敗しました\n");
    }

    bool StartAudio() {
        constexpr win::DWORD channels = 64;
        const win::DWORD path = midiMode == MidiMode::DirectMusic ? win::DMUS_APATH_DYNAMIC_STEREO
                                                                  : win::DMUS_APATH_SHARED_STEREOPLUSREVERB;
        const win::DMUS_AUDIOPARAMS parameters{
            .fInitNow = true,
            .dwValidData = win::DMUS_AUDIOPARAMS_FEATURES | win::DMUS_AUDIOPARAMS_SAMPLERATE,
            .dwFeatures = win::DMUS_AUDIOF_ALL,
            .dwSampleRate = 44100};
        ComPtr<win::IDirectMusic> ports;
        // Creates the DirectSound object and hands it to directSound_, which the base class needs
        // for its voices.
        if (FAILED(music_.performance->InitAudio(ports.Receive(), directSound_.Receive(), nullptr, path, channels,
                                                 win::DMUS_AUDIOF_ALL, &parameters))) {
            return FailStep(u"DirectMusicPerformanceオブジェクトの初期化に失敗しました\n");
        }
        music_.performance->GetGlobalParam(win::GUID_PerfMasterVolume, &music_.masterVolume, sizeof(win::LONG));
        // Set only after InitAudio has worked, so other code doesn't meet a performance that can't
        // play.
        openMusic = &music_;
        if (wasapiSettings.unavailable) StandInForWasapi();
        return true;
    }

private:
    DirectMusic music_;
};

}  // namespace

DirectMusic* GetDirectMusic() { return openMusic; }

SoundOutputOpening InitializeDirectMusicOutput() {
    if (midiMode != MidiMode::DirectMusicWithReverb && midiMode != MidiMode::DirectMusic) return {};
    AddLogTextUtf16(u"DirectSound8 の初期化を行います\n");
    xaudio2Settings.use = false;
    auto output = std::make_unique<DirectMusicOutput>();
    // Missing objects are no reason to give up: songs go to MCI and the empty answer leaves the
    // sounds to another output. From the next step on, a failure gives up instead.
    if (!output->CreateObjects()) {
        midiMode = MidiMode::Mci;
        return {};
    }
    if (!LogPorts() || !output->StartAudio()) return {.giveUp = true};
    return {std::move(output)};
}

}  // namespace qz
