// The effect command, for pictures, a character, the map and the mask screen.

#include "CharacterEffects.h"
#include "Commands.h"
#include "EffectKinds.h"
#include "Game_Map.h"
#include "Game_System.h"
#include "MaskScreens.h"
#include "Movement.h"
#include "NamedCharacter.h"
#include "PictureList.h"

namespace {

void ApplyCharacterEffect(Game_Character& character, const PictureEffectArguments& effect) {
    using enum CharacterEffectKind;
    switch (const auto kind = static_cast<CharacterEffectKind>(effect.kind)) {
        case Flash:
            return StartCharacterFlash(character, effect.p1, effect.p2, effect.p3, effect.length);
        case Shake:
            return StartCharacterShake(character, effect.p1, effect.p2, effect.p3, effect.length);
        case Blink:
        case SawBlink:
            return StartCharacterPulse(character, effect.p1, effect.p2, effect.p3, effect.length,
                                       kind == Blink ? BlinkCycle::backAndForth : BlinkCycle::sawTooth);
        case OpacityOffset:
            return StartCharacterOpacityOffset(character, effect.p1, effect.length);
        case Graphic:
            return character.SetCharacterGraphic(ExpandName(effect.file));
        case Layer:
            return character.SetCharacterChipLayer(ExpandName(effect.file), effect.p1);
        case MovePixels:
            return MoveCharacterPixels(character, effect.p1, effect.p2);
    }
}

void ApplyMapEffect(const PictureEffectArguments& effect) {
    using enum MapEffectKind;
    const auto kind = static_cast<MapEffectKind>(effect.kind);
    if (kind == Zoom) gameMap.StartZoom(effect.p1, effect.p2, effect.p3, effect.length);
    if (kind == MaskOn || kind == MaskOff) gameSystem.tileMaskMode = kind == MaskOn;
}

void ApplyMaskEffect(const PictureEffectArguments& effect) {
    using enum MaskEffectKind;
    switch (const auto kind = static_cast<MaskEffectKind>(effect.kind)) {
        case OpenAll:
        case ProtectAll:
            return FillMaskScreen(kind == ProtectAll);
        case PutImage:
        case PutImageCentered:
            return PutMaskImage(effect.p1, effect.p2, effect.p3, kind == PutImageCentered, ExpandName(effect.file));
        case Clear:
            return ClearMaskScreens();
    }
}

}  // namespace

void ExecPictureEffectCommand(Game_Interpreter&, const PictureEffectArguments& effect) {
    switch (static_cast<EffectTarget>(effect.target)) {
        case EffectTarget::Pictures:
            return ApplyPictureEffect(
                effect.first, effect.last,
                {static_cast<PictureEffectKind>(effect.kind), effect.p1, effect.p2, effect.p3, effect.length});
        case EffectTarget::Character:
            if (Game_Character* character = NamedCharacter(effect.first)) ApplyCharacterEffect(*character, effect);
            return;
        case EffectTarget::Map:
            return ApplyMapEffect(effect);
        case EffectTarget::Mask:
            return ApplyMaskEffect(effect);
    }
}
