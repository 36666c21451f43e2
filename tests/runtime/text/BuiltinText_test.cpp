#include "BuiltinText.h"

#include <gmock/gmock.h>

#include <regex>
#include <set>

namespace {

using testing::StrEq;

struct Row {
    std::string_view japanese, english;
    std::u16string_view key;
};
constexpr Row rows[] = {
#define TEXT(japanese, english) {japanese, english, u##japanese},
#include "BuiltinTexts.inc"
};

// What printf would take from the arguments, in order.
std::vector<std::string> Placeholders(std::string_view text) {
    static const std::regex placeholder("%[ 0-9.]*(I64d|[dis])");
    std::vector<std::string> found;
    for (std::cregex_iterator match(text.begin(), text.end(), placeholder), end; match != end; ++match) {
        found.push_back((*match)[1]);
    }
    return found;
}

TEST(BuiltinText, EveryTextIsThereInBothLanguagesWithTheSamePlaceholders) {
    std::set<std::u16string_view> keys;
    for (const Row& row : rows) {
        EXPECT_TRUE(keys.insert(row.key).second) << row.japanese;
        auto expected = Placeholders(row.japanese);
        if (row.english.ends_with("to %dth.")) expected.pop_back();  // doesn't name the renamed file
        EXPECT_EQ(Placeholders(row.english), expected) << row.japanese;
        uiLanguage = UiLanguage::Japanese;
        EXPECT_EQ(GetBuiltinText(row.key), row.japanese);
        EXPECT_EQ(GetBuiltinTextW(row.key), row.key);
        uiLanguage = UiLanguage::English;
        EXPECT_EQ(GetBuiltinText(row.key), row.english);
    }
    EXPECT_GE(keys.size(), 714u);
}

TEST(BuiltinText, FindsExactKeysOnly) {
    EXPECT_THAT(GetBuiltinText(u"■"), StrEq("@"));
    EXPECT_THAT(GetBuiltinText(u"■ "), StrEq("/"));
    EXPECT_THAT(GetBuiltinText(u"←"), StrEq("←"));
    EXPECT_THAT(GetBuiltinText(u"Meiryo"), StrEq("MS Gothic"));
    EXPECT_THAT(GetBuiltinText(u"エラー "), StrEq("<ERROR STRING>"));
    uiLanguage = static_cast<UiLanguage>(2);
    EXPECT_THAT(GetBuiltinText(u"エラー"), StrEq("<ERROR STRING>"));
    EXPECT_EQ(GetBuiltinTextW(u"エラー"), std::u16string(u"<ERROR STRING>"));
}

TEST(BuiltinText, FillsInPlaceholders) {
    EXPECT_EQ(FormatBuiltinText(u"マップファイル %s がありません", std::string("町.mps")),
              "Map file name 町.mps not present");
    EXPECT_EQ(FormatBuiltinText(u"FPS[描画%d=%I64d.%I64dms<%s>/内部%d]ﾏｳｽX%d Y%d/ｽﾌﾟﾗｲﾄ%d枚 [(%d.%dk)Ev処理]=%s", 60,
                                int64_t{5'000'000'000}, int64_t{7}, "ok", 1, 2, 3, 4, 5, 6, "end"),
              "FPS[Screen60=5000000000.7ms<ok>/Inner1]MouseX2 Y3/Sprite4 [(5.6k)Ev time]=end");
}

}  // namespace
