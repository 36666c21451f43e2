/*
 * Expands texts with escapes such as \v[1] and compares the whole result. The fixture fills
 * variables, strings, one event and small databases, and Expand reads them as event 4 of map 7 and
 * as common event 0. Escapes that name a value give its text, while those that control drawing
 * become the codes that MakeEscape builds. For faulty escapes both the result and the reported
 * error are checked, as expansion goes on after an error.
 */
#include "ControlCodes.h"

#include <gmock/gmock.h>

#include "CommonEventData.h"
#include "GameTest.h"
#include "Game_Database.h"
#include "Game_System.h"
#include "Game_Variables.h"
#include "RunState.h"

namespace {

using enum EscapeCode;
using testing::ElementsAre;
using testing::HasSubstr;

class ControlCodes : public GameTest {
protected:
    ControlCodes() {
        gameVariables.numbers[0] = {0, 2, -77};
        gameVariables.numbers[3] = {0, 31};
        gameVariables.strings = {"\\c[1]", "Ann"};
        gameVariables.eventSelves[{7, 4}][2] = 42;
        // Differs from map 7 of the event, so \self[2] gives 42 only if the map passed to Expand
        // is used.
        gameVariables.currentMap = 1;
        gameSystem.messages.prefix = "»";
        const DbType items{
            "Items", {{"Note", ""}, {"Price", 0}}, {{{"\\v[2]\\udb[0:1:0]", 50}, "\\s[1]'s"}, {{"\\v[1]", 9}}}};
        userDatabase.types = {items};
        changeableDatabase.types = {{"Party"}};
    }
    static std::string Expand(std::string_view source, const ExpandOptions& options = {}) {
        return ExpandControlCodes({.mapId = 7, .eventId = 4, .commonEventId = 0}, source, options);
    }
};

TEST_F(ControlCodes, AreReplacedByWhatTheyName) {
    // The two writes below go to values 4 and 5 of common event 0, the one that Expand names, so
    // it has to be made first.
    commonEvents.resize(1);
    WriteVariable(variableId::commonSelf + 4, 11);
    WriteStringVariable(variableId::commonSelf + 5, "own");
    const std::string backslash = MakeEscape(Backslash);
    const std::pair<std::string, std::string> cases[] = {
        {"\\v[2] \\v3[ +1x] \\s[1]", "-77 31 Ann"},
        {"\\v[\\v[1]]", "-77"},
        {"\\self[2] \\cself[4] \\cself[5]", "42 11 own"},
        {"\\sys[9]\\sysS[26]\\pic[5]", "120»<<NotFound>>"},
        {"\\udb[0]:1 \\cdb[0] \\sdb[12] \\udb[0:0:1]", "Items:1 Party Text colors 50"},
        // Only what comes from a database leads to a second pass, and nothing to a third.
        {"\\s[0]\\udb[0:0:1]", "\\c[1]50"},
        {"\\s[0]\\udb[0:0]", MakeEscape(Color, 1) + "Ann's"},
        {"\\udb[0:0:0]", "-77\\v[1]"},
        {"a\r\nb", "a\nb"},
        {"\\\\v[1]", backslash + "v[1]"},
        {"\\q\\vx[ <X> \\", backslash + "q\\vx[ <X> " + backslash},
        {"\\v[", "\\v["},
        {"\\<C>", MakeEscape(InstantOff) + "C>"},
        // Digits of escapes that look like a backslash or a bracket are neither.
        {MakeEscape(MoveX, 0) + "\\v[1\\mx[56]]", MakeEscape(MoveX, 0) + "2"},
        {"\\c[-3]\\space[-2000]\\m[9999]\\f[99999999999]",
         MakeEscape(Color, 0) + "\1\4\x12\x0E\x0E" + MakeEscape(LineHeight, 640) + MakeEscape(FontSize, 999)},
    };
    // Inner escapes come first: \v[\v[1]] becomes \v[2] and then -77. The note of item 0 is
    // expanded in the second pass, where it brings in the note of item 1, and that \v[1] stays as
    // it is because no third pass follows.
    for (const auto& [source, expanded] : cases) EXPECT_EQ(Expand(source), expanded) << source;
    // Only \v[1] is replaced here. Drawing escapes, the doubled backslash and the line ending are
    // kept for a later expansion.
    EXPECT_EQ(Expand("\\c[3]\\v[1]\\\\v[1]\r<C>\\pic[1]", {.valuesOnly = true}), "\\c[3]2\\\\v[1]\r<C>\\pic[1]");
}

TEST_F(ControlCodes, OfAMessageMayBeginWithAFaceNumber) {
    const ExpandOptions message{.atLine = true, .prefix = "\\s[1]: ", .suffix = "."};
    EXPECT_EQ(Expand("@12\r\nHello", message), "Ann: Hello.");
    EXPECT_EQ(Expand("@13", message), "Ann: .");
    EXPECT_EQ(Expand("@14\nHello"), "@14\nHello");
    // Still 12, because @13 has no line break after it and @14 was not expanded as part of a
    // message.
    EXPECT_EQ(gameSystem.messages.faceNumber, 12);
    EXPECT_EQ(Expand("@5 is my name\nHello", message), "Ann: Hello.");
    EXPECT_EQ(gameSystem.messages.faceNumber, 0);
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("The @ may be")));
}

TEST_F(ControlCodes, ThatAreFaultyAreReportedAndTheRestIsExpanded) {
    runState.testPlay = true;
    const struct {
        std::string source, expanded, error;
    } cases[] = {
        {"\\v[1] \\v[2", "2 -77[2", "of \\v[ is missing"},
        {"\\udb[0:1", "\\udb[0:1", "of \\?db is missing"},
        {"\\udb[2147483647:0:0]", "<<ERROR>>", "2147483647"},
        {"\\udb[0:0:100]", "<<ERROR>>", "100"},
        {"\\c[12345]", MakeEscape(Color, 9999), "> 12345"},
        {"\\font[6]", "\1\4\x11\x14\1", "outside of 0 to 3"},
        {"\\-[101]", MakeEscape(Narrowing, 100), "outside of -100 to 100\n101"},
    };
    for (const auto& [source, expanded, error] : cases) {
        EXPECT_EQ(Expand(source), expanded) << source;
        EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr(error))) << source;
    }

    EXPECT_EQ(ExpandControlCodes({}, "\\self[1]"), "0");
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("1100001")));

    std::vector<std::string> names = {"\\v3[", "\\s[", "\\self[", "\\cself[", "\\sys[", "\\sysS[", "\\pic["};
    // Takes the other names from the enum, so a new escape with a number is tested without being
    // listed.
    for (int code = 0; code < escapeCodeCount; ++code) {
        if (TakesNumber(EscapeCode(code))) names.emplace_back(SourceOfEscape(EscapeCode(code)));
    }
    commonEvents.resize(1);
    for (const std::string& name : names) {
        Expand(name + "1");
        EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("is missing"))) << name;
    }
}

TEST_F(ControlCodes, CannotFillTheMemory) {
    gameVariables.strings[0].assign(longestString, 'x');
    std::string source;
    for (int i = 0; i < 50; ++i) source += "\\s[0]";
    // Fifty copies are asked for, but the text stops growing at four times the longest string.
    EXPECT_EQ(Expand(source).size(), 4 * longestString);
}

// Were the rest of the text searched anew for each of them, this would take many minutes.
TEST_F(ControlCodes, WithoutTheirBracketTakeLinearTime) {
    constexpr size_t count = 200'000;
    std::string source = "\\v[1]";
    for (size_t i = 0; i < count; ++i) source += "\\c[";
    const std::string expanded = Expand(source);
    EXPECT_TRUE(expanded.starts_with("2" + MakeEscape(Color, 0) + "["));
    // One character for the value of \v[1], then a colour code and the leftover bracket for each
    // unclosed escape.
    EXPECT_EQ(expanded.size(), 1 + count * (MakeEscape(Color, 0).size() + 1));
    EXPECT_THAT(TakeErrors(), testing::Each(HasSubstr("is missing")));
}

}  // namespace
