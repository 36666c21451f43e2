#pragma once

// Runs between the steps of long work (LongWork.h). A frame that doesn't come to its end still hears the window's close
// button and F12, and a game that fills the memory is ended with a message before it brings the machine down.

// Half of the machine's memory, and no more than 4 GB.
int UsualMemoryBudget();

// From now on the program may grow by so many megabytes.
void StartWatchdog(int memoryBudget);
void StopWatchdog();

// Tells the watchdog that a new frame begins.
void BeginWatchedFrame();
