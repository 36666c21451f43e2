#include "launch.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "user.h"

namespace {

using namespace win;

TEST(Launch, OnlyAbsoluteFoldersAreSearched) {
    const std::pair<const char*, const char*> cases[] = {
        {"/usr/bin:/bin", "/usr/bin:/bin"},
        {":/usr/bin::/bin:", "/usr/bin:/bin"},
        {".:/a b:bin:./c:~/d", "/a b"},
        {"", nullptr},
        {":", nullptr},
        {".", nullptr},
    };
    unsetenv("LD_LIBRARY_PATH");
    for (const auto& [before, after] : cases) {
        setenv("PATH", before, true);
        SearchAbsoluteFoldersOnly(nullptr);
        EXPECT_STREQ(std::getenv("PATH"), after) << before;
    }
}

TEST(Launch, NoTextCommandsItsTerminal) {
    testing::internal::CaptureStderr();
    MessageBoxW(nullptr, u"\x1B]0;a\a\r\n\tb\u009B2J\x7F\r漢", u"c\u009Dd", MB_OK);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "c?d: ?]0;a?\n\tb?2J??漢\n");
}

}  // namespace
