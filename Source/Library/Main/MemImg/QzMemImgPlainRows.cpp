#define SPAN_VECTOR_BYTES 16
#include "QzMemImgSpanLoops.h"

namespace qz {
constinit const SpanFunctionSet plainSpanFunctions = spanFunctions;
}
