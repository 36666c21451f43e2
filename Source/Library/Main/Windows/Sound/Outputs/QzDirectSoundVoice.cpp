/*
 * Wraps one DirectSound buffer as a SoundVoice. Most methods pass a call on and turn its result
 * into 0 or a value, or -1 on failure. CreateDirectSoundVoice() makes the buffer, first with all
 * the features it would like and then with the bare minimum, so what a voice can do depends on
 * which attempt worked. A voice whose Create() failed has no buffer and isn't handed out.
 */
#include "QzDirectSoundVoice.h"

#include <algorithm>

#include "QzComPtr.h"

namespace qz {

namespace {

using win::DWORD;
using win::FAILED;

int ResultOf(win::HRESULT result) { return FAILED(result) ? -1 : 0; }

class DirectSoundVoice : public SoundVoice {
public:
    explicit DirectSoundVoice(int channels) : channels_(channels) {}

    bool Create(win::IDirectSound& directSound, const win::DSBUFFERDESC& description) {
        return !FAILED(directSound.CreateSoundBuffer(&description, buffer_.Receive(), nullptr));
    }

    // The buffer is a ring, so a range that passes its end comes back in two spans. With 1000
    // bytes, locking 300 from offset 900 gives 100 bytes at the end and 200 at the start.
    // Otherwise the second span is empty.
    std::optional<LockedSpans> Lock(int64_t offset, int64_t size) override {
        void *first = nullptr, *second = nullptr;
        DWORD firstSize = 0, secondSize = 0;
        if (FAILED(buffer_->Lock(offset, size, &first, &firstSize, &second, &secondSize, 0))) return std::nullopt;
        return LockedSpans{{static_cast<uint8_t*>(first), firstSize}, {static_cast<uint8_t*>(second), secondSize}};
    }
    // Needs the very spans that Lock() gave, since DirectSound matches them by address and size.
    int Unlock(const LockedSpans& spans) override {
        const auto& [first, second] = spans;
        return ResultOf(buffer_->Unlock(first.data(), first.size(), second.data(), second.size()));
    }

    int Play(bool loop) override { return ResultOf(buffer_->Play(0, 0, loop ? win::DSBPLAY_LOOPING : 0)); }
    int Stop(ReverbTail) override { return ResultOf(buffer_->Stop()); }

    // A buffer of the system takes the change only with a new start.
    int EndLoop() override {
        // A voice that is stopped, or whose state can't be read, has no loop to end, and starting
        // it here would make it sound unasked. Stopping keeps the position, so the sound goes on
        // from there to its end.
        if (IsPlaying() != 1) return 0;
        buffer_->Stop();
        return Play(false);
    }
    int IsPlaying() override {
        DWORD status = 0;
        // Gives 1 while playing, 0 when stopped and -1 on failure, so callers have to compare with
        // 1 rather than test for non-zero.
        return FAILED(buffer_->GetStatus(&status)) ? -1 : (status & win::DSBSTATUS_PLAYING) != 0;
    }

    int64_t Position() override {
        DWORD play = 0;
        return FAILED(buffer_->GetCurrentPosition(&play, nullptr)) ? -1 : int64_t{play};
    }
    int SetPosition(int64_t offset) override { return ResultOf(buffer_->SetCurrentPosition(offset)); }

    int Frequency() override {
        DWORD frequency = 0;
        return FAILED(buffer_->GetFrequency(&frequency)) ? -1 : static_cast<int>(frequency);
    }
    int SetFrequency(int frequency) override { return ResultOf(buffer_->SetFrequency(frequency)); }

    // A buffer of the system can't amplify.
    int SetVolume(const VoiceVolume& volume) override {
        // With more than two channels the first level stands for the whole sound and is kept
        // between silence and 0, full volume. With one or two, the side levels are combined with
        // the pan into the one level and one pan that the buffer takes.
        const auto [level, pan] = channels_ > 2 ? LevelAndPan{std::clamp(volume.levels[0], silentLevel, 0), volume.pan}
                                                : CombineSideLevels(GetSideLevels(volume), volume.pan);
        // Both calls are made even if one fails, and the lower result reports it: 0 and -1 give
        // -1.
        return std::min(ResultOf(buffer_->SetPan(pan)), ResultOf(buffer_->SetVolume(level)));
    }

private:
    const int channels_;
    ComPtr<win::IDirectSoundBuffer> buffer_;
};

}  // namespace

std::unique_ptr<SoundVoice> CreateDirectSoundVoice(win::IDirectSound& directSound, const PcmFormat& format,
                                                   int64_t size, bool inSoftware) {
    const DWORD needed =
        win::DSBCAPS_CTRLVOLUME | win::DSBCAPS_CTRLPAN | (inSoftware ? win::DSBCAPS_LOCSOFTWARE : win::DSBCAPS_STATIC);
    // Adds exact positions, sound that goes on while another window has the focus, and a
    // changeable frequency.
    const DWORD wanted =
        needed | win::DSBCAPS_GETCURRENTPOSITION2 | win::DSBCAPS_GLOBALFOCUS | win::DSBCAPS_CTRLFREQUENCY;
    const win::WAVEFORMATEX waveFormat = win::MakePcmWaveFormat(format.channels, format.rate, format.bits);
    auto voice = std::make_unique<DirectSoundVoice>(format.channels);
    // Some devices refuse the extras, so a second try goes without them. Such a voice plays, but
    // its SetFrequency() returns -1.
    for (const DWORD flags : {wanted, needed}) {
        const win::DSBUFFERDESC description{
            .dwFlags = flags, .dwBufferBytes = static_cast<DWORD>(size), .lpwfxFormat = &waveFormat};
        if (voice->Create(directSound, description)) return voice;
    }
    return nullptr;
}

}  // namespace qz
