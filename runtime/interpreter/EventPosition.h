#pragma once

#include <cstdint>
#include <string>

// Whose script runs, and where in it. It says what "this event" and "this common event" mean.
struct EventPosition {
    int32_t mapId = -1;
    int32_t eventId = -1;  // a common event keeps that of the map event that called it
    int32_t commonEventId = -1;
    int32_t line = 0;  // counted from 0
};

// The position of the command that runs, or that ran last.
extern EventPosition runningEventPosition;

// The running event and its line, as a line of an error box.
std::string FormatEventLocation();

// Shows the error box with the running event's location as its last line.
void ReportEventError(const std::string& first, const std::string& second = {});

// Gives a test play's debug window a hint, with the running event's location behind it.
void HintAtEvent(const std::string& line);
