#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "ArchivePacker.h"

// What the files of the packer make their packs with. A failure throws, and so ends the build with its message.
namespace packer {

enum class Api { Direct3D11, Direct3D9 };

// A macro that chooses a variant of a source.
struct Define {
    std::string_view name;
    int value;
};

// The GLSL files of Source/Library/Shaders.
class ShaderSources {
public:
    explicit ShaderSources(std::filesystem::path folder) : folder_(std::move(folder)) {}

    // A file without its comments and indents, and with each line `#include "File"` replaced by that file, once.
    const std::string& Text(const std::string& file);

    // A shader's code: the line that names its stage and family, the macro DIRECT3D as 9 or 11, the defines, and the
    // file's text. A file whose name ends with ".vert" is a vertex shader, any other a pixel shader.
    std::string Code(Api api, const std::string& file, const std::vector<Define>& defines = {});

private:
    void AppendFile(const std::string& file, std::vector<std::string>& included, std::string& text) const;

    std::filesystem::path folder_;
    std::map<std::string, std::string> texts_;
};

// The contents of a pack that is read by slot numbers. An empty code is an absent shader.
Bytes WriteShaderTable(const std::vector<std::string>& codes);

// The contents of a pack that is read by file names.
Bytes WriteShaderArchive(const std::map<std::string, std::string>& codesByName);

// A constant of this type adds a pack to the library, as `qz::shaderPack::<name>` of QzShaderPacks.h.
struct Pack {
    using Maker = Bytes (*)(ShaderSources& sources);
    Pack(const char* name, Maker makeContents) { All().emplace(name, makeContents); }
    static std::map<std::string, Maker>& All();
};

}  // namespace packer
