#pragma once

#include <string>
#include <string_view>

// The library log: "Log.txt", written in test play. A text without a final line feed is continued by the next one,
// so a step logs its name first and "成功" or "完了" later. Any thread may log; no call here uses the library's heap.
namespace qz {

// Switches the file output on or off; the last error is kept either way.
void SetLogOutputEnabled(bool enabled);

int AddLogText(std::string_view text);          // in the current narrow char code
int AddLogTextUtf16(std::u16string_view text);  // 0
int AddLogTextShiftJis(std::string_view text);
int AddLogFormatShiftJis(const char* format, ...);  // a whole line

// The forms below return -1, so that a failure path can return the log call.
int AddErrorLogText(std::string_view text);
int AddErrorLogTextUtf16(std::u16string_view text);

// Logs the text, and makes it and the code the last error. Gives -1.
int AddLogTextUtf16WithError(int errorCode, std::u16string_view text);

// A whole line, formatted as WCharFormat does.
std::u16string FormatLogLine(const char16_t* format, ...);

template <class... Arguments>
int AddLogFormatUtf16(const char16_t* format, Arguments... arguments) {
    return AddLogTextUtf16(FormatLogLine(format, arguments...));
}
template <class... Arguments>
int AddErrorLogFormatUtf16(const char16_t* format, Arguments... arguments) {
    return AddErrorLogTextUtf16(FormatLogLine(format, arguments...));
}
template <class... Arguments>
int AddLogFormatUtf16WithError(int errorCode, const char16_t* format, Arguments... arguments) {
    return AddLogTextUtf16WithError(errorCode, FormatLogLine(format, arguments...));
}

int IncreaseLogIndent();
int DecreaseLogIndent();

// Indents the log by one step for as long as it lives.
class LogIndent {
public:
    LogIndent() { IncreaseLogIndent(); }
    ~LogIndent() { DecreaseLogIndent(); }
    LogIndent(const LogIndent&) = delete;
    LogIndent& operator=(const LogIndent&) = delete;
};

}  // namespace qz
