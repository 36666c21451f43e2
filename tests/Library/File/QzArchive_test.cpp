/*
 * Builds archives in memory with ArchiveWriter, opens them from disk, from memory, from a copy or
 * in place, and compares what comes out with what went in. Later tests damage a sound archive with
 * Patch or build one by hand, to show which numbers are refused on opening and which only when a
 * file is opened. Their offsets follow the format: a header of 64 bytes, then data, then a
 * directory with names, entries of 72 bytes and folder records of 32. Patching by such offsets
 * works only if the directory is neither hidden nor packed, so those tests switch both off before
 * Write.
 */
#include "QzArchive_.h"

#include <random>

#include "ArchiveWriter.h"
#include "QzByteReader.h"
#include "QzChar.h"
#include "QzMemoryDebug.h"
#include "TemporaryFolder.h"

namespace {

using packer::ArchiveWriter;
using packer::Bytes;
using qz::Archive;
using qz::SeekOrigin;

// The size is the seed, so equal sizes give equal bytes. Behind the first 101 bytes, about seven
// in eight repeat the one 100 places back, which gives LZ something to find. The rest take only 40
// values, which gives Huffman coding something to gain.
Bytes SampleData(size_t size) {
    std::mt19937 random(static_cast<unsigned>(size));
    Bytes data(size);
    for (size_t i = 0; i < size; ++i) {
        data[i] = i > 100 && random() % 8 ? data[i - 100] : static_cast<uint8_t>(random() % 40);
    }
    return data;
}

// Nothing when the file can't be opened.
std::optional<Bytes> ReadAll(const std::shared_ptr<Archive>& archive, std::u16string_view path, size_t step = 1 << 30) {
    const auto stream = archive ? Archive::OpenFile(archive, path) : nullptr;
    if (!stream) return std::nullopt;
    Bytes data;
    // Eof becomes true only when a read finds nothing left, so the last round adds no bytes. An
    // empty file takes one such round and gives empty data, not nothing.
    while (!stream->Eof()) {
        const size_t before = data.size();
        // The cap keeps the default step of 1 << 30 from taking a gigabyte for a small file. The
        // second resize cuts off what wasn't filled.
        data.resize(before + std::min<size_t>(step, 200'000));
        data.resize(before + stream->Read(data.data() + before, 1, std::min<size_t>(step, 200'000)));
    }
    return data;
}

// The place of the first entry in an archive whose directory is not packed.
size_t FirstEntry(const Bytes& archive) {
    // The header has the directory's place at 16 and, at 24, the place of the entries counted from
    // the start of the directory.
    return qz::LoadNumber<uint64_t>(&archive[16]) + qz::LoadNumber<uint64_t>(&archive[24]);
}

class ArchiveTest : public TemporaryFolder {
protected:
    // Writes one name and opens it in another case, so each use also shows that case doesn't
    // matter on disk.
    std::shared_ptr<Archive> OnDisk(const Bytes& archive, std::string_view key = qz::defaultArchiveKeyString) {
        Write("Data.qza", archive);
        return Archive::OpenFromDisk(u"data.QZA", key);
    }
};

TEST_F(ArchiveTest, GivesBackFilesInEveryMode) {
    const struct {
        const char* name;
        Bytes data;
        bool lz, huffman;
    } files[] = {
        {"plain.bin", SampleData(5000), false, false},
        {"Pictures/lz.bin", SampleData(70'000), true, false},
        {"Pictures/Small/huffman.bin", SampleData(1500), false, true},
        {"Pictures/Small/edges.bin", SampleData(9000), false, true},  // Huffman-coded at both ends alone
        {"both.bin", SampleData(200'000), true, true},
        {"empty.bin", {}, false, false},
        {"empty packed.bin", {}, true, true},
    };
    for (const bool hidden : {true, false}) {
        // With 1, the 9000 bytes of edges.bin are more than two ends of 1 KB and keep a plain
        // middle, while the 1500 of huffman.bin don't. The 0 also leaves the directory unpacked.
        for (const int kilobytes : {255, 1, 0}) {
            ArchiveWriter writer;
            writer.keyString = "key";
            writer.hidden = hidden;
            writer.packedDirectory = kilobytes != 0;
            writer.huffmanKilobytes = kilobytes;
            for (const auto& file : files) writer.Add(file.name, file.data, file.lz, file.huffman);
            const Bytes image = writer.Write();
            // Both use the same Data.qza; the second call writes the same bytes over it.
            const auto onDisk = OnDisk(image, "key"), preloaded = OnDisk(image, "key");
            ASSERT_TRUE(onDisk && preloaded && preloaded->LoadIntoMemory(false));
            for (const auto& archive : {onDisk, preloaded, Archive::OpenFromMemoryImage(image, "key"),
                                        Archive::OpenMemoryImageCopy(image, "key")}) {
                for (const auto& file : files) {
                    const std::u16string path(file.name, file.name + std::strlen(file.name));
                    // The key has 7 bytes, and 1000 = 142 * 7 + 6, so successive reads start at
                    // different places in it. A plain file comes out right only if the key is
                    // applied by position in the data, not from its start for each read.
                    for (const size_t step : {1 << 30, 1000, 7}) {
                        EXPECT_EQ(ReadAll(archive, path, step), file.data)
                            << file.name << " hidden " << hidden << " edges " << kilobytes << " step " << step;
                    }
                }
            }
        }
    }
}

// An archive that was made from the description of the format, byte by byte, by other means than the writer's.
TEST_F(ArchiveTest, ReadsTheFormatAsDescribed) {
    // Dates come out in local time, so the zone is fixed at nine hours ahead of UTC; the POSIX
    // form has its sign reversed.
    setenv("TZ", "JST-9", 1);
    const auto archive = Archive::OpenFromDisk(u"Z:" TEST_DATA "/hidden.qza", "sesame");
    // Neither the case nor the kind of slash need match the stored name.
    const auto data = ReadAll(archive, u"PIC\\Ab.txt");
    ASSERT_TRUE(data);
    EXPECT_EQ(std::string(data->begin(), data->end()), "Seven bytes repeat.");
    // The file, "." and "..", which a folder below the root also lists.
    const auto found = archive->Find(u"pic/*");
    ASSERT_EQ(found.size(), 3u);
    EXPECT_EQ(found[0].name, u"ab.txt");
    EXPECT_EQ(found[0].size, 19);
    EXPECT_EQ(found[0].written, (qz::DateData{2022, 11, 13, 7, 3, 49}));
    EXPECT_FALSE(Archive::OpenFromDisk(u"Z:" TEST_DATA "/hidden.qza", "other key"));
}

TEST_F(ArchiveTest, StreamsSeekLikeFiles) {
    ArchiveWriter writer;
    writer.Add("plain", {0, 1, 2, 3, 4, 5, 6, 7, 8, 9});
    writer.Add("packed", {0, 1, 2, 3, 4, 5, 6, 7, 8, 9}, true, true);
    const auto archive = OnDisk(writer.Write());
    for (const char16_t* name : {u"plain", u"packed"}) {
        const auto stream = Archive::OpenFile(archive, name);
        uint8_t buffer[12] = {};
        // Four from the end is place 6, so the next read gets bytes 6 to 9 and falls short of its
        // ten.
        EXPECT_EQ(stream->Seek(-4, SeekOrigin::End), 0);
        EXPECT_EQ(stream->Read(buffer, 1, 10), 4u);
        EXPECT_EQ(buffer[3], 9);
        // Falling short doesn't set the end mark yet; the next read, which gets nothing, does.
        EXPECT_FALSE(stream->Eof());
        EXPECT_EQ(stream->Read(buffer, 1, 10), 0u);
        EXPECT_TRUE(stream->Eof());
        // A place before the start becomes the start, and seeking clears the end mark.
        stream->Seek(-99, SeekOrigin::Current);
        EXPECT_FALSE(stream->Eof());
        // Ten bytes hold two whole items of 4. The 2 bytes left over are consumed as well, so the
        // place is 10 and not 8.
        EXPECT_EQ(stream->Read(buffer, 4, 3), 2u);
        EXPECT_EQ(stream->Tell(), 10);
        EXPECT_EQ(stream->Read(buffer, 0, 5), 0u);
        stream->Seek(0, SeekOrigin::Start);
        // Asking for no items isn't reaching the end.
        EXPECT_EQ(stream->Read(buffer, 1, 0), 0u);
        EXPECT_FALSE(stream->Eof());
        // Size times count overflows. Not one whole item fits, so the result is 0, but the ten
        // bytes there are still get read, and the buffer of 12 has room for them.
        EXPECT_EQ(stream->Read(buffer, SIZE_MAX, SIZE_MAX), 0u);
        EXPECT_EQ(stream->Tell(), 10);
        EXPECT_TRUE(stream->IsInArchive());
    }
}

TEST_F(ArchiveTest, FindsNamesInTheirCharCode) {
    ArchiveWriter writer;
    writer.charCode = 932;
    writer.Add("\x83\x5C\x83\x74\x83\x67/\x95\x5C.png", {1});  // "ソフト/表.png": the second bytes look like "\"
    writer.Add("A/b.txt", {2});
    writer.Add("\x87\x82/Stage\x87\x55.png", {3});  // "№/StageⅡ.png", each in the lower of its two codes
    const auto archive = OnDisk(writer.Write());
    EXPECT_EQ(ReadAll(archive, u"ソフト/表.PNG"), Bytes{1});
    EXPECT_EQ(archive->Find(u"ソフト\\*.png").at(0).name, u"表.png");
    // Once the path has reached a file, what follows is ignored.
    EXPECT_EQ(ReadAll(archive, u"a\\B.TXT\\behind a file"), Bytes{2});
    EXPECT_EQ(ReadAll(archive, u"№/stageⅡ.png"), Bytes{3});
    // Folders don't open as files, b.txt isn't found outside its folder, and a name without its
    // extension isn't enough.
    for (const char16_t* missing : {u"a", u"a/c.txt", u"b.txt", u"", u"№", u"№/stageⅡ", u"№/stageⅢ.png"})
        EXPECT_FALSE(ReadAll(archive, missing));
}

TEST_F(ArchiveTest, MatchesPatternsWithoutGoingBack) {
    ArchiveWriter writer;
    for (const char* name : {"A.png", "a.b.png", "Sub/c.png", "Sub/cc.txt", "Wide/😀.txt"}) writer.Add(name, {1});
    const auto archive = OnDisk(writer.Write());
    // A star stops at the first place where the next character of the pattern fits and never tries
    // a later one. So "*.PNG" misses "a.b.png": the star ends at the first dot, and "b" isn't "p".
    // A question mark takes a whole character, even one of two UTF-16 units. The root lists "."
    // but no "..".
    const struct {
        const char16_t* pattern;
        std::vector<std::u16string> names;
    } cases[] = {
        {u"*", {u"A.png", u"a.b.png", u"Sub", u"Wide", u"."}},
        {u"*.PNG", {u"A.png"}},
        {u"?.png", {u"A.png"}},
        {u"a**", {u"A.png", u"a.b.png"}},
        {u"Sub/*", {u"c.png", u"cc.txt", u".", u".."}},
        {u"sub\\c*c.*", {u"cc.txt"}},
        {u"wide/?.txt", {u"😀.txt"}},
        {u"wide/??.txt", {}},
        {u"/Sub/?.png", {u"c.png"}},
        {u"none/*", {}},
    };
    for (const auto& c : cases) {
        std::vector<std::u16string> names;
        for (const auto& found : archive->Find(c.pattern)) names.push_back(found.name);
        EXPECT_EQ(names, c.names) << testing::PrintToString(std::u16string(c.pattern));
    }
}

// Without regard to case the two names are equal, so a look-up must also tell files from folders:
// the last part of a path to be opened is a file, those before it are folders.
TEST_F(ArchiveTest, KeepsAFileAndAFolderOfOneNameApart) {
    ArchiveWriter writer;
    writer.Add("Sub/a", {1});
    writer.Add("Sub/A/x", {2});
    const auto archive = OnDisk(writer.Write());
    EXPECT_EQ(ReadAll(archive, u"Sub/a"), Bytes{1});
    EXPECT_EQ(ReadAll(archive, u"Sub/A/x"), Bytes{2});
    EXPECT_EQ(archive->Find(u"sub/a/x").size(), 1u);
}

TEST_F(ArchiveTest, HasACurrentFolder) {
    ArchiveWriter writer;
    // Each "f" holds the depth of its folder, so that reading it tells which folder is current.
    for (const auto& [name, depth] : {std::pair("f", 0), {"A/f", 1}, {"A/B/f", 2}}) writer.Add(name, {uint8_t(depth)});
    const auto archive = OnDisk(writer.Write());
    const struct {
        const char16_t* path;
        // Decides what a path that fails halfway leaves behind. From the root, "a/none" stays at
        // depth 0 if this is true, and ends in "a", depth 1, if it is false.
        bool restores;
        int result;
        uint8_t depth;
    } steps[] = {
        {u"..", false, -1, 0},     {u"a", false, 0, 1},    {u".", false, 0, 1}, {u"f", false, -1, 1},
        {u"b\\", false, 0, 2},     {u"..", false, 0, 1},   {u"/", false, 0, 0}, {u"a/none", true, -1, 0},
        {u"a/none", false, -1, 1}, {u"\\a/b", true, 0, 2},
    };
    for (const auto& step : steps) {
        EXPECT_EQ(archive->ChangeDir(step.path, step.restores), step.result) << &step - steps;
        // Also after a failed step: ".." in the root gives -1 and leaves the root current.
        EXPECT_EQ(ReadAll(archive, u"f"), Bytes{step.depth}) << &step - steps;
        EXPECT_EQ(ReadAll(archive, u"/f"), Bytes{0});
    }
}

TEST_F(ArchiveTest, ShowsItsFilesInAMemoryImage) {
    ArchiveWriter writer;
    const Bytes data = SampleData(300);
    writer.Add("\x95\x5C/a", data);  // "表/a"
    writer.Add("packed", data, true, true);
    writer.charCode = 932;
    const Bytes hidden = writer.Write();
    // Takes the bytes straight out of the image at the place GetFileInfo names, without a stream
    // that would undo the key.
    const auto bytesInImage = [](const Archive& archive) {
        const auto [position, size] = archive.GetFileInfo(qz::charCode::utf8, "表/A").value();
        const auto bytes = archive.GetMemoryImage().subspan(position, size);
        return Bytes(bytes.begin(), bytes.end());
    };
    // An image opened this way is left as it is, so its files are still hidden in it.
    EXPECT_NE(bytesInImage(*Archive::OpenFromMemoryImage(hidden)), data);
    const auto copy = Archive::OpenMemoryImageCopy(Bytes(hidden));
    EXPECT_EQ(bytesInImage(*copy), data);
    // A folder has no place and size to give, and an archive on disk has no image.
    EXPECT_FALSE(copy->GetFileInfo(qz::charCode::wide, u"表"));
    EXPECT_TRUE(OnDisk(hidden)->GetMemoryImage().empty());

    Bytes image = hidden;
    auto inPlace = Archive::OpenMemoryImageInPlace(image);
    // No copy is made: the caller's own buffer is changed, and must outlive the archive.
    EXPECT_EQ(inPlace->GetMemoryImage().data(), image.data());
    EXPECT_EQ(bytesInImage(*inPlace), data);
    EXPECT_EQ(ReadAll(inPlace, u"packed"), data);
    // The end of the archive hides the bytes again, which gives the caller back exactly what was
    // handed in.
    inPlace.reset();
    EXPECT_EQ(image, hidden);
    EXPECT_FALSE(Archive::OpenMemoryImageInPlace(image, "other key"));
    EXPECT_FALSE(Archive::OpenMemoryImageCopy(image, "other key"));
}

TEST_F(ArchiveTest, TakesAHuffmanPartOfNoBytes) {
    ArchiveWriter writer;
    writer.hidden = writer.packedDirectory = false;
    writer.huffmanKilobytes = 0;
    writer.Add("a", SampleData(100));
    Bytes image = writer.Write();
    // The size of the Huffman data stands at 64 in the entry. A 0 there means a coded part without
    // bytes, and the content must still come out whole.
    packer::Patch(image, FirstEntry(image) + 64, uint64_t{0});
    EXPECT_EQ(ReadAll(Archive::OpenFromMemoryImage(image), u"a"), SampleData(100));
}

TEST_F(ArchiveTest, DecodesLaterWhenAsked) {
    ArchiveWriter writer;
    writer.Add("a", SampleData(1000), true, true);
    writer.Add("b", SampleData(1000), true, true);
    const auto archive = OnDisk(writer.Write());
    // With true as the last argument, opening doesn't decode yet. IdleCheck does it for the first
    // stream; the second is left waiting.
    const auto checked = Archive::OpenFile(archive, u"a", true), waiting = Archive::OpenFile(archive, u"b", true);
    EXPECT_TRUE(checked->IdleCheck());
    // From here on nothing can be fetched from disk. What was decoded before still reads well, and
    // the waiting stream gets 0 bytes.
    std::filesystem::remove("Data.qza");
    Bytes data(1000);
    EXPECT_EQ(waiting->Read(data.data(), 1, 1000), 0u);
    EXPECT_EQ(checked->Read(data.data(), 1, 1000), 1000u);
    EXPECT_EQ(data, SampleData(1000));
}

TEST_F(ArchiveTest, DecodesAnOpenFileOnce) {
    ArchiveWriter writer;
    writer.Add("a", SampleData(1000), true, true);
    writer.Add("b", SampleData(1000), true, true);
    const auto archive = OnDisk(writer.Write());
    // Must stay open: while it lives, its decoded data serves a second stream of the same file,
    // which therefore opens without the disk. "b" has no such data.
    const auto first = Archive::OpenFile(archive, u"a");
    std::filesystem::remove("Data.qza");
    EXPECT_TRUE(Archive::OpenFile(archive, u"a"));
    EXPECT_FALSE(Archive::OpenFile(archive, u"b"));
}

TEST_F(ArchiveTest, RefusesDamagedOnes) {
    // Open to the eye, with its directory behind 100 bytes of data: the entries of "Sub" and "a", then that of "Sub/b".
    ArchiveWriter writer;
    writer.hidden = writer.packedDirectory = false;
    writer.Add("a", SampleData(100));
    writer.Add("Sub/b", {});
    const Bytes sound = writer.Write();
    const auto number = [&](size_t at) { return qz::LoadNumber<uint64_t>(&sound[at]); };
    // The numbers at 24 and 32 count from the start of the directory, not of the archive.
    const size_t directory = number(16), entries = directory + number(24), folders = directory + number(32);
    // The root's entries come first, with the file "a" in front of the folder "Sub".
    const size_t file = entries, folder = entries + 72;
    // The undamaged archive must open, or the refusals below would prove nothing.
    ASSERT_TRUE(ReadAll(Archive::OpenFromMemoryImage(sound), u"a"));

    const uint64_t all = UINT64_MAX;
    // An entry has its name's place at 0, its data's at 40, the size at 48, the LZ size at 56 and
    // the Huffman size at 64. For a folder, 40 names its record: 0 is the root, 32 is "Sub", 64
    // lies outside and 8 between two. A record has its entry count at 16 and its first entry at
    // 24, so 72 there makes "Sub" contain itself. UINT64_MAX / 72 + 2 entries would take 2^64 +
    // 128 bytes, which wraps round to a harmless-looking 128.
    const struct {
        const char* what;
        size_t at, bytes;
        uint64_t value;
    } cases[] = {
        {"other magic", 0, 1, 'q'},
        {"other version", 2, 1, 7},
        {"directory larger than the file", 4, 4, 0xFFFFFFFF},
        {"data behind the end", 8, 8, sound.size() + 1},
        {"directory behind the end", 16, 8, all},
        {"entries outside", 24, 8, all - 72},
        {"folders outside", 32, 8, 0xFFFFFFFF},
        {"directory said to be packed", 44, 4, 1},
        {"name outside", file, 8, all - 2},
        {"name at the very end", file, 8, sound.size() - directory - 1},
        {"name longer than the directory", directory, 2, 0x4000},
        {"data outside", file + 40, 8, 1000},
        {"data before the start", file + 40, 8, all},
        {"size outside", file + 48, 8, 0x4000},
        {"LZ data that can't be so large", file + 56, 8, 0},
        {"LZ data larger than the archive", file + 56, 8, all - 1},
        {"Huffman data that can't be so large", file + 64, 8, 1},
        {"Huffman data larger than the archive", file + 64, 8, all - 1},
        {"folder outside", folder + 40, 8, 64},
        {"folder between two", folder + 40, 8, 8},
        {"folder that is the root", folder + 40, 8, 0},
        {"folder that holds itself", folders + 32 + 24, 8, 72},
        {"more entries than there are", folders + 16, 8, 4},
        {"entries without end", folders + 16, 8, all / 72 + 2},
        {"first entry outside", folders + 24, 8, all},
    };
    for (const auto& c : cases) {
        Bytes damaged = sound;
        // Writes the value with its lowest byte first, as many bytes as the field has.
        for (size_t i = 0; i < c.bytes; ++i) damaged.at(c.at + i) = static_cast<uint8_t>(c.value >> 8 * i);
        EXPECT_FALSE(Archive::OpenFromMemoryImage(damaged)) << c.what;
        EXPECT_FALSE(OnDisk(damaged)) << c.what;
    }
    EXPECT_FALSE(Archive::OpenFromDisk(u"none.qza"));
}

// A small file must not take a large memory: this directory would be 4 MB of empty entries.
TEST_F(ArchiveTest, RefusesDirectoriesThatUnpackOutOfAllProportion) {
    // 55,555 entries of 72 bytes are 3,999,960 bytes, and the root's record of 32 bytes follows.
    constexpr uint64_t entries = 4'000'000 / 72, folder = entries * 72;
    Bytes directory(folder + 32);
    // The root claims them all. The rest stays zero, so the directory packs down to very little.
    packer::Patch(directory, folder + 16, entries);
    const Bytes packed = packer::PackHuffman(packer::PackLz(directory));
    Bytes archive = {'Q', 'Z', 8, 0};
    packer::Append(archive, static_cast<uint32_t>(directory.size()));
    // In order: the places of the data, the directory, the entries and the folders. The first two
    // count from the start of the archive, the others from that of the directory.
    for (const uint64_t place : {uint64_t{64}, uint64_t{64}, uint64_t{0}, folder}) packer::Append(archive, place);
    packer::Append(archive, uint32_t{932});
    packer::Append(archive, uint32_t{1});  // not hidden
    // Fills up the header; the fields so far take 48 bytes.
    archive.resize(64);
    archive.insert(archive.end(), packed.begin(), packed.end());
    EXPECT_FALSE(Archive::OpenFromMemoryImage(archive));
}

TEST_F(ArchiveTest, RefusesAHugeDirectory) {
    // 1000 entries make a directory of 8 + 72,000 + 32 = 72,040 bytes, which opens. A million make
    // 72,000,040, which is refused although the archive really is that long and its numbers agree.
    for (const auto& [entries, opens] : {std::pair{uint64_t{1000}, true}, {uint64_t{1'000'000}, false}}) {
        const uint64_t names = 8, folder = names + entries * 72;
        Bytes archive = {'Q', 'Z', 8, 0};
        packer::Append(archive, static_cast<uint32_t>(folder + 32));
        for (const uint64_t place : {uint64_t{64}, uint64_t{64}, names, folder}) packer::Append(archive, place);
        packer::Append(archive, uint32_t{932});
        // Bit 1 says not hidden and bit 2 not packed, so the directory can be written as it
        // stands.
        packer::Append(archive, uint32_t{3});  // neither hidden nor packed
        archive.resize(64 + folder + 32);
        packer::Patch(archive, 64 + folder + 16, entries);
        EXPECT_EQ(Archive::OpenFromMemoryImage(archive) != nullptr, opens) << entries;
    }
}

// Each entry's name is read and hashed, so that a long one which all entries share would take minutes.
TEST_F(ArchiveTest, RefusesNamesOutOfAllProportion) {
    // The limits are tried from both sides: 4095 characters pass and 4096 don't, while a name of
    // 4000 passes for two entries and not for three.
    const struct {
        size_t length, entries;
        bool opens;
    } cases[] = {{4095, 1, true}, {4096, 1, false}, {4000, 2, true}, {4000, 3, false}};
    for (const auto& c : cases) {
        ArchiveWriter writer;
        writer.hidden = writer.packedDirectory = false;
        writer.Add(std::string(c.length, 'a'), {});
        for (size_t i = 1; i < c.entries; ++i) writer.Add("b" + std::to_string(i), {});
        Bytes image = writer.Write();
        // Entries begin with the place of their name. At 0 stands the long one, which they now all
        // share, so the archive stays small while the work grows with the number of entries.
        for (size_t i = 1; i < c.entries; ++i) packer::Patch(image, FirstEntry(image) + 72 * i, uint64_t{0});
        EXPECT_EQ(Archive::OpenFromMemoryImage(image) != nullptr, c.opens) << c.length << " " << c.entries;
    }
}

TEST_F(ArchiveTest, TakesNoMemoryForAFileThatIsShorterThanItSays) {
    constexpr uint32_t size = 300'000;
    ArchiveWriter writer;
    writer.hidden = writer.packedDirectory = false;
    writer.Add("a", Bytes(size), true);
    Bytes image = writer.Write();
    EXPECT_EQ(ReadAll(Archive::OpenFromMemoryImage(image), u"a"), Bytes(size));
    // The LZ data starts right behind the header with its unpacked size. This number and the one
    // in the entry go up together, because they must agree for the archive to open. Only the
    // tokens then fall short, by one byte.
    packer::Patch(image, 64, size + 1);
    packer::Patch(image, FirstEntry(image) + 48, size + 1);
    const auto archive = Archive::OpenFromMemoryImage(image);
    ASSERT_TRUE(archive);
    // An allocation of just this size would be logged. The empty log below shows that the data was
    // found too short before memory for it was taken.
    qz::SetLibMemoryDebug({.logSize = size + 1});
    EXPECT_FALSE(ReadAll(archive, u"a"));
    EXPECT_EQ(Read("Log.txt"), "");
}

TEST_F(ArchiveTest, UnpacksNoMoreThanAGigabyte) {
    // After the escape byte, 0xFC is length 31, the mark of a further length byte and one byte of
    // distance. 0xFF adds 255 * 32 and a repeat adds 4 more, together 8195 bytes from four, at
    // distance 1.
    constexpr uint8_t escape = 0xFF, longestMatch[] = {escape, 0xFC, 0xFF, 0};
    // 131,025 repeats and one literal make 1,073,749,876 bytes, just over 2^30, from 524,110
    // packed ones.
    constexpr uint32_t longest = 8195, matches = (1 << 30) / longest + 1, size = matches * longest + 1;
    Bytes packed;
    for (const uint32_t number : {size, static_cast<uint32_t>(10 + matches * sizeof longestMatch)})
        packer::Append(packed, number);
    // The escape byte itself, then the one literal the first repeat copies from.
    packed.insert(packed.end(), {escape, 0});
    for (uint32_t match = 0; match < matches; ++match)
        packed.insert(packed.end(), std::begin(longestMatch), std::end(longestMatch));

    ArchiveWriter writer;
    writer.hidden = writer.packedDirectory = false;
    // Added as a plain file, so that the writer leaves the bytes alone. The patches below then
    // declare them to be LZ data.
    writer.Add("a", packed);
    Bytes image = writer.Write();
    packer::Patch(image, FirstEntry(image) + 48, uint64_t{size});
    packer::Patch(image, FirstEntry(image) + 56, uint64_t{packed.size()});
    const auto archive = Archive::OpenFromMemoryImage(image);
    ASSERT_TRUE(archive);
    // The archive opens and the file can be found with its full size; only unpacking it is
    // refused.
    EXPECT_EQ(archive->Find(u"a").at(0).size, size);
    EXPECT_FALSE(Archive::OpenFile(archive, u"a"));
}

TEST_F(ArchiveTest, KeepsWhatItHasDecodedOutOfTheLog) {
    ArchiveWriter writer;
    writer.Add("a", SampleData(1000), true);
    // The archive is held by nobody else here, so the stream keeps it alive.
    const auto stream = Archive::OpenFile(OnDisk(writer.Write()), u"a");
    qz::DumpLibMemory();
    EXPECT_NE(Read("Log.txt").find("Alloc num:2"), std::string::npos);
    // The two blocks are counted but hidden, so the dump doesn't show the start of their contents.
    EXPECT_EQ(Read("Log.txt").find("data:["), std::string::npos);
}

// Cut off anywhere, or with any byte changed, an archive never brings more than a failure.
TEST_F(ArchiveTest, SurvivesAnyDamage) {
    ArchiveWriter writer;
    writer.huffmanKilobytes = 1;
    const Bytes data = SampleData(2200);
    writer.Add("a", data, true, true);
    writer.Add("Sub/b", data, false, true);
    writer.Add("Sub/c", SampleData(50));
    std::mt19937 random(1);
    for (const bool openToTheEye : {false, true}) {
        writer.hidden = writer.packedDirectory = !openToTheEye;
        const Bytes sound = writer.Write();
        // The steps leave out most places to keep the run short.
        for (size_t i = 0; i < sound.size(); i += openToTheEye ? 5 : 13) {
            // Any shorter archive must be refused at once, wherever it ends.
            EXPECT_FALSE(Archive::OpenFromMemoryImage(std::span(sound).first(i))) << i;
            Bytes damaged = sound;
            // The XOR value is 1 to 255, never 0, so the byte really changes.
            damaged[i] ^= static_cast<uint8_t>(1 + random() % 255);
            const auto archive = Archive::OpenFromMemoryImage(damaged);
            // Results aren't compared, as a changed byte may go unnoticed or alter the contents.
            // The calls just have to return. ReadAll accepts an archive that didn't open.
            for (const char16_t* name : {u"a", u"sub/b", u"sub/c"}) ReadAll(archive, name);
            if (archive) archive->Find(u"sub/*");
        }
    }
}

}  // namespace
