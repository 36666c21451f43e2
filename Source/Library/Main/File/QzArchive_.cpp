#include "QzArchive_.h"

#include <algorithm>

#include "QzByteReader.h"
#include "QzChar.h"

// docs/archive.md has the layout.
namespace qz {

namespace {

constexpr size_t headerSize = 64, entrySize = 72, folderSize = 32;
constexpr size_t longestKeyString = 63;
constexpr uint32_t nothingIsHidden = 1, directoryIsPlain = 2;  // the header's flags

ByteReader ReadAt(std::span<const uint8_t> table, uint64_t place) {
    ByteReader reader(table);
    reader.Skip(place);
    return reader;
}

// A packing that was left out has all ones for its size.
std::optional<uint64_t> ReadPackedSize(ByteReader& reader) {
    const uint64_t size = reader.U64();
    return size == UINT64_MAX ? std::nullopt : std::optional(size);
}

std::string_view ToText(std::span<const uint8_t> bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

int GetNameCode(uint32_t stored) {
    const auto code = static_cast<int>(stored);
    return code != charCode::ascii && GetCharCodeUnitSize(code) > 0 ? code : charCode::shiftJis;
}

}  // namespace

// The parts of the directory, each up to the end of its block, and the room for files.
struct Archive::Tables {
    std::span<const uint8_t> names, entries, folders;
    uint64_t dataStart = 0;
    uint64_t archiveSize = 0;
};

Archive::Archive(const std::u16string& path, std::span<const uint8_t> image, std::string_view keyString)
    : path_(path), keyString_(keyString.substr(0, longestKeyString)), image_(image), inMemory_(path.empty()) {}

std::shared_ptr<Archive> Archive::OpenFromDisk(const std::u16string& path, std::string_view keyString) {
    const auto file = plainStreamFunctions.Open(path, {});
    if (!file) return nullptr;
    std::shared_ptr<Archive> archive(new Archive(path, {}, keyString));
    return archive->ReadDirectory(*file) ? archive : nullptr;
}

bool Archive::LoadIntoMemory(bool inBackground) {
    const auto load = [this] {
        const auto file = OpenData();
        if (!file) return false;
        ownImage_ = ReadStoredData(*file, 0, MeasureStream(*file), {}, 0);
        image_ = ownImage_.Bytes();
        return inMemory_ = static_cast<bool>(ownImage_);
    };
    if (loading_.valid()) loading_.wait();
    if (inMemory_) return true;
    if (!inBackground) return load();
    loading_ = std::async(load);
    return true;
}

std::unique_ptr<DataStream> Archive::OpenData() const {
    if (inMemory_) return std::make_unique<MemoryStream>(image_);
    return plainStreamFunctions.Open(path_, {});
}

bool Archive::ReadDirectory(DataStream& file) {
    const uint64_t archiveSize = MeasureStream(file);
    uint8_t headerBytes[headerSize];
    if (file.Read(headerBytes, 1, headerSize) != headerSize) return false;
    ByteReader header(headerBytes);
    constexpr uint8_t magic[] = {'Q', 'Z', 8, 0};  // and the version
    if (!std::ranges::equal(header.Take(sizeof magic), magic)) return false;

    const uint64_t size = header.U32();
    const uint64_t dataStart = header.U64(), position = header.U64();
    const uint64_t entryTable = header.U64(), folderTable = header.U64();
    if (dataStart > archiveSize || position > archiveSize || entryTable > size || folderTable > size) return false;
    // A memory image has its names in Shift-JIS whatever it says.
    const int nameCode = GetNameCode(header.U32());
    charCode_ = path_.empty() ? charCode::shiftJis : nameCode;
    const uint32_t flags = header.U32();
    const bool packed = !(flags & directoryIsPlain);
    filesAreHidden_ = !(flags & nothingIsHidden);
    if (filesAreHidden_) key_ = MakeArchiveKey(keyString_);
    constexpr uint8_t wholeFiles = 255;
    const uint8_t kilobytes = header.U8();
    huffmanEdge_ = kilobytes == wholeFiles ? UINT64_MAX / 2 : uint64_t{kilobytes} * 1024;

    const uint64_t room = archiveSize - position;
    // Every entry has a name and places of its own, so that no sound directory packs better than this.
    constexpr uint64_t mostPacked = 100;
    // It stays in memory, with some four times its size for the look-ups. This is room for 400,000 files.
    constexpr uint64_t largestDirectory = 64 << 20;
    if (size > room * mostPacked || size > largestDirectory) return false;
    if (packed) {
        const ByteBlock stored = ReadStoredData(file, position, room, key_, 0);
        const auto lzSize = GetHuffmanDataSize(stored.Bytes());
        if (lzSize) directory_ = Unpack(Unpack(stored, *lzSize, huffmanPacking), size, lzPacking);
    } else if (size <= room) {
        directory_ = ReadStoredData(file, position, size, key_, 0);
    }
    if (!directory_) return false;
    const std::span<const uint8_t> block = directory_.Bytes();
    return ReadFolders({.names = block,
                        .entries = block.subspan(entryTable),
                        .folders = block.subspan(folderTable),
                        .dataStart = dataStart,
                        .archiveSize = archiveSize});
}

// Goes through the folders from the root on. Each may be reached once, and no two may share an entry: so there are no
// cycles, and never more entries than their table can hold. Nor may their names be longer, all together, than the
// directory.
bool Archive::ReadFolders(const Tables& tables) {
    const size_t entryLimit = tables.entries.size() / entrySize;
    std::vector<bool> reached(tables.folders.size() / folderSize);
    std::vector<uint64_t> records = {0};  // where each folder's record stands
    size_t nameBytes = 0;
    folders_.emplace_back();
    entries_.reserve(entryLimit);
    for (size_t folder = 0; folder < folders_.size(); ++folder) {
        const uint64_t number = records[folder] / folderSize;
        if (records[folder] % folderSize != 0 || number >= reached.size() || reached[number]) return false;
        reached[number] = true;
        ByteReader record = ReadAt(tables.folders, records[folder]);
        record.Skip(16);  // its own entry and its parent, known from the way here
        const uint64_t count = record.U64();
        if (count > entryLimit - entries_.size()) return false;
        ByteReader entryRecords = ReadAt(tables.entries, record.U64());
        for (uint64_t i = 0; i < count; ++i) {
            const auto entryRecord = entryRecords.Take(entrySize);
            auto entry = ReadEntry(tables, entryRecord);
            if (!entry || (nameBytes += entry->packedName.size()) > tables.names.size()) return false;
            entry->packedName = entry->packedName.substr(0, entry->packedName.find_last_not_of('\0') + 1);
            entry->folder = folder;
            if (entry->ownFolder) {
                records.push_back(*entry->ownFolder);
                entry->ownFolder = folders_.size();
                folders_.push_back({.entry = entries_.size(), .parent = folder});
            }
            entries_.push_back(std::move(*entry));
            const Entry& added = entries_.back();
            auto& byName = added.ownFolder ? folders_[folder].foldersByName : folders_[folder].filesByName;
            byName.try_emplace(added.packedName, &added);
        }
        folders_[folder].entries = std::span(entries_).last(count);
    }
    return true;
}

// The packed name still has its zeros, and a folder's `ownFolder` still is the place of its record.
std::optional<Archive::Entry> Archive::ReadEntry(const Tables& tables, std::span<const uint8_t> recordBytes) const {
    ByteReader record(recordBytes);
    ByteReader name = ReadAt(tables.names, record.U64());
    const size_t packedSize = size_t{name.U16()} * 4;
    if (packedSize > longestPackedName) return std::nullopt;
    name.Skip(2);  // the sum of its bytes
    Entry entry;
    entry.packedName = ToText(name.Take(packedSize));
    constexpr size_t longestName = 1024;
    entry.displayName = ToText(name.Rest()).substr(0, longestName);

    constexpr uint64_t folderAttribute = 0x10;
    const bool isFolder = record.U64() & folderAttribute;
    entry.created = record.U64();
    record.Skip(8);  // the last access
    entry.written = record.U64();
    const uint64_t place = record.U64();
    if (isFolder) entry.ownFolder = place;
    entry.size = isFolder ? 0 : record.U64();
    if (!record.Good() || !name.Good()) return std::nullopt;
    if (entry.size == 0) return entry;

    entry.lzSize = ReadPackedSize(record);
    entry.huffmanSize = ReadPackedSize(record);
    if (place > tables.archiveSize - tables.dataStart) return std::nullopt;
    entry.position = tables.dataStart + place;
    return HasValidData(entry, tables.archiveSize - entry.position) ? std::optional(entry) : std::nullopt;
}

}  // namespace qz
