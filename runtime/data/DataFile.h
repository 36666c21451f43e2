#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "GameFolder.h"
#include "SaveDataStream.h"

// What all data files and saves have in common: a header, the fields, a checksum. docs/files.md has the layout.

enum class DataFileKind : char {
    Game = 'G',
    DatabaseTypes = 'P',
    DatabaseRows = 'D',
    CommonEvents = 'C',
    Tilesets = 'T',
    Map = 'M',
    Save = 'S',
};

enum class DataFileState {
    Good,
    Missing,
    Foreign,       // no file of this program, or one of another kind
    OtherVersion,  // of the layout
    BadChecksum,
    Damaged,  // the checksum is right, but the fields make no sense
};

struct DataFileResult {
    DataFileState state;
    std::string fault;  // the place and the rule that it breaks, where the state doesn't say all
    std::string name;   // of the file in the game folder

    // The message about the file, and below it the fault.
    std::string Explain(BuiltinFormat<std::string> message) const;
};

// Walks the fields of what the file holds.
using FileFields = std::function<void(SaveDataStream&)>;

// Nothing when a list is longer than its count can tell.
std::optional<FileBytes> PackDataFile(DataFileKind kind, const FileFields& fields);
// The fields are walked only when header and checksum are right.
DataFileResult UnpackDataFile(std::span<const uint8_t> file, DataFileKind kind, const FileFields& fields);

// The same for a file in the data folder. A bad checksum is reported here, and ".broken" put behind the file's name.
DataFileResult LoadDataFile(std::string_view name, DataFileKind kind, const FileFields& fields);
bool WriteDataFile(std::string_view name, DataFileKind kind, const FileFields& fields);
