// Makes archives look like folders: a path through the folder "Data" is looked for in "Data.qza" beside it.
#include <unordered_map>

#include "QzArchive_.h"
#include "QzChar.h"
#include "QzFile.h"
#include "QzStreamLimit.h"
#include "QzThread.h"

namespace qz {

namespace {

constexpr std::u16string_view defaultExtension = u"qza";
constexpr size_t longestExtension = 63;
std::u16string archiveExtension(defaultExtension);
std::string archiveKeyString(defaultArchiveKeyString);
ArchivePriority archivePriority = ArchivePriority::ArchiveFirst;

// Every archive found so far, by its full path in upper case. They stay open for the files to come.
struct OpenArchive {
    std::shared_ptr<Archive> archive;
    int preloads = 0;
    bool isOutermost = false;  // a search has come here from the outside and found no archive on its way
};
std::unordered_map<std::u16string, OpenArchive> openArchives;
// The files that were no valid archives, as they were then. They aren't read again for every file below them.
std::unordered_map<std::u16string, FileStamp> refusedArchives;
LibCriticalSection archivesLock;

// The current folder, once no archive was found around it. Whatever a game adds while it runs, it adds inside.
std::u16string searchedSurroundings;

OpenArchive* FindOpenArchive(const std::u16string& path) {
    const auto known = openArchives.find(UpperCaseLetters(path));
    return known == openArchives.end() ? nullptr : &known->second;
}

OpenArchive* FindOutermostArchive(const std::u16string& path) {
    OpenArchive* known = FindOpenArchive(path);
    return known && known->isOutermost ? known : nullptr;
}

// Closes the archives that no stream reads and nobody has preloaded.
void ReleaseUnusedArchives() {
    std::erase_if(openArchives,
                  [](const auto& open) { return open.second.preloads == 0 && open.second.archive.use_count() == 1; });
}

bool MakeRoomForArchive() {
    if (openArchives.size() >= mostOpenArchives) ReleaseUnusedArchives();
    return openArchives.size() < mostOpenArchives;
}

std::shared_ptr<Archive> OpenImage(std::span<uint8_t> image, ArchiveImageUse use) {
    if (use == ArchiveImageUse::DecryptInPlace) return Archive::OpenMemoryImageInPlace(image, archiveKeyString);
    if (use == ArchiveImageUse::DecryptCopy) return Archive::OpenMemoryImageCopy(image, archiveKeyString);
    return Archive::OpenFromMemoryImage(image, archiveKeyString);
}

OpenArchive* FindOrOpenArchive(const std::u16string& path) {
    if (OpenArchive* known = FindOpenArchive(path)) return known;
    if (!plainStreamFunctions.Open(path, {})) return nullptr;
    const std::u16string name = UpperCaseLetters(path);
    const auto stamp = GetFileStamp(path);
    const auto refused = refusedArchives.find(name);
    if (refused != refusedArchives.end() && refused->second == stamp) return nullptr;
    if (!MakeRoomForArchive()) return nullptr;
    if (auto archive = Archive::OpenFromDisk(path, archiveKeyString)) {
        return &(openArchives[name] = {.archive = std::move(archive)});
    }
    if (stamp) refusedArchives[name] = *stamp;
    return nullptr;
}

// With other settings, or a new image in memory, other paths lead through archives.
void ForgetSearches() {
    searchedSurroundings.clear();
    refusedArchives.clear();
    for (auto& [path, open] : openArchives) open.isOutermost = false;
}

struct ArchivePath {
    std::shared_ptr<const Archive> archive;  // null when the path leads through none
    std::u16string inside;
};

// The outermost archive on the way decides. Once it is known, the disk is not asked for others.
ArchivePath ResolveArchivePath(const std::u16string& path) {
    const std::u16string here = StreamGetCurrentDir() + u'\\';
    const std::u16string full = MakeFullPath(path, &here), extension = u"." + archiveExtension;
    const bool isInside = full.starts_with(here);
    constexpr size_t behindDrive = 3;
    const LibLockGuard guard(archivesLock);
    for (const auto& find : {FindOutermostArchive, FindOrOpenArchive}) {
        const bool skipsSurroundings = find == FindOrOpenArchive && isInside && here == searchedSurroundings;
        size_t end = skipsSurroundings ? here.size() : behindDrive;
        for (; (end = full.find(u'\\', end)) != full.npos; ++end) {
            OpenArchive* archive = find(full.substr(0, end) + extension);
            if (!archive) continue;
            archive->isOutermost = true;
            return {.archive = archive->archive, .inside = full.substr(end + 1)};
        }
    }
    if (isInside) searchedSurroundings = here;
    return {};
}

std::unique_ptr<DataStream> OpenInArchive(const std::u16string& path, OpenFlags flags) {
    const auto [archive, inside] = ResolveArchivePath(path);
    return archive ? Archive::OpenFile(archive, inside, flags.asynchronous || flags.onlyMeasured) : nullptr;
}

std::unique_ptr<DataStream> ArcStreamOpen(const std::u16string& path, OpenFlags flags) {
    const bool archiveFirst = archivePriority == ArchivePriority::ArchiveFirst;
    auto stream = (archiveFirst ? OpenInArchive : plainStreamFunctions.Open)(path, flags);
    if (!stream) stream = (archiveFirst ? plainStreamFunctions.Open : OpenInArchive)(path, flags);
    return CountOpenStream(std::move(stream));
}

// Where the path leads through an archive, only that is searched, whatever the priority: not a folder beside it.
std::vector<FindInfo> ArcStreamFind(const std::u16string& pattern) {
    const auto [archive, inside] = ResolveArchivePath(pattern);
    return archive ? archive->Find(inside) : plainStreamFunctions.Find(pattern);
}

}  // namespace

const StreamFunctions archiveStreamFunctions = {
    .Open = ArcStreamOpen, .ChangeDir = SetCurrentDir, .GetDir = GetCurrentDir, .Find = ArcStreamFind};

int SetArchiveExtension(const char* extension) {
    archiveExtension = NarrowToWide(extension);
    if (archiveExtension.empty() || archiveExtension.size() > longestExtension) archiveExtension = defaultExtension;
    ForgetSearches();
    return 0;
}

int SetArchiveKeyString(const char* key) {
    archiveKeyString = key ? key : defaultArchiveKeyString;
    ForgetSearches();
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

int OpenArchiveByPath(const std::u16string& path, std::span<uint8_t> image, ArchiveImageUse use) {
    const std::u16string full = MakeFullPath(path);
    const LibLockGuard guard(archivesLock);
    OpenArchive* open = FindOpenArchive(full);
    if (!open) {
        auto archive = MakeRoomForArchive() ? OpenImage(image, use) : nullptr;
        if (!archive) return -1;
        ForgetSearches();
        open = &(openArchives[UpperCaseLetters(full)] = {.archive = std::move(archive)});
    }
    ++open->preloads;
    return 0;
}

int ReleasePreloadedArchive(const char* path) {
    const std::u16string full = MakeFullPath(NarrowToWide(path));
    const LibLockGuard guard(archivesLock);
    OpenArchive* released = FindOpenArchive(full);
    if (released && released->preloads > 0) --released->preloads;
    ReleaseUnusedArchives();
    return 0;
}

int TerminateArchiveLayer() {
    const LibLockGuard guard(archivesLock);
    openArchives.clear();
    ForgetSearches();
    return 0;
}

}  // namespace qz
