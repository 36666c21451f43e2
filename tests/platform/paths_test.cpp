#include "paths.h"

#include <fcntl.h>
#include <sys/resource.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>

#include "TemporaryFolder.h"
#include "unicode.h"

namespace {

TEST(Unicode, ReplacesWhatIsNotWellFormed) {
    const struct {
        std::string_view utf8;
        std::u16string_view utf16;
        std::string_view back;
    } cases[] = {
        {"aä日😀", u"aä日😀", "aä日😀"},
        {"\x82\xA0.png", u"\xFFFD\xFFFD.png", "\uFFFD\uFFFD.png"},  // a name in another encoding
        {"\xE3\x81", u"\xFFFD", "\uFFFD"},                          // cut off
        {"\xC0\xAF\xED\xA0\x80", u"\xFFFD\xFFFD\xFFFD\xFFFD\xFFFD", "\uFFFD\uFFFD\uFFFD\uFFFD\uFFFD"},  // disguised
    };
    for (const auto& c : cases) {
        EXPECT_EQ(win::Utf8ToUtf16(c.utf8), c.utf16) << c.utf8;
        EXPECT_EQ(win::Utf16ToUtf8(c.utf16), c.back) << c.utf8;
    }
    EXPECT_EQ(win::Utf16ToUtf8(std::u16string{0xD83D, u'a', 0xDE00}), "\uFFFDa\uFFFD");
}

class Paths : public TemporaryFolder {
protected:
    Paths() {
        for (const char* file : {"Game/Map.png", "Game/Données/Éa.TXT", "Game/Dot", "Game/Dot."})
            Write(file, std::string_view("x"));
    }
    static void Age(const char* path) {
        const auto longAgo = std::chrono::system_clock::from_time_t(1'500'000'000);
        std::filesystem::last_write_time(path, std::chrono::file_clock::from_sys(longAgo));
    }
};

TEST_F(Paths, LeadToFilesWhateverTheirLetterCase) {
    const std::u16string there = win::WindowsPath(folder.string());
    const struct {
        std::u16string path;
        std::filesystem::path file;
    } cases[] = {
        {there + u"\\Game\\Map.png", folder / "Game/Map.png"},
        {there + u"\\GAME/mAP.PNG", folder / "Game/Map.png"},
        {there + u"\\game\\DONNÉES\\éA.txt", folder / "Game/Données/Éa.TXT"},
        {there + u"\\Game. \\map.png .", folder / "Game/Map.png"},  // as Windows drops them
        {there + u"\\GAME\\DOT.", folder / "Game/Dot."},
        {there + u"\\game\\New.png", folder / "Game/New.png"},  // where it would be made
        {there + u"\\none\\..\\game", folder / "Game"},
        {u"z:", "/"},
        {u"Z:relative", "relative"},
        {win::Utf8ToUtf16(folder.string()) + u"/game", folder / "Game"},
    };
    for (const auto& c : cases) EXPECT_EQ(win::HostPath(c.path), c.file) << win::Utf16ToUtf8(c.path);
}

TEST_F(Paths, SeeFilesThatComeAndGo) {
    const std::u16string path = win::WindowsPath((folder / "Game/LATER.PNG").string());
    const auto canOpen = [&] {
        const int descriptor = win::OpenExistingFile(path, O_RDONLY);
        return descriptor >= 0 && close(descriptor) == 0;
    };
    for (const bool rested : {false, true}) {  // what a folder holds is remembered once it has rested
        if (rested) Age("Game");
        for (int i = 0; i < 2; ++i) {
            EXPECT_EQ(win::HostPath(path), folder / "Game/LATER.PNG");
            EXPECT_FALSE(canOpen());
        }
        Write("Game/later.png", std::string_view("x"));
        EXPECT_EQ(win::HostPath(path), folder / "Game/later.png");
        EXPECT_TRUE(canOpen());
        std::filesystem::remove("Game/later.png");
        EXPECT_EQ(win::HostPath(path), folder / "Game/LATER.PNG");
        EXPECT_FALSE(canOpen());
    }
}

TEST_F(Paths, AreFoundAgainOnceTheFolderCanBeRead) {
    Age("Game");
    rlimit files;
    getrlimit(RLIMIT_NOFILE, &files);
    const rlimit none = {.rlim_cur = 0, .rlim_max = files.rlim_max};
    setrlimit(RLIMIT_NOFILE, &none);
    EXPECT_EQ(win::HostPath(u"Game/MAP.png"), "Game/MAP.png");
    setrlimit(RLIMIT_NOFILE, &files);
    EXPECT_EQ(win::HostPath(u"Game/MAP.png"), "Game/Map.png");
}

// Folders that came out of one archive often have the same times.
TEST_F(Paths, AreThoseOfTheCurrentFolder) {
    for (const char* name : {"One", "Two"}) {
        Write(std::string(name) + "/" + name + ".txt", std::string_view("x"));
        Age(name);
    }
    std::filesystem::current_path("One");
    EXPECT_EQ(win::HostPath(u"ONE.txt"), "One.txt");
    std::filesystem::current_path("../Two");
    EXPECT_EQ(win::HostPath(u"TWO.txt"), "Two.txt");
}

}  // namespace
