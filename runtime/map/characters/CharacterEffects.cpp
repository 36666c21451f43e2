#include "CharacterEffects.h"

#include "Numbers.h"

namespace {

int PackPercentages(int red, int green, int blue) {
    const auto part = [](int percent) { return std::clamp(percent, 0, 200); };
    return part(red) << 16 | part(green) << 8 | part(blue);
}

int LimitFrames(int frames, int least = 0) { return std::clamp(frames, least, longestCharacterEffect); }

void StepPulse(Game_Character& character) {
    if (character.pulsePeriod <= 0) return;
    if (character.pulseMode == PulseMode::BackAndForth) {
        character.pulsePhase = (character.pulsePhase + 1) % (2 * character.pulsePeriod);
    } else if (character.pulseMode == PulseMode::SawTooth) {
        character.pulsePhase = (character.pulsePhase + 1) % character.pulsePeriod;
    }
}

void StepShake(Game_Character& character) {
    if (character.shakeCount < 1) {
        character.shakeOffsetX = character.shakeOffsetY = 0;
        return;
    }
    const int64_t phase = character.shakePhase, half = character.shakeHalfPeriod;
    const bool odd = character.shakeCount % 2 != 0;
    const auto offset = [&](int amplitude) {
        const int64_t size = phase < half ? amplitude * phase / half : amplitude - amplitude * (phase - half) / half;
        return static_cast<int>(odd ? size : -size);
    };
    character.shakeOffsetX = offset(character.shakeAmplitudeX);
    character.shakeOffsetY = offset(character.shakeAmplitudeY);

    if (--character.shakePhase >= 1) return;
    character.shakeCount += character.shakeCount >= endlessShake && !odd ? 1 : -1;
    character.shakePhase = 2 * character.shakeHalfPeriod;
}

}  // namespace

void StartCharacterFlash(Game_Character& character, int red, int green, int blue, int frames) {
    character.flashColor = PackPercentages(red, green, blue);
    character.flashCount = character.flashDuration = frames;
    LimitCharacterEffects(character);
}

void StartCharacterPulse(Game_Character& character, int red, int green, int blue, int period, int mode) {
    character.pulseColor = PackPercentages(red, green, blue);
    character.pulsePeriod = period;
    character.pulsePhase = 0;
    character.pulseMode = mode == PulseMode::SawTooth ? PulseMode::SawTooth : PulseMode::BackAndForth;
    LimitCharacterEffects(character);
}

void StartCharacterShake(Game_Character& character, int pixelsX, int pixelsY, int swings, int framesPerSwing) {
    character.shakeAmplitudeX = pixelsX;
    character.shakeAmplitudeY = pixelsY;
    character.shakeCount = swings;
    character.shakeHalfPeriod = LimitFrames(framesPerSwing / 2, 1);
    character.shakePhase = 2 * character.shakeHalfPeriod;
    LimitCharacterEffects(character);
}

void StartCharacterOpacityOffset(Game_Character& character, int offset, int frames) {
    character.opacityOffsetStart = character.OpacityOffset();
    character.opacityOffsetTarget = offset;
    character.opacityOffsetCount = character.opacityOffsetDuration = frames;
    LimitCharacterEffects(character);
}

void StepCharacterEffects(Game_Character& character) {
    if (character.flashCount > 0) --character.flashCount;
    StepPulse(character);
    StepShake(character);
    if (character.opacityOffsetCount > 0) --character.opacityOffsetCount;
}

void LimitCharacterEffects(Game_Character& character) {
    character.flashDuration = LimitFrames(character.flashDuration, 1);
    Limit(character.flashCount, 0, character.flashDuration);

    character.pulsePeriod = LimitFrames(character.pulsePeriod);
    Limit(character.pulsePhase, 0, 2 * character.pulsePeriod);

    for (int* pixels :
         {&character.shakeAmplitudeX, &character.shakeAmplitudeY, &character.shakeOffsetX, &character.shakeOffsetY}) {
        Limit(*pixels, -largestSpriteOffset, largestSpriteOffset);
    }
    Limit(character.shakeCount, 0, endlessShake + 1);
    character.shakeHalfPeriod = LimitFrames(character.shakeHalfPeriod, 1);
    Limit(character.shakePhase, 0, 2 * character.shakeHalfPeriod);

    Limit(character.opacityOffsetStart, -255, 255);
    Limit(character.opacityOffsetTarget, -255, 255);
    character.opacityOffsetDuration = LimitFrames(character.opacityOffsetDuration);
    Limit(character.opacityOffsetCount, 0, character.opacityOffsetDuration);
}
