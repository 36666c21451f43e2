/*
 * Unpacks the built-in shaders from base64 and LZ data into memory, and hands out views into it by
 * number or by file name. Nothing is copied per shader, so the views depend on the table or
 * archive that owns the block.
 */
#include "QzShaderPacks.h"

#include "QzArchive_.h"
#include "QzByteReader.h"
#include "QzChar.h"

namespace qz {

ByteBlock UnpackShaderPack(std::string_view pack) {
    const std::vector<uint8_t> packed = DecodeBase64Text(pack);
    const auto size = GetLzDataSize(packed);
    if (!size) return {};
    ByteBlock block = AllocByteBlock(*size);
    if (!block || !DecodeLzData(packed, block.Bytes())) return {};
    return block;
}

// The sizes of all slots stand first, then their codes, back to back.
std::optional<ShaderTable> ShaderTable::Unpack(std::string_view pack, size_t count) {
    ShaderTable table;
    table.block_ = UnpackShaderPack(pack);
    // The block must at least hold the list of sizes, two bytes per slot.
    if (!table.block_ || table.block_.size / sizeof(uint16_t) < count) return std::nullopt;
    const uint8_t* sizes = table.block_.data.get();
    std::span<const uint8_t> codes = table.block_.Bytes().subspan(count * sizeof(uint16_t));
    for (size_t slot = 0; slot < count; ++slot) {
        // With two slots of sizes 10 and 0, the codes start at byte 4; the first takes 10 bytes
        // and the second is empty.
        const size_t size = LoadNumber<uint16_t>(sizes + slot * sizeof(uint16_t));
        if (size > codes.size()) return std::nullopt;
        table.codes_.push_back(codes.first(size));
        codes = codes.subspan(size);
    }
    // Bytes left over mean that `count` doesn't fit the pack.
    if (!codes.empty()) return std::nullopt;
    return table;
}

struct ShaderArchive::Contents {
    ByteBlock image;
    std::shared_ptr<Archive> archive;  // stands last, since it writes into the image when it ends
};

std::optional<ShaderArchive> ShaderArchive::Unpack(std::string_view pack) {
    const auto contents = std::make_shared<Contents>();
    contents->image = UnpackShaderPack(pack);
    if (!contents->image) return std::nullopt;
    // The archive works on the image itself, so Contents keeps both together.
    contents->archive = Archive::OpenMemoryImageInPlace(contents->image.Bytes());
    if (!contents->archive) return std::nullopt;
    ShaderArchive archive;
    archive.contents_ = contents;
    return archive;
}

std::span<const uint8_t> ShaderArchive::Find(const char* name) const {
    const auto file = contents_ ? contents_->archive->GetFileInfo(charCode::ascii, name) : std::nullopt;
    if (!file) return {};
    return contents_->archive->GetMemoryImage().subspan(file->position, file->size);
}

}  // namespace qz
