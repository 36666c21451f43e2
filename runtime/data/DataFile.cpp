#include "DataFile.h"

#include <zlib.h>

#include "BuiltinText.h"
#include "ErrorReport.h"

namespace {

constexpr uint32_t productWord = 'V' | 'O' << 8 | 'R' << 16 | 'N' << 24;
constexpr size_t checksumSize = 4;

struct Header {
    uint32_t word = 0;
    DataFileKind kind = {};
};

void HeaderFields(SaveDataStream& stream, Header& header) {
    stream.Int32(header.word);
    stream.Byte(header.kind);
    stream.Byte(stream.utf8);
    stream.Int16(stream.version);
}

uint32_t ChecksumOf(std::span<const uint8_t> bytes) { return crc32_z(0, bytes.data(), bytes.size()); }

// Saves have versions of their own, and every older one is read.
int NewestVersion(DataFileKind kind) { return kind == DataFileKind::Save ? saveVersion::current : 1; }

std::string LetterOf(DataFileKind kind) {
    const auto letter = static_cast<char>(kind);
    return std::string(1, letter > ' ' && letter <= '~' ? letter : '?');
}

void SetAsideAsBroken(const std::string& name) {
    const bool renamed = SetGameFileAside(name, ".broken");
    ShowSystemMessage(GetBuiltinText(text::fileReadErrorTitle),
                      renamed ? FormatBuiltinText(text::brokenFileWasRenamed, name)
                              : FormatBuiltinText(text::brokenFileNotLoaded, name));
}

}  // namespace

std::string DataFileResult::Explain(BuiltinFormat<std::string> message) const {
    return FormatBuiltinText(message, name) + (fault.empty() ? "" : "\r\n\r\n" + fault);
}

std::optional<FileBytes> PackDataFile(DataFileKind kind, const FileFields& fields) {
    SaveDataStream stream = SaveDataStream::Writer();
    stream.version = NewestVersion(kind);
    Header header{productWord, kind};
    HeaderFields(stream, header);
    fields(stream);
    if (!stream.Good()) return std::nullopt;

    FileBytes file = stream.TakeBytes();
    const uint32_t checksum = ChecksumOf(file);
    for (size_t byte = 0; byte < checksumSize; ++byte) file.push_back(checksum >> 8 * byte & 0xFF);
    return file;
}

DataFileResult UnpackDataFile(std::span<const uint8_t> file, DataFileKind kind, const FileFields& fields) {
    const std::span content = file.first(file.size() - std::min(file.size(), checksumSize));
    SaveDataStream stream = SaveDataStream::Reader(content);
    Header header;
    HeaderFields(stream, header);
    if (header.word != productWord) stream.Refuse(GetBuiltinText(text::ruleSignature));
    if (!stream.Require(header.kind == kind, text::ruleKindLetter, LetterOf(kind), LetterOf(header.kind))) {
        return {DataFileState::Foreign, stream.Fault()};
    }

    uint32_t checksum = 0;
    SaveDataStream::Reader(file.last(checksumSize)).Int32(checksum);
    if (checksum != ChecksumOf(content)) return {DataFileState::BadChecksum};
    if (!stream.RequireRange(text::fieldVersion, stream.version, 1, NewestVersion(kind))) {
        return {DataFileState::OtherVersion, stream.Fault()};
    }

    fields(stream);
    stream.Require(stream.Remaining() == 0, text::ruleLeftOver, static_cast<int64_t>(stream.Remaining()));
    return {stream.Good() ? DataFileState::Good : DataFileState::Damaged, stream.Fault()};
}

DataFileResult LoadDataFile(std::string_view name, DataFileKind kind, const FileFields& fields) {
    const std::string nameInGame = DataFolder() + std::string(name);
    const std::optional<FileBytes> file = ReadDataFile(name);
    DataFileResult result = file ? UnpackDataFile(*file, kind, fields) : DataFileResult{DataFileState::Missing};
    if (result.state == DataFileState::BadChecksum) SetAsideAsBroken(nameInGame);
    result.name = nameInGame;
    return result;
}

bool WriteDataFile(std::string_view name, DataFileKind kind, const FileFields& fields) {
    const std::optional<FileBytes> file = PackDataFile(kind, fields);
    return file && WriteGameFile(DataFolder() + std::string(name), *file) == WriteResult::Done;
}
