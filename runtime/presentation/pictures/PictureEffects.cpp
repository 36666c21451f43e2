#include "PictureEffects.h"

#include <cstdlib>

namespace {

using Kind = PictureEffectKind;

// A shake of so many swings never ends.
constexpr int endlessSwings = 100'000;

// Effects take channels from -200 to 200.
PictureColor ColorOf(const PictureEffect& effect) {
    const auto channel = [](int value) { return std::clamp(value / 2 + neutralChannel, 0, 2 * neutralChannel); };
    return {channel(effect.p1), channel(effect.p2), channel(effect.p3)};
}

// Adds `share` / `whole` of the colour, whose 0 to 200 stand for -255 to 255.
void AddColor(PictureColor& sum, const PictureColor& color, int64_t share, int64_t whole) {
    const int64_t divisor = whole * neutralChannel;
    for (size_t i = 0; i < sum.size(); ++i) {
        sum[i] = static_cast<int>((sum[i] * divisor + (color[i] - neutralChannel) * 255 * share) / divisor);
    }
}

PictureColor ColorOffset(const PictureEffects& effects) {
    PictureColor sum{};
    if (const auto& [color, frames] = effects.flash; frames.left > 0) {
        AddColor(sum, color, int64_t{2} * frames.Rest(), frames.Length());
    }
    if (const auto& [color, frames] = effects.pulse; frames.left > 0 && frames.total > 1) {
        const int half = frames.total / 2;
        AddColor(sum, color, half - std::abs(frames.Rest() - half), half);
    }
    AddColor(sum, effects.tint.Current(), 2, 1);
    if (const auto& blink = effects.blink; blink.period > 0) {
        const int64_t distance = std::min<int64_t>(std::abs(int64_t{blink.counter} - blink.period), blink.period);
        AddColor(sum, blink.color, 2 * distance, blink.period);
    }
    return sum;
}

// Each swing goes out to the amplitude and back, and the next one to the other side.
int64_t Displacement(const PictureEffects::Shake& shake, int64_t amplitude) {
    if (shake.swings < 1) return 0;
    const int64_t frames = shake.swingFrames, counter = shake.counter;
    const int64_t distance =
        counter < frames ? amplitude * counter / frames : amplitude - amplitude * (counter - frames) / frames;
    return shake.swings % 2 == 1 ? distance : -distance;
}

int Gain(const PictureEffects::Breath& breath, int amount) {
    if (breath.period < 1 || breath.counter < 0) return 0;
    const int64_t depth = breath.period - std::abs(breath.counter - breath.period);
    return ClampToInt(depth * amount / breath.period);
}

int Twice(int frames) { return ClampToInt(int64_t{2} * frames); }

void AdvanceShake(PictureEffects::Shake& shake) {
    if (shake.swings < 1 || --shake.counter > 0) return;
    shake.counter = Twice(shake.swingFrames);
    shake.swings = shake.swings >= endlessSwings ? shake.swings ^ 1 : shake.swings - 1;
}

void AdvanceBlink(PictureEffects::Blink& blink) {
    if (blink.period < 1) return;
    const int cycle = blink.mode == blink.backAndForth ? Twice(blink.period) : blink.period;
    blink.counter = FloorRemainder(int64_t{blink.counter} + 1, cycle);
}

void AdvanceBreath(PictureEffects::Breath& breath) {
    if (breath.period < 1) return;
    const bool pauseIsOver = int64_t{breath.counter} - 1 + breath.pause <= 0;
    breath.counter = pauseIsOver ? Twice(breath.period) : breath.counter - 1;
}

void AdvanceAnimation(PictureEffects::Animation& animation, int& patternNo) {
    using Animation = PictureEffects::Animation;
    if (animation.step < 1) return;
    if (animation.wait > 1) {
        --animation.wait;
        return;
    }
    animation.wait = animation.step;

    if (animation.pattern == (animation.mode == Animation::backward ? animation.from : animation.to)) {
        switch (animation.mode) {
            case Animation::once:
                animation.step = 0;
                return;
            case Animation::forward:
            case Animation::backward:
                animation.mode = -animation.mode;
                break;
            default:
                animation.pattern = animation.from;
                return;
        }
    }
    const int64_t direction = (animation.to > animation.from) - (animation.to < animation.from);
    animation.pattern =
        ClampToInt(animation.pattern + (animation.mode == Animation::backward ? -direction : direction));
    if (animation.mode == Animation::once) patternNo = animation.pattern;
}

PicturePoint<int> CurrentPoint(const auto& values) {
    const auto [x, y] = values.Current();
    return {x, y};
}

}  // namespace

void PictureEffects::Start(const PictureEffect& effect) {
    const auto [kind, p1, p2, p3, anyLength] = effect;
    const int length = std::max(anyLength, 0);
    switch (kind) {
        case Kind::Flash:
            flash = {ColorOf(effect), {length, length}};
            break;
        case Kind::Pulse:
            pulse = {ColorOf(effect), {length, length}};
            break;
        case Kind::Tint:
            tint.MoveTo(ColorOf(effect), length);
            break;
        case Kind::Shift:
            shift.MoveTo({p1, p2}, length);
            break;
        case Kind::Shake:
            shake = {p1, p2, p3, std::max(length, 1), Twice(std::max(length, 1))};
            break;
        case Kind::PivotScale:
            // While nothing is scaled, the old pivot is nowhere to be seen and needn't slide.
            if (pivotScale.Current()[0] == 100) pivot.MoveTo({p1, p2}, 0);
            pivot.MoveTo({p1, p2}, length);
            pivotScale.MoveTo({p3}, length);
            break;
        case Kind::Blink:
        case Kind::SawBlink:
            blink = {ColorOf(effect), length, 0, kind == Kind::Blink ? Blink::backAndForth : Blink::sawTooth};
            break;
        case Kind::Breathing:
            breath = {.x = p1, .y = p2, .counter = Twice(length), .period = length, .pause = p3};
            break;
        case Kind::AnimateOnce:
        case Kind::AnimateLoop:
        case Kind::AnimateBackAndForth:
            animation = {p1, p2, length, length, static_cast<int>(kind) - static_cast<int>(Kind::AnimateOnce), p1};
            break;
        case Kind::Orbit:
            orbit.MoveTo({p1, p2}, length);
            break;
        case Kind::Zoom:
            zoom.MoveTo({p1, p2}, length);
            break;
        case Kind::AngleOffset:
            angleOffset.MoveTo({p1}, length);
            break;
        case Kind::OpacityOffset:
            opacityOffset.MoveTo({p1}, length);
            break;
        default:
            break;
    }
}

void PictureEffects::Advance(int& patternNo) {
    for (Countdown* frames : {&flash.frames, &pulse.frames, &tint.frames, &shift.frames, &pivot.frames, &orbit.frames,
                              &pivotScale.frames, &zoom.frames, &angleOffset.frames, &opacityOffset.frames}) {
        frames->Advance();
    }
    AdvanceShake(shake);
    AdvanceBlink(blink);
    AdvanceBreath(breath);
    AdvanceAnimation(animation, patternNo);
}

PictureEffectValues PictureEffects::Evaluate() const {
    const auto [shiftX, shiftY] = shift.Current();
    return {
        .color = ColorOffset(*this),
        .shift = {ClampToInt(shiftX + Displacement(shake, shake.x)), ClampToInt(shiftY + Displacement(shake, shake.y))},
        .pivot = CurrentPoint(pivot),
        .orbit = CurrentPoint(orbit),
        .pivotScale = pivotScale.Current()[0],
        .zoom = CurrentPoint(zoom),
        .breath = {Gain(breath, breath.x), Gain(breath, breath.y)},
        .angle = angleOffset.Current()[0],
        .opacity = opacityOffset.Current()[0],
    };
}
