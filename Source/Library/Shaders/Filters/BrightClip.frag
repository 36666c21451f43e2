// Takes out what is darker or brighter than a threshold.
//   BRIGHTER   1: what is brighter
//   FILLS      1: a colour takes its place; 0: the destination stays as it is there
// Setting 0: the threshold, from 0 to 255. Setting 1: the colour.
#include "Common/FilterColors.glsl"

void main() {
    oColor0 = SourceAt(Place());
    int excess = LumaOf(Straight(oColor0)) - int(Setting(0).x) * lumaUnit;
    if (BRIGHTER == 1 ? excess > 0 : excess < 0) {
#if FILLS
        oColor0 = Stored(Setting(1));
#else
        discard;
#endif
    }
}
