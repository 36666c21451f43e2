#include "Condition.h"

#include "SaveDataStream.h"

void Fields(SaveDataStream& stream, Condition& condition) {
    stream.Byte(condition.enabled);
    stream.Int32(condition.variable);
    stream.Byte(condition.comparison);
    stream.Int32(condition.value);
    stream.RequireRange(text::fieldComparison, condition.comparison, 0, Comparison::HasBits);
}
