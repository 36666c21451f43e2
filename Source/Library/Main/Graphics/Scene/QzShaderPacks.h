#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "QzArchiveData.h"

// The shaders that the library carries inside itself. docs/shaders.md lists what each pack holds.
namespace qz {

class Archive;

// Each is base64 text of LZ data, which Source/Library/Packer writes when the library is built.
namespace shaderPack {
extern const std::string_view d3d11Base;        // a table
extern const std::string_view d3d11ChannelMix;  // a table
extern const std::string_view d3d11Cubism;      // an archive
extern const std::string_view d3d11Filters;     // an archive
extern const std::string_view d3d11Lit;         // a table
extern const std::string_view d3d11Model;       // a table
extern const std::string_view d3d9Base;         // an archive
extern const std::string_view d3d9ChannelMix;   // a table
extern const std::string_view d3d9Cubism;       // an archive
extern const std::string_view d3d9Filters;      // an archive
extern const std::string_view d3d9Model;        // a table: the vertex and the pixel source, without their macros
}  // namespace shaderPack

inline constexpr size_t d3d11BaseShaderCount = 258;
inline constexpr size_t d3d11LitShaderCount = 2822;
inline constexpr size_t d3d11ModelShaderCount = 2476;
inline constexpr size_t channelMixShaderCount = 512;

// What a pack holds, in the library's memory; an empty block when the pack is damaged or memory runs out.
ByteBlock UnpackShaderPack(std::string_view pack);

// A pack whose shaders are found by their number.
class ShaderTable {
public:
    // Nothing when memory runs out, or the pack doesn't hold `count` slots.
    static std::optional<ShaderTable> Unpack(std::string_view pack, size_t count);

    // A slot's code, which lives as long as the table; empty for an absent shader and behind the last slot.
    std::span<const uint8_t> operator[](size_t slot) const {
        return slot < codes_.size() ? codes_[slot] : std::span<const uint8_t>();
    }

private:
    ByteBlock block_;
    std::vector<std::span<const uint8_t>> codes_;
};

// A pack whose shaders are found by their file name.
class ShaderArchive {
public:
    // Nothing when memory runs out, or the pack is no archive.
    static std::optional<ShaderArchive> Unpack(std::string_view pack);

    // A file's code, which lives as long as the archive; empty when there is no such file. The name is in ASCII.
    std::span<const uint8_t> Find(const char* name) const;

private:
    struct Contents;
    std::shared_ptr<const Contents> contents_;
};

}  // namespace qz
