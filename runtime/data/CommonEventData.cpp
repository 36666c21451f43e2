#include "CommonEventData.h"

#include "SaveDataStream.h"

void Fields(SaveDataStream& stream, CommonEventData& event) {
    stream.Text32(event.name);
    stream.Byte(event.trigger);
    stream.RequireRange(text::fieldStart, event.trigger, 0, CommonEventTrigger::AlwaysParallel);
    stream.Records(event.conditions, text::placeCondition);
    Fields(stream, event.commands);
}
