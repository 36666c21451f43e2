#include "video_track.h"

#include <algorithm>
#include <thread>
#include <utility>

namespace win {

namespace {

constexpr int64_t second = mediaTimePerSecond;
constexpr unsigned mostThreads = 4;

// So many packets in a row without a picture: the rest of the file is given up.
constexpr int maxFruitlessPackets = 5000;

bool IsFrameRate(AVRational rate) {
    constexpr int64_t fastest = 500, longestFrame = 600;
    return rate.num > 0 && rate.den > 0 && rate.num <= fastest * rate.den && rate.den <= longestFrame * rate.num;
}

}  // namespace

std::unique_ptr<VideoTrack> VideoTrack::Open(MediaBytes& bytes) {
    const auto container = Container::Open(bytes);
    const AVStream* stream = container ? container->Find(AVMEDIA_TYPE_VIDEO) : nullptr;
    if (!stream) return nullptr;
    std::unique_ptr<VideoTrack> track(new VideoTrack(bytes));
    track->Describe(*stream);

    const TrackLengths lengths = MeasureTracks(*container, track->StartOf(1));
    const int64_t frames = track->FrameAt(lengths.video + track->StartOf(1) / 2);
    track->duration_ = std::max(track->StartOf(frames), lengths.audio);
    track->mayJump_ = lengths.hasSteadyTimes;

    track->frame_.reset(av::av_frame_alloc());
    track->nextFrame_.reset(av::av_frame_alloc());
    if (!track->frame_ || !track->nextFrame_ || !track->Rewind()) return nullptr;
    track->size_ = {track->frame_->width, track->frame_->height};
    track->isWaiting_ = true;
    return track;
}

void VideoTrack::Describe(const AVStream& stream) {
    rate_ = {60, 1};
    for (const AVRational rate : {stream.r_frame_rate, stream.avg_frame_rate}) {
        if (IsFrameRate(rate)) rate_ = rate;
    }
    // Where some frames last long, steps of the average time would pass over the short ones. In a film of fields a rate
    // of twice the average is no sign of that, because it may count them, as newer libraries do in every MPEG film.
    constexpr double rounding = 1.05;
    const AVCodecID codec = stream.codecpar->codec_id;
    const AVFieldOrder order = stream.codecpar->field_order;
    const bool countsFields = codec == AV_CODEC_ID_MPEG1VIDEO || codec == AV_CODEC_ID_MPEG2VIDEO ||
                              (order != AV_FIELD_UNKNOWN && order != AV_FIELD_PROGRESSIVE);
    const int fieldsPerFrame = countsFields ? 2 : 1;
    const AVRational finest = stream.r_frame_rate;
    if (IsFrameRate(finest) && av_q2d(finest) > av_q2d(rate_) * fieldsPerFrame * rounding) rate_ = finest;
    for (const AVRational aspect : {stream.codecpar->sample_aspect_ratio, stream.sample_aspect_ratio}) {
        if (aspect.num > 0 && aspect.den > 0) aspect_ = aspect;
    }
}

int64_t VideoTrack::StartOf(int64_t frame) const {
    return static_cast<int64_t>((__int128{frame} * rate_.den * second + rate_.num - 1) / rate_.num);
}

int64_t VideoTrack::FrameAt(int64_t time) const {
    return static_cast<int64_t>(__int128{time} * rate_.num / (rate_.den * second));
}

std::optional<int64_t> VideoTrack::Read() {
    if (!std::exchange(isWaiting_, false) && !DecodeNext()) return std::nullopt;
    return std::max<int64_t>(time_, 0);
}

bool VideoTrack::Seek(int64_t time) {
    const bool isAhead = decoder_ && (LiesBefore(time) || (isWaiting_ && time_ <= time));
    const bool isNear = isAhead && (!mayJump_ || time < time_ + second);
    isWaiting_ = isNear || JumpBefore(time) || Rewind();
    const auto isNextDue = [&] { return NextTime() && *nextTime_ + StartOf(1) / 4 < time + StartOf(1); };
    while (isWaiting_ && LiesBefore(time) && isNextDue()) DecodeNext();
    return isWaiting_;
}

// Opens the file anew, because not in every kind does a jump reach the first frame.
bool VideoTrack::Rewind() {
    decoder_.reset();
    container_ = Container::Open(bytes_);
    const AVStream* stream = container_ ? container_->Select(AVMEDIA_TYPE_VIDEO) : nullptr;
    auto decoder = stream ? av::MakeDecoder(*stream) : nullptr;
    if (!decoder) return false;
    decoder->thread_count = std::clamp(std::thread::hardware_concurrency(), 1u, mostThreads);
    decoder->max_pixels = mostDecodedPixels;
    if (av::avcodec_open2(decoder.get(), nullptr, nullptr) < 0) return false;
    decoder_ = std::move(decoder);
    timeline_ = Timeline(*container_, *stream, StartOf(1));
    needsKeyframe_ = false;
    nextTime_.reset();
    if (!DecodeNext()) decoder_.reset();
    time_ = 0;
    return decoder_ != nullptr;
}

// A jump may land late, above all in a file without an index. Then it is tried further back.
bool VideoTrack::JumpBefore(int64_t time) {
    if (!decoder_ || !mayJump_ || !timeline_.IsSteady()) return false;
    const bool isBroadcast = container_->Kind().isBroadcast;
    for (int64_t back = isBroadcast ? second : 0; back <= time; back = 2 * back + second) {
        if (!container_->Seek(timeline_.StampOf(time - back))) return false;
        av::avcodec_flush_buffers(decoder_.get());
        timeline_.Jump();
        needsKeyframe_ = true;
        nextTime_.reset();
        // Frames that refer to one from before the jump are wrong.
        bool isDecoded = DecodeNext();
        while (isDecoded && (timeline_.IsLost() || frame_->pict_type == AV_PICTURE_TYPE_B)) isDecoded = DecodeNext();
        if (isDecoded && time_ <= time + StartOf(1) / 4) return true;
    }
    return false;
}

// At the end the last frame stays.
bool VideoTrack::DecodeNext() {
    if (!NextTime()) return false;
    std::swap(frame_, nextFrame_);
    time_ = *std::exchange(nextTime_, std::nullopt);
    return true;
}

std::optional<int64_t> VideoTrack::NextTime() {
    if (!nextTime_ && decoder_ && ReceiveFrame()) nextTime_ = timeline_.Place(nextFrame_->best_effort_timestamp);
    return nextTime_;
}

// Damaged packets are passed over.
bool VideoTrack::ReceiveFrame() {
    for (int packets = 0; packets < maxFruitlessPackets; ++packets) {
        const int result = av::avcodec_receive_frame(decoder_.get(), nextFrame_.get());
        if (result == 0 || result == AVERROR_EOF) return result == 0;
        if (result != AVERROR(EAGAIN)) continue;
        const AVPacket* packet = container_->Read();
        if (packet && needsKeyframe_ && !(packet->flags & AV_PKT_FLAG_KEY)) continue;
        needsKeyframe_ = false;
        av::avcodec_send_packet(decoder_.get(), packet);
    }
    return false;
}

}  // namespace win
