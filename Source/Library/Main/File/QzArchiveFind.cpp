// Finding an archive's files and folders by path or by pattern.
#include <algorithm>

#include "QzArchive_.h"
#include "QzChar.h"
#include "QzCharString.h"
#include "QzCodePage.h"

namespace qz {

namespace {

constexpr std::u16string_view separators = u"\\/";

std::u16string_view FirstElement(std::u16string_view path) { return path.substr(0, path.find_first_of(separators)); }

std::u32string UpperCaseCharacters(std::u16string_view text) {
    return ReadCharCodeString(charCode::wide, UpperCaseLetters(text).c_str());
}

// Whether a packed name in a code page stands for this text.
bool Spells(std::string_view packed, int code, const CodePageTables& tables, std::u16string_view text) {
    for (const char16_t unit : text) {
        if (packed.empty()) return false;
        const Character character = ReadCharCode(code, packed.data(), packed.size());
        if (tables.toUnicode[character.value] != unit) return false;
        packed.remove_prefix(character.bytes);
    }
    return packed.empty();
}

// Both in upper case. A "*" skips to the first character that can follow it and never tries a later one, so that
// "*.PNG" doesn't match "A.B.PNG".
bool MatchWildcard(std::u32string_view name, std::u32string_view pattern) {
    size_t at = 0;
    for (size_t i = 0; i < pattern.size(); ++i) {
        if (pattern[i] == u'*') {
            i = pattern.find_first_not_of(u'*', i);
            if (i == pattern.npos) return true;
            at = name.find(pattern[i], at);
        }
        if (at >= name.size() || (pattern[i] != u'?' && pattern[i] != name[at])) return false;
        ++at;
    }
    return at == name.size();
}

}  // namespace

std::u16string UpperCaseLetters(std::u16string_view text) {
    std::u16string result(text);
    for (char16_t& c : result) {
        if (c >= u'a' && c <= u'z') c -= u'a' - u'A';
    }
    return result;
}

std::string Archive::PackName(std::u16string_view name) const {
    const std::u16string upper = UpperCaseLetters(name);
    constexpr size_t mostBytesOfAUnit = 4;
    std::string packed((upper.size() + 1) * mostBytesOfAUnit, '\0');
    const int bytes = ConvertCharCodeString(upper.data(), static_cast<ptrdiff_t>(upper.size()), charCode::wide,
                                            packed.data(), packed.size(), charCode_);
    packed.resize(static_cast<size_t>(std::max(bytes, 0)));
    packed.resize(packed.find_last_not_of('\0') + 1);
    return packed;
}

std::u16string Archive::GetName(const Entry& entry) const {
    constexpr size_t nameRoom = 260;
    char16_t name[nameRoom] = {};
    ConvertCharCodeString(entry.displayName.data(),
                          static_cast<ptrdiff_t>(entry.displayName.size()) / GetCharCodeUnitSize(charCode_), charCode_,
                          name, sizeof name, charCode::wide);
    return name;
}

const Archive::Entry* Archive::FindName(const Folder& folder, std::u16string_view name, bool wantsFolder) const {
    const auto& byName = wantsFolder ? folder.foldersByName : folder.filesByName;
    if (const auto found = byName.find(PackName(name)); found != byName.end()) return found->second;

    // A code page may have two codes for one character, as Shift-JIS for "Ⅱ", and the archive may hold the other one.
    const bool isAscii = std::ranges::all_of(name, [](char16_t unit) { return unit < 0x80; });
    const CodePageTables* tables = isAscii ? nullptr : GetCodePageTables(charCode_);
    if (!tables) return nullptr;
    const std::u16string upper = UpperCaseLetters(name);
    for (const Entry& entry : folder.entries) {
        if (entry.ownFolder.has_value() == wantsFolder && Spells(entry.packedName, charCode_, *tables, upper))
            return &entry;
    }
    return nullptr;
}

Archive::Walk Archive::WalkFolders(std::u16string_view path) const {
    const bool fromRoot = path.find_first_of(separators) == 0;
    Walk walk = {.folder = fromRoot ? 0 : currentFolder_, .rest = path.substr(fromRoot)};
    while (!walk.rest.empty()) {
        const std::u16string_view name = FirstElement(walk.rest);
        const Entry* entry = FindName(folders_[walk.folder], name, true);
        if (!entry) break;
        walk.folder = *entry->ownFolder;
        walk.rest.remove_prefix(std::min(name.size() + 1, walk.rest.size()));
    }
    return walk;
}

// The file at the path, or the one that the path would go through as if it were a folder.
const Archive::Entry* Archive::FindFile(std::u16string_view path) const {
    const size_t nameStart = path.find_last_of(separators) + 1;
    const auto [folder, rest] = WalkFolders(path.substr(0, nameStart));
    return FindName(folders_[folder], rest.empty() ? path.substr(nameStart) : FirstElement(rest), false);
}

int Archive::ChangeDir(std::u16string_view path, bool restoreOnFailure) {
    if (path == u".") return 0;
    if (path == u"..") {
        if (currentFolder_ == 0) return -1;
        currentFolder_ = folders_[currentFolder_].parent;
        return 0;
    }
    const auto [folder, rest] = WalkFolders(path);
    if (rest.empty() || !restoreOnFailure) currentFolder_ = folder;
    return rest.empty() ? 0 : -1;
}

std::vector<FindInfo> Archive::Find(std::u16string_view pattern) const {
    const std::u16string_view filePattern = SplitDirAndFileName(pattern).fileName;
    const auto [folder, rest] = WalkFolders(pattern.substr(0, pattern.size() - filePattern.size()));
    if (!rest.empty()) return {};
    const std::u32string wanted = UpperCaseCharacters(filePattern);
    std::vector<FindInfo> found;
    for (const Entry& entry : folders_[folder].entries) {
        std::u16string name = GetName(entry);
        if (!MatchWildcard(UpperCaseCharacters(name), wanted)) continue;
        found.push_back({.name = std::move(name),
                         .isDirectory = entry.ownFolder.has_value(),
                         .size = static_cast<int64_t>(entry.size),
                         .created = ConvertFileTimeToLocalDate(entry.created),
                         .written = ConvertFileTimeToLocalDate(entry.written)});
    }
    for (const char16_t* name : {u".", u".."}) {
        if (MatchWildcard(UpperCaseCharacters(name), wanted) && (folder != 0 || name[1] == 0)) {
            found.push_back({.name = name, .isDirectory = true, .size = 0, .created = {}, .written = {}});
        }
    }
    return found;
}

}  // namespace qz
