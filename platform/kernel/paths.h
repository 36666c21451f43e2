#pragma once

#include <string>
#include <string_view>
#include <vector>

// Where this layer's paths lie. "Z:" stands for "/", "\" and "/" both separate, and letter case doesn't matter.
namespace win {

// The path as the system under this layer knows it. Of a file that doesn't exist: where it would be made.
std::string HostPath(std::u16string_view path);

// Opens a file that exists, as HostPath would find it; -1 when there is none.
int OpenExistingFile(std::u16string_view path, int flags);

// The other way round, for an absolute path: "/home" is "Z:\home".
std::u16string WindowsPath(std::string_view hostPath);

// Two names are the same file's when they fold to the same text.
std::u16string FoldCase(std::u16string name);

// The names in a folder, "." and ".." too, in the order of their folded texts; nothing when it can't be read.
std::vector<std::u16string> ListFolder(const std::string& hostPath);

}  // namespace win
