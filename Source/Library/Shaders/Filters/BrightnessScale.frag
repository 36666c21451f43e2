// Spreads the lightness.
// Setting 0: the lightness that becomes black, and the factor in 4096ths
#include "Common/FilterTones.glsl"

void main() {
    vec4 color = SourceColor();
    Tone tone = ToneOf(Bytes(color).rgb);
    tone.lightness = clamp((tone.lightness - int(Setting(0).x)) * int(Setting(0).y) >> 12, 0, 255);
    oColor0 = Stored(vec4(ColorOf(tone), color.a));
}
