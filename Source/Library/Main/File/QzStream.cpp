/*
 * Chooses the table of stream functions in use, the program's own or one of two defaults, and
 * reads whole files through it. An installed table goes before the default that useArchive
 * selects.
 */
#include "QzStream.h"

namespace qz {

namespace {

bool useArchive = true;
std::optional<StreamFunctions> installed;  // by the program, in place of the default ones

const StreamFunctions& DefaultFunctions() { return useArchive ? archiveStreamFunctions : plainStreamFunctions; }

}  // namespace

int SetStreamFunctions(const StreamFunctions* functions) {
    // Stores a copy, so the caller's table needn't live on.
    installed = functions ? std::optional(*functions) : std::nullopt;
    return 0;
}

const StreamFunctions& GetStreamFunctions() { return installed ? *installed : DefaultFunctions(); }

bool IsDefaultStreamFunctions() { return GetStreamFunctions() == DefaultFunctions(); }

int SetUseArchive(bool use) {
    // Must come before the flag changes: an installed table equal to the present default would
    // otherwise stay and hide the new one. A different table stays in force.
    if (IsDefaultStreamFunctions()) installed.reset();
    useArchive = use;
    return 0;
}

uint64_t MeasureStream(DataStream& stream) {
    stream.Seek(0, SeekOrigin::End);
    const int64_t size = stream.Tell();
    stream.Seek(0, SeekOrigin::Start);
    return size > 0 ? static_cast<uint64_t>(size) : 0;
}

std::optional<std::vector<uint8_t>> ReadWholeFile(const std::u16string& path) {
    const auto stream = StreamOpen(path);
    return stream ? ReadWholeFile(*stream) : std::nullopt;
}

std::optional<std::vector<uint8_t>> ReadWholeFile(DataStream& stream) {
    std::vector<uint8_t> data(MeasureStream(stream));
    // An empty file passes as 0 == 0 and gives an empty vector, not nothing.
    if (stream.Read(data.data(), 1, data.size()) != data.size()) return std::nullopt;
    return data;
}

}  // namespace qz
