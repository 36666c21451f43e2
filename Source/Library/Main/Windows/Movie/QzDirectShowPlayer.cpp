// Plays movies by a filter graph of DirectShow, which has a clock and a sound output of its own.
#include <algorithm>

#include "QzComPtr.h"
#include "QzLog.h"
#include "QzMovieRender.h"
#include "QzMovieWin.h"

namespace qz {

using namespace win;

namespace {

// DirectShow counts time in units of 100 ns.
constexpr int64_t timePerMillisecond = 10'000, timePerMicrosecond = 10;

// The other methods use the interfaces without a test, so a player may be used only after Open has
// succeeded.
class DirectShowPlayer : public MoviePlayer {
public:
    // Gives the text for the log when it fails.
    std::optional<std::u16string> Open(const MovieLoadParams& params, const std::u16string& fileName) {
        if (FAILED(graph_.Create(CLSID_FilterGraph, IID_IGraphBuilder)))
            return u"CoCreateInstance Error : CLSID_FilterGraph\n";
        *renderer_.Receive() = NewMovieRender();
        // Added before the file is rendered, so that the graph connects the video to this renderer
        // rather than to a window of its own.
        if (!renderer_ || FAILED(graph_->AddFilter(renderer_, u"MovieRenderer"))) {
            return u"Could not add renderer filter to graph!\n";
        }
        if (!audio_.Query(*graph_, IID_IBasicAudio)) return u"QueryInterface Error : IID_IBasicAudio\n";
        if (!control_.Query(*graph_, IID_IMediaControl)) return u"QueryInterface Error : IID_IMediaControl\n";
        if (!seeking_.Query(*graph_, IID_IMediaSeeking)) return u"QueryInterface Error : IID_IMediaSeeking\n";
        // The order matters: the picture and the count of frames need the graph that RenderFile
        // has built.
        if (!file_.Open(fileName, true) || FAILED(graph_->RenderFile(file_.Path().c_str(), nullptr)) ||
            !renderer_->CreatePicture(picture, params) || !CountFrames()) {
            return u"Movie File Open Error : " + fileName + u"\n";
        }
        return std::nullopt;
    }

    void Play(bool loops) override {
        loops_ = loops;
        isRunning_ = !FAILED(control_->Run());
    }
    void Pause() override { control_->Pause(); }

    int Seek(int milliseconds) override {
        // The constant is 64 bits wide, so the product can't overflow: 1'500 ms become 15'000'000.
        // The stop position stays as it is.
        int64_t time = milliseconds * timePerMillisecond;
        seeking_->SetPositions(&time, AM_SEEKING_AbsolutePositioning, nullptr, AM_SEEKING_NoPositioning);
        return 0;
    }

    // DirectShow takes hundredths of a decibel below full, so the full level becomes 0 and level 0
    // the lowest value.
    void SetVolume(int level) override { audio_->put_Volume(std::clamp(level, 0, fullMovieVolume) - fullMovieVolume); }
    void SetSpeed(double rate) override { seeking_->SetRate(rate); }

    bool FollowClock() override {
        if (!IsAtEnd()) return isRunning_;
        if (!loops_) {
            Pause();
            return false;
        }
        // Back to the start before running again, or the next call would find the end once more.
        Seek(0);
        Play(true);
        return isRunning_;
    }

    void FetchFrame() override { renderer_->TakeNewFrame(picture); }

    int64_t Tell() override {
        int64_t position = 0;
        return FAILED(seeking_->GetCurrentPosition(&position)) ? -1 : position / timePerMillisecond;
    }

    bool HasStoppedByItself() override {
        constexpr LONG timeOut = 1000;
        // Holds the answer "running" in case GetState fails. A movie that FollowClock has paused
        // at its end isn't stopped either.
        FILTER_STATE state = State_Running;
        control_->GetState(timeOut, &state);
        return state == State_Stopped && IsAtEnd();
    }

    int TotalFrames() const override { return totalFrames_; }
    int64_t FrameTime() const override { return frameTime_ / timePerMicrosecond; }

private:
    // False when the graph is left counting frames.
    bool CountFrames() {
        int64_t frames = 0, duration = 0;
        // Read as a time before the format changes; the same call below then gives a number of
        // frames.
        seeking_->GetStopPosition(&stopPosition_);
        if (!FAILED(seeking_->SetTimeFormat(&TIME_FORMAT_FRAME))) {
            seeking_->GetStopPosition(&frames);
            // The times must come back, since Seek, Tell and IsAtEnd count in them.
            if (FAILED(seeking_->SetTimeFormat(&TIME_FORMAT_MEDIA_TIME))) return false;
        }
        seeking_->GetDuration(&duration);
        // A stop at 100'000'000 (10 s) with 300 frames gives 333'333, so FrameTime returns 33'333
        // microseconds. When the graph can't count frames, the default of about 1/60 s stays and
        // the total is 1.
        if (duration > 0 && frames > 0) frameTime_ = stopPosition_ / frames;
        totalFrames_ = static_cast<int>(std::clamp<int64_t>(frames, 1, INT32_MAX));
        return true;
    }

    bool IsAtEnd() {
        int64_t position = 0;
        // A position that can't be read counts as not at the end.
        return !FAILED(seeking_->GetCurrentPosition(&position)) && position >= stopPosition_;
    }

    // Destroyed in reverse order, so the interfaces and the graph go before the renderer, and the
    // file goes last.
    MovieFile file_;
    ComPtr<Q_CMovieRender> renderer_;
    ComPtr<IGraphBuilder> graph_;
    ComPtr<IBasicAudio> audio_;
    ComPtr<IMediaControl> control_;
    ComPtr<IMediaSeeking> seeking_;
    int64_t stopPosition_ = 0, frameTime_ = 166'666;  // in units of 100 ns
    int totalFrames_ = 1;
    bool loops_ = false, isRunning_ = false;
};

}  // namespace

std::unique_ptr<MoviePlayer> OpenMovieDirectShow(const MovieLoadParams& params, const std::u16string& fileName) {
    auto player = std::make_unique<DirectShowPlayer>();
    const auto failure = player->Open(params, fileName);
    if (failure) AddLogTextUtf16(*failure);
    // A player that failed to open is destroyed here, along with whatever part of the graph it had
    // built.
    return failure ? nullptr : std::move(player);
}

}  // namespace qz
