#pragma once

#include <cstdint>

// The game's one source of chance. The same seed gives the same numbers on every machine.

inline constexpr int largestRandomNumber = 2'000'000'000;

int RandomSource();  // 1 to largestRandomNumber

void SetRandomSeed(int32_t seed);
int32_t GetRandomSeed();  // where the source stands now: setting it again repeats what follows
