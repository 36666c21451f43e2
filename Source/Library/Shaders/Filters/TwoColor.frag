// One colour for what is darker than a threshold, and another for the rest.
// Setting 0: the threshold, from 0 to 255. Settings 1 and 2: the colours.
#include "Common/FilterColors.glsl"

void main() { oColor0 = Stored(LumaOf(SourceColor()) < int(Setting(0).x) * lumaUnit ? Setting(1) : Setting(2)); }
