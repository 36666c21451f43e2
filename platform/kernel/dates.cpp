// The date and the time of day, and the times that files carry.
#include <ctime>

#include "kernel.h"
#include "modules.h"

namespace win {

namespace {

constexpr int64_t unitsPerSecond = 10'000'000;
constexpr int64_t unitsPerMillisecond = 10'000, nanosecondsPerUnit = 100;
constexpr int64_t secondsFrom1601To1970 = 11'644'473'600;

int64_t ToUnits(const FILETIME& time) { return int64_t{time.dwHighDateTime} << 32 | time.dwLowDateTime; }

FILETIME FromUnits(int64_t units) {
    return {.dwLowDateTime = static_cast<DWORD>(units), .dwHighDateTime = static_cast<DWORD>(units >> 32)};
}

SYSTEMTIME ToSystemTime(const tm& date, int64_t milliseconds) {
    return {.wYear = static_cast<WORD>(date.tm_year + 1900),
            .wMonth = static_cast<WORD>(date.tm_mon + 1),
            .wDayOfWeek = static_cast<WORD>(date.tm_wday),
            .wDay = static_cast<WORD>(date.tm_mday),
            .wHour = static_cast<WORD>(date.tm_hour),
            .wMinute = static_cast<WORD>(date.tm_min),
            .wSecond = static_cast<WORD>(date.tm_sec),
            .wMilliseconds = static_cast<WORD>(milliseconds)};
}

}  // namespace

FILETIME ToFileTime(const timespec& time) {
    return FromUnits((time.tv_sec + secondsFrom1601To1970) * unitsPerSecond + time.tv_nsec / nanosecondsPerUnit);
}

void GetLocalTime(SYSTEMTIME* time) {
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    tm date;
    localtime_r(&now.tv_sec, &date);
    *time = ToSystemTime(date, now.tv_nsec / nanosecondsPerUnit / unitsPerMillisecond);
}

BOOL FileTimeToLocalFileTime(const FILETIME* time, FILETIME* localTime) {
    const int64_t units = ToUnits(*time);
    const time_t seconds = units / unitsPerSecond - secondsFrom1601To1970;
    tm date;
    if (!localtime_r(&seconds, &date)) return false;
    *localTime = FromUnits(units + date.tm_gmtoff * unitsPerSecond);
    return true;
}

BOOL FileTimeToSystemTime(const FILETIME* time, SYSTEMTIME* systemTime) {
    const int64_t units = ToUnits(*time);
    const time_t seconds = units / unitsPerSecond - secondsFrom1601To1970;
    tm date;
    if (units < 0 || !gmtime_r(&seconds, &date)) return false;
    *systemTime = ToSystemTime(date, units % unitsPerSecond / unitsPerMillisecond);
    return true;
}

static const Export exports[] = {
    {"FileTimeToLocalFileTime", FileTimeToLocalFileTime},
    {"FileTimeToSystemTime", FileTimeToSystemTime},
    {"GetLocalTime", GetLocalTime},
};
extern const ExportTable dateExports{"kernel32.dll", exports};

}  // namespace win
