// Each channel is a copy of one of the two pictures': 0 to 3 are the source's red, green, blue and alpha, and 4 to 7
// those of the second picture. Any other number gives 0.
//   RED, GREEN, BLUE, ALPHA   the numbers; without these macros they stand in setting 0
#include "Common/Filter.glsl"

float Channel(int number) {
    return number < 4 ? SourceAt(Place())[number & 3] : number < 8 ? SecondAt(Place())[number & 3] : 0.0;
}

void main() {
#ifdef RED
    const ivec4 numbers = ivec4(RED, GREEN, BLUE, ALPHA);
#else
    ivec4 numbers = ivec4(Setting(0));
#endif
    oColor0 = vec4(Channel(numbers.r), Channel(numbers.g), Channel(numbers.b), Channel(numbers.a));
}
