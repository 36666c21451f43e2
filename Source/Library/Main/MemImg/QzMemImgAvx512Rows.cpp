// These headers come before the change of target: only the loops themselves may use the newer instructions.
#include <immintrin.h>

#include <cstring>
#include <type_traits>
#include <utility>

#include "QzMemImgSpanFunctions.h"

#pragma GCC target("avx512bw")
#define SPAN_VECTOR_BYTES 64
#include "QzMemImgSpanLoops.h"

// The span loops for processors with AVX-512.
namespace qz {
constinit const SpanFunctionSet avx512SpanFunctions = spanFunctions;
}
