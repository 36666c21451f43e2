#pragma once

// The thread that keeps streams flowing while the game is busy. With one processor there is none, and the message pump
// does its work.
namespace qz {

int StartSoundThread();  // 0, or -1 when it can't be made
void StopSoundThread();  // returns when it has ended

// The milliseconds for which the thread may rest after its steps: 10 while something is about to be due, else up to 50.
int GetSoundThreadRest();

}  // namespace qz
