/*
 * Opens XAudio2 as a sound output and creates its voices. Open loads the library, creates the
 * engine, then the mastering voice, and then asks for the speakers that X3DAudio's room is built
 * from. The results gather in one XAudio2System, which each voice uses by reference. A step that
 * fails ends the opening, and the destructor releases whatever had been made.
 */
#include "QzXAudio2Output.h"

#include <bit>

#include "QzOutputSteps.h"
#include "QzXAudio2Voice.h"
#include "modules.h"

namespace qz {

namespace {

using win::FAILED;

// True from a complete Open until the output is destroyed.
bool inUse = false;

bool FailToInitialize(win::HRESULT result) {
    AddLogTextUtf16(u"初期化に失敗しました\n");
    return FailStep(FormatLogLine(u"エラーコード %x", result));
}

class XAudio2Output : public SoundOutput {
public:
    // The order matters: the mastering voice belongs to the engine, and the engine may run code of
    // the module, which is therefore freed last.
    ~XAudio2Output() override {
        inUse = false;
        system_.master.reset();
        system_.engine.Reset();
        if (module_) win::FreeLibrary(module_);
    }

    bool Open() {
        const LogIndent indent;
        module_ = win::LoadLibraryW(u"XAudio2_8.dll");
        const bool is28 = module_ != nullptr;
        // Once XAudio2_8.dll has loaded, a failure in it is final; the older versions are tried
        // only when the DLL is absent.
        if (!(is28 ? CreateEngine28() : CreateEngineBefore28() && LoadX3DAudio())) return false;

        win::IXAudio2MasteringVoice* master = nullptr;
        // The reverbs of 3D sounds are later created with this same rate.
        system_.rate = xaudio2Settings.rate;
        if (FAILED(system_.engine->CreateMasteringVoice(&master, win::XAUDIO2_DEFAULT_CHANNELS, system_.rate))) {
            return FailStep(u"XAudio2MasteringVoiceの作成に失敗しました\n");
        }
        system_.master.reset(master);

        constexpr float speedOfSound = 343.5f;
        is28 ? AskMasterForSpeakers() : AskDeviceForSpeakers();
        // The room handle has to be filled in before a voice is placed, as each calculation reads
        // it.
        initializeRoom_(system_.speakers, speedOfSound, &system_.room);
        return inUse = true;
    }

    bool PlaysBlocksInPlace() const override { return true; }

    // The voice keeps a reference to system_, so it must be destroyed before this output.
    std::unique_ptr<SoundVoice> CreateVoice(const PcmFormat& format, std::shared_ptr<WaveDataBlock> block,
                                            bool is3D) override {
        return CreateXAudio2Voice(system_, format, std::move(block), is3D);
    }

    void OnStarted() override { AddLogTextUtf16(u"XAudio2 の初期化は正常に終了しました\n"); }

private:
    // The type of the pointer passed in decides the cast, so it must match the function that is
    // named. A missing function leaves it null.
    template <class Function>
    bool Find(Function*& function, const char* name) {
        function = reinterpret_cast<Function*>(win::GetProcAddress(module_, name));
        return function != nullptr;
    }

    bool FindX3DAudio() {
        return Find(initializeRoom_, "X3DAudioInitialize") && Find(system_.calculate, "X3DAudioCalculate");
    }

    // A DLL that lacks one of the functions is treated like a failed creation, with E_NOTIMPL as
    // the logged code. The createReverb found here also tells the voices that they run on 2.8.
    bool CreateEngine28() {
        AddLogTextUtf16(u"XAudio2_8.dll を使用します\n");
        decltype(&win::XAudio2Create) create = nullptr;
        decltype(&win::CreateAudioVolumeMeter) createMeter = nullptr;
        const bool isWhole = Find(create, "XAudio2Create") && Find(createMeter, "CreateAudioVolumeMeter") &&
                             Find(system_.createReverb, "CreateAudioReverb") && FindX3DAudio();
        AddLogTextUtf16(u"XAudio2 インターフェースの取得と初期化を行います....  ");
        const win::HRESULT result =
            isWhole ? create(system_.engine.Receive(), 0, win::XAUDIO2_DEFAULT_PROCESSOR) : win::E_NOTIMPL;
        if (FAILED(result)) return FailToInitialize(result);
        AddLogTextUtf16(u"成功 Ver2.8\n");
        return true;
    }

    bool CreateEngineBefore28() {
        AddLogTextUtf16(u"XAudio2 インターフェースの取得を行います....  ");
        // 2.7 is preferred to 2.6. Only a class that can't be created leads to the next one; an
        // engine that fails to initialize ends the search.
        for (const auto& [version, classId] : {std::pair{7, win::CLSID_XAudio2_7}, {6, win::CLSID_XAudio2_6}}) {
            if (FAILED(system_.engine.Create(classId, win::IID_IXAudio2))) continue;
            AddLogFormatUtf16(u"成功 Ver2.%d", version);
            AddLogTextUtf16(u"引き続きインターフェースの初期化処理...  ");
            const win::HRESULT result = system_.engine->Initialize(0, win::XAUDIO2_DEFAULT_PROCESSOR);
            if (FAILED(result)) return FailToInitialize(result);
            AddLogTextUtf16(u"成功\n");
            return true;
        }
        return FailStep(u"XAudio2インターフェースの取得に失敗しました\n");
    }

    bool LoadX3DAudio() {
        AddLogTextUtf16(u"X3DAudio.DLL の読み込み中... ");
        // module_ is still null here, since this path is taken only without the 2.8 DLL, so no
        // handle is lost.
        module_ = win::LoadLibraryW(u"X3DAudio1_7.dll");
        if (!module_ || !FindX3DAudio()) return FailStep(u"失敗、X3DAudio、XAudio2は使用しません\n");
        AddLogTextUtf16(u"成功\n");
        return true;
    }

    void AskMasterForSpeakers() {
        system_.master->GetChannelMask(&system_.speakers);
        // Each bit of the mask is one speaker: 0x3F has six bits set and gives six channels.
        system_.channels = std::popcount(system_.speakers);
    }

    // A device that doesn't answer is taken for stereo.
    void AskDeviceForSpeakers() {
        win::XAUDIO2_DEVICE_DETAILS details;
        // Returning early leaves the defaults of XAudio2System in place.
        if (FAILED(system_.engine->GetDeviceDetails(0, &details))) return;
        const win::WAVEFORMATEX& format = details.OutputFormat.Format;
        AddLogFormatUtf16(u"Device Name : %s", details.DisplayName);
        AddLogFormatUtf16(u"チャンネル数:%d", format.nChannels);
        AddLogFormatUtf16(u"ビット精度:%dbit", format.wBitsPerSample);
        AddLogFormatUtf16(u"サンプリングレート:%dHz", format.nSamplesPerSec);
        system_.speakers = details.OutputFormat.dwChannelMask;
        system_.channels = format.nChannels;
    }

    win::HMODULE module_ = nullptr;  // all of 2.8, or the X3DAudio of an earlier version
    decltype(&win::X3DAudioInitialize) initializeRoom_ = nullptr;
    XAudio2System system_;
};

}  // namespace

SoundOutputOpening InitializeXAudio2Output() {
    if (!xaudio2Settings.use) return {};
    AddLogTextUtf16(u"XAudio2 の初期化を行います\n");
    auto output = std::make_unique<XAudio2Output>();
    if (output->Open()) return {std::move(output)};
    // Later calls then return at once instead of trying again. The half-opened output is destroyed
    // on return.
    xaudio2Settings.use = false;
    return {};
}

bool IsXAudio2InUse() { return inUse; }

}  // namespace qz
