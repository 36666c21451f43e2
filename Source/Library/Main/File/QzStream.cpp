#include "QzStream.h"

#include "QzFile.h"

namespace qz {

namespace {

bool useArchive = true;
std::optional<StreamFunctions> installed;  // by the program, in place of the default ones

}  // namespace

int SetStreamFunctions(const StreamFunctions* functions) {
    installed = functions ? std::optional(*functions) : std::nullopt;
    return 0;
}

const StreamFunctions& GetStreamFunctions() {
    return installed ? *installed : useArchive ? archiveStreamFunctions : plainStreamFunctions;
}

int SetUseArchive(bool use) {
    useArchive = use;
    return 0;
}

std::optional<std::vector<uint8_t>> ReadWholeFile(const std::u16string& path) {
    const auto stream = StreamOpen(path);
    if (!stream) return std::nullopt;
    stream->Seek(0, SeekOrigin::End);
    std::vector<uint8_t> data(static_cast<size_t>(stream->Tell()));
    stream->Seek(0, SeekOrigin::Start);
    if (stream->Read(data.data(), 1, data.size()) != data.size()) return std::nullopt;
    return data;
}

}  // namespace qz
