// Archives that a program carries in memory, and whose files it uses where they lie.
#include <algorithm>

#include "QzArchive_.h"
#include "QzChar.h"

namespace qz {

std::shared_ptr<Archive> Archive::OpenFromMemoryImage(std::span<const uint8_t> image, std::string_view keyString) {
    MemoryStream file(image);
    std::shared_ptr<Archive> archive(new Archive({}, image, keyString));
    return archive->ReadDirectory(file) ? archive : nullptr;
}

std::shared_ptr<Archive> Archive::OpenMemoryImageInPlace(std::span<uint8_t> image, std::string_view keyString) {
    auto archive = OpenFromMemoryImage(image, keyString);
    if (!archive || !archive->XorDirectoryTree(image)) return nullptr;
    return {archive.get(), [archive, image](Archive*) mutable {
                archive->XorDirectoryTree(image);
                archive.reset();
            }};
}

std::shared_ptr<Archive> Archive::OpenMemoryImageCopy(std::span<const uint8_t> image, std::string_view keyString) {
    ByteBlock copy = AllocByteBlock(image.size());
    if (!copy) return nullptr;
    std::ranges::copy(image, copy.data.get());
    const auto archive = OpenFromMemoryImage(copy.Bytes(), keyString);
    if (!archive || !archive->XorDirectoryTree(copy.Bytes())) return nullptr;
    archive->ownImage_ = std::move(copy);
    return archive;
}

// Takes the keys off all stored files, or puts them on again. False when the files claim more than the image holds.
bool Archive::XorDirectoryTree(std::span<uint8_t> image) {
    if (!key_) return true;
    uint64_t total = 0;
    for (const Entry& entry : entries_) total += GetStoredSize(entry);
    if (total > image.size()) return false;
    for (const Entry& entry : entries_) {
        if (entry.size == 0) continue;
        XorWithArchiveKey(image.subspan(entry.position, GetStoredSize(entry)), entry.size, MakeEntryKey(entry));
    }
    filesAreHidden_ = !filesAreHidden_;
    return true;
}

std::span<const uint8_t> Archive::GetMemoryImage() const { return inMemory_ ? image_ : std::span<const uint8_t>(); }

std::optional<Archive::FilePlace> Archive::GetFileInfo(int code, const void* path) const {
    char16_t widePath[longestPackedName];
    ConvertCharCodeString(path, -1, code, widePath, sizeof widePath, charCode::wide);
    const Entry* entry = FindFile(widePath);
    if (!entry) return std::nullopt;
    return FilePlace{.position = entry->position, .size = entry->size};
}

}  // namespace qz
