#pragma once

// The system that the program runs on.
namespace qz {

int StartCom();  // -1 when it fails or runs already
int StopCom();   // -1 when it does not run

int LogSystemInfo();     // also finds what the next two give
int GetOsVersionCode();  // 268 Windows 10, 269 Windows 11; larger is newer
int GetProcessorCount();

}  // namespace qz
