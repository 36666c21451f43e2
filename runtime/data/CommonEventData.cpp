#include "CommonEventData.h"

#include "SaveDataStream.h"

void Fields(SaveDataStream& stream, CommonEventData& event) {
    stream.Text32(event.name);
    stream.Byte(event.trigger);
    stream.Require(event.trigger <= CommonEventTrigger::AlwaysParallel);
    stream.Records(event.conditions);
    Fields(stream, event.commands);
}
