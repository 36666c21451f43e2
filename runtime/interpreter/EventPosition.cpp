#include "EventPosition.h"

#include "BuiltinText.h"
#include "DebugWindow.h"
#include "ErrorReport.h"

EventPosition runningEventPosition;

std::string FormatEventLocation() {
    const EventPosition& at = runningEventPosition;
    const std::string event = at.commonEventId >= 0 ? FormatBuiltinText(text::locationCommonEvent, at.commonEventId)
                                                    : FormatBuiltinText(text::locationMapEvent, at.eventId);
    return GetBuiltinText(text::locationOpening) + event + FormatBuiltinText(text::locationLine, at.line);
}

void ReportEventError(const std::string& first, const std::string& second) {
    ShowErrorBox(first, second, FormatEventLocation());
}

void HintAtEvent(const std::string& line) { AddTestPlayHint(line + "  " + FormatEventLocation()); }
