#include "CharacterEffects.h"

#include "Numbers.h"

namespace {

int PackPercentages(int red, int green, int blue) {
    const auto part = [](int percent) { return std::clamp(percent, 0, 200); };
    return part(red) << 16 | part(green) << 8 | part(blue);
}

int LimitFrames(int frames, int least = 0) { return std::clamp(frames, least, longestCharacterEffect); }

}  // namespace

void StartCharacterFlash(Game_Character& character, int red, int green, int blue, int frames) {
    character.flashColor = PackPercentages(red, green, blue);
    character.flash.Start(frames);
    LimitCharacterEffects(character);
}

void StartCharacterPulse(Game_Character& character, int red, int green, int blue, int period, int mode) {
    character.pulseColor = PackPercentages(red, green, blue);
    character.pulse = {period, 0, mode == BlinkCycle::sawTooth ? BlinkCycle::sawTooth : BlinkCycle::backAndForth};
    LimitCharacterEffects(character);
}

void StartCharacterShake(Game_Character& character, int pixelsX, int pixelsY, int swings, int framesPerSwing) {
    const int swingFrames = LimitFrames(framesPerSwing / 2, 1);
    character.shake = {pixelsX, pixelsY, swings, swingFrames, 2 * swingFrames};
    LimitCharacterEffects(character);
}

void StartCharacterOpacityOffset(Game_Character& character, int offset, int frames) {
    character.opacityOffset.MoveTo({offset}, frames);
    LimitCharacterEffects(character);
}

void StepCharacterEffects(Game_Character& character) {
    character.flash.Advance();
    character.pulse.Advance();
    character.shakeOffsetX = static_cast<int>(character.shake.Displacement(character.shake.x));
    character.shakeOffsetY = static_cast<int>(character.shake.Displacement(character.shake.y));
    character.shake.Advance();
    character.opacityOffset.frames.Advance();
}

void LimitCharacterEffects(Game_Character& character) {
    character.flash.total = LimitFrames(character.flash.total, 1);
    Limit(character.flash.left, 0, character.flash.total);

    character.pulse.period = LimitFrames(character.pulse.period);
    Limit(character.pulse.counter, 0, 2 * character.pulse.period);

    for (int* pixels : {&character.shake.x, &character.shake.y, &character.shakeOffsetX, &character.shakeOffsetY}) {
        Limit(*pixels, -largestSpriteOffset, largestSpriteOffset);
    }
    Limit(character.shake.swings, 0, endlessShake + 1);
    character.shake.swingFrames = LimitFrames(character.shake.swingFrames, 1);
    Limit(character.shake.counter, 0, 2 * character.shake.swingFrames);

    Limit(character.opacityOffset.start[0], -255, 255);
    Limit(character.opacityOffset.target[0], -255, 255);
    character.opacityOffset.frames.total = LimitFrames(character.opacityOffset.frames.total);
    Limit(character.opacityOffset.frames.left, 0, character.opacityOffset.frames.total);
}
