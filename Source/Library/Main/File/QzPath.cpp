// Making paths absolute and taking them apart.
#include "QzStream.h"

namespace qz {

namespace {

constexpr std::u16string_view separators = u"\\/";
constexpr std::u16string_view bounds = u"\\/:";  // what ends a folder's name

bool IsSeparator(char16_t c) { return separators.find(c) != separators.npos; }

// The length of a drive such as "C:" at the start of a path, or 0.
size_t DriveLength(std::u16string_view path) {
    // Without such a character the result is npos, which fails the size test. "C:\a" gives 2,
    // "ab\c:" gives 0 because the backslash comes before the colon.
    const size_t colon = path.find_first_not_of(u"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789");
    return colon < path.size() && path[colon] == u':' ? colon + 1 : 0;
}

}  // namespace

std::u16string MakeFullPath(std::u16string_view path, const std::u16string* directory) {
    const auto base = [&] { return directory ? *directory : StreamGetCurrentDir(); };
    std::u16string full;
    if (path.starts_with(u"\\\\") || path.starts_with(u"//")) {
        // The path keeps its own two separators; the loop drops them as empty elements. The prefix
        // already ends in a separator, so the server's name follows directly.
        full = u"\\\\";  // a network path
    } else if (const size_t drive = DriveLength(path)) {
        full = path.substr(0, drive);
        path.remove_prefix(drive);
    } else if (!path.empty() && IsSeparator(path[0])) {
        // std::size counts the closing zero, so this takes two characters: the drive of the base,
        // for a path such as "\a".
        full = base().substr(0, std::size("C:") - 1);
    } else {
        full = base();
        // Otherwise a ".." would cut off this separator and not the folder before it.
        if (!full.empty() && IsSeparator(full.back())) full.pop_back();
    }
    while (!path.empty()) {
        const size_t end = path.find_first_of(separators);
        const std::u16string_view element = path.substr(0, end);
        path.remove_prefix(end == path.npos ? path.size() : end + 1);
        const bool last = end == path.npos;
        // Doubled separators vanish here. A "." or ".." that ends the path without a separator
        // after it is added like a name.
        if (element.empty() || (element == u"." && !last)) continue;
        if (element == u".." && !last) {
            const size_t bound = full.find_last_of(bounds);
            // Cuts the last folder together with its separator but keeps a drive: "C:\a\b" becomes
            // "C:\a", then "C:", and stays "C:" however many ".." follow.
            full.resize(bound == full.npos ? 0 : full[bound] == u':' ? bound + 1 : bound);
            continue;
        }
        if (!full.empty() && !IsSeparator(full.back())) full += u'\\';
        full += element;
    }
    return full;
}

DirAndFileName SplitDirAndFileName(std::u16string_view path) {
    // The bound itself lands in neither part, and a colon counts as one: "C:a.txt" gives "C" and
    // "a.txt". Both views point into the caller's text, which must outlive them.
    const size_t bound = path.find_last_of(bounds);
    if (bound == path.npos) return {.directory = {}, .fileName = path};
    return {.directory = path.substr(0, bound), .fileName = path.substr(bound + 1)};
}

FileNameAndExt SplitFileNameAndExt(std::u16string_view path) {
    const std::u16string_view name = SplitDirAndFileName(path).fileName;
    // Searches the last element, so a dot in a folder's name doesn't count. "a.b.txt" gives "a.b"
    // and "txt".
    const size_t dot = name.rfind(u'.');
    if (dot == name.npos) return {.baseName = name, .extension = {}};
    return {.baseName = name.substr(0, dot), .extension = name.substr(dot + 1)};
}

}  // namespace qz
