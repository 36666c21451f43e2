#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "QzTypes.h"

// The files of a game, loose or inside archives. An archive looks like a folder: "Data/Map.png" is the file "Map.png"
// of the archive "Data.qza", or the loose file, whichever the priority names first. Paths are in the narrow char code.
namespace qz {

// A File handle; 0 when the file can't be opened. With `asynchronous` a read returns at once, and its bytes are there
// after the next read or the close. While GetUseAsyncLoadFlag says so, the file is opened on a loader thread: one that
// can't be opened then gets a handle at first, which is deleted later.
int OpenFileRead(const char* path, bool asynchronous = false);
// The same for a UTF-16 path, with `onLoaderThreads` in place of GetUseAsyncLoadFlag.
int OpenFileReadWide(const std::u16string& path, bool asynchronous, bool onLoaderThreads);
int CloseFileRead(int handle);  // 0, or -1 for a bad handle

// The bytes read, fewer than asked at the end of the file; -1 for a bad handle. While GetUseAsyncLoadFlag says so, the
// read becomes a load of the handle and the result is 0.
int64_t ReadFileHandle(void* buffer, int64_t size, int handle);

int64_t GetFileSizeByPath(const char* path);  // -1 when the file can't be opened

struct FileInfo {
    std::string name;
    bool isDirectory = false;
    int64_t size = 0;
    DateData created, written;
};

// The files and folders that match a pattern such as "Data/*.png". When the folder has an archive, only that is
// searched.
std::vector<FileInfo> FindFileInfo(const char* pattern);

// Settings of the archives, made before the first file is read. All give 0.
int SetUseArchive(bool use);
int SetArchiveExtension(const char* extension);  // without the dot; empty: "qza"
int SetArchiveKeyString(const char* key);        // null: the format's own key
enum class ArchivePriority { ArchiveFirst, FolderFirst };
int SetArchivePriority(ArchivePriority priority);

// Reads a whole archive into memory, where it stays until it is released; -1 when it can't be opened. In the background
// the call returns at once, and files come from the disk until the archive is all there.
int PreloadArchive(const char* path, bool inBackground = false);
int ReleasePreloadedArchive(const char* path);  // 0

}  // namespace qz
