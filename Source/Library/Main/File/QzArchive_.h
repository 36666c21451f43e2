#pragma once

#include <atomic>
#include <future>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "QzArchiveData.h"
#include "QzStream.h"

namespace qz {

// One open archive. Its directory is checked whole when it opens, so that everything found here can be trusted except
// the packed data itself.
class Archive {
public:
    // Each of these four gives null unless it finds a valid archive that the key string opens.

    // Opens an archive file, and reads from it whenever one of its files is read.
    static std::shared_ptr<Archive> OpenFromDisk(const std::u16string& path,
                                                 std::string_view keyString = defaultArchiveKeyString);

    // Opens an image in memory and leaves its bytes encrypted. The image must outlive the archive.
    static std::shared_ptr<Archive> OpenFromMemoryImage(std::span<const uint8_t> image,
                                                        std::string_view keyString = defaultArchiveKeyString);

    // Decrypts the image's files where they lie, and encrypts them again when the archive is closed.
    static std::shared_ptr<Archive> OpenMemoryImageInPlace(std::span<uint8_t> image,
                                                           std::string_view keyString = defaultArchiveKeyString);

    // Decrypts a copy of the image, which is not needed afterwards.
    static std::shared_ptr<Archive> OpenMemoryImageCopy(std::span<const uint8_t> image,
                                                        std::string_view keyString = defaultArchiveKeyString);

    // Reads the archive into memory. Its files are taken from there as soon as it is all there. False when that fails.
    bool LoadIntoMemory(bool inBackground);

    // A file as a stream, which keeps the archive alive; null when it doesn't exist or is damaged. With
    // `decodesLater` a packed file is decoded at its first read or idle check, and reads as empty when it is damaged.
    static std::unique_ptr<DataStream> OpenFile(std::shared_ptr<const Archive> archive, std::u16string_view path,
                                                bool decodesLater = false);

    // The entries that match a pattern in its folder, in the archive's own order, then "." and "..".
    std::vector<FindInfo> Find(std::u16string_view pattern) const;

    // Changes the folder from which paths without a leading separator start; ".." is its parent. On failure the result
    // is -1, and the current folder is the last one found on the way, unless the old one is to be restored.
    int ChangeDir(std::u16string_view path, bool restoreOnFailure);

    // The whole archive; empty unless it is in memory. One that came from the disk is still encrypted.
    std::span<const uint8_t> GetMemoryImage() const;

    // Where a file's stored data begins in the archive, and its size unpacked. The path is in the given char code.
    struct FilePlace {
        uint64_t position, size;
    };
    std::optional<FilePlace> GetFileInfo(int code, const void* path) const;

private:
    friend class ArchiveFileStream;
    static constexpr size_t longestPackedName = 4096;

    struct Entry {
        std::string_view packedName;        // in the archive's char code, letters in upper case
        std::string_view displayName;       // up to its terminator
        size_t folder = 0;                  // the one it stands in
        std::optional<size_t> ownFolder{};  // what a folder's entry stands for
        uint64_t created = 0, written = 0;  // file times
        uint64_t size = 0;
        std::optional<uint64_t> lzSize{};                  // nothing for a file without this packing
        std::optional<uint64_t> huffmanSize{};             // nothing for a file without this packing
        uint64_t position = 0;                             // of the stored data in the archive
        mutable std::weak_ptr<const ByteBlock> decoded{};  // what the open streams of a packed file share
    };
    struct Folder {
        size_t entry = 0;  // its own; the root has none
        size_t parent = 0;
        std::span<const Entry> entries{};
        std::unordered_map<std::string_view, const Entry*> filesByName{}, foldersByName{};
    };
    struct Tables;

    Archive(const std::u16string& path, std::span<const uint8_t> image, std::string_view keyString);
    std::unique_ptr<DataStream> OpenData() const;  // the archive itself

    bool ReadDirectory(DataStream& file);
    bool ReadFolders(const Tables& tables);
    std::optional<Entry> ReadEntry(const Tables& tables, std::span<const uint8_t> recordBytes) const;
    bool HasValidData(const Entry& entry, uint64_t room) const;

    struct Walk {
        size_t folder;             // the last one found
        std::u16string_view rest;  // of the path, from the first element that names no folder
    };
    Walk WalkFolders(std::u16string_view path) const;
    const Entry* FindFile(std::u16string_view path) const;
    const Entry* FindName(const Folder& folder, std::u16string_view name, bool wantsFolder) const;
    std::string PackName(std::u16string_view name) const;
    std::u16string GetName(const Entry& entry) const;

    uint64_t GetHuffmanPart(const Entry& entry) const;  // how many of its bytes are Huffman-coded
    uint64_t GetStoredSize(const Entry& entry) const;
    ArchiveKey MakeEntryKey(const Entry& entry) const;
    std::optional<ArchiveKey> GetKeyOnEntry(const Entry& entry) const;
    bool XorDirectoryTree(std::span<uint8_t> image);
    ByteBlock Decode(const Entry& entry) const;
    std::shared_ptr<const ByteBlock> ShareDecoded(const Entry& entry) const;

    const std::u16string path_;
    const std::string keyString_;
    std::optional<ArchiveKey> key_;  // of the directory; without it nothing is encrypted
    bool filesAreHidden_ = false;
    int charCode_ = 0;
    uint64_t huffmanEdge_ = 0;  // how much of a file's start, and of its end, is Huffman-coded
    ByteBlock directory_;       // what names point into
    std::vector<Entry> entries_;
    std::vector<Folder> folders_;  // the root first
    size_t currentFolder_ = 0;

    ByteBlock ownImage_;
    std::span<const uint8_t> image_;
    std::atomic<bool> inMemory_ = false;
    mutable std::mutex decoding_;
    std::future<bool> loading_;  // last, so that its destructor waits before the image is freed
};

inline constexpr size_t mostOpenArchives = 4096;

// Which of the three ways above opens an image.
enum class ArchiveImageUse { LeaveEncrypted, DecryptInPlace, DecryptCopy };

// Lets an image in memory stand for the archive file of this path, until ReleasePreloadedArchive. An archive that is
// open under the path already stays. 0, or -1 when the image is no valid archive or too many are in use.
int OpenArchiveByPath(const std::u16string& path, std::span<uint8_t> image, ArchiveImageUse use);

std::u16string UpperCaseLetters(std::u16string_view text);  // a to z alone

}  // namespace qz
