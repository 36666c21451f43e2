#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// The game's files. Every name that a game, a save or a typed text gives becomes a path here, and none leads out of the
// game folder. Names are UTF-8, with either slash and in any letter case. Files are read loose or from archives.

// Both end in "/". The start sets them.
struct GameFolders {
    std::string game;            // empty: the current folder
    std::string data = "Data/";  // inside it
};
inline GameFolders gameFolders;

inline const std::string& DataFolder() { return gameFolders.data; }
inline std::string DataPath() { return gameFolders.game + gameFolders.data; }

// False for a name that is absolute, has a drive, has ".." among its elements, or is not strict UTF-8.
bool StaysInGameFolder(std::string_view name);

// Makes the game folder the current one. From then on the program changes nothing outside of it, wherever links lead,
// until it leaves. False when the folder isn't there.
bool EnterGameFolder();
void LeaveGameFolder();

// Whether no other program plays the game in this folder. This one then does, until it leaves.
bool ClaimGameFolder();

// The path, for the library, of a name in the game folder or the data folder. Nothing, after an error box, for a name
// that would leave it.
std::optional<std::string> ResolveGameFile(std::string_view name);
std::optional<std::string> ResolveDataFile(std::string_view name);

// The whole file, or its start. Nothing when the name is refused as above, and, without a word, when the file can't be
// read.
using FileBytes = std::vector<uint8_t>;
inline constexpr size_t largestGameFile = size_t{1} << 30;
std::optional<FileBytes> ReadGameFile(std::string_view name);
std::optional<FileBytes> ReadDataFile(std::string_view name);
std::optional<FileBytes> ReadStartOfDataFile(std::string_view name, int64_t mostBytes);

// None of the following reports anything.

bool GameFileExists(std::string_view name);
bool DataFileExists(std::string_view name);

// The names, without their folder, of the files that a pattern such as "Data/BasicData/*.png" finds.
std::vector<std::string> ListGameFiles(std::string_view pattern);

// Writes beside the old file, flushes, and only then puts the new one in its place: a failure leaves the old one as it
// was, and so does a file that would be too large to be read. Makes the folders that are missing. A name that leads out
// through a link is OutsideGame too.
enum class WriteResult { Done, OutsideGame, NoSpace, Failed };
WriteResult WriteGameFile(std::string_view name, std::span<const uint8_t> bytes);
WriteResult WriteGameFile(std::string_view name, std::string_view text);

bool AppendToGameFile(std::string_view name, std::string_view text);
bool DeleteGameFile(std::string_view name);
// Puts the ending behind the file's name, and a number behind that if an older file has the name already.
bool SetGameFileAside(std::string_view name, std::string_view ending);
