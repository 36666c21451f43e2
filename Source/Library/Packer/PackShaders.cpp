// The program `PackShaders SHADER_FOLDER OUTPUT`, which writes all shader packs as one source file of the library.
#include <exception>
#include <fstream>
#include <iostream>
#include <sstream>
#include <stdexcept>

#include "ShaderPacker.h"

namespace packer {
namespace {

// Takes six bits at a time from the highest down, so three bytes make four characters and one byte
// makes two.
std::string Base64(std::span<const uint8_t> bytes) {
    constexpr std::string_view alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    std::string text;
    for (size_t bit = 0; bit < bytes.size() * 8; bit += 6) {
        const size_t at = bit / 8;
        const unsigned pair = bytes[at] << 8 | (at + 1 < bytes.size() ? bytes[at + 1] : 0);
        // `pair` holds two bytes, and the shift brings the wanted six bits to its end. For the
        // bytes 4D 61 at bit 6, 4D61 >> 4 & 63 is 22, the letter W.
        text += alphabet[pair >> (10 - bit % 8) & 63];
    }
    return text;
}

// The length and the bytes are each a run of base64 without padding.
std::string PackAsText(const Bytes& contents) {
    const Bytes packed = PackLz(contents);
    Bytes length;
    // The four bytes of the length make six characters, so the packed bytes begin at the seventh.
    Append(length, static_cast<uint32_t>(packed.size()));
    return Base64(length) + Base64(packed);
}

std::string WriteSourceFile(ShaderSources& sources) {
    std::ostringstream file;
    file << "// Written by PackShaders.\n#include <string_view>\n\nnamespace qz::shaderPack {\n";
    // The map goes by name, so the output doesn't depend on the order in which the packs were
    // registered.
    for (const auto& [name, makeContents] : Pack::All()) {
        const std::string text = PackAsText(makeContents(sources));
        file << "\nextern constexpr std::string_view " << name << "(";
        constexpr size_t lineLength = 112;
        for (size_t at = 0; at < text.size(); at += lineLength)
            file << "\n    \"" << text.substr(at, lineLength) << '"';
        // The compiler joins the literals above into one, and this is its length without the final
        // zero.
        file << ",\n    " << text.size() << ");\n";
    }
    file << "\n}\n";
    return file.str();
}

}  // namespace
}  // namespace packer

int main(int count, char** arguments) try {
    if (count != 3) throw std::runtime_error("Usage: PackShaders SHADER_FOLDER OUTPUT");
    packer::ShaderSources sources(arguments[1]);
    // The whole text is made before the output is opened, so a shader that fails leaves an older
    // output as it was.
    const std::string text = packer::WriteSourceFile(sources);
    // The flush brings out write errors before the stream is tested.
    if (!(std::ofstream(arguments[2]) << text << std::flush)) throw std::runtime_error("The output can't be written.");
} catch (const std::exception& failure) {
    std::cerr << failure.what() << '\n';
    return 1;
}
