#pragma once

// Builds a row loop for several generations of processors; the program picks the newest that it runs on.
#define FOR_EACH_PROCESSOR __attribute__((target_clones("arch=x86-64-v4", "avx2", "sse4.2", "default"), flatten))
