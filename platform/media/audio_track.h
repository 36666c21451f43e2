#pragma once

#include <span>

#include "audio_codec.h"
#include "container.h"

namespace win {

// The first audio stream of a media file, as pieces of PCM with frame-exact positions. Where the pictures of a movie
// begin earlier, silence comes first.
class AudioTrack {
public:
    // Null when the file has no sound that can be decoded. The bytes must outlive the result.
    static std::unique_ptr<AudioTrack> Open(MediaBytes& bytes);

    PcmShape Shape() const { return codec_.Shape(); }
    int64_t Length() const { return delay_ + length_; }  // in frames

    struct Piece {
        int64_t firstFrame = 0;
        std::span<const int16_t> samples;  // valid until the next call; empty at the end and on a failure
    };
    Piece Read();
    bool HasFailed() const { return failed_ || container_->HasFailed(); }

    // The next piece is the one that holds this frame.
    void Seek(int64_t frame);

private:
    explicit AudioTrack(MediaBytes& bytes) : bytes_(bytes) {}

    bool HasExactTimes() const;
    bool Rewind();
    bool JumpBefore(int64_t frame);
    int64_t CountFrames();
    bool DecodeNext();
    void DecodePacket(const AVPacket& packet);
    int64_t FramesIn(int64_t time) const;
    int64_t PieceEnd() const { return pieceStart_ + std::ssize(piece_) / std::max(Shape().channels, 1); }

    MediaBytes& bytes_;
    std::unique_ptr<Container> container_;
    AudioCodec codec_;
    AVRational timeUnit_{};
    int64_t delay_ = 0;      // the frames of that silence. Places below count from its end.
    int64_t startTime_ = 0;  // of frame 0
    int64_t length_ = 0;
    int64_t end_ = INT64_MAX;  // what is decoded from this frame on is padding

    std::vector<int16_t> silence_;
    std::vector<int16_t> piece_;  // the last that was decoded
    int64_t pieceStart_ = 0;
    int64_t wanted_ = 0;  // the frame that the next piece handed out must hold
    bool drained_ = false, failed_ = false;
};

}  // namespace win
