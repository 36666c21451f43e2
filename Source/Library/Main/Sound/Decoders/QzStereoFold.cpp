#include "QzStereoFold.h"

#include <algorithm>
#include <cstring>

namespace qz {

namespace {

// How much of a channel goes to each side.
struct Share {
    float left, right;
};
constexpr float halfPower = 0.7071f;
constexpr Share frontLeft{1, 0}, frontRight{0, 1}, center{halfPower, halfPower}, bass{0, 0};
constexpr Share rearLeft{halfPower, 0}, rearRight{0, halfPower}, rearCenter{0.5f, 0.5f};

// In the order of WAVE files.
constexpr int fewestChannels = 3, mostChannels = 8;
constexpr Share layouts[][mostChannels] = {
    {frontLeft, frontRight, center},
    {frontLeft, frontRight, rearLeft, rearRight},
    {frontLeft, frontRight, center, rearLeft, rearRight},
    {frontLeft, frontRight, center, bass, rearLeft, rearRight},
    {frontLeft, frontRight, center, bass, rearCenter, rearLeft, rearRight},
    {frontLeft, frontRight, center, bass, rearLeft, rearRight, rearLeft, rearRight},
};

class StereoFold : public SoundDecoder {
public:
    explicit StereoFold(std::unique_ptr<SoundDecoder> source) : source_(std::move(source)), from_(source_->Format()) {}

    PcmFormat Format() const override { return {2, from_.rate, from_.bits}; }
    int64_t PcmSize() const override { return source_->PcmSize() / from_.BlockAlign() * Format().BlockAlign(); }
    std::optional<LoopArea> FileLoopArea() const override { return source_->FileLoopArea(); }
    int64_t Seek(int64_t sample) override { return source_->Seek(sample); }
    void SetLoopTarget(int64_t sample) override { source_->SetLoopTarget(sample); }

    std::span<const uint8_t> Step() override {
        piece_.clear();
        for (auto rest = source_->Step(); !rest.empty(); rest = rest.subspan(from_.BlockAlign())) {
            int16_t frame[mostChannels];
            std::memcpy(frame, rest.data(), from_.BlockAlign());
            AddSide(frame, &Share::left);
            AddSide(frame, &Share::right);
        }
        return {reinterpret_cast<const uint8_t*>(piece_.data()), piece_.size() * sizeof(int16_t)};
    }

private:
    void AddSide(const int16_t* frame, float Share::*side) {
        const Share* shares = layouts[from_.channels - fewestChannels];
        float sum = 0;
        for (int channel = 0; channel < from_.channels; ++channel) sum += frame[channel] * (shares[channel].*side);
        piece_.push_back(static_cast<int16_t>(std::clamp<float>(sum, INT16_MIN, INT16_MAX)));
    }

    const std::unique_ptr<SoundDecoder> source_;
    const PcmFormat from_;
    std::vector<int16_t> piece_;
};

}  // namespace

std::unique_ptr<SoundDecoder> FoldToStereo(std::unique_ptr<SoundDecoder> decoder) {
    const PcmFormat format = decoder->Format();
    if (format.channels < fewestChannels || format.channels > mostChannels || format.bits != 16) return decoder;
    return std::make_unique<StereoFold>(std::move(decoder));
}

}  // namespace qz
