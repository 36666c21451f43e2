/*
 * Writes the log to a UTF-8 file and repeats each text in the debugger's output. CreateLogFile
 * replaces an existing file, and its handle stays open for AppendLogFile until EndLogFile. While
 * there is no handle, nothing is written to disk, but the debugger still gets the texts.
 */
#include "QzChar.h"
#include "QzLogSystem.h"
#include "QzWinAPI.h"

namespace qz {

// Open from one text to the next; each is written whole. Null when it couldn't be made.
static win::HANDLE logFile = nullptr;

static void WriteLogBytes(const void* bytes, size_t size) {
    win::DWORD written;
    if (logFile) WinApi().WriteFile(logFile, bytes, static_cast<win::DWORD>(size), &written, nullptr);
}

std::u16string GetLogFolder() {
    char16_t folder[1536];
    const size_t length = WinGetCurrentDirectory(std::size(folder), folder);
    // A failure gives length 0, and a folder too long for the buffer gives the size needed; both
    // end as an empty string.
    return {folder, length < std::size(folder) ? length : 0};
}

void CreateLogFile(const std::u16string& path) {
    constexpr unsigned char utf8Signature[] = {0xEF, 0xBB, 0xBF};
    WinDeleteFile(path.c_str());
    const win::HANDLE file = WinCreateFile(path.c_str(), win::GENERIC_WRITE, 0, nullptr, win::CREATE_NEW,
                                           win::FILE_ATTRIBUTE_NORMAL, nullptr);
    logFile = file == win::INVALID_HANDLE_VALUE ? nullptr : file;
    WriteLogBytes(utf8Signature, sizeof utf8Signature);
}

void AppendLogFile(const std::u16string& text) {
    if (!WinApi().timeGetTime) return;  // without a clock the log stays empty
    // A UTF-16 unit takes at most 3 bytes in UTF-8, as a surrogate pair takes 4 for its two units.
    // One more is for the closing zero, which isn't written to the file.
    std::string utf8(text.size() * 3 + 1, '\0');
    const int bytes = ConvertCharCodeString(text.data(), text.size(), charCode::utf16le, utf8.data(), utf8.size(),
                                            charCode::utf8);
    WriteLogBytes(utf8.data(), bytes - 1);
    WinOutputDebugString(text.c_str());
}

void EndLogFile() {
    if (logFile) WinApi().CloseHandle(logFile);
    logFile = nullptr;
}

}  // namespace qz
