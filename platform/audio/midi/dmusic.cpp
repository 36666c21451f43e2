/*
 * Implements the DirectMusic objects on top of Sequencer. A Loader parses MIDI data from memory
 * into a Segment, which holds an immutable song, and a Performance plays segments on the one
 * sequencer that it has between InitAudio and CloseDown. The performance shares the song, not the
 * segment, and recognizes a segment by comparing song pointers. Interface pointers are cast back
 * to these classes without a check, so segments and performances must come from here.
 */
#include "dmusic.h"

#include <cstring>
#include <string_view>
#include <utility>

#include "failures.h"
#include "sequencer.h"
#include "single_interface.h"

namespace win {

namespace {

class Ports : public SingleInterface<IDirectMusic8, IID_IDirectMusic8> {
public:
    HRESULT QueryInterface(const GUID& interfaceId, void** object) override {
        // The older interface is answered with the same object as the newer one, before MustFail
        // is asked, so a forced failure concerns only the other interfaces.
        if (interfaceId == IID_IDirectMusic) return SingleInterface::QueryInterface(IID_IDirectMusic8, object);
        *object = nullptr;
        if (MustFail("IDirectMusic::QueryInterface")) return E_NOINTERFACE;
        return SingleInterface::QueryInterface(interfaceId, object);
    }

    HRESULT EnumPort(DWORD index, DMUS_PORTCAPS* capabilities) override {
        constexpr std::u16string_view name = u"Software synthesizer";
        if (MustFail("IDirectMusic::EnumPort")) return E_FAIL;
        // There is one port, and S_FALSE tells the caller that the enumeration is over.
        if (index > 0) return S_FALSE;
        *capabilities = {.dwClass = DMUS_PC_OUTPUTCLASS};
        // copy writes no terminator; the name still ends, since the assignment above has zeroed
        // the rest of the structure.
        name.copy(capabilities->wszDescription, name.size());
        return S_OK;
    }
};

class Segment : public SingleInterface<IDirectMusicSegment8, IID_IDirectMusicSegment8> {
public:
    explicit Segment(MidiSong read) : song(std::make_shared<const MidiSong>(std::move(read))) {}

    HRESULT Download(IUnknown* performance) override;
    HRESULT Unload(IUnknown*) override { return S_OK; }  // the instruments stay for the next song

    const std::shared_ptr<const MidiSong> song;
};

class Loader : public SingleInterface<IDirectMusicLoader8, IID_IDirectMusicLoader8> {
public:
    ~Loader() override {
        for (IUnknown* object : made_) object->Release();
    }

    HRESULT GetObject(const DMUS_OBJECTDESC* description, const GUID& interfaceId, void** object) override {
        *object = nullptr;
        auto song = ReadMidiFile({description->pbMemData, static_cast<size_t>(description->llMemLength)});
        if (MustFail("IDirectMusicLoader8::GetObject") || !song) return E_FAIL;
        // The loader keeps the first reference to the segment in made_, and QueryInterface
        // provides the caller's. A refused interface therefore doesn't leak the segment, which
        // stays with the loader.
        return made_.emplace_back(new Segment(std::move(*song)))->QueryInterface(interfaceId, object);
    }

    HRESULT ReleaseObjectByUnknown(IUnknown* object) override {
        // Erasing the entry first makes sure that the loader gives up its reference only once. An
        // object that isn't in the list is left alone.
        if (std::erase(made_, object) == 0) return S_FALSE;
        object->Release();
        return S_OK;
    }

private:
    std::vector<IUnknown*> made_;
};

class Performance : public SingleInterface<IDirectMusicPerformance8, IID_IDirectMusicPerformance8> {
public:
    HRESULT InitAudio(IDirectMusic** music, IDirectSound** sound, HWND, DWORD, DWORD, DWORD,
                      const DMUS_AUDIOPARAMS*) override {
        void* object = nullptr;
        // A second call fails until CloseDown has removed the sequencer.
        if (MustFail("IDirectMusicPerformance8::InitAudio") || sequencer_) return E_FAIL;
        if (FAILED(CoCreateInstance(CLSID_DirectSound, nullptr, CLSCTX_INPROC_SERVER, IID_IDirectSound, &object))) {
            return E_FAIL;
        }
        // On success this reference passes to the caller through sound; if Initialize fails, it is
        // released here.
        auto* directSound = static_cast<IDirectSound*>(object);
        if (FAILED(directSound->Initialize(nullptr))) {
            directSound->Release();
            return DSERR_NODRIVER;
        }
        *sound = directSound;
        if (music) *music = new Ports;
        // The sequencer is made last, so after a failure the performance still counts as not set
        // up and InitAudio can be called again.
        sequencer_.emplace();
        return S_OK;
    }

    HRESULT GetGlobalParam(const GUID& type, void* value, DWORD size) override {
        if (type != GUID_PerfMasterVolume || size != sizeof(LONG)) return E_INVALIDARG;
        // The only parameter that is known is the master volume, and it is reported as 0, which
        // means no attenuation.
        std::memset(value, 0, size);
        return S_OK;
    }

    // Not part of the interface: Segment::Download calls it on the performance that it is given.
    // It fails before InitAudio, when there is no sequencer to load into.
    HRESULT LoadInstruments() {
        if (!sequencer_) return E_FAIL;
        sequencer_->LoadInstruments();
        return S_OK;
    }

    HRESULT PlaySegment(IDirectMusicSegment8* segment, DWORD, int64_t) override {
        if (!sequencer_ || !segment || !sequencer_->Play({.song = SongOf(segment)})) return E_FAIL;
        // The song changes only after Play has succeeded, so a failed start leaves the previous
        // one current.
        song_ = SongOf(segment);
        hasBeenAsked_ = false;
        return S_OK;
    }

    HRESULT StopEx(IUnknown* segment, int64_t, DWORD) override {
        // Stopping a segment that is no longer current succeeds without effect, so a late stop of
        // an old segment doesn't silence the new one.
        if (!IsCurrent(segment)) return S_OK;
        sequencer_->Stop(0);
        song_ = nullptr;
        return S_OK;
    }

    HRESULT Stop(IDirectMusicSegment8* segment, void*, LONG, DWORD) override { return StopEx(segment, 0, 0); }

    HRESULT IsPlaying(IDirectMusicSegment8* segment, void*) override {
        if (MustFail("IDirectMusicPerformance8::IsPlaying")) return E_FAIL;
        if (!IsCurrent(segment)) return S_FALSE;
        // The first look always finds the song playing, since callers take only what they saw begin for over.
        const bool isFirstLook = !std::exchange(hasBeenAsked_, true);
        return isFirstLook || sequencer_->Status().state == GGS_STATE::Playing ? S_OK : S_FALSE;
    }

    HRESULT CloseDown() override {
        sequencer_.reset();
        song_ = nullptr;
        return S_OK;
    }

private:
    static std::shared_ptr<const MidiSong> SongOf(IUnknown* segment) { return static_cast<Segment*>(segment)->song; }
    // Null stands for whatever is current. Two segments read from the same data have songs of
    // their own and don't match each other. A current song also implies a sequencer, since
    // PlaySegment sets song_ only with one and CloseDown clears both; StopEx and IsPlaying rely on
    // this.
    bool IsCurrent(IUnknown* segment) const { return song_ && (!segment || SongOf(segment) == song_); }

    std::optional<Sequencer> sequencer_;
    std::shared_ptr<const MidiSong> song_;  // the last that was played, unless it was stopped
    bool hasBeenAsked_ = false;
};

// Defined down here because it needs the complete Performance class.
HRESULT Segment::Download(IUnknown* performance) { return static_cast<Performance*>(performance)->LoadInstruments(); }

}  // namespace

extern const ComClass directMusicClass{CLSID_DirectMusic, []() -> IUnknown* { return new Ports; }};
extern const ComClass musicLoaderClass{CLSID_DirectMusicLoader, []() -> IUnknown* { return new Loader; }};
extern const ComClass musicPerformanceClass{CLSID_DirectMusicPerformance,
                                            []() -> IUnknown* { return new Performance; }};

}  // namespace win
