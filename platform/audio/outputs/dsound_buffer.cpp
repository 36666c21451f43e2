/*
 * Mixes looping or one-shot sample buffers into the speaker's output, each at its own frequency,
 * volume and pan. Play and Stop only add the buffer to the speaker or take it off, and MixInto
 * moves the place forward while it is there. The methods of the interface check their arguments
 * first and then change the shared state within Do, which holds the speaker's lock. Samples come
 * in through Lock and Unlock by way of a separate copy.
 */
#include "dsound_buffer.h"

#include <algorithm>

#include "failures.h"
#include "rate_converter.h"
#include "samples.h"
#include "single_interface.h"
#include "testing_sound.h"

namespace win {

namespace {

constexpr DWORD largestBuffer = INT32_MAX;

WAVEFORMATEX primaryFormat;  // the speaker has a finer one, so only tests care

// It plays for as long as the speaker has it, and the speaker's lock guards it.
class SoundBuffer final : public SingleInterface<IDirectSoundBuffer>, SoundSource {
public:
    // Samples of one byte are unsigned with their middle at 128, so that is their silence; for
    // wider ones it is 0.
    SoundBuffer(std::shared_ptr<Speaker> speaker, DWORD flags, SampleLayout layout, DWORD rate, size_t size)
        : speaker_(std::move(speaker)),
          flags_(flags),
          layout_(layout),
          ownRate_(rate),
          frequency_(rate),
          samples_(size, layout.sampleSize == 1 ? 128 : 0) {}
    // The speaker must let go before the samples are destroyed, or it could still mix from them.
    ~SoundBuffer() override { speaker_->Remove(*this); }

    HRESULT SetFormat(const WAVEFORMATEX* format) override {
        if (!(flags_ & DSBCAPS_PRIMARYBUFFER)) return DSERR_INVALIDCALL;
        if (!SampleLayout::Of(*format)) return DSERR_BADFORMAT;
        return Do("IDirectSoundBuffer::SetFormat", [&] { primaryFormat = *format; });
    }

    // The caller writes into a copy, so that the speaker never reads what is half written.
    HRESULT Lock(DWORD offset, DWORD size, void** first, DWORD* firstSize, void** second, DWORD* secondSize,
                 DWORD) override {
        if (offset >= samples_.size() || size > samples_.size()) return E_INVALIDARG;
        // A range that passes the end goes on at the start. In a buffer of 1000 bytes, offset 900
        // and size 300 give a first part of 100 bytes and a second of 200. Both lie in one block,
        // the second right behind the first, and Unlock relies on that.
        return Do("IDirectSoundBuffer::Lock", [&] {
            lentOffset_ = offset;
            lent_.resize(size);
            *firstSize = std::min<size_t>(size, samples_.size() - offset);
            *secondSize = size - *firstSize;
            *first = lent_.data();
            *second = *secondSize > 0 ? lent_.data() + *firstSize : nullptr;
        });
    }

    HRESULT Unlock(void* first, DWORD firstSize, void*, DWORD secondSize) override {
        const bool wasLent = first == lent_.data() && size_t{firstSize} + secondSize <= lent_.size();
        // The caller may give back less than was lent, but the first part must still end within
        // the buffer.
        if (!wasLent || firstSize > samples_.size() - lentOffset_) return E_INVALIDARG;
        return Do("IDirectSoundBuffer::Unlock", [&] {
            // Moving empties lent_, so a second Unlock with the same pointer is refused.
            const std::vector<uint8_t> written = std::move(lent_);
            std::copy_n(written.data(), firstSize, samples_.data() + lentOffset_);
            std::copy_n(written.data() + firstSize, secondSize, samples_.data());
        });
    }

    HRESULT Play(DWORD, DWORD, DWORD flags) override {
        // Goes on from place_: after Stop that is where it stopped, after a one-shot sound has
        // ended it is the start, because MixInto sets it back.
        return Do("IDirectSoundBuffer::Play", [&] {
            loop_ = flags & DSBPLAY_LOOPING;
            speaker_->Add(*this);
        });
    }

    HRESULT Stop() override {
        return Do("IDirectSoundBuffer::Stop", [&] { speaker_->Remove(*this); });
    }

    HRESULT GetStatus(DWORD* status) override {
        return Do("IDirectSoundBuffer::GetStatus", [&] { *status = speaker_->Has(*this) ? DSBSTATUS_PLAYING : 0; });
    }

    HRESULT GetCurrentPosition(DWORD* play, DWORD* write) override {
        return Do("IDirectSoundBuffer::GetCurrentPosition", [&] {
            // Both cursors get the same place, in bytes, and the caller may pass null for either.
            for (DWORD* cursor : {play, write}) {
                if (cursor) *cursor = (place_ >> fractionBits) * layout_.FrameSize();
            }
        });
    }

    HRESULT SetCurrentPosition(DWORD offset) override {
        if (offset >= samples_.size()) return E_INVALIDARG;
        // Rounds down to a whole frame: with frames of 4 bytes, offset 10 becomes frame 2, which
        // GetCurrentPosition reports as 8.
        return Do("IDirectSoundBuffer::SetCurrentPosition",
                  [&] { place_ = uint64_t{offset / layout_.FrameSize()} << fractionBits; });
    }

    HRESULT GetFrequency(DWORD* frequency) override {
        return Do("IDirectSoundBuffer::GetFrequency", [&] { *frequency = frequency_; });
    }

    HRESULT SetFrequency(DWORD frequency) override {
        if (!(flags_ & DSBCAPS_CTRLFREQUENCY)) return DSERR_CONTROLUNAVAIL;
        // Zero brings back the rate the buffer was made with, which also keeps it from being used
        // as a rate.
        return Do("IDirectSoundBuffer::SetFrequency", [&] { frequency_ = frequency > 0 ? frequency : ownRate_; });
    }

    HRESULT SetVolume(LONG volume) override {
        if (!(flags_ & DSBCAPS_CTRLVOLUME)) return DSERR_CONTROLUNAVAIL;
        if (volume < DSBVOLUME_MIN || volume > 0) return E_INVALIDARG;
        return Do("IDirectSoundBuffer::SetVolume", [&] { gain_ = GainOf(volume); });
    }

    HRESULT SetPan(LONG pan) override {
        if (!(flags_ & DSBCAPS_CTRLPAN)) return DSERR_CONTROLUNAVAIL;
        if (pan < -DSBPAN_RIGHT || pan > DSBPAN_RIGHT) return E_INVALIDARG;
        return Do("IDirectSoundBuffer::SetPan", [&] {
            // Pan only ever lowers one side: 1000 gives the left side GainOf(-1000) and the right
            // GainOf(0), and -1000 the other way round.
            sideGains_ = {GainOf(std::min(-pan, 0)), GainOf(std::min(pan, 0))};
        });
    }

private:
    template <class Action>
    HRESULT Do(const char* method, Action action) {
        // An ordered failure returns before the action, so it leaves the state as it was.
        if (MustFail(method)) return E_FAIL;
        const auto guard = speaker_->Hold();
        action();
        return S_OK;
    }

    bool MixInto(std::span<StereoFrame> block) override {
        // A primary buffer has no samples, so it ends here, before its empty layout is used to
        // divide.
        if (samples_.empty()) return false;
        const size_t length = samples_.size() / layout_.FrameSize();
        const uint64_t end = uint64_t{length} << fractionBits, step = StepBetween(frequency_, speaker_->Rate());
        for (StereoFrame& sum : block) {
            // The frame to blend with comes after this one. Past the last it is the first one if
            // the buffer loops, so that the seam is smooth, or else the last one again.
            const size_t frame = place_ >> fractionBits, next = frame + 1 < length ? frame + 1 : loop_ ? 0 : frame;
            const auto [left, right] =
                Between(layout_.Read(samples_.data(), frame), layout_.Read(samples_.data(), next), place_);
            sum.left += left * gain_ * sideGains_.left;
            sum.right += right * gain_ * sideGains_.right;
            place_ += step;
            if (place_ < end) continue;
            // The remainder keeps the fraction, so a loop doesn't drift: in a loop of 100 frames,
            // 100.25 becomes 0.25.
            place_ = loop_ ? place_ % end : 0;
            if (!loop_) return false;
        }
        return true;
    }

    const std::shared_ptr<Speaker> speaker_;
    const DWORD flags_;
    const SampleLayout layout_;
    const DWORD ownRate_;
    DWORD frequency_;
    std::vector<uint8_t> samples_, lent_;
    size_t lentOffset_ = 0;
    // In frames, as a fixed-point number with fractionBits bits below the point.
    uint64_t place_ = 0;
    bool loop_ = false;
    float gain_ = 1;
    StereoFrame sideGains_{1, 1};
};

}  // namespace

HRESULT NewSoundBuffer(std::shared_ptr<Speaker> speaker, const DSBUFFERDESC& description, IDirectSoundBuffer** buffer) {
    const auto [recordSize, flags, size, format] = description;
    // A primary buffer takes no format or size from the description. Its samples stay empty, so it
    // never sounds and refuses Lock.
    if (flags & DSBCAPS_PRIMARYBUFFER) {
        *buffer = new SoundBuffer(std::move(speaker), flags, {}, 0, 0);
        return S_OK;
    }
    const auto layout = format ? SampleLayout::Of(*format) : std::nullopt;
    if (!layout) return DSERR_BADFORMAT;
    // The size must be whole frames, since MixInto counts in frames: 10 bytes of 4-byte frames are
    // refused.
    if (size > largestBuffer || size % layout->FrameSize() != 0) return E_INVALIDARG;
    *buffer = new SoundBuffer(std::move(speaker), flags, *layout, format->nSamplesPerSec, size);
    return S_OK;
}

WAVEFORMATEX testing::PrimarySoundFormat() { return primaryFormat; }

}  // namespace win
