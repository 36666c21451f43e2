/*
 * Passes text through the clipboard and back, also while opening it fails.
 */
#include <gtest/gtest.h>

#include "QzSystem.h"
#include "testing.h"

namespace {

using namespace qz;

TEST(Clipboard, GivesBackWhatItWasGiven) {
    EXPECT_EQ(SetClipboardText(u"宿屋 42G"), 0);
    EXPECT_EQ(GetClipboardText(), u"宿屋 42G");
}

TEST(Clipboard, SaysWhenItIsTaken) {
    ASSERT_EQ(SetClipboardText(u"old"), 0);
    // The write and the first read are refused; the second read finds the old text.
    win::testing::FailCall("OpenClipboard", 1, 2);
    EXPECT_EQ(SetClipboardText(u"new"), -1);
    EXPECT_EQ(GetClipboardText(), std::nullopt);
    EXPECT_EQ(GetClipboardText(), u"old");
}

}  // namespace
