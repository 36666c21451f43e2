// Plays movies by reading their frames from a source reader of Media Foundation.
#include <algorithm>
#include <mutex>
#include <utility>

#include "QzClockedPlayer.h"
#include "QzComPtr.h"
#include "QzLog.h"
#include "QzMovieWin.h"
#include "QzSoundDecoder.h"

namespace qz {

using namespace win;

namespace {

constexpr DWORD firstVideo = MF_SOURCE_READER_FIRST_VIDEO_STREAM;

// Outcome of the one MFStartup call, shared by all players. A failure is remembered too, so later
// movies don't call it again until ShutdownMediaFoundation resets the state.
enum class Startup { NotTried, Done, Failed } startup = Startup::NotTried;

// Must return true before a player opens a file, because Open calls the table's slots without
// testing them for null.
bool StartMediaFoundation() {
    const WinApiTable& api = WinApi();
    if (!api.MFStartup || !api.MFCreateSourceReaderFromURL || !api.MFCreateMediaType) return false;
    static std::mutex starting;  // movies are opened on loader threads too
    const std::lock_guard guard(starting);
    if (startup == Startup::NotTried) {
        startup = FAILED(api.MFStartup(MF_VERSION, MFSTARTUP_FULL)) ? Startup::Failed : Startup::Done;
        if (startup == Startup::Failed) AddLogTextUtf16(u"MFStartup Error\n");
    }
    return startup == Startup::Done;
}

// A buffer doesn't tell how its planes are padded. The most generous padding that it has room for is taken.
std::optional<YuvPicture> FindPlanes(std::span<const uint8_t> buffer, int width, int height) {
    // Width and height paddings for the luma plane; the chroma planes use half of each. They run
    // from most to least generous, since the first that fits wins.
    constexpr SIZE paddings[] = {{16, 32}, {16, 16}, {8, 8}, {4, 4}, {2, 2}};
    const auto roundUp = [](ptrdiff_t size, int unit) { return (size + unit - 1) / unit * unit; };
    for (const auto [across, down] : paddings) {
        // For 1920 x 1080 the first two paddings both round the height up to 1088 and need
        // 3,133,440 bytes. A buffer of 3,110,400 bytes is too small for them, so the third is
        // taken, which leaves 1080 rows.
        const ptrdiff_t pitch = roundUp(width, across), lumaBytes = pitch * roundUp(height, down);
        const ptrdiff_t chromaPitch = roundUp(width / 2, across / 2);
        const ptrdiff_t chromaBytes = chromaPitch * roundUp(height / 2, down / 2);
        if (lumaBytes + 2 * chromaBytes > std::ssize(buffer)) continue;
        const uint8_t* u = buffer.data() + lumaBytes;
        return YuvPicture{{buffer.data(), pitch},
                          {u, chromaPitch},
                          {u + chromaBytes, chromaPitch},
                          width,
                          height,
                          width / 2,
                          height / 2};
    }
    return std::nullopt;
}

// The file is the first base, so that it outlasts the reader and the sound.
class MediaFoundationPlayer : private MovieFile, public ClockedPlayer {
public:
    // The order matters: CountFrames needs the rate that ChooseFormat stores, and ReadFrame needs
    // the picture that it creates. The result of loading the sound isn't tested, so a movie
    // without sound opens as well. The last step puts the first frame into the picture before the
    // player is handed out.
    bool Open(const MovieLoadParams& params, const std::u16string& fileName) {
        if (!MovieFile::Open(fileName, false) ||
            FAILED(WinApi().MFCreateSourceReaderFromURL(Path().c_str(), nullptr, reader_.Receive())) ||
            !ChooseFormat(params) || !CountFrames()) {
            return false;
        }
        sound_.Load(Path(), soundMethod::mediaFoundation);
        ReadFrame(Deadline::Never());
        return true;
    }

    void SetVolume(int level) override { ClockedPlayer::SetVolume(std::clamp(level, 0, fullMovieVolume)); }

private:
    // Has the reader decode to planes of Y, U and V at the movie's own size, rate and pixel shape,
    // and makes the picture to match, its chroma halved both ways.
    bool ChooseFormat(const MovieLoadParams& params) {
        ComPtr<IMFMediaType> native, wanted;
        // Each of these packs two 32-bit numbers: width and height, or numerator and denominator.
        uint64_t size = 0, rate = 0, aspect = 0;
        if (FAILED(reader_->GetCurrentMediaType(firstVideo, native.Receive())) ||
            FAILED(native->GetUINT64(MF_MT_FRAME_SIZE, &size)) || FAILED(native->GetUINT64(MF_MT_FRAME_RATE, &rate)) ||
            FAILED(native->GetUINT64(MF_MT_PIXEL_ASPECT_RATIO, &aspect)) ||
            !IsMovieSize(FirstOf(size), SecondOf(size))) {
            return false;
        }
        rate_ = FrameRate(FirstOf(rate), SecondOf(rate));
        const int width = FirstOf(size), height = SecondOf(size);
        // The stride asked for is the bare width, yet FindPlanes still works out the padding from
        // the size of each buffer.
        return !FAILED(WinApi().MFCreateMediaType(wanted.Receive())) &&
               !FAILED(wanted->SetGUID(MF_MT_MAJOR_TYPE, MFMediaType_Video)) &&
               !FAILED(wanted->SetGUID(MF_MT_SUBTYPE, MFVideoFormat_IYUV)) &&
               !FAILED(wanted->SetUINT32(MF_MT_DEFAULT_STRIDE, width)) &&
               !FAILED(wanted->SetUINT64(MF_MT_FRAME_RATE, rate)) &&
               !FAILED(wanted->SetUINT64(MF_MT_FRAME_SIZE, size)) &&
               !FAILED(wanted->SetUINT32(MF_MT_ALL_SAMPLES_INDEPENDENT, true)) &&
               !FAILED(wanted->SetUINT64(MF_MT_PIXEL_ASPECT_RATIO, aspect)) &&
               !FAILED(reader_->SetCurrentMediaType(firstVideo, nullptr, wanted)) &&
               picture.CreateForYuv({width, height}, {width / 2, height / 2}, !params.convertsOnProcessor);
    }

    bool CountFrames() {
        PROPVARIANT duration;
        if (FAILED(reader_->GetPresentationAttribute(MF_SOURCE_READER_MEDIASOURCE, MF_PD_DURATION, &duration))) {
            return false;
        }
        // At least one frame is counted, so that totalFrames_ - 1 is never negative in ReadSample.
        // Ten seconds at 30 frames a second make 300.
        totalFrames_ =
            static_cast<int>(std::clamp<int64_t>(rate_.FrameAt(duration.hVal, mediaTimePerSecond), 1, INT32_MAX));
        return true;
    }

    // A jump of two frames is most often a frame that was due just after the last update. It isn't left out.
    void AdvanceFrames(int steps) override {
        // From frame 10, a step of 2 leads to 11, but a step of 3 to 13. CurrentFrame then reports
        // 11, so the held-back frame isn't counted as passed.
        target_ += steps == 2 ? 1 : steps;
        isSettled_ = false;
    }

    // When the reader refuses, target and waiting sample stay as they were. The reader may land on
    // an earlier key frame; ReadFrame then reads forward to the target.
    bool SeekFrame(int frame) override {
        const PROPVARIANT time{.vt = VT_I8, .hVal = rate_.StartOf(frame, mediaTimePerSecond)};
        if (FAILED(reader_->SetCurrentPosition(GUID{}, time))) return false;
        target_ = frame;
        // This sample belongs to the old position. Left here, it would be compared with the new
        // target and could be shown or end the reading. lastRead_ may keep its value, as it counts
        // only together with a waiting sample.
        unshown_.Reset();
        isSettled_ = false;
        return true;
    }

    // The frame aimed at; the picture may still show an earlier one when a deadline cut the
    // reading short.
    int CurrentFrame() const override { return target_; }

    // Reads on until a sample reaches the target, the stream ends or the time is up, and shows the
    // last sample that isn't past the target. With target 5 and samples for frames 3 and 9, frame
    // 3 is shown and 9 waits in unshown_; targets 6 to 8 then settle without any reading, and 9
    // shows it.
    void ReadFrame(Deadline deadline) override {
        if (isSettled_) return;
        ComPtr<IMFSample> latest;
        // One round is made even when the deadline has passed, so repeated calls still get on.
        do {
            // A new sample is read only when none is waiting, since ReadSample would overwrite it.
            isSettled_ = !(unshown_ || ReadSample()) || (unshown_ && lastRead_ >= target_);
            if (unshown_ && lastRead_ <= target_) latest = std::move(unshown_);
        } while (!isSettled_ && deadline.Left() > 0);
        // Samples passed over on the way are decoded but never copied into the picture.
        if (latest) TakeSample(*latest);
    }

    // False at the end and on a failure.
    bool ReadSample() {
        ComPtr<IMFSample> sample;
        DWORD flags = 0;
        // A quarter of a frame is added to this time before it is turned into a frame number. At
        // 30 frames a second, frame 1 starts at 333,333 units of 100 ns; a file that rounds this
        // to 33 ms gives 330,000, which alone would still fall into frame 0.
        int64_t time = 0;
        if (FAILED(reader_->ReadSample(firstVideo, 0, nullptr, &flags, &time, sample.Receive()))) return false;
        if (flags & MF_SOURCE_READERF_ENDOFSTREAM) return false;
        // Nothing is waiting after this, so ReadFrame goes round again instead of taking it for
        // the end.
        if (flags & MF_SOURCE_READERF_CURRENTMEDIATYPECHANGED) return true;
        if (!sample) return false;
        // Files round their times.
        lastRead_ = rate_.FrameAt(time + rate_.StartOf(1, mediaTimePerSecond) / 4, mediaTimePerSecond);
        // A sample timed past the counted end gets the number of the last frame, so that a target
        // there can still reach it.
        lastRead_ = std::min<int64_t>(lastRead_, totalFrames_ - 1);
        unshown_ = std::move(sample);
        return true;
    }

    // On a failure the picture keeps the frame it had.
    void TakeSample(IMFSample& sample) {
        ComPtr<IMFMediaBuffer> buffer;
        BYTE* bytes = nullptr;
        DWORD size = 0;
        if (FAILED(sample.ConvertToContiguousBuffer(buffer.Receive())) ||
            FAILED(buffer->Lock(&bytes, nullptr, &size))) {
            return;
        }
        // The planes found point into the locked buffer, so the picture must take them before
        // Unlock.
        if (const auto frame = FindPlanes({bytes, size}, picture.Format().width, picture.Format().height)) {
            picture.Take(*frame);
        }
        buffer->Unlock();
    }

    ComPtr<IMFSourceReader> reader_;
    int target_ = 0;
    ComPtr<IMFSample> unshown_;  // the last sample, while it isn't due: the one before it may last many frames
    int64_t lastRead_ = 0;       // the frame of the last sample
    bool isSettled_ = false;     // the picture is as near to the target as it will come
};

}  // namespace

std::unique_ptr<MoviePlayer> OpenMovieMediaFoundation(const MovieLoadParams& params, const std::u16string& fileName) {
    auto player = std::make_unique<MediaFoundationPlayer>();
    // A player that fails is destroyed here, and a temporary copy of the movie goes with it.
    return StartMediaFoundation() && player->Open(params, fileName) ? std::move(player) : nullptr;
}

int ShutdownMediaFoundation() {
    // Only a successful start is balanced by MFShutdown. The state goes back to NotTried in any
    // case, so a movie opened later starts Media Foundation anew.
    if (std::exchange(startup, Startup::NotTried) == Startup::Done && WinApi().MFShutdown) WinApi().MFShutdown();
    return 0;
}

}  // namespace qz
