#include "QzLog.h"

#include <atomic>
#include <cstdarg>

#include "QzChar.h"
#include "QzLogSystem.h"
#include "QzSystem.h"
#include "QzSystemState.h"
#include "QzThread.h"

namespace qz {

namespace {

std::atomic<bool> logEnabled = true;

// Guards what follows. Nothing done under it may log or use the library's memory.
LibCriticalSection logLock;
bool logOpen = false;
bool lineOpen = false;  // the last text ended without a line feed
int logStart = 0;       // when the file was begun, in milliseconds
int logIndent = 0;

// Turns line feeds into CR LF, up to the first that has its CR already. From there on the text stays as it is.
std::u16string WithLineEnds(std::u16string_view text) {
    std::u16string result;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == u'\n') {
            if (i > 0 && text[i - 1] == u'\r') return result.append(text.substr(i));
            result += u'\r';
        }
        result += text[i];
    }
    return result;
}

}  // namespace

void SetLogOutputEnabled(bool enabled) { logEnabled = enabled; }

int OpenLogFile() {
    const LibLockGuard guard(logLock);
    if (logOpen || !logEnabled) return 0;
    CreateLogFile(u"Log.txt");
    logIndent = 0;
    lineOpen = false;
    logStart = GetMillisecondCount();
    logOpen = true;
    return 0;
}

int CloseLogFile() {
    const LibLockGuard guard(logLock);
    EndLogFile();
    logOpen = false;
    return 0;
}

int AddLogTextUtf16(std::u16string_view text) {
    if (!logEnabled) return 0;
    std::u16string line = WithLineEnds(text);
    const LibLockGuard guard(logLock);
    OpenLogFile();
    if (!logOpen) return 0;  // another thread switched it off just now
    if (!lineOpen) {
        const int time = MillisecondsBetween(logStart, GetMillisecondCount());
        line.insert(0, WCharFormat(u"%d:", time) + std::u16string(logIndent, u'\t'));
    }
    if (line.empty()) return 0;
    lineOpen = line.back() != u'\n';
    AppendLogFile(line);
    return 0;
}

int AddLogText(std::string_view text) { return AddLogTextUtf16(NarrowToWide(text)); }

int AddLogTextShiftJis(std::string_view text) {
    std::u16string wide(text.size() + 1, u'\0');
    ConvertCharCodeString(std::string(text).c_str(), -1, charCode::shiftJis, wide.data(), wide.size() * sizeof wide[0],
                          charCode::wide);
    return AddLogTextUtf16(wide.c_str());
}

int AddLogFormatShiftJis(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const std::string text = CharVformat(format, arguments, charCode::shiftJis);
    va_end(arguments);
    return AddLogTextShiftJis(text + '\n');
}

int AddErrorLogTextUtf16(std::u16string_view text) {
    AddLogTextUtf16(text);
    return -1;
}

int AddErrorLogText(std::string_view text) { return AddErrorLogTextUtf16(NarrowToWide(text)); }

int AddLogTextUtf16WithError(int errorCode, std::u16string_view text) {
    if (errorCode != 0) SetLastErrorInfo(errorCode, text);
    return AddErrorLogTextUtf16(text);
}

std::u16string FormatLogLine(const char16_t* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const std::u16string text = WCharVformat(format, arguments);
    va_end(arguments);
    return text + u'\n';
}

int IncreaseLogIndent() {
    const LibLockGuard guard(logLock);
    ++logIndent;
    return 0;
}

int DecreaseLogIndent() {
    const LibLockGuard guard(logLock);
    if (logIndent > 0) --logIndent;
    return 0;
}

}  // namespace qz
