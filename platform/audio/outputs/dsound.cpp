/*
 * Offers the speaker as the one DirectSound device. A DirectSound object comes from the class
 * factory without a speaker; Initialize fetches it, and the other methods answer
 * DSERR_UNINITIALIZED until then. CreateSoundBuffer then passes the shared speaker on to
 * NewSoundBuffer, so a buffer keeps the speaker alive even after this object is gone.
 */
#include "dsound.h"

#include "dsound_buffer.h"
#include "failures.h"
#include "modules.h"
#include "single_interface.h"

namespace win {

namespace {

constexpr DWORD lowestRate = 100, highestRate = 768'000;

class DirectSound : public SingleInterface<IDirectSound, IID_IDirectSound> {
public:
    HRESULT Initialize(const GUID*) override {
        if (MustFail("IDirectSound::Initialize")) return DSERR_NODRIVER;
        speaker_ = Speaker::Get();
        return S_OK;
    }

    HRESULT SetCooperativeLevel(HWND window, DWORD) override {
        if (!speaker_) return DSERR_UNINITIALIZED;
        return !window || MustFail("IDirectSound::SetCooperativeLevel") ? E_INVALIDARG : S_OK;
    }

    HRESULT GetCaps(DSCAPS* capabilities) override {
        if (!speaker_) return DSERR_UNINITIALIZED;
        const SoundCard card = speaker_->Card();
        *capabilities = {.dwFlags = DSCAPS_PRIMARYMONO | DSCAPS_PRIMARY8BIT | DSCAPS_SECONDARYMONO |
                                    DSCAPS_SECONDARYSTEREO | DSCAPS_SECONDARY8BIT | DSCAPS_SECONDARY16BIT,
                         .dwMinSecondarySampleRate = lowestRate,
                         .dwMaxSecondarySampleRate = highestRate};
        // Mono and 8 bits are claimed for whatever card there is, the rest depends on it: 2
        // channels with 24 bits add both flags, 1 channel with 8 bits adds neither.
        if (card.channels > 1) capabilities->dwFlags |= DSCAPS_PRIMARYSTEREO;
        if (card.bits > 8) capabilities->dwFlags |= DSCAPS_PRIMARY16BIT;
        return S_OK;
    }

    HRESULT CreateSoundBuffer(const DSBUFFERDESC* description, IDirectSoundBuffer** buffer, IUnknown*) override {
        *buffer = nullptr;
        if (!speaker_) return DSERR_UNINITIALIZED;
        return MustFail("IDirectSound::CreateSoundBuffer") ? E_FAIL : NewSoundBuffer(speaker_, *description, buffer);
    }

private:
    // Null until Initialize succeeds.
    std::shared_ptr<Speaker> speaker_;
};

}  // namespace

HRESULT DirectSoundEnumerateW(LPDSENUMCALLBACKW callback, void* context) {
    // The null GUID stands for the default device. The name lasts until the callback returns, as
    // temporaries live to the end of the full expression.
    callback(nullptr, Speaker::Get()->Card().name.c_str(), u"", context);
    return S_OK;
}

extern const ComClass directSoundClass{CLSID_DirectSound, []() -> IUnknown* { return new DirectSound; }};

static const Export exports[] = {{"DirectSoundEnumerateW", DirectSoundEnumerateW}};
extern const ExportTable directSoundExports{"dsound.dll", exports};

}  // namespace win
