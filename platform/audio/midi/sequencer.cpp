#include "sequencer.h"

#include <algorithm>
#include <cmath>

namespace win {

namespace {

constexpr size_t stepFrames = 64;  // the synthesizer takes events no more often
constexpr int eventsPerStep = 32;  // more wait for the next, so that a flood of them can't hang the sound card
constexpr double ringTime = 3;
constexpr std::chrono::milliseconds longestWait{100};

}  // namespace

Sequencer::Sequencer() { speaker_->Add(*this); }

// Waits a moment for the speaker to fade it out.
Sequencer::~Sequencer() {
    Stop(0);
    if (!speaker_->IsPlayedByHand()) {
        std::unique_lock guard(lock_);
        faded_.wait_for(guard, longestWait, [&] { return endingHeard_ == ending_.size(); });
    }
    speaker_->Remove(*this);
}

void Sequencer::LoadInstruments() {
    const std::lock_guard guard(lock_);
    if (!loading_.valid() && !synthesizer_)
        loading_ = std::async(std::launch::async, Synthesizer::Load, speaker_->Rate());
}

bool Sequencer::Play(const Request& request) {
    const std::lock_guard guard(lock_);
    if (!synthesizer_ && !loading_.valid()) return false;
    Silence();
    playing_ = request;
    state_ = GGS_STATE::Playing;
    const double length = request.song->seconds;
    position_ = std::max(request.start, 0.0);
    position_ = request.loop && length > 0 ? std::fmod(position_, length) : std::min(position_, length);
    fade_ = request.fade > 0 ? 0 : 1;
    fadePerSecond_ = request.fade > 0 ? 1 / request.fade : 0;
    heardGain_ = gain_ * static_cast<float>(fade_);
    if (synthesizer_) CatchUp();
    return true;
}

void Sequencer::Stop(double fade) {
    const std::lock_guard guard(lock_);
    if (fade <= 0 || state_ != GGS_STATE::Playing) return Silence();
    fadePerSecond_ = -1 / fade;
}

void Sequencer::SetPaused(bool paused) {
    const std::lock_guard guard(lock_);
    if (paused && state_ == GGS_STATE::Playing) FadeOut();
    if (state_ != GGS_STATE::Stopped) state_ = paused ? GGS_STATE::Paused : GGS_STATE::Playing;
}

void Sequencer::SetGain(float gain) {
    const std::lock_guard guard(lock_);
    gain_ = gain;
}

void Sequencer::SetTempo(double factor) {
    const std::lock_guard guard(lock_);
    tempo_ = factor;
}

GGS_PLAYERSTATUS Sequencer::Status() {
    const std::lock_guard guard(lock_);
    if (state_ == GGS_STATE::Stopped) return {};
    return {state_, playing_.key, WholeMilliseconds(std::min(position_, playing_.song->seconds))};
}

bool Sequencer::MixInto(std::span<StereoFrame> block) {
    const std::lock_guard guard(lock_);
    if (!synthesizer_ && !TakeInstruments()) return true;
    for (size_t i = 0; i < block.size() && endingHeard_ < ending_.size(); ++i) {
        block[i].left += ending_[endingHeard_].left;
        block[i].right += ending_[endingHeard_++].right;
    }
    if (endingHeard_ == ending_.size()) faded_.notify_all();
    while (!block.empty() && (state_ == GGS_STATE::Playing || ringsFor_ > 0)) {
        StereoFrame rendered[stepFrames];
        const size_t frames = std::min(block.size(), stepFrames);
        if (state_ == GGS_STATE::Playing) SendDueEvents();
        synthesizer_->Render({rendered, frames});
        // A change of volume is spread over the step, or it would click.
        const float gain = gain_ * static_cast<float>(fade_), slope = (gain - heardGain_) / static_cast<float>(frames);
        for (size_t i = 0; i < frames; ++i) {
            heardGain_ += slope;
            block[i].left += rendered[i].left * heardGain_;
            block[i].right += rendered[i].right * heardGain_;
        }
        heardGain_ = gain;
        Advance(static_cast<double>(frames) / speaker_->Rate());
        block = block.subspan(frames);
    }
    return true;
}

// False while the instruments are still being loaded. A test, which plays the card by hand, waits for them.
bool Sequencer::TakeInstruments() {
    if (!loading_.valid()) return false;
    if (!speaker_->IsPlayedByHand() && loading_.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
        return false;
    synthesizer_ = loading_.get();
    if (!synthesizer_ && playing_.onEnd) playing_.onEnd();
    if (!synthesizer_) Silence();
    if (playing_.song) CatchUp();
    return synthesizer_ != nullptr;
}

// A start in the middle sends all before it but the notes, so that the instruments are the right ones.
void Sequencer::CatchUp() {
    const std::vector<MidiEvent>& events = playing_.song->events;
    for (nextEvent_ = 0; nextEvent_ < events.size() && events[nextEvent_].seconds < position_; ++nextEvent_) {
        const MidiEvent& event = events[nextEvent_];
        if (event.kind != MidiKind::NoteOn && event.kind != MidiKind::NoteOff) synthesizer_->Send(event, 0);
    }
}

void Sequencer::SendDueEvents() {
    const std::vector<MidiEvent>& events = playing_.song->events;
    for (int sent = 0; sent < eventsPerStep && nextEvent_ < events.size(); ++sent) {
        if (events[nextEvent_].seconds > position_) return;
        synthesizer_->Send(events[nextEvent_++], playing_.keyShift);
    }
}

void Sequencer::Advance(double seconds) {
    fade_ = std::min(fade_ + fadePerSecond_ * seconds, 1.0);
    if (fade_ < 0) {
        heardGain_ = 0;
        return Silence();
    }
    if (state_ != GGS_STATE::Playing) {
        ringsFor_ -= seconds;
        return;
    }
    const auto& [events, length] = *playing_.song;
    position_ += seconds * tempo_;
    if (position_ < length) return;
    SendDueEvents();
    if (nextEvent_ < events.size()) return;
    synthesizer_->ReleaseKeys();
    if (playing_.loop && length > 0) {
        position_ = std::fmod(position_, length);
        nextEvent_ = 0;
    } else {
        state_ = GGS_STATE::Stopped;
        ringsFor_ = ringTime;
        if (playing_.onEnd) playing_.onEnd();
    }
}

void Sequencer::Silence() {
    FadeOut();
    if (playing_.song && synthesizer_) synthesizer_->Reset();
    playing_ = {};
    state_ = GGS_STATE::Stopped;
    ringsFor_ = 0;
}

// A wave that is cut off would click, so its next few milliseconds are kept, and heard fading.
void Sequencer::FadeOut() {
    if (!synthesizer_ || (state_ != GGS_STATE::Playing && ringsFor_ <= 0)) return;
    ending_ = {};
    synthesizer_->Render(ending_);
    const float slope = heardGain_ / static_cast<float>(ending_.size());
    for (auto& [left, right] : ending_) {
        heardGain_ = std::max(heardGain_ - slope, 0.0f);
        left *= heardGain_;
        right *= heardGain_;
    }
    endingHeard_ = 0;
}

}  // namespace win
