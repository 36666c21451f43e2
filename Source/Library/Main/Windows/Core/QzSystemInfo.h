#pragma once

// The system that the program runs on.
namespace qz {

int StartCom();  // -1 when it fails or runs already
int StopCom();   // -1 when it does not run

namespace osVersion {
enum : int { windows3_1, windows95, windows98, me };
enum : int { nt3_51 = 260, nt4, windows2000, xp, vista, windows7, windows8, windows8_1, windows10, windows11 };
}  // namespace osVersion

int LogSystemInfo();     // also finds the version and the count of processors
int GetOsVersionCode();  // one of `osVersion`; larger is newer
int GetProcessorCount();

}  // namespace qz
