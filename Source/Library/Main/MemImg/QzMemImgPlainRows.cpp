#include "QzMemImgSpanLoops.h"

namespace qz {
constinit const SpanFunctionSet plainSpanFunctions = spanFunctions;
}
