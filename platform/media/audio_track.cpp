#include "audio_track.h"

#include <algorithm>
#include <utility>

namespace win {

namespace {

// Times and lengths beyond this come from a damaged file. Sums of a few, and their times in 100 ns, still fit.
constexpr int64_t maxFrames = int64_t{1} << 40;

// So many packets in a row without any sound: the rest of the file is given up.
constexpr int maxFruitlessPackets = 1000;

constexpr int64_t longestSilentPiece = 4096;  // in frames

}  // namespace

std::unique_ptr<AudioTrack> AudioTrack::Open(MediaBytes& bytes) {
    std::unique_ptr<AudioTrack> track(new AudioTrack(bytes));
    if (!track->Rewind()) return nullptr;
    track->delay_ = track->container_->DelayOf(AVMEDIA_TYPE_AUDIO) * track->Shape().rate / mediaTimePerSecond;
    track->wanted_ = -track->delay_;
    const int64_t duration = track->container_->Duration();
    if (duration < 0) {
        track->length_ = track->CountFrames();
        return track->Rewind() ? std::move(track) : nullptr;
    }
    track->length_ = track->FramesIn(duration);
    if (track->container_->Kind().cutsPadding) track->end_ = track->length_;
    return track;
}

AudioTrack::Piece AudioTrack::Read() {
    if (wanted_ < 0) {
        const int64_t frames = std::min(-wanted_, longestSilentPiece);
        silence_.resize(frames * Shape().channels);
        return {delay_ + std::exchange(wanted_, wanted_ + frames), silence_};
    }
    while (PieceEnd() <= wanted_ && wanted_ < end_) {
        if (!DecodeNext()) return {};
    }
    if (wanted_ >= end_) return {};
    wanted_ = std::min(PieceEnd(), end_);
    return {delay_ + pieceStart_, std::span(piece_).first((wanted_ - pieceStart_) * Shape().channels)};
}

// Where the file's times are not exact, the only way to a frame is to decode all that lies before it.
void AudioTrack::Seek(int64_t frame) {
    const int64_t runUp = Shape().rate / 2;  // a decoder needs a few packets before it sounds right
    wanted_ = std::clamp<int64_t>(frame, 0, maxFrames) - delay_;
    if (!HasFailed()) {
        const bool mayJump = HasExactTimes() && wanted_ > 2 * runUp && wanted_ < length_;
        if (std::max<int64_t>(wanted_, 0) >= pieceStart_ && (!mayJump || wanted_ < PieceEnd() + 2 * runUp)) return;
        if (mayJump && JumpBefore(wanted_ - runUp) && pieceStart_ <= wanted_) return;
    }
    failed_ = !Rewind();
}

// Plain samples can be counted, whatever kind of file holds them, unless it rounds its times.
bool AudioTrack::HasExactTimes() const {
    const AVCodecID codec = codec_.Context().codec_id;
    const bool isPlain = codec >= AV_CODEC_ID_PCM_S16LE && codec <= AV_CODEC_ID_PCM_F64LE;
    return container_->Kind().hasExactTimes || (isPlain && timeUnit_.num == 1 && timeUnit_.den == Shape().rate);
}

// Opens the file anew, because a jump to its start would not pass over the encoder's delay in every kind of file.
bool AudioTrack::Rewind() {
    piece_.clear();
    pieceStart_ = 0;
    drained_ = failed_ = false;
    auto container = Container::Open(bytes_);
    const AVStream* stream = container ? container->Select(AVMEDIA_TYPE_AUDIO) : nullptr;
    auto context = stream ? av::MakeDecoder(*stream) : nullptr;
    if (!context) return false;
    timeUnit_ = stream->time_base;
    container_ = std::move(container);
    if (!codec_.Open(std::move(context), Shape()) || !DecodeNext()) return false;
    startTime_ = codec_.LastTime();
    return true;
}

bool AudioTrack::JumpBefore(int64_t frame) {
    const auto isSane = [](int64_t time) { return time > -(INT64_MAX / 4) && time < INT64_MAX / 4; };
    const int64_t offset = av::av_rescale_q(frame, {1, Shape().rate}, timeUnit_);
    if (!isSane(startTime_) || !isSane(offset) || !container_->Seek(startTime_ + offset)) return false;
    codec_.Forget();
    drained_ = false;
    if (!DecodeNext() || !isSane(codec_.LastTime())) return false;
    pieceStart_ = FramesIn(codec_.LastTime() - startTime_);
    return pieceStart_ > 0;
}

// Without decoding, as far as the packets tell their durations.
int64_t AudioTrack::CountFrames() {
    int64_t frames = PieceEnd();
    while (const AVPacket* packet = container_->Read()) {
        piece_.clear();
        if (packet->duration <= 0) DecodePacket(*packet);
        frames = std::min(frames + FramesIn(packet->duration) + PieceEnd(), maxFrames);
    }
    return frames;
}

bool AudioTrack::DecodeNext() {
    pieceStart_ = PieceEnd();
    piece_.clear();
    for (int packets = 0; piece_.empty() && !drained_ && !failed_; ++packets) {
        if (const AVPacket* packet = container_->Read()) {
            DecodePacket(*packet);
        } else if (container_->HasFailed()) {
            failed_ = true;
        } else {
            codec_.Decode(nullptr, piece_);
            drained_ = true;
        }
        if (packets == maxFruitlessPackets) drained_ = true;
    }
    return !piece_.empty();
}

// A damaged packet becomes silence, so that what follows it keeps its place.
void AudioTrack::DecodePacket(const AVPacket& packet) {
    if (codec_.Decode(&packet, piece_) || !piece_.empty() || Shape().channels == 0) return;
    piece_.resize(std::min<int64_t>(FramesIn(packet.duration), Shape().rate) * Shape().channels);
}

int64_t AudioTrack::FramesIn(int64_t time) const {
    return std::clamp<int64_t>(av::av_rescale_q(time, timeUnit_, {1, Shape().rate}), 0, maxFrames);
}

}  // namespace win
