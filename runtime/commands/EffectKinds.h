#pragma once

// What the effect command works on, and the kinds of effects of each but the pictures, whose own are PictureEffectKind.

enum class EffectTarget : int { Pictures, Character, Map, Mask };

enum class CharacterEffectKind : int { Flash, Shake, Blink, SawBlink, OpacityOffset, Graphic, Layer, MovePixels };
enum class MapEffectKind : int { Zoom, MaskOn, MaskOff };
enum class MaskEffectKind : int { OpenAll, ProtectAll, PutImage, PutImageCentered, Clear };
