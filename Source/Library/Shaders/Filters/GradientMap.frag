// Replaces each pixel by one of the second picture's top row: the darkest by the first, and the brightest by the last.
//   REVERSED   1: the other way round
#include "Common/FilterColors.glsl"

void main() {
    int level = LumaOf(SourceColor()) / lumaUnit;
    if (REVERSED == 1) level = 255 - level;
    oColor0 = Stored(SecondAt(ivec2(level * int(secondArea.z - secondArea.x) >> 8, 0)));
}
