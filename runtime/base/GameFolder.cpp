#include "GameFolder.h"

#include <algorithm>

#include "BuiltinText.h"
#include "ErrorReport.h"
#include "QzFile.h"
#include "TextConvert.h"

namespace {

constexpr std::string_view separators = "/\\";

std::optional<std::string> Resolve(const std::string& folder, std::string_view name) {
    if (StaysInGameFolder(name)) return folder + std::string(name);
    ShowErrorBox(GetBuiltinText(text::fileIsOutsideGame), std::string(name));
    return std::nullopt;
}

std::optional<FileBytes> Read(const std::optional<std::string>& path, int64_t mostBytes = INT64_MAX) {
    const int64_t size = path ? std::min(qz::GetFileSizeByPath(path->c_str()), mostBytes) : -1;
    const int file = size >= 0 && size <= int64_t{largestGameFile} ? qz::OpenFileRead(path->c_str()) : 0;
    if (file == 0) return std::nullopt;
    FileBytes bytes(size);
    const bool whole = size == 0 || qz::ReadFileHandle(bytes.data(), size, file) == size;
    qz::CloseFileRead(file);
    return whole ? std::optional(std::move(bytes)) : std::nullopt;
}

bool Exists(const std::string& folder, std::string_view name) {
    return StaysInGameFolder(name) && qz::GetFileSizeByPath((folder + std::string(name)).c_str()) >= 0;
}

}  // namespace

bool StaysInGameFolder(std::string_view name) {
    if (name.find_first_of(separators) == 0 || name.find(':') != name.npos || name.find('\0') != name.npos)
        return false;
    // The library would read other spellings, such as C0 AE, as a dot or a slash too.
    if (WideToUtf8(Utf8ToWide(name)) != name) return false;
    while (!name.empty()) {
        const std::string_view element = name.substr(0, name.find_first_of(separators));
        // Windows drops the dots and blanks at the end of an element, so ".. " is the parent folder too.
        if (element.starts_with("..") && element.find_first_not_of(". ") == element.npos) return false;
        name.remove_prefix(std::min(element.size() + 1, name.size()));
    }
    return true;
}

std::optional<std::string> ResolveGameFile(std::string_view name) { return Resolve(gameFolders.game, name); }
std::optional<std::string> ResolveDataFile(std::string_view name) { return Resolve(DataPath(), name); }

std::optional<FileBytes> ReadGameFile(std::string_view name) { return Read(ResolveGameFile(name)); }
std::optional<FileBytes> ReadDataFile(std::string_view name) { return Read(ResolveDataFile(name)); }
std::optional<FileBytes> ReadStartOfDataFile(std::string_view name, int64_t mostBytes) {
    return Read(ResolveDataFile(name), mostBytes);
}

bool GameFileExists(std::string_view name) { return Exists(gameFolders.game, name); }
bool DataFileExists(std::string_view name) { return Exists(DataPath(), name); }

std::vector<std::string> ListGameFiles(std::string_view pattern) {
    std::vector<std::string> names;
    if (!StaysInGameFolder(pattern)) return names;
    for (qz::FileInfo& file : qz::FindFileInfo((gameFolders.game + std::string(pattern)).c_str())) {
        if (!file.isDirectory) names.push_back(std::move(file.name));
    }
    return names;
}
