#pragma once

#include "ErrorReport.h"

// From now on an error writes the saves that wait, goes to "Game_ErrorLog.txt" and the debug window, and stands over
// the screen until a key is pressed; one that comes again and again does so only the first few times. Deletes the log
// of the run before.
void InstallErrorBox();
