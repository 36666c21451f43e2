#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "QzTypes.h"

// Files for reading, loose or inside archives alike.
namespace qz {

// A File handle for ReadFileHandle and ReleaseHandle; 0 when the file can't be opened.
int OpenFileRead(const char* path);
int CloseFileRead(int handle);

// The bytes read; fewer than asked at the end of the file, -1 for a bad handle.
int64_t ReadFileHandle(void* buffer, int64_t size, int handle);

// -1 when the file can't be opened.
int64_t GetFileSizeByPath(const char* path);

}  // namespace qz
