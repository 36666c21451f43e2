#include "launch.h"

#include <gtest/gtest.h>

#include <cstdlib>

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

}  // namespace
