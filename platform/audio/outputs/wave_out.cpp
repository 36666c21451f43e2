// The waveOut functions of mmsystem.h: a queue of the caller's buffers, played one after the other.
#include <deque>

#include "failures.h"
#include "mmsystem.h"
#include "modules.h"
#include "samples.h"
#include "sound_device.h"

namespace win {

// Holds pointers to the caller's headers and copies neither them nor their data, so both must stay
// in place until WHDR_INQUEUE is cleared. The speaker pulls frames through NextFrame, and
// FinishFirst hands back each header that is played out or reset.
class WaveOut final : SoundDevice {
public:
    using SoundDevice::CanPlayAt;

    WaveOut(SampleLayout layout, DWORD rate, WAVEOUTPROC callback, void* instance)
        : layout_(layout), callback_(callback), instance_(instance) {
        PlayAt(rate);
        // Comes last, since the speaker may ask for frames from here on and needs the step that
        // PlayAt has set.
        speaker_->Add(*this);
    }

    // Must come before the queue is destroyed, as the speaker could still read it.
    ~WaveOut() { speaker_->Remove(*this); }

    MMRESULT SetPrepared(WAVEHDR& header, bool prepared) {
        const auto guard = speaker_->Hold();
        if (header.dwFlags & WHDR_INQUEUE) return WAVERR_STILLPLAYING;
        // Replaces all flags, which is why a queued header is refused above: it would lose its
        // mark.
        header.dwFlags = prepared ? WHDR_PREPARED : 0;
        return MMSYSERR_NOERROR;
    }

    MMRESULT Write(WAVEHDR& header) {
        const auto guard = speaker_->Hold();
        if (!(header.dwFlags & WHDR_PREPARED)) return WAVERR_UNPREPARED;
        if (header.dwFlags & WHDR_INQUEUE) return WAVERR_STILLPLAYING;
        // NextFrame reads a frame before it compares the count, so a header needs at least one.
        // With frames of 4 bytes, 3 bytes are refused, while 10 count as 2 frames and the last 2
        // bytes are not played.
        if (FramesOf(header) == 0) return MMSYSERR_INVALPARAM;
        header.dwFlags |= WHDR_INQUEUE;
        queue_.push_back(&header);
        return MMSYSERR_NOERROR;
    }

    // What the callback writes meanwhile stays in the queue.
    void Reset() {
        const auto guard = speaker_->Hold();
        for (size_t left = queue_.size(); left > 0; --left) FinishFirst();
    }

    bool IsPlaying() {
        const auto guard = speaker_->Hold();
        return !queue_.empty();
    }

    void Tell(UINT message, WAVEHDR* header = nullptr) {
        if (callback_) callback_(this, message, instance_, header, 0);
    }

private:
    size_t FramesOf(const WAVEHDR& header) const { return header.dwBufferLength / layout_.FrameSize(); }

    StereoFrame NextFrame() override {
        if (queue_.empty()) return {};
        // Read before FinishFirst, because its callback may reuse or free the data.
        const StereoFrame frame = layout_.Read(queue_.front()->lpData, played_);
        if (++played_ >= FramesOf(*queue_.front())) FinishFirst();
        return frame;
    }

    void FinishFirst() {
        WAVEHDR* header = queue_.front();
        queue_.pop_front();
        played_ = 0;
        // The header is off the queue and unmarked before the callback hears of it, so the
        // callback can write the same header again at once.
        header->dwFlags &= ~WHDR_INQUEUE;
        Tell(WOM_DONE, header);
    }

    const SampleLayout layout_;
    const WAVEOUTPROC callback_;
    void* const instance_;
    std::deque<WAVEHDR*> queue_;
    size_t played_ = 0;  // frames of the first header
};

MMRESULT waveOutOpen(HWAVEOUT* device, UINT, const WAVEFORMATEX* format, WAVEOUTPROC callback, void* instance,
                     DWORD flags) {
    *device = nullptr;
    if (MustFail("waveOutOpen")) return MMSYSERR_ERROR;
    const auto layout = SampleLayout::Of(*format);
    if (!layout || !WaveOut::CanPlayAt(format->nSamplesPerSec)) return WAVERR_BADFORMAT;
    *device = new WaveOut(*layout, format->nSamplesPerSec, flags == CALLBACK_FUNCTION ? callback : nullptr, instance);
    (*device)->Tell(WOM_OPEN);
    return MMSYSERR_NOERROR;
}

MMRESULT waveOutPrepareHeader(HWAVEOUT device, WAVEHDR* header, UINT) {
    return MustFail("waveOutPrepareHeader") ? MMSYSERR_ERROR : device->SetPrepared(*header, true);
}

MMRESULT waveOutUnprepareHeader(HWAVEOUT device, WAVEHDR* header, UINT) { return device->SetPrepared(*header, false); }

MMRESULT waveOutWrite(HWAVEOUT device, WAVEHDR* header, UINT) {
    return MustFail("waveOutWrite") ? MMSYSERR_ERROR : device->Write(*header);
}

MMRESULT waveOutReset(HWAVEOUT device) {
    device->Reset();
    return MMSYSERR_NOERROR;
}

MMRESULT waveOutClose(HWAVEOUT device) {
    // The caller has to wait for the queue to empty or call waveOutReset first.
    if (device->IsPlaying()) return WAVERR_STILLPLAYING;
    // Told before the deletion, since the message carries the device and uses its callback.
    device->Tell(WOM_CLOSE);
    delete device;
    return MMSYSERR_NOERROR;
}

static const Export exports[] = {
    {"waveOutClose", waveOutClose},
    {"waveOutOpen", waveOutOpen},
    {"waveOutPrepareHeader", waveOutPrepareHeader},
    {"waveOutReset", waveOutReset},
    {"waveOutUnprepareHeader", waveOutUnprepareHeader},
    {"waveOutWrite", waveOutWrite},
};
extern const ExportTable waveOutExports{"winmm.dll", exports};

}  // namespace win
