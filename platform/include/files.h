#pragma once

#include "kernel.h"

// Files and folders. See paths.h for how their names are read.
namespace win {

inline const HANDLE INVALID_HANDLE_VALUE = reinterpret_cast<HANDLE>(intptr_t{-1});

inline constexpr DWORD GENERIC_READ = 0x80000000;
inline constexpr DWORD GENERIC_WRITE = 0x40000000;
inline constexpr DWORD FILE_SHARE_READ = 1;
inline constexpr DWORD CREATE_NEW = 1;  // fails when the file exists, or a link of that name
inline constexpr DWORD CREATE_ALWAYS = 2;
inline constexpr DWORD OPEN_EXISTING = 3;
inline constexpr DWORD FILE_ATTRIBUTE_DIRECTORY = 0x10;
inline constexpr DWORD FILE_ATTRIBUTE_NORMAL = 0x80;
inline constexpr DWORD FILE_ATTRIBUTE_TEMPORARY = 0x100;  // only this user may open the new file

// From now on nothing is made, written, renamed or deleted but in this folder and below it, wherever links lead, and
// directly in the folder for temporary files. Reading stays free. Null lifts the limit. Windows has no such function.
BOOL ConfineChanges(const char16_t* folder);

// The functions that open, write, flush, move or make something leave the reason of a failure for GetLastError.

// Opens plain files only, and for writing neither a link nor a file that has a second name. INVALID_HANDLE_VALUE on
// failure.
HANDLE CreateFileW(const char16_t* path, DWORD access, DWORD share, void* security, DWORD disposition, DWORD attributes,
                   HANDLE templateFile);
BOOL ReadFile(HANDLE file, void* buffer, DWORD size, DWORD* read, void* overlapped);
BOOL WriteFile(HANDLE file, const void* data, DWORD size, DWORD* written, void* overlapped);
BOOL FlushFileBuffers(HANDLE file);
BOOL GetFileSizeEx(HANDLE file, int64_t* size);

inline constexpr DWORD FILE_BEGIN = 0;
inline constexpr DWORD FILE_CURRENT = 1;
inline constexpr DWORD FILE_END = 2;
BOOL SetFilePointerEx(HANDLE file, int64_t distance, int64_t* position, DWORD origin);

BOOL DeleteFileW(const char16_t* path);  // a plain file, or a link itself

inline constexpr DWORD MOVEFILE_REPLACE_EXISTING = 1;
inline constexpr DWORD MOVEFILE_WRITE_THROUGH = 8;  // returns when the move is on the disk
BOOL MoveFileExW(const char16_t* path, const char16_t* newPath, DWORD flags);
BOOL CreateDirectoryW(const char16_t* path, void* security);  // fails when it is there already

// Gives only the first of the three figures; false when the file system doesn't tell it. A call that a test makes fail
// finds the disk full.
BOOL GetDiskFreeSpaceExW(const char16_t* folder, uint64_t* available, uint64_t* total, uint64_t* free);

struct WIN32_FIND_DATAW {
    DWORD dwFileAttributes = 0;
    FILETIME ftCreationTime, ftLastAccessTime, ftLastWriteTime;
    DWORD nFileSizeHigh = 0, nFileSizeLow = 0;
    char16_t cFileName[260] = {};
};

// Only the last element of the pattern may hold "*" and "?". Names come sorted, "." and ".." with them.
HANDLE FindFirstFileW(const char16_t* pattern, WIN32_FIND_DATAW* data);  // INVALID_HANDLE_VALUE when nothing matches
BOOL FindNextFileW(HANDLE find, WIN32_FIND_DATAW* data);
BOOL FindClose(HANDLE find);

BOOL SetCurrentDirectoryW(const char16_t* path);
DWORD GetCurrentDirectoryW(DWORD size, char16_t* path);  // the length; the size needed when `size` is too small
DWORD GetTempPathW(DWORD size, char16_t* path);          // the same; ends in a separator

// Makes a new, empty file in the folder. `unique` is 0, `path` has room for 260 units. 0 on failure.
UINT GetTempFileNameW(const char16_t* folder, const char16_t* prefix, UINT unique, char16_t* path);

}  // namespace win
