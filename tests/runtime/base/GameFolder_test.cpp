/*
 * Checks the functions through which the game touches files: names must stay inside the game
 * folder, a write must replace a file completely or not at all, and a file set aside must not
 * cover an earlier one. The tests work on real files in a temporary folder and let single system
 * calls fail by name.
 */
#include "GameFolder.h"

#include <sys/mman.h>

#include "GameTest.h"
#include "testing.h"

namespace {

using namespace std::literals;
using GameFolderTest = GameTest;

TEST_F(GameFolderTest, NoNameLeadsOutOfIt) {
    Write("secret.txt", "secret"s);
    Write("game/Data/a..b/..c.txt", "fine"s);
    // The game folder moves one level down, so secret.txt really lies above it and a name that got
    // out would find it.
    gameFolders.game = "game/";
    const std::string absolute = (folder / "secret.txt").string();
    for (const std::string& name :
         {"../secret.txt"s, "..\\secret.txt"s, "Data/../../secret.txt"s, ".. /secret.txt"s, absolute, "Z:" + absolute,
          "\\\\host\\secret.txt"s, "a\0/b"s, ".."s, "\xC0\xAE\xC0\xAE/secret.txt"s, "..\xE0\x80\xAFsecret.txt"s}) {
        SCOPED_TRACE(name);
        EXPECT_FALSE(ReadGameFile(name));
        EXPECT_FALSE(ReadDataFile(name));
        // The two reads report the name, one error each.
        EXPECT_EQ(TakeErrors().size(), 2u);
        EXPECT_FALSE(GameFileExists(name));
        EXPECT_TRUE(ListGameFiles(name).empty());
        EXPECT_EQ(WriteGameFile(name, "changed"), WriteResult::OutsideGame);
        EXPECT_FALSE(AppendToGameFile(name, "changed"));
        EXPECT_FALSE(SetGameFileAside(name, ".taken"));
        EXPECT_FALSE(DeleteGameFile(name));
    }
    EXPECT_EQ(Read("secret.txt"), "secret");
    // Dots within a name are harmless, and case and the kind of slash don't matter.
    EXPECT_EQ(ReadDataFile("A..B\\..C.TXT"), (FileBytes{'f', 'i', 'n', 'e'}));
}

TEST_F(GameFolderTest, AFailedWriteLeavesTheOldFile) {
    ASSERT_EQ(WriteGameFile("Save/Deep/one.sav", "old"), WriteResult::Done);
    // These are the steps of a write. Each failure hits one call, and neither the old text nor the
    // list of files may change, so no .new file stays behind.
    for (const char* call : {"GetDiskFreeSpaceExW", "CreateFileW", "WriteFile", "FlushFileBuffers", "MoveFileExW"}) {
        win::testing::FailCall(call);
        EXPECT_EQ(WriteGameFile("save/deep/ONE.sav", "new"),
                  call == "GetDiskFreeSpaceExW"sv ? WriteResult::NoSpace : WriteResult::Failed)
            << call;
        EXPECT_EQ(Read("Save/Deep/one.sav"), "old") << call;
        EXPECT_EQ(ListGameFiles("Save/Deep/*"), std::vector{"one.sav"s}) << call;
    }
    Write("Save/Deep/one.sav.new", "left by a crash"s);
    EXPECT_EQ(WriteGameFile("save/deep/ONE.sav", "new"), WriteResult::Done);
    EXPECT_TRUE(AppendToGameFile("Save/Deep/one.sav", "er"));
    EXPECT_EQ(Read("Save/Deep/one.sav"), "newer");

    // What is too large to be read isn't written. Nobody looks at these bytes, so they take no memory.
    constexpr size_t tooLarge = largestGameFile + 1;
    void* bytes = mmap(nullptr, tooLarge, PROT_READ, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    ASSERT_EQ(WriteGameFile("Save/Deep/one.sav", {static_cast<const uint8_t*>(bytes), tooLarge}), WriteResult::Failed);
    EXPECT_EQ(Read("Save/Deep/one.sav"), "newer");
}

TEST_F(GameFolderTest, AFileThatIsSetAsideReplacesNoOther) {
    for (const char* text : {"first", "second", "third"}) {
        Write("one.sav", std::string_view(text));
        EXPECT_TRUE(SetGameFileAside("one.sav", ".broken"));
    }
    // The third round has moved one.sav away, so nothing is left to set aside. The earlier ones
    // became .broken, .broken2 and .broken3.
    EXPECT_FALSE(SetGameFileAside("one.sav", ".broken"));
    EXPECT_EQ(Read("one.sav.broken") + Read("one.sav.broken2") + Read("one.sav.broken3"), "firstsecondthird");
}

}  // namespace
