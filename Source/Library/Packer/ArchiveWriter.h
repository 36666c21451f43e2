/*
 * Builds an archive in memory: Add files data into a tree of folders, and Write turns the tree
 * into bytes without changing it. WriteFolder walks the tree and appends the stored files to the
 * archive, while it gathers names, entries and folders in a Block. Write then joins these three
 * into the directory, fills the space kept for the header and puts the directory last. The public
 * fields are read during Write, so they must be set before it.
 */
#pragma once

#include <map>
#include <string>

#include <zlib.h>

#include "ArchivePacker.h"

// Writes archives as games carry them. Written apart from the reader, like the packer.
namespace packer {

class ArchiveWriter {
public:
    std::string keyString = "QZBQZARC";
    bool hidden = true;
    bool packedDirectory = true;
    int huffmanKilobytes = 255;
    uint32_t charCode = 65001;

    // The path a/b/c.txt creates the folders a and b where they don't exist yet. Adding a path
    // again replaces the file. The maps sort by name, so the order of the calls doesn't show in
    // the archive.
    void Add(const std::string& path, const Bytes& data, bool lz = false, bool huffman = false) {
        Folder* folder = &root_;
        size_t start = 0;
        for (size_t end; (end = path.find('/', start)) != path.npos; start = end + 1) {
            folder = &folder->folders[path.substr(start, end - start)];
        }
        folder->files[path.substr(start)] = {data, lz, huffman};
    }

    Bytes Write() const {
        Block block;
        // The root has index 0 and must exist before WriteFolder fills it in.
        block.folders.resize(1);
        Bytes archive(headerSize);
        WriteFolder(root_, 0, UINT64_MAX, UINT64_MAX, {}, block, archive);
        Bytes directory = block.names;
        const size_t entryTable = directory.size();
        for (const Entry& entry : block.entries) {
            for (const uint64_t field : entry) Append(directory, field);
        }
        const size_t folderTable = directory.size();
        for (const auto& folder : block.folders) {
            for (const uint64_t field : folder) Append(directory, field);
        }

        Bytes header = {'Q', 'Z', 8, 0};
        // This is the directory's size before packing. Its place, two fields on, is the present
        // end of the archive, so the header must be made before the directory is appended.
        Append(header, static_cast<uint32_t>(directory.size()));
        Append(header, uint64_t{headerSize});
        Append(header, uint64_t{archive.size()});
        Append(header, uint64_t{entryTable});
        Append(header, uint64_t{folderTable});
        Append(header, charCode);
        // A set bit switches something off: bit 0 the hiding, bit 1 the packing of the directory.
        Append(header, uint32_t{!hidden} | uint32_t{!packedDirectory} << 1);
        header.push_back(static_cast<uint8_t>(huffmanKilobytes));
        std::ranges::copy(header, archive.begin());
        if (packedDirectory) directory = PackHuffman(PackLz(directory));
        Hide(directory, keyString, 0);
        archive.insert(archive.end(), directory.begin(), directory.end());
        return archive;
    }

private:
    static constexpr size_t headerSize = 64;
    struct File {
        Bytes data;
        bool lz = false, huffman = false;
    };
    struct Folder {
        std::map<std::string, Folder> folders;
        std::map<std::string, File> files;
    };
    using Entry = std::array<uint64_t, 9>;
    struct Block {
        Bytes names;
        std::vector<Entry> entries;
        std::vector<std::array<uint64_t, 4>> folders;
    };

    // In Shift-JIS, the second byte of a character may look like a letter.
    std::string UpperCase(std::string name) const {
        for (size_t i = 0; i < name.size(); ++i) {
            const auto c = static_cast<uint8_t>(name[i]);
            if (charCode == 932 && ((c >= 0x81 && c <= 0x9F) || (c >= 0xE0 && c <= 0xFC))) {
                ++i;
            } else if (c >= 'a' && c <= 'z') {
                name[i] = static_cast<char>(c - 32);
            }
        }
        return name;
    }

    uint64_t WriteName(const std::string& name, Bytes& names) const {
        const size_t place = names.size();
        std::string packed = UpperCase(name);
        // This adds one to four zero bytes, so that the name always ends in a zero: three letters
        // take 4 bytes, four take 8.
        packed.resize((packed.size() + 4) / 4 * 4);
        uint16_t sum = 0;
        for (const char c : packed) sum = static_cast<uint16_t>(sum + static_cast<uint8_t>(c));
        Append(names, static_cast<uint16_t>(packed.size() / 4));
        Append(names, sum);
        names.insert(names.end(), packed.begin(), packed.end());
        names.insert(names.end(), name.begin(), name.end());
        names.push_back(0);
        return place;
    }

    // XORs the data with seven bytes from two checksums, one of the key's characters at even
    // places and one of those at odd places. The same call again restores the data. The position
    // shifts the pattern: with 100, the first byte meets sums[2].
    void Hide(Bytes& data, std::string key, size_t position) const {
        if (!hidden) return;
        if (key.size() < 4) key += "QZBQZARC";
        Bytes halves[2];
        for (size_t i = 0; i < key.size(); ++i) halves[i % 2].push_back(static_cast<uint8_t>(key[i]));
        Bytes sums;
        for (const Bytes& half : halves) Append(sums, static_cast<uint32_t>(crc32(0, half.data(), half.size())));
        for (size_t i = 0; i < data.size(); ++i) data[i] ^= sums[(position + i) % 7];
    }

    // `names` are those of the folders on the way, the innermost first.
    void WriteFolder(const Folder& folder, size_t index, uint64_t entry, uint64_t parent, const std::string& names,
                     Block& block, Bytes& archive) const {
        const size_t first = block.entries.size(), count = folder.folders.size() + folder.files.size();
        block.folders[index] = {entry, parent, count, first * sizeof(Entry)};
        // A folder's entries must lie side by side, so room for all of them is made before the
        // recursion appends those of inner folders. That can move the vector, so entries are
        // reached by index and not by reference.
        block.entries.resize(first + count);
        size_t at = first;
        constexpr uint64_t time = 0x01D9'0000'0000'0000;  // in November 2022
        for (const auto& [name, file] : folder.files) {
            const Bytes whole = file.lz ? PackLz(file.data) : file.data;
            Bytes stored = whole;
            uint64_t huffmanSize = UINT64_MAX;
            if (file.huffman) {
                // With edges of 10 KB, the first and last 10 KB of a 100 KB file are packed as one
                // piece, and the 80 KB between them follow as they are. huffmanSize counts the
                // packed piece alone, so it tells where the rest begins.
                const size_t edge = static_cast<size_t>(huffmanKilobytes) * 1024;
                if (huffmanKilobytes == 255 || whole.size() <= 2 * edge) {
                    stored = PackHuffman(whole);
                    huffmanSize = stored.size();
                } else {
                    Bytes edges(whole.begin(), whole.begin() + edge);
                    edges.insert(edges.end(), whole.end() - edge, whole.end());
                    stored = PackHuffman(edges);
                    huffmanSize = stored.size();
                    stored.insert(stored.end(), whole.begin() + edge, whole.end() - edge);
                }
            }
            // For a/b/c.txt, C.TXTBA follows the key string, so the stored bytes depend on the
            // file's name and folders. Hiding comes after all packing, yet its pattern is shifted
            // by the unpacked size.
            Hide(stored, keyString + UpperCase(name) + names, file.data.size());
            block.entries[at++] = {WriteName(name, block.names),
                                   0x20,
                                   time,
                                   time,
                                   time,
                                   archive.size() - headerSize,
                                   file.data.size(),
                                   file.lz ? whole.size() : UINT64_MAX,
                                   huffmanSize};
            // An empty file adds nothing here, even if packing has given it a header.
            if (!file.data.empty()) archive.insert(archive.end(), stored.begin(), stored.end());
        }
        for (const auto& [name, inner] : folder.folders) {
            const size_t innerIndex = block.folders.size();
            block.folders.emplace_back();
            // Where a file's entry has the place of its data, a folder's has the offset of its
            // record in the folder table, at 32 bytes each.
            block.entries[at] = {WriteName(name, block.names), 0x10, time, time, time, innerIndex * 32, 0, 0, 0};
            WriteFolder(inner, innerIndex, at * sizeof(Entry), index * 32, UpperCase(name) + names, block, archive);
            ++at;
        }
    }

    Folder root_;
};

}  // namespace packer
