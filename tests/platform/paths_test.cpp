#include "paths.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "unicode.h"

namespace {

namespace fs = std::filesystem;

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

class Paths : public testing::Test {
protected:
    void SetUp() override {
        fs::create_directories(root / "Game/Données");
        for (const char* file : {"Game/Map.png", "Game/Données/Éa.TXT"}) std::ofstream(root / file) << file;
    }
    void TearDown() override { fs::remove_all(root); }

    const fs::path root = fs::path(testing::TempDir()) / ("paths" + std::to_string(getpid()));
};

TEST_F(Paths, LeadToFilesWhateverTheirLetterCase) {
    const std::u16string there = win::WindowsPath(root.string());
    const struct {
        std::u16string path;
        fs::path file;
    } cases[] = {
        {there + u"\\Game\\Map.png", root / "Game/Map.png"},
        {there + u"\\GAME/mAP.PNG", root / "Game/Map.png"},
        {there + u"\\game\\DONNÉES\\éA.txt", root / "Game/Données/Éa.TXT"},
        {there + u"\\game\\New.png", root / "Game/New.png"},  // where it would be made
        {there + u"\\none\\..\\game", root / "Game"},
        {u"z:", "/"},
        {u"Z:relative", "relative"},
        {win::Utf8ToUtf16(root.string()) + u"/game", root / "Game"},
    };
    for (const auto& c : cases) EXPECT_EQ(win::HostPath(c.path), c.file) << win::Utf16ToUtf8(c.path);
}

TEST_F(Paths, SeeFilesThatAppearLater) {
    const std::u16string path = win::WindowsPath((root / "Game/LATER.PNG").string());
    EXPECT_EQ(win::HostPath(path), root / "Game/LATER.PNG");
    std::ofstream(root / "Game/later.png") << "x";
    EXPECT_EQ(win::HostPath(path), root / "Game/later.png");
    fs::remove(root / "Game/later.png");
    EXPECT_EQ(win::HostPath(path), root / "Game/LATER.PNG");
}

}  // namespace
