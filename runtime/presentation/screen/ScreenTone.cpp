#include "ScreenTone.h"

#include <algorithm>
#include <limits>

#include "Game_ScreenState.h"
#include "Game_System.h"
#include "QzGraphics.h"
#include "ScreenCapture.h"
#include "ScreenFilter.h"
#include "ScreenMetrics.h"

namespace {

constexpr int full = 255;

ScreenColor Limited(const std::array<int, 3>& color, int least) {
    const auto limited = [least](int part) { return static_cast<int16_t>(std::clamp(part, least, full)); };
    return {limited(color[0]), limited(color[1]), limited(color[2])};
}

// One more than the frames, so that a change without any still takes its one step.
int16_t CounterFor(int frames) {
    return static_cast<int16_t>(std::clamp(frames, 0, std::numeric_limits<int16_t>::max() - 1) + 1);
}

void FillScreen(const ScreenColor& color) {
    const auto [red, green, blue] = Limited({color[0], color[1], color[2]}, 0);
    qz::DrawRectangle(0, 0, ScreenWidth(), ScreenHeight(), qz::PackScreenColor(red, green, blue), true);
}

// What the next step makes of the tone.
ScreenColor NextTone(const ScreenToneState& tone) {
    if (tone.counter < 0) return tone.current;
    ScreenColor next;
    for (size_t part = 0; part < next.size(); ++part) {
        const int64_t way = tone.origin[part] - tone.target[part];
        const int64_t left = way * tone.counter / std::max<int>(tone.length, 1);
        next[part] = static_cast<int16_t>(tone.target[part] + left);
    }
    return next;
}

void StepTone(ScreenToneState& tone) {
    tone.current = NextTone(tone);
    if (tone.counter >= 0) tone.counter = tone.counter == 0 ? -1 : std::max(tone.counter - FrameUnit(), 0);
}

// The first step of a change only shows where it begins, so one that is replaced by then leaves no trace. That would be
// wrong for a change at once before a slow one, and for those of a script that sets the tone in every frame.
ScreenColor OriginOfNextChange(ScreenToneState& tone, int frames) {
    const bool everyFrame = tone.starts.Note();
    const bool changes = tone.counter >= 0, atOnce = tone.length == CounterFor(0);
    if (changes && atOnce && frames > 0) return tone.target;
    if (changes && tone.counter == tone.length) return tone.origin;  // another one of this frame
    return everyFrame ? NextTone(tone) : tone.current;
}

int BrightnessOf(int tonePart) { return std::clamp(full + tonePart, 0, full); }

// A frozen screen was tinted before it was captured. It gets what makes it darker or lighter than that.
ScreenColor ToneToApply() {
    ScreenColor tone = gameSystem.tone.current;
    if (!screenState.transition.frozen) return tone;
    for (size_t part = 0; part < tone.size(); ++part) {
        const int had = screenState.transition.frozenTone[part];
        const int darker = BrightnessOf(tone[part]) * full / std::max(BrightnessOf(had), 1) - full;
        const int lighter = tone[part] - std::max(had, 0);
        tone[part] = static_cast<int16_t>(tone[part] < 0 ? std::min(darker, 0) : std::max(lighter, 0));
    }
    return tone;
}

}  // namespace

void StartScreenTone(const std::array<int, 3>& target, int frames) {
    gameSystem.tone.origin = OriginOfNextChange(gameSystem.tone, frames);
    gameSystem.tone.target = Limited(target, -full);
    gameSystem.tone.counter = gameSystem.tone.length = CounterFor(frames);
}

void HastenScreenTone() {
    ScreenToneState& tone = gameSystem.tone;
    // What the old place had may last until the new one has set its own, or the light would flash up between the two.
    const bool isTakenOff = tone.target == ScreenColor{};
    // Only the last step is left of a change at once, and also of one that a script has waited for.
    if (tone.counter == 1 && !isTakenOff) tone.origin = tone.target;
}

void StartScreenFlash(const std::array<int, 3>& color, int frames) {
    gameSystem.flash.color = Limited(color, 0);
    if (frames > 0) frames = std::max(frames, FrameUnit());  // or it would be over before it is drawn
    gameSystem.flash.counter = gameSystem.flash.length = CounterFor(frames);
}

void UpdateScreenTone() {
    StepTone(gameSystem.tone);
    gameSystem.tone.starts.Advance();
    if (gameSystem.flash.counter > 0) gameSystem.flash.counter -= FrameUnit();
    UpdateScreenFilters();
    AllowNewCaptures();
}

void ApplyScreenTone(TonePass pass) {
    const ScreenColor tone = ToneToApply();
    const auto [red, green, blue] = tone;
    if (pass == TonePass::Brightness) {
        qz::SetBrightColor(BrightnessOf(red), BrightnessOf(green), BrightnessOf(blue));
        return;
    }
    qz::SetBrightColor(full, full, full);
    if (pass == TonePass::Reset) return;
    qz::ChangeDrawBlendMode(qz::BlendMode::Add, full);
    if (red > 0 || green > 0 || blue > 0) FillScreen(tone);
}

void DrawScreenFlash() {
    if (gameSystem.flash.counter <= 0) return;
    const int alpha = gameSystem.flash.counter * full / std::max<int>(gameSystem.flash.length, 1);
    qz::ChangeDrawBlendMode(qz::BlendMode::Alpha, std::min(alpha, full));
    qz::SetBrightColor(full, full, full);
    FillScreen(gameSystem.flash.color);
}
