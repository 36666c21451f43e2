#include "SystemWin.h"

#include "Strings.h"
#include "TextConvert.h"
#include "files.h"
#include "fonts.h"
#include "launch.h"

static std::string FolderOf(std::u16string_view file) {
    const std::string path = ReplaceAll(WideToUtf8(file), "\\", "/");
    return path.substr(0, path.rfind('/') + 1);
}

std::string ProgramFolder() {
    char16_t path[4096];
    const win::DWORD length = win::GetModuleFileNameW(nullptr, path, std::size(path));
    return FolderOf({path, length});
}

std::string LinkedProgramFolder() { return FolderOf(win::RunningProgram()); }

void RunNothingOfTheGame(char** words) { win::SearchAbsoluteFoldersOnly(words); }

bool SystemSpeaksJapanese() { return win::GetUserDefaultUILanguage() == win::LANG_JAPANESE; }

void SleepMilliseconds(int milliseconds) { win::Sleep(milliseconds); }

void* AddFontFile(std::span<const uint8_t> file) {
    win::DWORD faces = 0;
    return win::AddFontMemResourceEx(file.data(), static_cast<win::DWORD>(file.size()), nullptr, &faces);
}

void RemoveFontFile(void* fonts) { win::RemoveFontMemResourceEx(fonts); }
