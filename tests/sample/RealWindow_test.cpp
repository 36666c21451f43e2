#include <gmock/gmock.h>
#include <sys/stat.h>

#include <fstream>

#include "Program.h"
#include "SampleTest.h"
#include "VirtualScreen.h"

namespace {

// The program as ./play starts it.
class RealProgram {
public:
    explicit RealProgram(const std::filesystem::path& game, const std::filesystem::path& file = PROGRAM) {
        setenv("XDG_RUNTIME_DIR", game.c_str(), true);   // so that it doesn't mind one that the user plays
        setenv("ASAN_OPTIONS", "detect_leaks=0", true);  // the desktop's libraries leak
        std::string name = game / "Tekto";
        char* words[] = {name.data(), nullptr};
        EXPECT_EQ(posix_spawn(&process_, file.c_str(), nullptr, nullptr, words, environ), 0);
    }
    ~RealProgram() { End(SIGKILL); }

    // As lists of processes show it.
    std::string Name() const {
        std::ifstream file("/proc/" + std::to_string(process_) + "/comm");
        return {std::istreambuf_iterator(file), {}};
    }

    // Gives what waitpid says.
    int End(int signal) {
        int status = -1;
        if (process_ > 0 && kill(process_, signal) == 0) waitpid(process_, &status, 0);
        process_ = 0;
        return status;
    }

private:
    pid_t process_ = 0;
};

bool Eventually(auto condition) {
    for (int tenth = 0; tenth < 600; ++tenth, usleep(100'000)) {
        if (condition()) return true;
    }
    return false;
}

// With a save at the book, one key leads from the title through the load, a message and a choice to the next save.
TEST_F(SampleTest, TheRealProgramGoesOnFromASaveOfThePackedGame) {
    const std::filesystem::path game = folder / oddName, save = game / "Save/SaveData01.sav";
    PackGame(game);
    StartGame(game);
    Pick(0);
    ReadOn();
    Pick(0);
    ReadOn();
    Visit("Book");
    Pick(0);
    ReadOn();
    EndProgram();
    const std::string firstSave = Read(save);
    ASSERT_FALSE(firstSave.empty());
    remove(game / "Game.ini");

    const VirtualScreen screen;
    ASSERT_TRUE(screen);
    RealProgram program(game);
    ASSERT_TRUE(Eventually([&] { return Read(game / "Game.ini").find("Start=0") != std::string::npos; }));
    ASSERT_EQ(std::system("timeout 60 xdotool search --sync --name 'The Harbour Light' windowfocus --sync"), 0);
    ASSERT_TRUE(Eventually([&] { return std::system("xdotool key z") == 0 && Read(save) != firstSave; }));
    EXPECT_THAT(Read(save), testing::HasSubstr("Robin"));
    EXPECT_FALSE(exists(game / "Game_ErrorLog.txt"));
    EXPECT_EQ(program.End(SIGTERM), 0);
}

TEST_F(SampleTest, TheRealProgramPlaysTheGameThatALinkLeadsTo) {
    const std::filesystem::path game = folder / oddName, desktop = folder / "Desktop";
    CopyGame(game);
    copy_file(PROGRAM, game / "Tekto");
    create_directory(desktop);
    create_symlink(game / "Tekto", desktop / "Tekto");
    const VirtualScreen screen;
    ASSERT_TRUE(screen);
    RealProgram program(desktop, desktop / "Tekto");
    EXPECT_TRUE(Eventually([&] { return Read(game / "Game.ini").find("Start=0") != std::string::npos; }));
    EXPECT_EQ(program.End(SIGTERM), 0);
}

// As many guides have it set, the variable ends in an empty element, which stands for the current folder. The loader
// would wait forever at a pipe that it takes for a library.
TEST_F(SampleTest, TheRealProgramRunsNoLibraryOfTheGame) {
    const std::filesystem::path game = folder / oddName;
    CopyGame(game);
    ASSERT_EQ(mkfifo((game / "libudev.so.1").c_str(), 0600), 0);
    const VirtualScreen screen;
    ASSERT_TRUE(screen);
    setenv("LD_LIBRARY_PATH", "/usr/local/lib:", true);
    RealProgram program(game);
    ASSERT_TRUE(Eventually([&] { return Read(game / "Game.ini").find("Start=0") != std::string::npos; }));
    EXPECT_EQ(program.Name(), "Tekto\n");
    EXPECT_EQ(program.End(SIGHUP), 0);
}

}  // namespace
