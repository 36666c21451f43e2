#include "PictureEffects.h"

#include <cstdlib>

namespace {

using Kind = PictureEffectKind;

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
        AddColor(sum, effects.blinkColor, 2 * blink.Strength(), blink.period);
    }
    return sum;
}

int Gain(const PictureEffects::Breath& breath, int amount) {
    if (breath.period < 1 || breath.counter < 0) return 0;
    const int64_t depth = breath.period - std::abs(breath.counter - breath.period);
    return ClampToInt(depth * amount / breath.period);
}

int Twice(int frames) { return ClampToInt(int64_t{2} * frames); }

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
            blinkColor = ColorOf(effect);
            blink = {length, 0, kind == Kind::Blink ? BlinkCycle::backAndForth : BlinkCycle::sawTooth};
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
    shake.Advance();
    blink.Advance();
    AdvanceBreath(breath);
    AdvanceAnimation(animation, patternNo);
}

PictureEffectValues PictureEffects::Evaluate() const {
    const auto [shiftX, shiftY] = shift.Current();
    return {
        .color = ColorOffset(*this),
        .shift = {ClampToInt(shiftX + shake.Displacement(shake.x)), ClampToInt(shiftY + shake.Displacement(shake.y))},
        .pivot = CurrentPoint(pivot),
        .orbit = CurrentPoint(orbit),
        .pivotScale = pivotScale.Current()[0],
        .zoom = CurrentPoint(zoom),
        .breath = {Gain(breath, breath.x), Gain(breath, breath.y)},
        .angle = angleOffset.Current()[0],
        .opacity = opacityOffset.Current()[0],
    };
}
