/*
 * Plays sounds through buffers of DirectSound, which does the mixing. Open() creates the device
 * and its primary buffer, then StandInForWasapi() starts a silent loop and logs the devices and
 * capabilities. A derived output can skip Open(), put its own object into directSound_ and call
 * StandInForWasapi() itself, in which case there is no primary buffer. Failures of the device or
 * primary buffer end the start, whereas those of the silence and the listing are only logged.
 */
#include "QzDirectSoundOutput.h"

#include <algorithm>

#include "QzDirectSoundVoice.h"
#include "QzOutputSteps.h"
#include "modules.h"

namespace qz {

namespace {

using win::FAILED;

constexpr win::DWORD highestPrimaryRate = 44100;
constexpr PcmFormat silentFormat{.channels = 1, .rate = 22050, .bits = 16};
// In bytes: 9000 samples of 2 bytes, about 0.41 seconds at 22050 Hz, which are then looped.
constexpr int64_t silentSize = 18000;

win::BOOL LogDirectSoundDevice(win::GUID*, const char16_t* description, const char16_t* module, void*) {
    AddLogFormatUtf16(u"Module Name : %15s   Description : %s ", module, description);
    // A true answer asks for the next device; false would end the listing.
    return true;
}

bool LogDevices() {
    const win::HMODULE module = win::LoadLibraryW(u"DSound.DLL");
    if (!module) return FailStep(u"DSOUND.DLL のロードに失敗しました\n");
    const auto enumerate =
        reinterpret_cast<decltype(&win::DirectSoundEnumerateW)>(win::GetProcAddress(module, "DirectSoundEnumerateW"));
    // The function lives in the DLL, so it has to be called before the library is freed.
    // Afterwards the pointer is only tested, to tell whether it was found.
    if (enumerate) enumerate(LogDirectSoundDevice, nullptr);
    win::FreeLibrary(module);
    return enumerate || FailStep(u"DirectSound デバイスの列挙用関数のポインタ取得に失敗しました\n");
}

void LogCapabilities(const win::DSCAPS& caps) {
    const auto logPair = [&](const char16_t* line, win::DWORD first, win::DWORD second) {
        AddLogFormatUtf16(line, caps.dwFlags & first ? u"OK" : u"NO", caps.dwFlags & second ? u"OK" : u"NO");
    };
    AddLogFormatUtf16(u"最大サンプリングレート:%.2fKHz 最小サンプリングレート:%.2fKHz ",
                      caps.dwMaxSecondarySampleRate / 1000.0, caps.dwMinSecondarySampleRate / 1000.0);
    AddLogFormatUtf16(u"総サウンドメモリ領域:%.2fKB 空きサウンドメモリ領域:%.2fKB \n", caps.dwTotalHwMemBytes / 1024.0,
                      caps.dwFreeHwMemBytes / 1024.0);
    AddLogTextUtf16(u"利用可能サンプリング精度\n");
    logPair(u"  Primary    16bit = %s  8bit = %s ", win::DSCAPS_PRIMARY16BIT, win::DSCAPS_PRIMARY8BIT);
    logPair(u"  Secondary  16bit = %s  8bit = %s \n", win::DSCAPS_SECONDARY16BIT, win::DSCAPS_SECONDARY8BIT);
    AddLogTextUtf16(u"利用可能チャンネル\n");
    logPair(u"  Primary    MONO = %s   STEREO = %s ", win::DSCAPS_PRIMARYMONO, win::DSCAPS_PRIMARYSTEREO);
    logPair(u"  Secondary  MONO = %s   STEREO = %s \n", win::DSCAPS_SECONDARYMONO, win::DSCAPS_SECONDARYSTEREO);
}

}  // namespace

DirectSoundOutput::~DirectSoundOutput() {
    if (!standsIn_) return;
    // Null when the DirectSound object came from a derived class, since CreatePrimaryBuffer()
    // didn't run then. The silence may be missing too.
    if (primary_) primary_->Stop();
    if (silence_) silence_->Stop(ReverbTail::CutOff);
    AddLogTextUtf16(u"DirectSound の終了処理は正常に終了しました\n");
}

bool DirectSoundOutput::Open() {
    if (!OpenDevice() || !CreatePrimaryBuffer()) return false;
    StandInForWasapi();
    return true;
}

// Takes only the size from the block: the voice gets a buffer of its own, into which the samples
// have to be copied. The 3D flag makes no difference here.
std::unique_ptr<SoundVoice> DirectSoundOutput::CreateVoice(const PcmFormat& format,
                                                           std::shared_ptr<WaveDataBlock> block, bool) {
    return CreateDirectSoundVoice(*directSound_, format, block->size, directSoundSoftwareBuffers);
}

void DirectSoundOutput::OnStarted() {
    if (standsIn_) AddLogTextUtf16(u"DirectSound の初期化は正常に終了しました\n");
}

void DirectSoundOutput::StandInForWasapi() {
    standsIn_ = true;
    PlaySilence();
    AddLogTextUtf16(u"DirectSound デバイスを列挙します\n");
    const LogIndent indent;
    // The capabilities are logged only if the devices could be listed; the output works either
    // way.
    if (LogDevices()) LogCapabilities(Capabilities());
}

bool DirectSoundOutput::OpenDevice() {
    AddLogTextUtf16(u"DirectSound の初期化を行います\n");
    AddLogTextUtf16(u"DirectSound インターフェースの取得を行います....  ");
    if (FAILED(directSound_.Create(win::CLSID_DirectSound, win::IID_IDirectSound))) {
        return FailStep(u"DirectSoundインターフェースの取得に失敗しました\n");
    }
    AddLogTextUtf16(u"成功\n");
    AddLogTextUtf16(u"引き続きインターフェースの初期化処理...  ");
    // An object created through COM has to be initialized before use. The null stands for the
    // default device.
    if (const win::HRESULT result = directSound_->Initialize(nullptr); FAILED(result)) {
        AddLogTextUtf16(u"初期化に失敗しました\n");
        return FailStep(FormatLogLine(u"エラーコード %x", result));
    }
    AddLogTextUtf16(u"成功\n");
    // Priority level is what allows the format of the primary buffer to be set later on.
    return !FAILED(directSound_->SetCooperativeLevel(WinApi().GetDesktopWindow(), win::DSSCL_PRIORITY)) ||
           FailStep(u"DirectSoundの協調レベルの設定に失敗しました\n");
}

bool DirectSoundOutput::CreatePrimaryBuffer() {
    // A primary buffer must be described without a size or format; its format is set in a separate
    // call below.
    const win::DSBUFFERDESC description{.dwFlags = win::DSBCAPS_PRIMARYBUFFER |
                                                   (directSoundSoftwareBuffers ? win::DSBCAPS_LOCSOFTWARE : 0)};
    if (FAILED(directSound_->CreateSoundBuffer(&description, primary_.Receive(), nullptr))) {
        return FailStep(u"DirectSoundのプライマリサウンドバッファの作成に失敗しました\n");
    }
    const win::DSCAPS caps = Capabilities();
    // Takes the best that the card reports, up to 44100 Hz: a limit of 200000 gives 44100, one of
    // 22050 stays. Without the stereo or 16-bit flag it falls back to mono or 8 bits.
    const auto format = win::MakePcmWaveFormat(caps.dwFlags & win::DSCAPS_PRIMARYSTEREO ? 2 : 1,
                                               std::min(caps.dwMaxSecondarySampleRate, highestPrimaryRate),
                                               caps.dwFlags & win::DSCAPS_PRIMARY16BIT ? 16 : 8);
    // A refused format isn't fatal, as the primary buffer then keeps the one it has.
    if (FAILED(primary_->SetFormat(&format))) {
        AddLogTextUtf16(u"DirectSoundのプライマリサウンドバッファのフォーマット設定に失敗しました\n");
    }
    return true;
}

// It keeps the system's mixer running between sounds. All works without it.
void DirectSoundOutput::PlaySilence() {
    auto voice = CreateDirectSoundVoice(*directSound_, silentFormat, silentSize, directSoundSoftwareBuffers);
    // Locking the whole buffer from its start can't wrap around, so the first span covers it and
    // the second is empty.
    const auto spans = voice ? voice->Lock(0, silentSize) : std::nullopt;
    if (!spans) {
        AddLogFormatUtf16(voice ? u"無音バッファのロックに失敗しました" : u"無音バッファの作成に失敗しました");
        return;
    }
    // Zero is silence for 16-bit samples; 8-bit ones would need 128.
    std::ranges::fill(spans->first, 0);
    voice->Unlock(*spans);
    voice->Play(true);
    // The member keeps the buffer alive; releasing it at the end of this function would end the
    // silence.
    silence_ = std::move(voice);
}

win::DSCAPS DirectSoundOutput::Capabilities() const {
    win::DSCAPS caps;
    directSound_->GetCaps(&caps);
    return caps;
}

SoundOutputOpening InitializeDirectSoundOutput() {
    auto output = std::make_unique<DirectSoundOutput>();
    return {output->Open() ? std::move(output) : nullptr};
}

}  // namespace qz
