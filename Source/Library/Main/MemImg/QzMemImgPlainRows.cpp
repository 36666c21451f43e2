#define SPAN_VECTOR_BYTES 16
#include "QzMemImgSpanLoops.h"

// The span loops for every processor.
namespace qz {
constinit const SpanFunctionSet plainSpanFunctions = spanFunctions;
}
