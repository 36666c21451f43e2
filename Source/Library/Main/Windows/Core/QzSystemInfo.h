#pragma once

// The system that the program runs on.
namespace qz {

int StartCom();  // -1 when it fails or runs already
int StopCom();   // -1 when it does not run

namespace osVersion {
enum : int { windows2000 = 262, xp, vista, windows7, windows8, windows8_1, windows10, windows11 };
}

int LogSystemInfo();     // also finds what the next two give
int GetOsVersionCode();  // larger is newer
int GetProcessorCount();

}  // namespace qz
