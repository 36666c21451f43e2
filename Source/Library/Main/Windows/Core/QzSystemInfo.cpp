/*
 * Logs the processor count and the Windows version, keeps both for later questions, and starts and
 * stops COM. LogSystemInfo has to run before the two getters mean anything; until then they give 1
 * processor and version code 0. The reported version goes through FindOsVersion, which picks a
 * helper by platform and major number. A flag pairs StartCom with StopCom.
 */
#include "QzSystemInfo.h"

#include <string>

#include "QzLog.h"
#include "QzWinAPI.h"

namespace qz {

namespace {

using namespace osVersion;

bool comStarted = false;
int processorCount = 1;
int osVersionCode = 0;

struct OsVersion {
    const char16_t* name = u"";
    int code = 0;
};

// The minor number is the index: 6.1 gives "7" and 6.3 gives "8.1". A number past the table gives
// an empty name.
OsVersion OfMajor6(unsigned minor) {
    static constexpr OsVersion versions[] = {
        {u"Vista", vista}, {u"7", windows7}, {u"8", windows8}, {u"8.1", windows8_1}, {u"10", windows10}};
    return minor < std::size(versions) ? versions[minor] : OsVersion{};
}

OsVersion OfEarlySystem(const win::OSVERSIONINFOW& version) {
    const char16_t edition = version.szCSDVersion[0];
    if (version.dwPlatformId == 0) return {u"3.1", windows3_1};
    if (version.dwMinorVersion == 0) return {edition == u'C' ? u"95OSR2" : u"95", windows95};
    if (version.dwMinorVersion == 10) return {edition == u'A' ? u"98SE" : u"98", windows98};
    return version.dwMinorVersion == 90 ? OsVersion{u"Me", me} : OsVersion{};
}

OsVersion OfMajorBefore6(unsigned major, unsigned minor) {
    if (major == 3) return {u"NT 3.51", nt3_51};
    if (major == 4) return {u"4.0", nt4};
    if (major != 5 || minor > 1) return {};
    return minor == 0 ? OsVersion{u"2000", windows2000} : OsVersion{u"XP", xp};
}

// The system compares the minor numbers only when the major ones are equal. So 10.0 passes as at
// least 6.3, although its minor number is lower.
bool IsAtLeast(unsigned major, unsigned minor, uint8_t condition = win::VER_GREATER_EQUAL) {
    win::OSVERSIONINFOW wanted;
    wanted.dwMajorVersion = major;
    wanted.dwMinorVersion = minor;
    uint64_t mask = WinApi().VerSetConditionMask(0, win::VER_MAJORVERSION, condition);
    mask = WinApi().VerSetConditionMask(mask, win::VER_MINORVERSION, condition);
    return WinVerifyVersionInfo(&wanted, win::VER_MAJORVERSION | win::VER_MINORVERSION, mask);
}

// From Windows 8 on, GetVersionEx no longer tells the truth.
OsVersion FindOsVersion(win::OSVERSIONINFOW& version) {
    // Platform 2 is the NT family; lower numbers are Windows 3.1 and the line from 95 to Me.
    constexpr win::DWORD presentFamily = 2, firstBuildOf11 = 22000;
    if (version.dwPlatformId < presentFamily) return OfEarlySystem(version);
    if (version.dwMajorVersion < 6) return OfMajorBefore6(version.dwMajorVersion, version.dwMinorVersion);
    // A reported 6.2 can stand for any later system, so it is checked by other means. 6.0 and 6.1
    // are taken as they are.
    if (version.dwMinorVersion >= 2) {
        if (WinApi().RtlGetVersion) {
            WinApi().RtlGetVersion(&version);
        } else if (WinApi().VerifyVersionInfoW && WinApi().VerSetConditionMask) {
            // The build and the service pack belong to the reported version, not to the one found
            // below. A build of 0 makes LogSystemInfo write the name alone.
            version.dwBuildNumber = 0;
            version.szCSDVersion[0] = 0;
            // The tests must go from new to old, because a newer system passes the older tests
            // too. What passes none of them is taken for 6.2.
            if (IsAtLeast(10, 0, win::VER_GREATER)) return {u"10 After", windows10};
            if (IsAtLeast(10, 0) || IsAtLeast(6, 4)) return {u"10", windows10};
            return IsAtLeast(6, 3) ? OfMajor6(3) : OfMajor6(2);
        }
    }
    // Windows 11 still calls itself 10.0, so the build number has to tell them apart.
    if (version.dwMajorVersion == 10) {
        return version.dwBuildNumber < firstBuildOf11 ? OsVersion{u"10", windows10} : OsVersion{u"11", windows11};
    }
    return version.dwMajorVersion == 6 ? OfMajor6(version.dwMinorVersion) : OsVersion{};
}

}  // namespace

int GetProcessorCount() { return processorCount; }
int GetOsVersionCode() { return osVersionCode; }

int LogSystemInfo() {
    AddLogTextUtf16(u"システムの情報を出力します\n");
    const LogIndent indent;
    AddLogFormatUtf16(u"QZライブラリ Ver%s", u"1.00");

    win::SYSTEM_INFO system{};
    WinApi().GetSystemInfo(&system);
    processorCount = static_cast<int>(system.dwNumberOfProcessors);
    AddLogFormatUtf16(u"論理プロセッサの数 : %d", processorCount);

    AddLogTextUtf16(u"ＯＳ  ");
    win::OSVERSIONINFOW version;
    WinGetVersionEx(&version);
    const OsVersion os = FindOsVersion(version);
    osVersionCode = os.code;
    if (version.dwBuildNumber) {
        AddLogFormatUtf16(u"Windows%s ( Build %d %s )", os.name, static_cast<int>(version.dwBuildNumber),
                          version.szCSDVersion);
    } else {
        AddLogFormatUtf16(u"Windows%s", os.name);
    }
    return 0;
}

int StartCom() {
    // A second start is refused, so that the one CoUninitialize in StopCom balances the one
    // successful start.
    if (comStarted) return -1;
    AddLogTextUtf16(u"ＣＯＭの初期化... ");
    if (!WinApi().CoInitializeEx || win::FAILED(WinApi().CoInitializeEx(nullptr, win::COINIT_APARTMENTTHREADED))) {
        AddLogTextUtf16(u"失敗\n");
        return -1;
    }
    AddLogTextUtf16(u"成功\n");
    comStarted = true;
    return 0;
}

int StopCom() {
    if (!comStarted) return -1;
    // COM counts its starts per thread, so this must run on the thread that called StartCom.
    WinApi().CoUninitialize();
    AddLogTextUtf16(u"ＣＯＭを終了... 完了\n");
    comStarted = false;
    return 0;
}

}  // namespace qz
