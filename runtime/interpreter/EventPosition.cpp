#include "EventPosition.h"

#include "BuiltinText.h"
#include "ErrorReport.h"

EventPosition runningEventPosition;

std::string FormatEventLocation() {
    const EventPosition& at = runningEventPosition;
    const std::string event = at.commonEventId >= 0 ? FormatBuiltinText(u"コモンEv %d ", at.commonEventId)
                                                    : FormatBuiltinText(u"マップEv %d ", at.eventId);
    return GetBuiltinText(u"処理地点:【") + event + FormatBuiltinText(u"行 %d 】", at.line);
}

void ReportEventError(const std::string& first, const std::string& second) {
    ShowErrorBox(first, second, FormatEventLocation());
}
