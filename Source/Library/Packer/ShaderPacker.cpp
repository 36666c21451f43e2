/*
 * Turns shader files into code strings, and these into the bytes of packs. ShaderSources::Code
 * puts a stage line and the macros before a file's text, which Text keeps after AppendFile has
 * flattened it once. The makers of packs pass such codes to WriteShaderTable or
 * WriteShaderArchive, and Pack::All holds the makers under their names until the program asks for
 * them.
 */
#include "ShaderPacker.h"

#include <algorithm>
#include <fstream>
#include <stdexcept>

#include "ArchiveWriter.h"

namespace packer {
namespace {

std::string_view WithoutCommentAndBlanks(std::string_view line) {
    line = line.substr(0, line.find("//"));
    const size_t first = line.find_first_not_of(' ');
    // The end is counted from the first character kept: in "  a = b;  // c" that is 2 and the last
    // is 7, so six characters stay.
    return first == line.npos ? std::string_view() : line.substr(first, line.find_last_not_of(' ') + 1 - first);
}

}  // namespace

void ShaderSources::AppendFile(const std::string& file, std::vector<std::string>& included, std::string& text) const {
    if (std::ranges::count(included, file) > 0) return;
    // Noted before it is read, so files that include each other come to an end.
    included.push_back(file);
    std::ifstream stream(folder_ / file);
    if (!stream) throw std::runtime_error("The shader source " + file + " can't be read.");
    constexpr std::string_view include = "#include \"";
    for (std::string wholeLine; std::getline(stream, wholeLine);) {
        const std::string_view line = WithoutCommentAndBlanks(wholeLine);
        if (line.starts_with(include)) {
            // Takes the name between the quotes: of `#include "A"`, 12 characters long, 10 are the
            // start and one is the closing quote, which leaves one.
            AppendFile(std::string(line.substr(include.size(), line.size() - include.size() - 1)), included, text);
        } else if (!line.empty()) {
            text.append(line).push_back('\n');
        }
    }
}

const std::string& ShaderSources::Text(const std::string& file) {
    const auto [place, isNew] = texts_.try_emplace(file);
    // Each file starts with an empty list, so a file that several shaders include is in the text
    // of each. References into the map stay valid when later files are added.
    std::vector<std::string> included;
    if (isNew) AppendFile(file, included, place->second);
    return place->second;
}

std::string ShaderSources::Code(Api api, const std::string& file, const std::vector<Define>& defines) {
    std::string code = (file.ends_with(".vert") ? "// vertex " : "// pixel ") + file + '\n';
    const auto add = [&](const Define& define) {
        code.append("#define ").append(define.name).append(" ").append(std::to_string(define.value)).push_back('\n');
    };
    add({"DIRECT3D", api == Api::Direct3D9 ? 9 : 11});
    std::ranges::for_each(defines, add);
    return code + Text(file);
}

// All lengths come first, two bytes each, then the codes without gaps. Codes of 3, 0 and 5 bytes
// give 6 bytes of lengths and 8 of code, and the third code begins at 6 + 3 + 0 = 9. The number of
// codes isn't stored, so a reader has to know it.
Bytes WriteShaderTable(const std::vector<std::string>& codes) {
    Bytes table;
    for (const std::string& code : codes) {
        if (code.size() > UINT16_MAX) throw std::runtime_error("A shader is too long for a table.");
        Append(table, static_cast<uint16_t>(code.size()));
    }
    for (const std::string& code : codes) table.insert(table.end(), code.begin(), code.end());
    return table;
}

// The whole archive is packed afterwards, which works best on files that are neither packed nor hidden.
Bytes WriteShaderArchive(const std::map<std::string, std::string>& codesByName) {
    ArchiveWriter archive;
    archive.hidden = false;
    archive.packedDirectory = false;
    for (const auto& [name, code] : codesByName) archive.Add(name, Bytes(code.begin(), code.end()));
    return archive.Write();
}

std::map<std::string, Pack::Maker>& Pack::All() {
    // Made at the first call, because constants of type Pack in other source files register before
    // main, in an order that C++ leaves open.
    static std::map<std::string, Maker> packs;
    return packs;
}

}  // namespace packer
