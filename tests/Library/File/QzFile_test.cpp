/*
 * Tests file access from the path a program gives down to the bytes, using real files in a
 * temporary folder. WriteGame lays out an archive and a folder that share one path with different
 * texts, so the text ReadText returns tells which of them served it. Injected failures also serve
 * as probes: a pending ReadFile failure hits the next read, so the call it hits is shown to be the
 * first to read. The path tests at the end work on strings alone.
 */
#include "QzFile.h"

#include "ArchiveWriter.h"
#include "QzArchive_.h"
#include "QzChar.h"
#include "QzHandle.h"
#include "QzLog.h"
#include "QzStream.h"
#include "QzStreamLimit.h"
#include "TemporaryFolder.h"
#include "testing.h"

namespace {

using packer::ArchiveWriter;
using packer::Bytes;
using qz::ArchivePriority;

class FileTest : public TemporaryFolder {
protected:
    FileTest() { qz::SetCharCode(qz::charCode::utf8); }

    // "Data.vorn" holds Map/a.txt, Map/both.txt and packed.txt; the folder "Data" has Map/both.txt and Map/loose.txt.
    static void WriteGame() {
        ArchiveWriter writer;
        writer.keyString = "secret";
        writer.Add("Map/a.txt", Text("archive a"));
        writer.Add("Map/both.txt", Text("archive"));
        writer.Add("packed.txt", Text("packed packed packed packed"), true, true);
        Write("Data.vorn", writer.Write());
        Write("Data/Map/both.txt", Text("loose"));
        Write("Data/Map/loose.txt", Text("loose too"));
        qz::SetArchiveExtension("vorn");
        qz::SetArchiveKeyString("secret");
    }
    static Bytes Text(std::string_view text) { return {text.begin(), text.end()}; }

    // Returns the text of a file read through a handle, or "none" if it has neither a size nor a
    // handle. Asking for five bytes more than the size, such as 14 for the 9 of "archive a", shows
    // that the read stops at the end of the file.
    static std::string ReadText(const char* path) {
        const int64_t size = qz::GetFileSizeByPath(path);
        const int handle = qz::OpenFileRead(path);
        if (handle == 0) return size == -1 ? "none" : "size without a file";
        std::string text(static_cast<size_t>(size) + 5, '?');
        text.resize(static_cast<size_t>(qz::ReadFileHandle(text.data(), size + 5, handle)));
        EXPECT_EQ(qz::ReadFileHandle(text.data(), 1, handle), 0);
        EXPECT_EQ(qz::CloseFileRead(handle), 0);
        EXPECT_EQ(qz::ReadFileHandle(text.data(), 1, handle), -1);
        return text;
    }
    static std::vector<std::string> FindNames(const char* pattern) {
        std::vector<std::string> names;
        for (const auto& file : qz::FindFileInfo(pattern)) names.push_back(file.name);
        return names;
    }
};

TEST_F(FileTest, ComesFromArchivesAndFoldersAlike) {
    WriteGame();
    // Names match without regard to case and with either slash, and ".." is resolved for folders
    // inside the archive too. "Data" is only a folder, so it cannot be read as a file.
    const struct {
        const char* path;
        std::string archiveFirst, folderFirst, withoutArchives;
    } cases[] = {
        {"Data/Map/a.txt", "archive a", "archive a", "none"},
        {"data\\MAP/BOTH.txt", "archive", "loose", "loose"},
        {"./Data/Map/loose.txt", "loose too", "loose too", "loose too"},
        {"Data/Map/../packed.txt", "packed packed packed packed", "packed packed packed packed", "none"},
        {"Data/Map/none.txt", "none", "none", "none"},
        {"Data", "none", "none", "none"},
    };
    for (const auto& c : cases) {
        qz::SetUseArchive(true);
        qz::SetArchivePriority(ArchivePriority::ArchiveFirst);
        EXPECT_EQ(ReadText(c.path), c.archiveFirst) << c.path;
        qz::SetArchivePriority(ArchivePriority::FolderFirst);
        EXPECT_EQ(ReadText(c.path), c.folderFirst) << c.path;
        qz::SetUseArchive(false);
        EXPECT_EQ(ReadText(c.path), c.withoutArchives) << c.path;
    }
    EXPECT_EQ(ReadText("Data.vorn").substr(0, 2), "QZ") << "an archive is a file too";
}

TEST_F(FileTest, IsMeasuredWithoutBeingUnpacked) {
    WriteGame();
    EXPECT_EQ(ReadText("Data/packed.txt"), "packed packed packed packed");
    win::testing::FailCall("ReadFile");
    EXPECT_EQ(qz::GetFileSizeByPath("Data/packed.txt"), 27);
    // Opening a packed file already reads its data, so the failure that the size query left unused
    // hits here.
    EXPECT_FALSE(qz::StreamOpen(u"Data/packed.txt")) << "this is the first read since";
}

TEST_F(FileTest, FallsBackToLooseFilesWhenTheArchiveIsDamaged) {
    WriteGame();
    const std::string archive = Read("Data.vorn");
    // One missing byte is enough for the whole archive to be refused, so a.txt, which has no loose
    // copy, is gone too.
    Write("Data.vorn", archive.substr(0, archive.size() - 1));
    EXPECT_EQ(ReadText("Data/Map/both.txt"), "loose");
    EXPECT_EQ(ReadText("Data/Map/a.txt"), "none");
    Write("Data.vorn", archive);
    EXPECT_EQ(ReadText("Data/Map/both.txt"), "archive") << "a repaired archive is found";
}

TEST_F(FileTest, ReadsARefusedArchiveOnlyOnce) {
    WriteGame();
    qz::SetArchiveKeyString("other");
    EXPECT_EQ(ReadText("Data/Map/both.txt"), "loose");
    // The refusal is remembered. This failure is still unused when the loose file is read below,
    // so the lookup in between did not read the archive again; only the change of key makes it try
    // once more.
    win::testing::FailCall("ReadFile");
    const auto loose = qz::StreamOpen(u"Data/Map/both.txt");
    char byte;
    EXPECT_EQ(loose->Read(&byte, 1, 1), 0u) << "this is the first read since";
    qz::SetArchiveKeyString("secret");
    EXPECT_EQ(ReadText("Data/Map/both.txt"), "archive");
}

TEST_F(FileTest, ComesFromTheOutermostArchive) {
    ArchiveWriter outer, inner;
    outer.Add("Sub/f", Text("outer"));
    inner.Add("f", Text("inner"));
    Write("Data.qza", outer.Write());
    Write("Data/Sub.qza", inner.Write());
    // Opens the inner archive first, to show that being open already does not put it ahead of the
    // outer one.
    EXPECT_EQ(qz::PreloadArchive("Data/Sub.qza"), 0);
    EXPECT_EQ(ReadText("Data/Sub/f"), "outer");
}

TEST_F(FileTest, OnlySoManyStreamsAreOpen) {
    WriteGame();
    win::testing::FailCall("VirtualAlloc", 1, 3);
    EXPECT_FALSE(qz::StreamOpen(u"Data.vorn"));
    EXPECT_NE(Read("Log.txt").find("ファイルの情報を格納するメモリの確保に失敗しました\r\n"), std::string::npos);

    // Fills all slots but one. The file from the archive takes the last one, so the next open
    // fails until it is closed.
    std::vector<std::unique_ptr<qz::DataStream>> streams(qz::mostOpenStreams - 1);
    for (auto& stream : streams) stream = qz::CountOpenStream(std::make_unique<qz::MemoryStream>(Bytes()));
    auto last = qz::StreamOpen(u"Data/Map/a.txt");
    ASSERT_TRUE(last && last->IsInArchive());
    EXPECT_FALSE(qz::StreamOpen(u"Data.vorn"));
    EXPECT_NE(Read("Log.txt").find("同時に開けるファイルの数が限界を超えました\r\n"), std::string::npos);
    last.reset();
    EXPECT_TRUE(qz::StreamOpen(u"Data.vorn"));
}

TEST_F(FileTest, ComesThroughAProgramsOwnTable) {
    WriteGame();
    static std::string current;
    const qz::StreamFunctionsAnsi table = {
        .Open = [](const std::string& path, qz::OpenFlags flags) -> std::unique_ptr<qz::DataStream> {
            static const Bytes data = Text("own");
            return path == "表.txt" && !flags.asynchronous ? std::make_unique<qz::MemoryStream>(data) : nullptr;
        },
        .ChangeDir = [](const std::string& path) { return (current = path).empty() ? -1 : 0; },
        .GetDir = [] { return current; },
        .Find = [](const std::string& pattern) { return std::vector<qz::FileInfo>{{.name = pattern, .size = 3}}; },
    };
    EXPECT_EQ(qz::SetStreamFunctionsAnsi(&table), 0);
    EXPECT_EQ(qz::StreamChangeDir(qz::GetCurrentDir() + u"\\Data"), 0);
    // Written while the directory is one that exists on disk; the next call moves to one that only
    // the table knows.
    qz::AddLogTextUtf16(u"here");
    EXPECT_TRUE(Read("Data/Log.txt").ends_with("here")) << "the log begins in the table's directory";

    qz::StreamChangeDir(u"C:\\表");
    qz::SetUseArchive(false);
    EXPECT_FALSE(qz::IsDefaultStreamFunctions());
    EXPECT_EQ(ReadText("表.txt"), "own");
    EXPECT_EQ(qz::OpenFileRead("表.txt", true), 0);
    EXPECT_EQ(FindNames("表*"), std::vector<std::string>{"表*"});
    EXPECT_EQ(qz::FindFileInfo("*").at(0).size, 3);
    EXPECT_EQ(qz::MakeFullPathAnsi("a/../ソ"), "C:\\表\\ソ");
    EXPECT_EQ(qz::MakeFullPathAnsi("a", "D:\\"), "D:\\a");

    qz::SetStreamFunctionsAnsi(nullptr);
    EXPECT_EQ(ReadText("Data/Map/both.txt"), "loose");
    qz::SetStreamFunctions(&qz::plainStreamFunctions);
    qz::SetUseArchive(true);
    EXPECT_EQ(ReadText("Data/Map/both.txt"), "archive") << "a copy of the default table counts as the default";
}

TEST_F(FileTest, FindsArchivesThatAppearLater) {
    WriteGame();
    std::filesystem::rename("Data.vorn", "Later.vorn");
    EXPECT_EQ(ReadText("Later/Map/a.txt"), "archive a");
    EXPECT_EQ(ReadText("Data/Map/a.txt"), "none");
    std::filesystem::copy("Later.vorn", "Data.vorn");
    EXPECT_EQ(ReadText("Data/Map/a.txt"), "archive a");

    // Also one around the current folder, as soon as the settings fit it.
    std::filesystem::create_directory("Later");
    std::filesystem::current_path("Later");
    // Later.vorn lies beside the current folder Later, so Map/a.txt stands for Later/Map/a.txt.
    // The archive was opened above with the right key; it has to be dropped here for the wrong key
    // to matter.
    qz::TerminateArchiveLayer();
    qz::SetArchiveKeyString("other");
    EXPECT_EQ(ReadText("Map/a.txt"), "none");
    qz::SetArchiveKeyString("secret");
    EXPECT_EQ(ReadText("Map/a.txt"), "archive a");
}

TEST_F(FileTest, ArchivesCanStayInMemory) {
    WriteGame();
    EXPECT_EQ(ReadText("Data/Map/a.txt"), "archive a");  // opens it from disk
    EXPECT_EQ(qz::PreloadArchive("none.vorn"), -1);
    // Each of the two calls counts as a use of its own, so it takes two releases to undo them.
    for (const bool inBackground : {true, false}) {
        EXPECT_EQ(qz::PreloadArchive("DATA.vorn", inBackground), 0);
        EXPECT_EQ(ReadText("Data/packed.txt"), "packed packed packed packed");
    }
    std::filesystem::remove("Data.vorn");
    EXPECT_EQ(ReadText("Data/Map/a.txt"), "archive a");
    // There are now three uses: two preloads and this handle. Two releases take the preloads away,
    // and the handle alone keeps the archive. After the close and a last release nothing is left,
    // as the file on disk is gone too.
    const int open = qz::OpenFileRead("Data/Map/a.txt");
    qz::ReleasePreloadedArchive("data.vorn");
    EXPECT_EQ(ReadText("Data/Map/a.txt"), "archive a") << "preloaded twice";
    qz::ReleasePreloadedArchive("data.vorn");
    EXPECT_EQ(ReadText("Data/Map/a.txt"), "archive a") << "one file is open";
    EXPECT_EQ(qz::CloseFileRead(open), 0);
    qz::ReleasePreloadedArchive("data.vorn");
    EXPECT_EQ(ReadText("Data/Map/a.txt"), "none");
}

TEST_F(FileTest, ComesFromAnImageInMemoryUnderAPath) {
    ArchiveWriter writer;
    writer.Add("a.txt", Text("from memory"));
    Bytes image = writer.Write();
    using enum qz::ArchiveImageUse;
    // Each round uses the same bytes, and they are written to disk afterwards, so decrypting in
    // place has to leave a usable image once it is released.
    for (const auto use : {LeaveEncrypted, DecryptInPlace, DecryptCopy}) {
        EXPECT_EQ(ReadText("Pack/a.txt"), "none");
        EXPECT_EQ(qz::OpenArchiveByPath(u"pack.qza", image, use), 0);
        EXPECT_EQ(ReadText("Pack/a.txt"), "from memory");
        qz::ReleasePreloadedArchive("pack.qza");
    }
    EXPECT_EQ(qz::OpenArchiveByPath(u"half.qza", std::span(image).first(30), LeaveEncrypted), -1);

    Write("Disk.qza", image);
    EXPECT_EQ(ReadText("Disk/a.txt"), "from memory");
    // The archive read from disk is open but idle, so the last image can take its place. Then
    // images hold all the slots, and Disk.qza cannot be opened until one is released.
    for (size_t i = 0; i < qz::mostOpenArchives; ++i) {
        const std::u16string name = qz::NarrowToWide(std::to_string(i).c_str());
        ASSERT_EQ(qz::OpenArchiveByPath(name, image, LeaveEncrypted), 0) << "the idle one makes room";
    }
    EXPECT_EQ(ReadText("Disk/a.txt"), "none") << "too many are in use";
    qz::ReleasePreloadedArchive("0");
    EXPECT_EQ(ReadText("Disk/a.txt"), "from memory");
}

TEST_F(FileTest, ListsItsOpenFilesInTheLogAndLeavesThemWhereTheyStand) {
    qz::SetLogOutputEnabled(true);
    Write("a.txt", Text("abcde"));
    const int file = qz::OpenFileRead("a.txt");
    char text[3] = {};
    // Two of five bytes are read, so the dump must show position 2; the next read giving "cd"
    // shows that the dump did not move it.
    qz::ReadFileHandle(text, 2, file);
    EXPECT_EQ(qz::DumpHandlesOfType(qz::HandleType::File), 0);
    EXPECT_EQ(qz::DumpHandlesOfType(qz::HandleType::Music), -1);
    EXPECT_TRUE(Read("Log.txt").ends_with(" Type:Normal    FileSize:5 CurrentPos:2\r\n"));
    qz::ReadFileHandle(text, 2, file);
    EXPECT_STREQ(text, "cd");
    qz::CloseFileRead(file);
}

TEST_F(FileTest, FindsInOnePlaceOnly) {
    WriteGame();
    // An archive that holds the folder answers alone: loose.txt is left out though it lies in the
    // folder on disk.
    EXPECT_EQ(FindNames("Data/Map/*.txt"), (std::vector<std::string>{"a.txt", "both.txt"}));
    // The pattern also finds the folder Data, which has no dot in its name, as Windows patterns
    // do.
    EXPECT_EQ(FindNames("data.*"), (std::vector<std::string>{"Data", "Data.vorn"}));
    qz::SetUseArchive(false);
    EXPECT_EQ(FindNames("Data/Map/*.txt"), (std::vector<std::string>{"both.txt", "loose.txt"}));
}

TEST_F(FileTest, FailedReadsAreNotData) {
    Write("a.txt", Text("0123456789"));
    const auto stream = qz::StreamOpen(u"a.txt");
    char buffer[16] = {};
    // Ten bytes hold two whole elements of four. The position then stays at 8 until smaller
    // elements are asked for, though reading in fours already reports the end.
    EXPECT_EQ(stream->Read(buffer, 4, 3), 2u);
    EXPECT_EQ(stream->Seek(0, qz::SeekOrigin{3}), -1);
    EXPECT_EQ(stream->Tell(), 8);
    EXPECT_EQ(stream->Read(buffer, 4, 3), 0u) << "a partial element stays";
    EXPECT_TRUE(stream->Eof());
    // A failed read gives 0 but leaves the position alone, so the same call again gets bytes 8 and
    // 9.
    win::testing::FailCall("ReadFile");
    EXPECT_EQ(stream->Read(buffer, 1, 2), 0u);
    EXPECT_EQ(stream->Read(buffer, 1, 2), 2u);
    EXPECT_EQ(buffer[0], '8');
    win::testing::FailCall("ReadFile");
    EXPECT_FALSE(qz::ReadWholeFile(u"a.txt"));
    EXPECT_EQ(qz::ReadWholeFile(u"a.txt"), Text("0123456789"));
}

TEST_F(FileTest, WritingReportsWhatWentWrong) {
    qz::WriteOnlyFile file(u"shot.png");
    EXPECT_EQ(file.Write("0123", 4), 0);
    EXPECT_EQ(file.Seek(1, qz::SeekOrigin::Start), 0);
    EXPECT_EQ(file.Write("x", 1), 0);
    EXPECT_EQ(file.Close(), 0);
    EXPECT_EQ(Read("shot.png"), "0x23");

    qz::WriteOnlyFile full(u"shot.png");
    win::testing::FailCall("WriteFile");
    size_t written = 9;
    EXPECT_EQ(full.Write("0", 1, &written), -1);
    EXPECT_EQ(written, 0u);
    // A later write can succeed, but the earlier failure is kept, so Close still returns -1.
    EXPECT_EQ(full.Write("12", 2, &written), 0);
    EXPECT_EQ(written, 2u);
    EXPECT_EQ(full.Close(), -1);
    EXPECT_FALSE(qz::WriteOnlyFile(u"none/shot.png").IsOpen());
}

TEST_F(FileTest, TemporaryFilesAreNewAndPrivate) {
    // Leads the temporary file into the test's own folder, where its name alone is enough to find
    // it.
    setenv("TMPDIR", folder.c_str(), 1);
    auto temporary = qz::CreateTempFile(u"dat");
    ASSERT_TRUE(temporary);
    EXPECT_EQ(temporary->file.Write("x", 1), 0);
    EXPECT_TRUE(temporary->path.ends_with(u".tmp.dat"));
    const std::filesystem::path path = folder / qz::WideToNarrow(qz::SplitDirAndFileName(temporary->path).fileName);
    // The file is still open here, so this also shows that Write does not hold the byte back.
    EXPECT_EQ(Read(path), "x");
    EXPECT_EQ(std::filesystem::status(path).permissions(),
              std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);
    EXPECT_TRUE(qz::CreateTempFile()->path.ends_with(u".tmp"));
}

TEST(Path, IsMadeAbsolute) {
    // Going up stops at the drive, a leading slash keeps the directory's drive, and a trailing
    // slash is dropped. A ".." is resolved only if another part follows it: "a/./b/../c.txt"
    // becomes a\c.txt, while "a/.." keeps its dots.
    const struct {
        const char16_t *path, *directory, *full;
    } cases[] = {
        {u"a/./b/../c.txt", u"C:\\game", u"C:\\game\\a\\c.txt"},
        {u"../x", u"C:\\game", u"C:\\x"},
        {u"../../../x", u"C:\\game", u"C:\\x"},
        {u"/x", u"D:\\y", u"D:\\x"},
        {u"C:/", u"D:\\y", u"C:"},
        {u"", u"D:\\", u"D:"},
        {u"a//b\\", u"D:\\", u"D:\\a\\b"},
        {u"a/..", u"D:\\y", u"D:\\y\\a\\.."},
        {u"\\\\server/share/a.txt", u"D:\\y", u"\\\\server\\share\\a.txt"},
    };
    for (const auto& c : cases) {
        const std::u16string directory = c.directory;
        EXPECT_EQ(qz::MakeFullPath(c.path, &directory), c.full) << testing::PrintToString(std::u16string(c.path));
    }
}

// The last dot starts the extension, so "a.tar.gz" gives "gz". Dots before the last slash of
// either kind belong to a folder and do not count.
TEST(Path, IsSplit) {
    const auto [directory, fileName] = qz::SplitDirAndFileName(u"dir/sub/a.tar.gz");
    EXPECT_EQ(directory, u"dir/sub");
    EXPECT_EQ(fileName, u"a.tar.gz");
    const auto [baseName, extension] = qz::SplitFileNameAndExt(u"dir.x\\a.tar.gz");
    EXPECT_EQ(baseName, u"a.tar");
    EXPECT_EQ(extension, u"gz");
    EXPECT_EQ(qz::SplitFileNameAndExt(u"dir.x/name").baseName, u"name");
}

}  // namespace
