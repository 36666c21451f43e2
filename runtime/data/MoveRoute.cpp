#include "MoveRoute.h"

#include "SaveDataStream.h"

void Fields(SaveDataStream& stream, MoveRouteStep& step) {
    stream.Byte(step.code);
    stream.Int32List(step.arguments);
    stream.Text32(step.text);
}

void Fields(SaveDataStream& stream, MoveRouteData& route) {
    stream.Byte(route.moveType);
    stream.Byte(route.animSpeed);
    stream.Byte(route.moveSpeed);
    stream.Byte(route.moveFrequency);
    stream.Byte(route.options);
    stream.Byte(route.flags);
    stream.Records(route.steps, text::placeStep);
    stream.RequireRange(text::fieldSteps, route.steps.size(), 0, MoveRouteData::mostSteps);
}
