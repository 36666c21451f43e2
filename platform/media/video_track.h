#pragma once

#include "pixel_converter.h"
#include "timeline.h"

namespace win {

// The first video of a media file, frame by frame. Times count units of 100 ns from the first frame. Where the
// sound begins earlier, that frame is shown from then on.
class VideoTrack {
public:
    // Null when the file has no video that can be decoded. The bytes must outlive the result.
    static std::unique_ptr<VideoTrack> Open(MediaBytes& bytes);

    SIZE Size() const { return size_; }
    AVRational Rate() const { return rate_; }      // frames a second, on average
    AVRational Aspect() const { return aspect_; }  // of a pixel
    int64_t StartOf(int64_t frame) const;          // at that rate, rounded up
    int64_t FrameAt(int64_t time) const;
    int64_t Duration() const { return duration_; }  // of the pictures or the sound, whichever is longer

    // Goes on to the next frame and gives its time. Nothing at the end, and when the file can't be read any more.
    std::optional<int64_t> Read();
    // That frame in the track's size, valid until the next call. Null on a failure.
    const AVFrame* Picture(AVPixelFormat format) { return converter_.Convert(*frame_, format, size_); }
    std::optional<int64_t> NextTime();  // of the frame that follows it

    // The next frame is the one that is shown at this time. False on a failure.
    bool Seek(int64_t time);

private:
    explicit VideoTrack(MediaBytes& bytes) : bytes_(bytes) {}

    bool Rewind();
    void Describe(const AVStream& stream);
    bool JumpBefore(int64_t time);
    bool DecodeNext();
    bool ReceiveFrame();
    bool LiesBefore(int64_t time) const { return time_ + StartOf(1) / 4 < time; }

    MediaBytes& bytes_;
    std::unique_ptr<Container> container_;
    av::Owned<AVCodecContext> decoder_;
    Timeline timeline_;
    PixelConverter converter_;

    SIZE size_;
    AVRational rate_{}, aspect_{1, 1};
    int64_t duration_ = 0;
    bool mayJump_ = false;

    av::Owned<AVFrame> frame_, nextFrame_;
    int64_t time_ = 0;                 // of `frame_`
    bool isWaiting_ = false;           // that frame hasn't been read yet
    std::optional<int64_t> nextTime_;  // of `nextFrame_`, once it is decoded
    bool needsKeyframe_ = false;
};

}  // namespace win
