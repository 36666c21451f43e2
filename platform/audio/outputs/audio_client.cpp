#include "audio_client.h"

#include <algorithm>
#include <deque>

#include "failures.h"
#include "samples.h"

namespace win {

namespace {

using namespace std::chrono_literals;

// A writer looks for room twice in a period. The shortest shared buffer holds what the card has taken but not yet
// played, and beyond that half a period and a fade.
constexpr REFERENCE_TIME standardPeriod = 100'000, shortestSharedBuffer = 500'000, minimumPeriod = 30'000;
constexpr double cardSeconds = 0.04;  // what a card holds at most
constexpr REFERENCE_TIME longestBuffer = 2 * referenceTimesPerSecond;
constexpr size_t exclusiveAlignment = 32;  // frames
constexpr size_t fadesPerBuffer = 16;

// The frames between the writer and the speaker.
class Stream final : public SoundSource {
public:
    Stream(std::shared_ptr<Speaker> speaker, SampleLayout layout, size_t bufferFrames, size_t capacity)
        : speaker_(std::move(speaker)),
          layout_(layout),
          bufferFrames_(bufferFrames),
          capacity_(capacity),
          fadeFrames_(std::max<size_t>(bufferFrames / fadesPerBuffer, 1)),
          lent_(bufferFrames * layout.FrameSize()) {}

    // Waits a moment for the speaker to fade it out.
    ~Stream() {
        Change([&] { closing_ = true; });
        if (speaker_->Has(*this) && !speaker_->IsPlayedByHand()) {
            std::unique_lock guard(lock_);
            changed_.wait_for(guard, longestWait, [&] { return silence_ == fadeFrames_ || queue_.empty(); });
        }
        speaker_->Remove(*this);
    }

    int Rate() const { return speaker_->Rate(); }
    void Start() { speaker_->Add(*this); }
    void SetRoomEvent(HANDLE event) {
        Change([&] { roomEvent_ = event; });
    }

    // What hasn't been heard, so that room comes evenly and not by the card's blocks.
    size_t Padding() {
        const std::lock_guard guard(lock_);
        const size_t withCard = speaker_->IsPlayedByHand() ? 0 : taken_ - HeardByNow();
        return std::min(queue_.size() + withCard, bufferFrames_);
    }
    uint64_t Heard() {
        const std::lock_guard guard(lock_);
        return speaker_->IsPlayedByHand() ? taken_ : static_cast<uint64_t>(std::max(HeardByNow(), 0.0));
    }

    bool HasRoomFor(size_t frames) {
        const std::lock_guard guard(lock_);
        return frames <= std::min(bufferFrames_, capacity_ - queue_.size());
    }
    BYTE* Lend() { return lent_.data(); }
    void TakeBack(size_t frames) {
        Change([&] {
            for (size_t i = 0; i < frames; ++i) queue_.push_back(layout_.Read(lent_.data(), i));
            starved_ = false;
        });
    }

    // Cards with a long buffer of their own ask in bursts, for more than the queue holds. They can wait for the writer,
    // so that is done here; but only once for a writer that has stalled. What then is still in the queue fades out.
    bool MixInto(std::span<StereoFrame> block) override {
        const std::chrono::milliseconds patience = speaker_->IsPlayedByHand() ? 20s : longestWait;
        std::unique_lock guard(lock_);
        NoteHeard();
        const auto hasEnough = [&] { return !closing_ && queue_.size() > fadeFrames_; };
        for (StereoFrame& frame : block) {
            if (!hasEnough() && !starved_) {
                TellOfRoom();
                changed_.wait_for(guard, patience, [&] { return closing_ || hasEnough(); });
                starved_ = !hasEnough();
            }
            if (queue_.empty()) break;
            if (!starved_) {
                silence_ -= silence_ > 0;
            } else if (silence_ < fadeFrames_) {
                ++silence_;
            }
            const float gain = 1 - static_cast<float>(silence_) / static_cast<float>(fadeFrames_);
            frame.left += queue_.front().left * gain;
            frame.right += queue_.front().right * gain;
            queue_.pop_front();
            ++taken_;
        }
        NoteHeard();
        TellOfRoom();
        if (closing_) changed_.notify_all();
        return true;
    }

private:
    static constexpr std::chrono::milliseconds longestWait = 100ms;

    // The card takes a whole block at once, and some take several in a burst, but plays them evenly. It may ask late
    // but never early, so the earliest blocks tell the time. This runs a little slow, so that they always lead it.
    double HeardByNow() const {
        constexpr double pace = 0.998;
        if (taken_ == 0) return heard_;
        const std::chrono::duration<double> since = std::chrono::steady_clock::now() - heardAt_;
        const auto taken = static_cast<double>(taken_);
        return std::clamp(heard_ + since.count() * Rate() * pace, taken - cardSeconds * Rate(), taken);
    }

    void NoteHeard() {
        heard_ = HeardByNow();
        heardAt_ = std::chrono::steady_clock::now();
    }

    template <class Action>
    void Change(Action action) {
        const std::lock_guard guard(lock_);
        action();
        changed_.notify_all();
    }

    void TellOfRoom() {
        if (roomEvent_ && queue_.size() + bufferFrames_ <= capacity_) SetEvent(roomEvent_);
    }

    const std::shared_ptr<Speaker> speaker_;
    const SampleLayout layout_;
    const size_t bufferFrames_, capacity_, fadeFrames_;
    std::vector<BYTE> lent_;

    std::mutex lock_;
    std::condition_variable changed_;
    std::deque<StereoFrame> queue_;
    uint64_t taken_ = 0;                    // frames that the speaker has got
    double heard_ = -cardSeconds * Rate();  // of them, when it had got the last block; below 0 the card plays others
    std::chrono::steady_clock::time_point heardAt_;
    size_t silence_ = 0;  // from 0, where the writer is heard in full, to fadeFrames_
    HANDLE roomEvent_ = nullptr;
    bool starved_ = false, closing_ = false;
};

class RenderClient : public SingleInterface<IAudioRenderClient, IID_IAudioRenderClient> {
public:
    explicit RenderClient(std::shared_ptr<Stream> stream) : stream_(std::move(stream)) {}

    HRESULT GetBuffer(UINT frames, BYTE** data) override {
        if (MustFail("IAudioRenderClient::GetBuffer")) return E_FAIL;
        if (!stream_->HasRoomFor(frames)) return AUDCLNT_E_BUFFER_TOO_LARGE;
        *data = stream_->Lend();
        return S_OK;
    }

    HRESULT ReleaseBuffer(UINT frames, DWORD) override {
        if (!stream_->HasRoomFor(frames)) return AUDCLNT_E_BUFFER_TOO_LARGE;
        stream_->TakeBack(frames);
        return S_OK;
    }

private:
    const std::shared_ptr<Stream> stream_;
};

class Clock : public SingleInterface<IAudioClock, IID_IAudioClock> {
public:
    explicit Clock(std::shared_ptr<Stream> stream) : stream_(std::move(stream)) {}

    HRESULT GetFrequency(uint64_t* frequency) override {
        *frequency = stream_->Rate();
        return S_OK;
    }

    HRESULT GetPosition(uint64_t* position, uint64_t*) override {
        *position = stream_->Heard();
        return S_OK;
    }

private:
    const std::shared_ptr<Stream> stream_;
};

class AudioClient : public SingleInterface<IAudioClient, IID_IAudioClient> {
public:
    explicit AudioClient(std::shared_ptr<Speaker> speaker) : speaker_(std::move(speaker)) {}

    HRESULT GetDevicePeriod(REFERENCE_TIME* standard, REFERENCE_TIME* minimum) override {
        if (MustFail("IAudioClient::GetDevicePeriod")) return E_FAIL;
        *standard = standardPeriod;
        *minimum = minimumPeriod;
        return S_OK;
    }

    // A format of integers has no extension.
    HRESULT GetMixFormat(WAVEFORMATEX** format) override {
        if (MustFail("IAudioClient::GetMixFormat")) return E_FAIL;
        const auto [name, rate, channels, bits] = speaker_->Card();
        const auto mix = bits == 32 ? MakeExtensibleWaveFormat(channels, rate, bits, bits, true)
                                    : WAVEFORMATEXTENSIBLE{MakePcmWaveFormat(channels, rate, bits)};
        const size_t size = sizeof(WAVEFORMATEX) + mix.Format.cbSize;
        *format = static_cast<WAVEFORMATEX*>(std::memcpy(CoTaskMemAlloc(size), &mix, size));
        return S_OK;
    }

    HRESULT IsFormatSupported(AUDCLNT_SHAREMODE, const WAVEFORMATEX* format, WAVEFORMATEX**) override {
        return !MustFail("IAudioClient::IsFormatSupported") && Takes(*format) ? S_OK : AUDCLNT_E_UNSUPPORTED_FORMAT;
    }

    // A shared stream has one buffer. An exclusive one has two that are written in turn.
    HRESULT Initialize(AUDCLNT_SHAREMODE mode, DWORD, REFERENCE_TIME duration, REFERENCE_TIME,
                       const WAVEFORMATEX* format, const GUID*) override {
        if (stream_) return AUDCLNT_E_ALREADY_INITIALIZED;
        if (MustFail("IAudioClient::Initialize")) return E_FAIL;
        if (!Takes(*format)) return AUDCLNT_E_UNSUPPORTED_FORMAT;
        const bool shared = mode == AUDCLNT_SHAREMODE_SHARED;
        const REFERENCE_TIME time = std::clamp(duration, shared ? shortestSharedBuffer : minimumPeriod, longestBuffer);
        const size_t frames = (time * speaker_->Rate() + referenceTimesPerSecond / 2) / referenceTimesPerSecond;
        bufferFrames_ = shared ? frames : (frames + exclusiveAlignment - 1) / exclusiveAlignment * exclusiveAlignment;
        if (bufferFrames_ != frames) return AUDCLNT_E_BUFFER_SIZE_NOT_ALIGNED;
        stream_ = std::make_shared<Stream>(speaker_, *SampleLayout::Of(*format), frames, shared ? frames : 2 * frames);
        return S_OK;
    }

    HRESULT GetBufferSize(UINT* frames) override {
        if (MustFail("IAudioClient::GetBufferSize")) return E_FAIL;
        *frames = bufferFrames_;
        return bufferFrames_ > 0 ? S_OK : AUDCLNT_E_NOT_INITIALIZED;
    }

    HRESULT GetCurrentPadding(UINT* frames) override {
        return WithStream("IAudioClient::GetCurrentPadding", [&] { *frames = stream_->Padding(); });
    }

    HRESULT SetEventHandle(HANDLE event) override {
        return WithStream("IAudioClient::SetEventHandle", [&] { stream_->SetRoomEvent(event); });
    }

    HRESULT GetService(const GUID& interfaceId, void** object) override {
        *object = nullptr;
        if (interfaceId != IID_IAudioClock && interfaceId != IID_IAudioRenderClient) return E_NOINTERFACE;
        return WithStream("IAudioClient::GetService", [&] {
            if (interfaceId == IID_IAudioClock) *object = static_cast<IAudioClock*>(new Clock(stream_));
            if (!*object) *object = static_cast<IAudioRenderClient*>(new RenderClient(stream_));
        });
    }

    HRESULT Start() override {
        return WithStream("IAudioClient::Start", [&] { stream_->Start(); });
    }

private:
    bool Takes(const WAVEFORMATEX& format) const {
        return SampleLayout::Of(format) && format.nSamplesPerSec == static_cast<DWORD>(speaker_->Rate());
    }

    template <class Action>
    HRESULT WithStream(const char* method, Action action) {
        if (!stream_) return AUDCLNT_E_NOT_INITIALIZED;
        if (MustFail(method)) return E_FAIL;
        action();
        return S_OK;
    }

    const std::shared_ptr<Speaker> speaker_;
    std::shared_ptr<Stream> stream_;
    size_t bufferFrames_ = 0;
};

}  // namespace

IAudioClient* NewAudioClient(std::shared_ptr<Speaker> speaker) { return new AudioClient(std::move(speaker)); }

}  // namespace win
