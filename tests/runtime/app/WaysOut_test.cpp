// A downloaded game may hold links, pipes and any names. Nothing outside of its folder changes, nor its own files.
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <sys/stat.h>

#include <ctime>
#include <map>

#include "ErrorReport.h"
#include "GameFolder.h"
#include "Game_Variables.h"
#include "Program.h"
#include "ProgramTest.h"
#include "ScriptFlow.h"
#include "ScriptPicture.h"
#include "ScriptVariable.h"

namespace {

using namespace script;
using namespace std::literals;
using testing::ElementsAre;
using testing::HasSubstr;
namespace fs = std::filesystem;

// A script that reads this behind a Save gets 1 if the file was written and 0 if not.
constexpr int32_t wasWritten = Sys(136);

// Beside the game folder lies a second one with files of the player's. The tests lead links and
// names there and compare its contents before and after.
class WaysOutTest : public ProgramTest {
protected:
    WaysOutTest() {
        Write(outside / ".bashrc", "mine"s);
        WritePicture(outside / "Shared.png", PaintPicture(2, 2, [](int, int) { return 0xFFFFFFFF; }));
        Write(outside / "damaged.sav", "VORNS and more than a header"s);
    }
    ~WaysOutTest() override { fs::remove_all(outside); }

    // Directory links aren't followed, so the walk stays below top. Whatever isn't a regular file
    // counts as empty, which also keeps a pipe from being opened, where reading would wait for a
    // writer.
    static std::map<fs::path, std::string> ContentsOf(const fs::path& top) {
        std::map<fs::path, std::string> contents;
        for (const auto& entry : fs::recursive_directory_iterator(top)) {
            contents[entry] = entry.is_regular_file() ? Read(entry) : "";
        }
        return contents;
    }

    // A screenshot is named after the second in which it is taken. For the next 120 seconds each
    // such name is already a hard link to the player's file, so writing into an existing file
    // would change that one.
    void LinkComingScreenshots() const {
        for (time_t second = time(nullptr), end = second + 120; second < end; ++second) {
            char name[64];
            strftime(name, sizeof name, "ScreenShot_%Y_%m%d_%H_%M_%S.png", localtime(&second));
            fs::create_hard_link(outside / ".bashrc", name);
        }
    }

    // It takes its name from the game folder and lies next to it, on the same file system, as hard
    // links require.
    const fs::path outside = folder.string() + "-outside";
};

TEST_F(WaysOutTest, AllAreClosed) {
    // C0 AE is a dot spelled in two bytes, which UTF-8 forbids. A lenient decoder would read the
    // name as one that starts with two dots and leads to the outer folder.
    const std::string overlongOutside = "\xC0\xAE\xC0\xAE/" + outside.filename().string();
    // Reading through a link is allowed, so Out/Shared.png brings no error, while saving through
    // one is refused unless it stays inside, as In does. A save that meets a link in place of its
    // file still succeeds, but the link's target has to stay as it was. The last script calls an
    // unknown event if the check finds the outer file, so silence means that it didn't.
    const struct {
        Script script;
        const char* box;  // null: none
        int written = 0;
    } cases[] = {
        {line::Save{0, "Out/.bashrc"}, "leads out of the game folder"},
        {line::Save{0, "Out/New/one"}, "leads out of the game folder"},
        {line::Save{0, "Temporary/one"}, "leads out of the game folder"},
        {line::Save{3}, "leads out of the game folder"},
        {line::Save{0, overlongOutside + "/one"}, "outside of the game folder"},
        {line::Save{0, "In/one"}, nullptr, 1},
        {line::Save{0, "link"}, nullptr, 1},
        {line::Save{0, "beside"}, nullptr, 1},
        {line::Save{0, "Data/BasicData/Game.dat"}, nullptr, 1},
        {line::Save{0, "Data/Hero.png"}, nullptr, 1},
        {line::Load{0, "Out/damaged"}, "Please delete file [Out/damaged.sav]"},
        {line::Load{0, "pipe"}, nullptr},
        {line::Screenshot{}, nullptr},
        {ShowImage(1, "Out/Shared.png"), nullptr},
        {ShowImage(1, "\xC0\xAE\xC0\xAE/" + overlongOutside + "/Shared.png"), "outside of the game folder"},
        {ShowImage(1, "Pipe.png"), "Cannot find Data/Pipe.png"},
        {{line::CheckSave{V(1), 0, overlongOutside + "/damaged"}, If(V(1), Is::Equal, 1, Call(77))}, nullptr},
    };
    // Each case becomes an event that runs while V(0) holds its number, counted from 1. Its last
    // line sets V(0) back to 0, so it runs once.
    for (int index = 0; const auto& way : cases) {
        const Script script = {way.script, Set(V(2), wasWritten), Set(V(0), 0)};
        game.commonEvents.push_back({"", CommonEventTrigger::Autorun, {{V(0), Comparison::Equal, ++index}}, script});
    }
    WriteGame();
    for (const char* name : {"Out", "Save", "Data/Out"}) fs::create_directory_symlink(outside, name);
    for (const char* name : {"link.sav", "beside.sav.new", "Game.ini", "Log.txt"}) {
        fs::create_symlink(outside / ".bashrc", name);
    }
    // Opening a pipe for reading blocks until somebody writes, so a program that tried would hang
    // here.
    for (const char* name : {"pipe.sav", "Data/Pipe.png"}) mkfifo(name, 0600);
    fs::create_directory_symlink(fs::temp_directory_path(), "Temporary");
    fs::create_directory_symlink("Data/Maps", "In");
    LinkComingScreenshots();
    // Taken when all links stand but before the start, so that what the start does to Game.ini and
    // Log.txt is checked too.
    const auto before = ContentsOf(outside), data = ContentsOf("Data");

    ASSERT_TRUE(Start({.testPlay = true}) && Frames(3));
    for (int index = 0; const auto& [script, box, written] : cases) {
        SCOPED_TRACE(index);
        WriteVariable(V(0), ++index);
        ASSERT_TRUE(Frames(4));
        if (box) {
            EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr(box)));
        }
        EXPECT_THAT(TakeErrors(), ElementsAre());
        if (script.lines[0].code == EventCommandCode::Save) {
            EXPECT_EQ(ReadVariable(V(2)), written);
        }
        EXPECT_EQ(ContentsOf(outside), before);
    }
    // Files that a save added, such as Data/Maps/one.sav, aren't in the earlier list and may
    // exist. Pipes are skipped, as reading them would block.
    for (const auto& [file, bytes] : data) {
        EXPECT_TRUE(!fs::is_regular_file(file) || Read(file) == bytes) << file;
    }
    EXPECT_TRUE(fs::exists("Data/Maps/one.sav"));

    // As in a folder that can't be written, where the start fails to delete the link.
    for (const auto link : {symlink, ::link}) {
        ASSERT_EQ(link((outside / ".bashrc").c_str(), "Game_ErrorLog.txt"), 0);
        EXPECT_FALSE(AppendToGameFile("Game_ErrorLog.txt", "a line of the game's"));
        // Neither kind of link can be made while the name is taken.
        fs::remove("Game_ErrorLog.txt");
    }
    EXPECT_FALSE(DeleteGameFile("Out/.bashrc"));
    EXPECT_EQ(ContentsOf(outside), before);
}

TEST_F(WaysOutTest, NoTextOfTheGameCommandsThePlayersTerminal) {
    AddOpening({line::DebugText{"\x1B]0;title\a"}, Set(V(0), 1)});
    WriteGame();
    testing::internal::CaptureStdout();
    testing::internal::CaptureStderr();
    EXPECT_TRUE(Start({.testPlay = true, .debugWindow = true}) && Frames(3));
    // Without a handler the message goes to stderr, where the escape byte must arrive as a
    // question mark.
    SetErrorHandler(nullptr);
    ShowErrorBox("Cannot find", "\x1B[2J.png");
    EXPECT_THAT(testing::internal::GetCapturedStdout(), HasSubstr("?]0;title?\n"));
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "Cannot find\n?[2J.png\n");
}

TEST_F(WaysOutTest, ALimitOnFileSizesIsAFailedSave) {
    AddOpening({Wait(3), line::Save{0}, Set(V(0), wasWritten), Add(V(0), 10)});
    WriteAndStart();
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    // Only the soft limit falls, since a lowered hard limit couldn't be raised again. A write
    // beyond it sends SIGXFSZ, which ends a process that doesn't handle or ignore it.
    const rlimit small = {100, usual.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    const bool goesOn = Frames(10);
    // The limit holds for the whole process, so it is lifted before anything is checked or
    // reported.
    setrlimit(RLIMIT_FSIZE, &usual);
    EXPECT_TRUE(goesOn);
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("could not be saved")));
    // The script went on and added 10 to a 0. After a written save it would be 11.
    EXPECT_EQ(ReadVariable(V(0)), 10);
    EXPECT_TRUE(fs::is_empty("Save"));
}

}  // namespace
