// Colours as hue, saturation and lightness, in the numbers of Image/Filters/QzHueFilterRows.cpp.
#include "Common/FilterColors.glsl"

const int sextant = 256;  // hues count from red over green and blue
const int fullTurn = 6 * sextant;

struct Tone {
    int hue;
    int saturation;  // 0 to 256
    int lightness;
};

// An amount of -256 gives black, and one of 256 white.
ivec3 Brighten(ivec3 color, int amount) { return (color * (256 - abs(amount)) + 255 * max(amount, 0)) >> 8; }

// Brings a hue that has fallen below 0 back into the full turn.
int Turned(int hue) { return hue < 0 ? hue + fullTurn : hue; }

Tone ToneOf(ivec3 color) {
    int largest = max(max(color.r, color.g), color.b), smallest = min(min(color.r, color.g), color.b);
    int sum = largest + smallest, range = largest - smallest, lightness = sum >> 1;
    int middle = 256 - (largest - (color.r + color.g + color.b - sum)) * 256 / max(range, 1);
    bool isRed = color.r == largest, isGreen = color.g == largest;
    int nearest = isRed ? 0 : isGreen ? 2 * sextant : 4 * sextant;
    int ahead = isRed ? color.g - color.b : isGreen ? color.b - color.r : color.r - color.g;
    return Tone(Turned(nearest + (ahead < 0 ? -middle : middle)),
                range * 256 / max(lightness > 128 ? 512 - sum : sum, 1), lightness);
}

// The red of a pure colour.
int RedOf(int hue) { return clamp((hue < 3 * sextant ? 3 * sextant - 1 - hue : hue - 3 * sextant) - 256, 0, 255); }

vec3 ColorOf(Tone tone) {
    ivec3 pure = ivec3(RedOf(tone.hue), RedOf(Turned(tone.hue - 2 * sextant)), RedOf(Turned(tone.hue - 4 * sextant)));
    ivec3 mixed = (pure * tone.saturation + 128 * (256 - tone.saturation)) >> 8;
    return vec3(Brighten(mixed, 2 * tone.lightness - 256)) / 255.0;
}
