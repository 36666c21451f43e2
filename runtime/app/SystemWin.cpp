#include "SystemWin.h"

#include "Strings.h"
#include "TextConvert.h"
#include "files.h"
#include "fonts.h"

std::string ProgramFolder() {
    char16_t path[4096];
    const win::DWORD length = win::GetModuleFileNameW(nullptr, path, std::size(path));
    const std::string program = ReplaceAll(WideToUtf8({path, length}), "\\", "/");
    return program.substr(0, program.rfind('/') + 1);
}

bool EnterFolder(const std::string& folder) { return win::SetCurrentDirectoryW(Utf8ToWide(folder).c_str()); }

bool SystemSpeaksJapanese() { return win::GetUserDefaultUILanguage() == win::LANG_JAPANESE; }

void SleepMilliseconds(int milliseconds) { win::Sleep(milliseconds); }

bool AddFontFile(const std::string& path) {
    return win::AddFontResourceExW(Utf8ToWide(path).c_str(), win::FR_PRIVATE, nullptr) > 0;
}

void RemoveFontFile(const std::string& path) {
    win::RemoveFontResourceExW(Utf8ToWide(path).c_str(), win::FR_PRIVATE, nullptr);
}
