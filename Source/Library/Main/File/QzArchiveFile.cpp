// The files of an archive as streams: their keys, their unpacking and reading them.
#include <algorithm>
#include <cstring>
#include <utility>

#include "QzArchive_.h"

namespace qz {

// A packed file is decoded whole when it opens; any other is read in place, its key applied by position.
class ArchiveFileStream : public SizedStream {
public:
    ArchiveFileStream(std::shared_ptr<const Archive> archive, const Archive::Entry& entry)
        : SizedStream(entry.size),
          archive_(std::move(archive)),
          entry_(entry),
          awaitsDecoding_(entry.lzSize || entry.huffmanSize) {
        if (awaitsDecoding_) return;
        data_ = archive_->OpenData();
        key_ = archive_->GetKeyOnEntry(entry);
    }
    bool IsOpen() const { return awaitsDecoding_ || decoded_ || data_; }
    void Decode() {
        if (std::exchange(awaitsDecoding_, false)) decoded_ = archive_->ShareDecoded(entry_);
    }

    bool IdleCheck() override {
        Decode();
        return true;
    }
    bool IsInArchive() override { return true; }

    // An unknown origin stands for the start.
    int Seek(int64_t offset, SeekOrigin origin) override {
        return SizedStream::Seek(offset, origin) == 0 ? 0 : SizedStream::Seek(offset, SeekOrigin::Start);
    }

    size_t Read(void* buffer, size_t elementSize, size_t count) override {
        if (elementSize == 0) return 0;
        return ReadBytes(buffer, count > SIZE_MAX / elementSize ? SIZE_MAX : elementSize * count) / elementSize;
    }

protected:
    size_t ReadAt(uint64_t position, void* buffer, size_t size) override {
        Decode();
        if (size == 0 || !IsOpen()) return 0;
        if (decoded_) {
            std::memcpy(buffer, decoded_->data.get() + position, size);
            return size;
        }
        data_->Seek(static_cast<int64_t>(entry_.position + position), SeekOrigin::Start);
        const size_t read = data_->Read(buffer, 1, size);
        if (key_) XorWithArchiveKey({static_cast<uint8_t*>(buffer), read}, entry_.size + position, *key_);
        return read;
    }

private:
    const std::shared_ptr<const Archive> archive_;
    const Archive::Entry& entry_;
    bool awaitsDecoding_;
    std::shared_ptr<const ByteBlock> decoded_;
    std::unique_ptr<DataStream> data_;
    std::optional<ArchiveKey> key_;
};

std::unique_ptr<DataStream> Archive::OpenFile(std::shared_ptr<const Archive> archive, std::u16string_view path,
                                              bool decodesLater) {
    const Entry* entry = archive->FindFile(path);
    if (!entry) return nullptr;
    auto stream = std::make_unique<ArchiveFileStream>(std::move(archive), *entry);
    if (!decodesLater) stream->Decode();
    return stream->IsOpen() ? std::move(stream) : nullptr;
}

uint64_t Archive::GetHuffmanPart(const Entry& entry) const {
    return entry.huffmanSize ? std::min(entry.lzSize.value_or(entry.size), 2 * huffmanEdge_) : 0;
}

uint64_t Archive::GetStoredSize(const Entry& entry) const {
    return entry.huffmanSize.value_or(0) + entry.lzSize.value_or(entry.size) - GetHuffmanPart(entry);
}

// Whether the stored data has its place in the archive, and can hold what it announces.
bool Archive::HasValidData(const Entry& entry, uint64_t room) const {
    const uint64_t coded = entry.huffmanSize.value_or(0);
    const uint64_t uncoded = entry.lzSize.value_or(entry.size) - GetHuffmanPart(entry);
    return coded <= room && uncoded <= room - coded && huffmanPacking.CanHold(coded, GetHuffmanPart(entry)) &&
           (!entry.lzSize || lzPacking.CanHold(*entry.lzSize, entry.size));
}

// Each file has a key of its own, made from the names on the way from it to the root.
ArchiveKey Archive::MakeEntryKey(const Entry& entry) const {
    constexpr size_t longest = 2040;
    std::string text = keyString_;
    for (const Entry* next = &entry;; next = &entries_[folders_[next->folder].entry]) {
        text += next->packedName.substr(0, next->packedName.find('\0'));
        if (next->folder == 0 || text.size() >= longest) break;
    }
    return MakeArchiveKey(std::string_view(text).substr(0, longest));
}

std::optional<ArchiveKey> Archive::GetKeyOnEntry(const Entry& entry) const {
    return filesAreHidden_ ? std::optional(MakeEntryKey(entry)) : std::nullopt;
}

ByteBlock Archive::Decode(const Entry& entry) const {
    const auto file = OpenData();
    if (!file) return {};
    const uint64_t size = entry.lzSize.value_or(entry.size);  // before the LZ data is unpacked
    const uint64_t decoded = GetHuffmanPart(entry), uncoded = size - decoded;
    const uint64_t coded = entry.huffmanSize.value_or(0);
    ByteBlock data = ReadStoredData(*file, entry.position, GetStoredSize(entry), GetKeyOnEntry(entry), entry.size);
    // When no part of a file is Huffman-coded, some writers still store a Huffman header, and others nothing.
    if (data && coded > 0) {
        ByteBlock whole = AllocUnpacked(size);
        if (!whole || !DecodeHuffmanData(data.Bytes().first(coded), whole.Bytes().first(decoded))) return {};
        if (uncoded > 0) {
            // The coded part holds both edges of the file. What lies between them is stored behind it.
            uint8_t* const begin = whole.data.get();
            std::memmove(begin + size - huffmanEdge_, begin + huffmanEdge_, huffmanEdge_);
            std::memcpy(begin + huffmanEdge_, data.data.get() + coded, uncoded);
        }
        data = std::move(whole);
    }
    return entry.lzSize ? Unpack(data, entry.size, lzPacking) : std::move(data);
}

// A file is often open more than once, to be measured while it is read: then it is decoded only for the first time.
std::shared_ptr<const ByteBlock> Archive::ShareDecoded(const Entry& entry) const {
    const std::lock_guard guard(decoding_);
    auto decoded = entry.decoded.lock();
    if (!decoded) {
        ByteBlock data = Decode(entry);
        if (!data) return nullptr;
        decoded = std::make_shared<const ByteBlock>(std::move(data));
        entry.decoded = decoded;
    }
    return decoded;
}

}  // namespace qz
