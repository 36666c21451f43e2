#include "RandomSource.h"

namespace {

uint32_t state = 0;

}  // namespace

// A counter, stirred so that the low bits are as good as the high ones: random movement chooses directions by them.
int RandomSource() {
    for (;;) {
        uint32_t bits = state += 0x9E3779B9;
        bits = (bits ^ bits >> 16) * 0x85EBCA6B;
        bits = (bits ^ bits >> 13) * 0xC2B2AE35;
        const int number = static_cast<int>((bits ^ bits >> 16) >> 1);
        if (number >= 1 && number <= largestRandomNumber) return number;
    }
}

void SetRandomSeed(int32_t seed) { state = static_cast<uint32_t>(seed); }
int32_t GetRandomSeed() { return static_cast<int32_t>(state); }
