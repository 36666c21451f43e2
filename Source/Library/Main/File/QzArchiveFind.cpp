#include <algorithm>

#include "QzArchive_.h"
#include "QzChar.h"

namespace qz {

namespace {

// Both in upper case. A "*" skips to the first character that can follow it and never tries a later one, so that
// "*.PNG" doesn't match "A.B.PNG".
bool MatchWildcard(std::u16string_view name, std::u16string_view pattern) {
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
    std::string packed(upper.size() * 4 + 4, '\0');
    const int bytes = ConvertCharCodeString(upper.data(), static_cast<ptrdiff_t>(upper.size()), charCode::wide,
                                            packed.data(), packed.size(), charCode_);
    packed.resize(static_cast<size_t>(std::max(bytes, 0)));
    packed.resize(packed.find_last_not_of('\0') + 1);
    return packed;
}

std::u16string Archive::GetName(const Entry& entry) const {
    char16_t name[260] = {};
    ConvertCharCodeString(entry.displayName.data(),
                          static_cast<ptrdiff_t>(entry.displayName.size()) / GetCharCodeUnitSize(charCode_), charCode_,
                          name, sizeof name, charCode::wide);
    return name;
}

// The entry at the path, or the file that the path would go through as if it were a folder.
const Archive::Entry* Archive::FindEntry(std::u16string_view path) const {
    const Entry* entry = nullptr;
    size_t folder = 0;
    while (!path.empty()) {
        const size_t end = std::min(path.find_first_of(u"\\/"), path.size());
        const auto& names = folders_[folder].byName;
        const auto found = names.find(PackName(path.substr(0, end)));
        if (found == names.end()) return nullptr;
        entry = found->second;
        if (!entry->ownFolder) break;
        folder = *entry->ownFolder;
        path.remove_prefix(std::min(end + 1, path.size()));
    }
    return entry;
}

std::vector<FindInfo> Archive::Find(std::u16string_view pattern) const {
    const auto [path, filePattern] = SplitDirAndFileName(pattern);
    size_t folder = 0;
    if (!path.empty()) {
        const Entry* entry = FindEntry(path);
        if (!entry || !entry->ownFolder) return {};
        folder = *entry->ownFolder;
    }
    const std::u16string wanted = UpperCaseLetters(filePattern);
    std::vector<FindInfo> found;
    for (const Entry& entry : folders_[folder].entries) {
        std::u16string name = GetName(entry);
        if (!MatchWildcard(UpperCaseLetters(name), wanted)) continue;
        found.push_back({.name = std::move(name),
                         .isDirectory = entry.ownFolder.has_value(),
                         .size = static_cast<int64_t>(entry.size),
                         .created = ConvertFileTimeToLocalDate(entry.created),
                         .written = ConvertFileTimeToLocalDate(entry.written)});
    }
    for (const char16_t* name : {u".", u".."}) {
        if (MatchWildcard(name, wanted) && (folder != 0 || name[1] == 0)) {
            found.push_back({.name = name, .isDirectory = true, .size = 0, .created = {}, .written = {}});
        }
    }
    return found;
}

}  // namespace qz
