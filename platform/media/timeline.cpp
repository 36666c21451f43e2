#include "timeline.h"

#include <algorithm>
#include <utility>

namespace win {

namespace {

constexpr int64_t second = mediaTimePerSecond;
constexpr AVRational mediaUnit{1, second};

class Measurement {
public:
    Measurement(Container& container, int64_t frameTime)
        : container_(container),
          sound_(container.Find(AVMEDIA_TYPE_AUDIO)),
          pictures_(*container.Select(AVMEDIA_TYPE_VIDEO, sound_)),
          video_(container, pictures_, frameTime) {
        if (!sound_) return;
        audio_ = Timeline(container, *sound_, 0);
        audio_.Place(sound_->start_time);
    }

    TrackLengths Run() {
        while (!stamp_ && ReadPacket()) continue;
        const int64_t claimed = av::av_rescale_q(container_.Duration(), pictures_.time_base, mediaUnit);
        const bool mayJump = !container_.Kind().isBroadcast && claimed > longestReadWhole;
        if (!mayJump || !ReadFrom(claimed - second)) {
            if (mayJump) ReadFrom(0);
            while (ReadPacket()) continue;
        }
        return {video_.End(), audio_.End(), video_.IsSteady()};
    }

private:
    static constexpr int64_t longestReadWhole = 5 * second;

    // Reads from there to the end. False when no picture comes, and then nothing is noted.
    bool ReadFrom(int64_t time) {
        if (!container_.Seek(video_.StampOf(time))) return false;
        const Timeline video = video_, audio = audio_;
        video_.Jump();
        audio_.Jump();
        while (ReadPacket()) continue;
        if (!video_.IsLost()) return true;
        video_ = video;
        audio_ = audio;
        return false;
    }

    // Packets stand in the order of decoding, so their times of decoding are the better ones where the file has them.
    bool ReadPacket() {
        const AVPacket* packet = container_.Read();
        if (!packet || packet->flags & AV_PKT_FLAG_DISCARD) return packet;
        if (packet->stream_index != pictures_.index) {
            audio_.Place(packet->pts, packet->duration);
            return true;
        }
        if (!stamp_) stamp_ = packet->dts == AV_NOPTS_VALUE ? &AVPacket::pts : &AVPacket::dts;
        if (!IsOutOfTurn(packet->*stamp_)) video_.Place(packet->*stamp_);
        return true;
    }

    // Whether a picture is shown between two that were decoded before it. If one of those lasts long, the way back to
    // it would look like a leap.
    bool IsOutOfTurn(int64_t stamp) {
        if (stamp_ == &AVPacket::pts && stamp > beforeLatest_ && stamp < latest_) return true;
        beforeLatest_ = std::exchange(latest_, stamp);
        return false;
    }

    Container& container_;
    const AVStream* sound_;
    const AVStream& pictures_;
    Timeline video_, audio_;
    int64_t AVPacket::*stamp_ = nullptr;
    int64_t latest_ = AV_NOPTS_VALUE, beforeLatest_ = AV_NOPTS_VALUE;  // of the pictures in their turn
};

}  // namespace

Timeline::Timeline(const Container& container, const AVStream& stream, int64_t usualDuration)
    : unit_(stream.time_base),
      hasStamps_(container.Kind().hasStamps),
      usualDuration_(usualDuration),
      longestGap_(container.Kind().isBroadcast ? 10 * second : 600 * second),
      end_(container.DelayOf(stream.codecpar->codec_type)) {}

int64_t Timeline::Place(int64_t stamp, int64_t duration) {
    constexpr int mostReordered = 16;
    int64_t time = end_;
    if (hasStamps_ && stamp != AV_NOPTS_VALUE) {
        if (!origin_) origin_ = TimeOf(stamp) - end_;
        const int64_t told = TimeOf(stamp) - *origin_ + shift_;
        if (hasJumped_) {
            time = end_ = told;
        } else if (told < end_ - second / 2 - mostReordered * usualDuration_ || told > end_ + longestGap_) {
            shift_ += end_ - told;
            hasLeapt_ = true;
        } else {
            time = told;
        }
        hasJumped_ = false;
    }
    end_ = std::max(end_, time + (duration > 0 ? std::min(TimeOf(duration), second) : usualDuration_));
    return time;
}

int64_t Timeline::StampOf(int64_t time) const { return av::av_rescale_q(time + origin_.value_or(0), mediaUnit, unit_); }

// Sums of a few such times can't overflow.
int64_t Timeline::TimeOf(int64_t units) const {
    constexpr int64_t farthest = int64_t{1} << 58;
    return std::clamp(av::av_rescale_q(units, unit_, mediaUnit), -farthest, farthest);
}

TrackLengths MeasureTracks(Container& container, int64_t frameTime) { return Measurement(container, frameTime).Run(); }

}  // namespace win
