/*
 * Checks the Win32 file calls against a real temporary folder of the host. The fixture makes the
 * folder "Sub" there, and the tests then use paths relative to it, often in another case than the
 * one on disk. Open and Find wrap the calls that the tests repeat, while the std::filesystem calls
 * look at the same files from the host's side.
 */
#include "files.h"

#include "TemporaryFolder.h"
#include "paths.h"
#include "testing.h"

namespace {

class Files : public TemporaryFolder {
protected:
    // The relative name works because the base class is constructed first and the temporary folder
    // is current by then.
    Files() { std::filesystem::create_directory("Sub"); }

    win::HANDLE Open(const char16_t* path, win::DWORD access, win::DWORD disposition) {
        return win::CreateFileW(path, access, 0, nullptr, disposition, win::FILE_ATTRIBUTE_NORMAL, nullptr);
    }
    std::vector<std::u16string> Find(const char16_t* pattern) {
        win::WIN32_FIND_DATAW data;
        const win::HANDLE find = win::FindFirstFileW(pattern, &data);
        if (find == win::INVALID_HANDLE_VALUE) return {};
        std::vector<std::u16string> names;
        // FindFirstFileW has filled in the first match already, so the name is taken before asking
        // for the next.
        do {
            names.emplace_back(data.cFileName);
        } while (win::FindNextFileW(find, &data));
        win::FindClose(find);
        return names;
    }
};

TEST_F(Files, AreWrittenAndReadBack) {
    win::DWORD moved = 0;
    const win::HANDLE written = Open(u"Save.dat", win::GENERIC_WRITE, win::CREATE_ALWAYS);
    ASSERT_NE(written, win::INVALID_HANDLE_VALUE);
    EXPECT_TRUE(win::WriteFile(written, "0123456789", 10, &moved, nullptr));
    // Nine back from the end of 10 bytes is offset 1, so the x replaces the "1" and the size stays
    // 10.
    EXPECT_TRUE(win::SetFilePointerEx(written, -9, nullptr, win::FILE_END));
    EXPECT_TRUE(win::WriteFile(written, "x", 1, &moved, nullptr));
    win::CloseHandle(written);

    EXPECT_EQ(Open(u"SAVE.DAT", win::GENERIC_WRITE, win::CREATE_NEW), win::INVALID_HANDLE_VALUE) << "it exists";
    const win::HANDLE file = Open(u"save.DAT", win::GENERIC_READ, win::OPEN_EXISTING);
    int64_t size = 0;
    EXPECT_TRUE(win::GetFileSizeEx(file, &size));
    EXPECT_EQ(size, 10);
    char buffer[11] = {};
    EXPECT_TRUE(win::SetFilePointerEx(file, 1, nullptr, win::FILE_BEGIN));
    // From offset 1 only 9 of the 10 bytes asked for are left. A short read succeeds and tells the
    // count, and the zeroed eleventh byte keeps the buffer a string.
    EXPECT_TRUE(win::ReadFile(file, buffer, 10, &moved, nullptr));
    EXPECT_EQ(moved, 9u);
    EXPECT_STREQ(buffer, "x23456789");
    win::testing::FailCall("ReadFile");
    EXPECT_FALSE(win::ReadFile(file, buffer, 10, &moved, nullptr));
    win::CloseHandle(file);

    EXPECT_TRUE(win::DeleteFileW(u"sAVE.dat"));
    EXPECT_EQ(Open(u"Save.dat", win::GENERIC_READ, win::OPEN_EXISTING), win::INVALID_HANDLE_VALUE);
    EXPECT_EQ(Open(u"Sub", win::GENERIC_READ, win::OPEN_EXISTING), win::INVALID_HANDLE_VALUE) << "a folder";
}

TEST_F(Files, AreFoundInOrder) {
    for (const char* name : {"icon2.PNG", "Icon10.png", "icon1000.png", "a.b.png", "Readme", "b.txt"}) {
        Write(name, std::string_view("123"));
    }
    using Names = std::vector<std::u16string>;
    // The order ignores case and goes by characters, not by numbers: icon1000 comes before icon2.
    EXPECT_EQ(Find(u"*.png"), (Names{u"a.b.png", u"Icon10.png", u"icon1000.png", u"icon2.PNG"}));
    // Before the dot a question mark may also stand for nothing, so icon2 matches with two to
    // spare, but icon1000 has one digit too many.
    EXPECT_EQ(Find(u"icon???.png"), (Names{u"Icon10.png", u"icon2.PNG"}));
    // Also matches names without a dot: six files, Sub, and the entries "." and "..".
    EXPECT_EQ(Find(u"*.*").size(), 9u);
    // A pattern that ends in a dot finds names without an extension.
    EXPECT_EQ(Find(u"*.").back(), u"Sub");
    EXPECT_EQ(Find(u"*e*"), (Names{u"Readme"}));
    EXPECT_EQ(Find(u"SUB\\*"), (Names{u".", u".."}));
    EXPECT_EQ(Find(u"*.jpg"), Names{});

    win::WIN32_FIND_DATAW data;
    win::FindClose(win::FindFirstFileW(u"B.*", &data));
    EXPECT_EQ(data.nFileSizeLow, 3u);
    EXPECT_EQ(data.dwFileAttributes & win::FILE_ATTRIBUTE_DIRECTORY, 0u);
    win::FindClose(win::FindFirstFileW(u"sub", &data));
    EXPECT_NE(data.dwFileAttributes & win::FILE_ATTRIBUTE_DIRECTORY, 0u);
}

TEST_F(Files, TellTheCurrentFolder) {
    char16_t path[300];
    const std::u16string expected = win::WindowsPath(folder.string());
    EXPECT_EQ(win::GetCurrentDirectoryW(300, path), expected.size());
    EXPECT_EQ(path, expected);
    // When the buffer is too small, the result is the size needed with the terminating zero. On
    // success it is the length without it.
    EXPECT_EQ(win::GetCurrentDirectoryW(3, path), expected.size() + 1);
    EXPECT_TRUE(win::SetCurrentDirectoryW(u"sub"));
    EXPECT_FALSE(win::SetCurrentDirectoryW(u"none"));
}

TEST_F(Files, TellOnlyAKnownRoom) {
    uint64_t available = 0;
    EXPECT_TRUE(win::GetDiskFreeSpaceExW(u".", &available, nullptr, nullptr));
    EXPECT_GT(available, 0u);
    EXPECT_FALSE(win::GetDiskFreeSpaceExW(u"Z:\\proc", &available, nullptr, nullptr)) << "it has no disk";
}

TEST_F(Files, DeleteNothingButFiles) {
    // A pipe is neither a regular file nor a folder, and it must survive the attempt.
    ASSERT_EQ(mkfifo((folder / "pipe").c_str(), 0600), 0);
    EXPECT_FALSE(win::DeleteFileW(u"pipe"));
    EXPECT_TRUE(std::filesystem::exists(folder / "pipe"));
}

TEST_F(Files, MakeTemporaryNames) {
    char16_t path[260];
    ASSERT_NE(win::GetTempFileNameW(win::WindowsPath(folder.string()).c_str(), u"tmp", 0, path), 0u);
    const std::u16string_view name = path;
    EXPECT_TRUE(name.ends_with(u".tmp"));
    // The call doesn't just choose a name but creates the empty file, which reserves it.
    EXPECT_EQ(std::filesystem::file_size(win::HostPath(path)), 0u);

    // A folder that doesn't exist is passed over in favour of /tmp, which is seen through drive Z.
    setenv("TMPDIR", "/none", true);
    win::GetTempPathW(260, path);
    EXPECT_EQ(path, std::u16string(u"Z:\\tmp\\"));
    unsetenv("TMPDIR");
}

}  // namespace
