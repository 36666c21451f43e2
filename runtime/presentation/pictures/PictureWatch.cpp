#include "PictureWatch.h"

#include "BuiltinText.h"
#include "DebugWindow.h"
#include "EventPosition.h"
#include "Game_Picture.h"

std::set<int> watchedPictures;

std::string LogPictureWatch(const Game_Picture& picture, PictureWatchKind kind) {
    if (!IsDebugWindowOpen() || !watchedPictures.contains(picture.pictureNumber)) return {};

    static constexpr const char16_t* kindNames[] = {text::watchShow, text::watchMove, text::watchErase};
    const std::string name =
        FormatText("%s/%s", GetBuiltinText(kindNames[static_cast<int>(kind)]), GetBuiltinText(text::watchSuffix));
    std::string text = FormatBuiltinText(text::pictureWatchLine, picture.pictureNumber, name) + "\r\n     -->[";

    const EventPosition& position = runningEventPosition;
    if (position.eventId != -1) text += FormatText("MapEv%d/", position.eventId);
    if (position.commonEventId != -1) text += FormatBuiltinText(text::pathCommonEvent, position.commonEventId);
    return text + FormatBuiltinText(text::pathLine, position.line);
}
