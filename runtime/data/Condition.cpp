#include "Condition.h"

#include "SaveDataStream.h"

void Fields(SaveDataStream& stream, Condition& condition) {
    stream.Byte(condition.enabled);
    stream.Int32(condition.variable);
    stream.Byte(condition.comparison);
    stream.Int32(condition.value);
    stream.Require(condition.comparison <= Comparison::HasBits);
}
