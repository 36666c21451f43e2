// Changes hue, saturation and brightness.
//   TO_TONES, TO_COLORS   1: it does that half of the work. Between two passes a pixel holds its tone.
//   REPLACES_HUE          1: the hue is replaced; 0: it is turned
// Setting 0: the move of the hue, the factor of the saturation in 256ths, the brightness
#include "Common/FilterTones.glsl"

const int hueStep = fullTurn / 256;

void main() {
    ivec3 change = ivec3(Setting(0).xyz);
#if TO_TONES
    vec4 pixel = SourceColor();
    Tone tone = ToneOf(Brighten(Bytes(pixel).rgb, change.z));
#else
    vec4 pixel = SourceAt(Place());
    ivec4 bytes = Bytes(pixel);
    Tone tone = Tone(bytes.r * hueStep, bytes.g == 255 ? 256 : bytes.g, bytes.b);
#endif

#if TO_COLORS
    tone.hue = Turned(Turned((REPLACES_HUE == 1 ? 0 : tone.hue) + change.x) - fullTurn);
    tone.saturation = min(change.y * tone.saturation >> 8, 256);
    oColor0 = Stored(vec4(ColorOf(tone), pixel.a));
#else
    oColor0 = vec4(vec3((tone.hue + hueStep / 2) / hueStep & 255, min(tone.saturation, 255), tone.lightness) / 255.0,
                   pixel.a);
#endif
}
