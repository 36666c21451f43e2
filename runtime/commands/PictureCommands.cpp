// Showing, moving and erasing pictures, and asking about them.

#include "Commands.h"
#include "PictureInfo.h"
#include "PictureList.h"

namespace {

// The first corner is the position; those that the line lacks are (0, 0).
PictureCorners ReadCorners(const PictureArguments& command) {
    const auto value = [&](size_t index) {
        return index < command.corners.size() ? ReadVariable(command.corners[index]) : 0;
    };
    return {{{command.x, command.y}, {value(0), value(1)}, {value(2), value(3)}, {value(4), value(5)}}};
}

PictureSettings SettingsOf(const PictureArguments& command) {
    using enum PictureOperation;
    const auto operation = static_cast<PictureOperation>(command.operation);
    const bool hasAnchor = command.anchor >= 0 && command.anchor <= static_cast<int>(PictureAnchor::BottomCenter);
    PictureSettings settings{
        .operation = operation,
        .divX = command.divX,
        .divY = command.divY,
        .anchor = hasAnchor ? static_cast<PictureAnchor>(command.anchor) : PictureAnchor::TopLeft,
        .mapLinked = command.mapLinked != 0,
        .tileFrame = command.tiled != 0,
        .x = command.x,
        .y = command.y,
        .relative = command.relative != 0,
        .pattern = command.pattern,
        .opacity = command.opacity == keepPictureValue ? keepPictureValue : std::clamp(command.opacity, 0, 255),
        .blend = command.blend == keepPictureValue ? keepPictureBlend : command.blend,
        .zoomX = command.zoomX,
        .zoomY = command.zoomY,
        .angle = command.angle,
        .color = PictureColor{command.red, command.green, command.blue},
        .frames = command.frames,
        .delay = command.delay,
    };
    if (command.red == keepPictureValue) settings.color.reset();
    if (operation == ShowCorners || operation == MoveCorners) {
        settings.zoomX = settings.zoomY = settings.angle = keepPictureValue;
    }
    return settings;
}

}  // namespace

void ExecPictureCommand(Game_Interpreter&, const PictureArguments& command) {
    using enum PictureOperation;
    const int first = command.first, last = command.last;
    PictureSettings settings = SettingsOf(command);
    switch (settings.operation) {
        case Show:
        case ShowShape:
            settings.source = ExpandName(command.source);
            return ShowPictures(first, last, settings);
        case ShowCorners:
            settings.source = ExpandName(command.source);
            return ShowImagePictures(first, last, ReadCorners(command), settings);
        case ShowString:
            return ShowStringPictures(first, last, ExpandText(command.source), settings);
        case MoveCorners:
            settings.corners = ReadCorners(command);
            [[fallthrough]];
        case Move:
        case Erase:
            return ChangePictures(first, last, settings);
    }
}

void ExecQueryPictureCommand(Game_Interpreter&, const QueryPictureArguments& query) {
    WriteVariable(query.resultTo, GetPictureInfo(query.picture, query.kind));
}
