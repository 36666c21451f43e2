// The file that the log is written to.
#include <optional>

#include "QzChar.h"
#include "QzLogSystem.h"
#include "QzStream.h"
#include "QzWinAPI.h"

namespace qz {

// Stays open between texts. Each is written at once, so that the log of a crash is complete.
static std::optional<WriteOnlyFile> logFile;
static std::u16string logFolder;  // the first one stays, whatever the current directory is later

void CreateLogFile(const std::u16string& name) {
    constexpr unsigned char utf8Signature[] = {0xEF, 0xBB, 0xBF};
    if (logFolder.empty()) {
        logFolder = StreamGetCurrentDir();
        if (!logFolder.ends_with(u'\\') && !logFolder.ends_with(u'/')) logFolder += u'\\';
    }
    const std::u16string path = logFolder + name;
    DeleteFileByPath(path);
    logFile.emplace(path);
    logFile->Write(utf8Signature, sizeof utf8Signature);
}

void AppendLogFile(const std::u16string& text) {
    if (!WinApi().timeGetTime) return;  // without a clock the log stays empty
    std::string utf8(text.size() * 3 + 1, '\0');
    const int bytes =
        ConvertCharCodeString(text.data(), text.size(), charCode::utf16le, utf8.data(), utf8.size(), charCode::utf8);
    logFile->Write(utf8.data(), bytes - 1);
    WinOutputDebugString(text.c_str());
}

void EndLogFile() { logFile.reset(); }

}  // namespace qz
