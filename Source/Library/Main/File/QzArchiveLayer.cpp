#include <unordered_map>

#include "QzArchive_.h"
#include "QzChar.h"
#include "QzFile.h"
#include "QzThread.h"

// Makes archives look like folders: a path through the folder "Data" is looked for in "Data.qza" beside it.
namespace qz {

namespace {

constexpr std::u16string_view defaultExtension = u"qza";
std::u16string archiveExtension(defaultExtension);
std::string archiveKeyString(defaultArchiveKeyString);
ArchivePriority archivePriority = ArchivePriority::ArchiveFirst;

// Every archive found so far, by its full path in upper case. They stay open for the files to come.
struct OpenArchive {
    std::shared_ptr<Archive> archive;
    int preloads = 0;
};
std::unordered_map<std::u16string, OpenArchive> openArchives;
LibCriticalSection archivesLock;

// The current folder, once no archive was found around it. Whatever a game adds while it runs, it adds inside.
std::u16string searchedSurroundings;

OpenArchive* FindOpenArchive(const std::u16string& path) {
    const auto known = openArchives.find(UpperCaseLetters(path));
    return known == openArchives.end() ? nullptr : &known->second;
}

OpenArchive* FindOrOpenArchive(const std::u16string& path) {
    if (OpenArchive* known = FindOpenArchive(path)) return known;
    auto archive = Archive::OpenFromDisk(path, archiveKeyString);
    return archive ? &(openArchives[UpperCaseLetters(path)] = {.archive = std::move(archive)}) : nullptr;
}

struct ArchivePath {
    std::shared_ptr<const Archive> archive;  // null when the path leads through none
    std::u16string inside;
};

// The outermost folder on the way decides, but an archive that is open already spares looking for others.
ArchivePath ResolveArchivePath(const std::u16string& path) {
    const std::u16string here = GetCurrentDir() + u'\\';
    const std::u16string full = MakeFullPath(path, &here), extension = u"." + archiveExtension;
    const bool isInside = full.starts_with(here);
    constexpr size_t behindDrive = 3;
    const LibLockGuard guard(archivesLock);
    for (const auto& find : {FindOpenArchive, FindOrOpenArchive}) {
        const bool skipsSurroundings = find == FindOrOpenArchive && isInside && here == searchedSurroundings;
        size_t end = skipsSurroundings ? here.size() : behindDrive;
        for (; (end = full.find(u'\\', end)) != full.npos; ++end) {
            const OpenArchive* archive = find(full.substr(0, end) + extension);
            if (archive) return {.archive = archive->archive, .inside = full.substr(end + 1)};
        }
    }
    if (isInside) searchedSurroundings = here;
    return {};
}

std::unique_ptr<DataStream> OpenInArchive(const std::u16string& path) {
    const auto [archive, inside] = ResolveArchivePath(path);
    return archive ? Archive::OpenFile(archive, inside) : nullptr;
}

std::unique_ptr<DataStream> ArcStreamOpen(const std::u16string& path) {
    const bool archiveFirst = archivePriority == ArchivePriority::ArchiveFirst;
    auto stream = archiveFirst ? OpenInArchive(path) : plainStreamFunctions.Open(path);
    if (stream) return stream;
    return archiveFirst ? plainStreamFunctions.Open(path) : OpenInArchive(path);
}

// Whatever the priority, an archive is looked through alone.
std::vector<FindInfo> ArcStreamFind(const std::u16string& pattern) {
    const auto [archive, inside] = ResolveArchivePath(pattern);
    return archive ? archive->Find(inside) : plainStreamFunctions.Find(pattern);
}

}  // namespace

const StreamFunctions archiveStreamFunctions = {
    .Open = ArcStreamOpen, .ChangeDir = SetCurrentDir, .GetDir = GetCurrentDir, .Find = ArcStreamFind};

int SetArchiveExtension(const char* extension) {
    archiveExtension = NarrowToWide(extension);
    if (archiveExtension.empty() || archiveExtension.size() >= 64) archiveExtension = defaultExtension;
    searchedSurroundings.clear();
    return 0;
}

int SetArchiveKeyString(const char* key) {
    archiveKeyString = key ? key : defaultArchiveKeyString;
    searchedSurroundings.clear();
    return 0;
}

int SetArchivePriority(ArchivePriority priority) {
    archivePriority = priority;
    return 0;
}

int PreloadArchive(const char* path, bool inBackground) {
    const std::u16string full = MakeFullPath(NarrowToWide(path));
    const LibLockGuard guard(archivesLock);
    OpenArchive* archive = FindOrOpenArchive(full);
    if (!archive || !archive->archive->LoadIntoMemory(inBackground)) return -1;
    ++archive->preloads;
    return 0;
}

int ReleasePreloadedArchive(const char* path) {
    const std::u16string full = MakeFullPath(NarrowToWide(path));
    const LibLockGuard guard(archivesLock);
    OpenArchive* released = FindOpenArchive(full);
    if (released && released->preloads > 0) --released->preloads;
    // With it go all that nobody uses.
    std::erase_if(openArchives,
                  [](const auto& open) { return open.second.preloads == 0 && open.second.archive.use_count() == 1; });
    return 0;
}

int TerminateArchiveLayer() {
    const LibLockGuard guard(archivesLock);
    openArchives.clear();
    return 0;
}

}  // namespace qz
