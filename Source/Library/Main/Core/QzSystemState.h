#pragma once

#include <string>
#include <string_view>

// What every area may know of the running program.
namespace qz {

// Once true the program is ending: loops and restores stop.
bool IsEndRequested();
int RequestLibraryEnd();
int ClearEndRequest();

// The last error that the log was given.
struct LastErrorInfo {
    int code = 0;
    std::u16string text;  // cut to 4095 units
};
int SetLastErrorInfo(int errorCode, std::u16string_view text);
LastErrorInfo GetLastErrorInfo();

}  // namespace qz
