/*
 * Compares the time to unpack a file from our archive with that of zlib. Three makers build the
 * data of a map, of event texts and of a picture, and each benchmark gets one of them as an
 * argument. It packs the data once before the timed loop, unpacks it into the same buffer in each
 * round, and compares the buffer with the data after the last one. The speeds count unpacked
 * bytes, so both sides can be compared directly.
 */
#include <benchmark/benchmark.h>
#include <unistd.h>
#include <zlib.h>

#include <filesystem>
#include <fstream>
#include <random>

#include "ArchiveWriter.h"
#include "QzArchive_.h"

// Files as games have them, read whole from an archive on disk, beside zlib unpacking the same bytes from memory.
namespace {

using packer::Bytes;

// Runs of tiles, four bytes each, as a map layer stores them.
Bytes MakeMap() {
    // The fixed seed gives both benchmarks of a pair the same data.
    std::mt19937 random(1);
    Bytes data;
    uint32_t tile = 0;
    for (int i = 0; i < 200'000; ++i) {
        // A new tile is drawn in one of five steps on average, from the twelve values 0, 16 and so
        // on to 176, so runs last about five tiles.
        if (random() % 5 == 0) tile = random() % 12 * 16;
        packer::Append(data, tile);
    }
    return data;
}

// Words that return, like the texts of events.
Bytes MakeEvents() {
    std::mt19937 random(2);
    std::vector<std::string> words(800);
    for (auto& word : words) {
        // Two to nine letters.
        for (size_t i = 2 + random() % 8; i > 0; --i) word += static_cast<char>('a' + random() % 20);
    }
    Bytes data;
    while (data.size() < 800'000) {
        // The inner draw limits the outer one, so early words come far more often: the first fits
        // every limit, the last only the limit of 800.
        const auto& word = words[random() % (1 + random() % words.size())];
        data.insert(data.end(), word.begin(), word.end());
        data.push_back(random() % 9 ? ' ' : '\n');
    }
    return data;
}

// Soft colours with a little noise, four bytes a pixel.
Bytes MakePicture() {
    std::mt19937 random(3);
    Bytes data;
    for (int y = 0; y < 480; ++y) {
        for (int x = 0; x < 640; ++x) {
            // At x = 320, y = 160 and slope 3 this is 1120 / 16 = 70, plus 0 or 1. With slope 9
            // the sum passes 255 towards the right, and the cast makes it start again from 0.
            for (const int slope : {3, 5, 9}) data.push_back(static_cast<uint8_t>((x * slope + y) / 16 + random() % 2));
            data.push_back(255);
        }
    }
    return data;
}

void ReadOurs(benchmark::State& state, Bytes (*make)()) {
    const Bytes data = make();
    packer::ArchiveWriter writer;
    writer.Add("file", data, true, true);
    const Bytes archiveBytes = writer.Write();
    const auto path = std::filesystem::temp_directory_path() / ("bench" + std::to_string(getpid()) + ".qza");
    // The stream lives only for this statement, so the file is complete and closed before the
    // archive is opened.
    std::ofstream(path, std::ios::binary)
        .write(reinterpret_cast<const char*>(archiveBytes.data()), std::ssize(archiveBytes));
    const auto archive = qz::Archive::OpenFromDisk(path.u16string());
    Bytes output(data.size());
    for (auto _ : state) {
        // Opening the file inside the archive is part of the measured time, opening the archive
        // isn't.
        const auto stream = qz::Archive::OpenFile(archive, u"file");
        stream->Read(output.data(), 1, output.size());
    }
    std::filesystem::remove(path);
    if (output != data) state.SkipWithError("read wrongly");
    state.SetBytesProcessed(static_cast<int64_t>(state.iterations() * data.size()));
}

void ReadZlib(benchmark::State& state, Bytes (*make)()) {
    const Bytes data = make();
    uLongf size = compressBound(data.size());
    Bytes packed(size), output(data.size());
    // Sets `size` from the room that compressBound asked for to the length really used, which
    // uncompress needs below.
    compress(packed.data(), &size, data.data(), data.size());
    for (auto _ : state) {
        // uncompress reads the room from this variable and writes the length back, so each round
        // sets it anew.
        uLongf outputSize = output.size();
        uncompress(output.data(), &outputSize, packed.data(), size);
    }
    if (output != data) state.SkipWithError("read wrongly");
    state.SetBytesProcessed(static_cast<int64_t>(state.iterations() * data.size()));
}

BENCHMARK_CAPTURE(ReadOurs, map, MakeMap)->Name("ReadArchivedMap/ours");
BENCHMARK_CAPTURE(ReadZlib, map, MakeMap)->Name("ReadArchivedMap/zlib");
BENCHMARK_CAPTURE(ReadOurs, events, MakeEvents)->Name("ReadArchivedEvents/ours");
BENCHMARK_CAPTURE(ReadZlib, events, MakeEvents)->Name("ReadArchivedEvents/zlib");
BENCHMARK_CAPTURE(ReadOurs, picture, MakePicture)->Name("ReadArchivedPicture/ours");
BENCHMARK_CAPTURE(ReadZlib, picture, MakePicture)->Name("ReadArchivedPicture/zlib");

}  // namespace
