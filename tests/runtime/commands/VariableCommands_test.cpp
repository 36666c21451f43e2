// Numbers, strings and databases.

#include <set>

#include "Game_Database.h"
#include "ScriptTest.h"

using namespace script;

namespace {

using VariableCommands = ScriptTest;

// Results beyond 32 bits stop at the nearest limit instead of wrapping. Division rounds towards
// zero, the remainder takes the sign of the left side, and dividing by zero gives 0.
TEST_F(VariableCommands, Calculate) {
    using enum Operation;
    constexpr int32_t most = INT32_MAX, least = INT32_MIN;
    // Angles are in tenths of a degree: 300 is 30 degrees, whose sine times 1000 is 500. The right
    // side scales a sine, cosine or root, and an unknown operation returns the left side.
    const struct {
        int32_t left;
        Operation operation;
        int32_t right, result;
    } cases[] = {
        {most, Add, 1, most},
        {least, Subtract, 1, least},
        {least, Multiply, least, most},
        {-7, Divide, 2, -3},
        {least, Divide, -1, most},
        {5, Divide, 0, 0},
        {-7, Remainder, 2, -1},
        {least, Remainder, -1, 0},
        {5, Remainder, 0, 0},
        {6, And, 3, 2},
        {6, Or, 3, 7},
        {6, Xor, 3, 5},
        {6, Smaller, -3, -3},
        {6, Larger, -3, 6},
        {-4, Distance, 0, 4},
        {least, Distance, most, most},
        {0, Angle, -5, 2700},
        {-3, Angle, 3, 1350},
        {300, Sine, 1000, 500},
        {1800, Cosine, least, most},
        {2, SquareRoot, 1000, 1414},
        {-2, SquareRoot, 1, 0},
        {most, RandomBetween, most, most},
        {9, static_cast<Operation>(-1), 1, 9},
    };
    for (const auto& [left, operation, right, result] : cases) {
        // SetNumber stores its number as it stands, so the extreme values cannot be taken for
        // references to variables.
        Play({line::SetNumber{V(0), left}, line::SetNumber{V(1), right}, Calculate(V(2), V(0), operation, V(1))});
        EXPECT_EQ(ReadVariable(V(2)), result) << left << " " << static_cast<int>(operation) << " " << right;
    }
    std::set<int> drawn;
    for (int draw = 0; draw < 100; ++draw) {
        // The bounds are given in reverse and both belong to the range. With three possible
        // values, a hundred draws practically cannot miss one.
        Play(Calculate(V(0), 1, RandomBetween, -1));
        drawn.insert(ReadVariable(V(0)));
    }
    EXPECT_THAT(drawn, testing::ElementsAre(-1, 0, 1));
}

TEST_F(VariableCommands, ARunOfSumsWorksOnEveryKindOfVariable) {
    for (const int32_t first : {V(0), V(0, 3), CSelf(2), Self(0)}) {
        const int32_t round = first, sum = first + 1;
        // Odd rounds are skipped by Continue, so the sum is 4 + 16 + 36 + 64 + 100 = 220. The
        // variables are not set beforehand; the script relies on their starting at 0.
        const Script squares =
            Loop({Add(round, 1), If(round, Is::Greater, 10, Break(), If(round, Is::HasBits, 1, Continue())),
                  Calculate(first + 2, round, Operation::Multiply, round), Add(sum, first + 2)});
        Play(Call(AddCommonEvent({squares, Return(sum)}), {}, {}, V(9)), {.eventId = 0});
        EXPECT_EQ(ReadVariable(V(9)), 220) << first;
    }
    Play({Set(CSelf(4), 1), Set(CSelf(5), 1)}, {.commonEventId = 0});
    // CSelf(4) takes a number, CSelf(5) does not, and exactly one error names it.
    EXPECT_THAT(TakeErrors(), testing::ElementsAre(testing::HasSubstr("1600005")));
}

TEST_F(VariableCommands, RowsOfVariablesServeAsArrays) {
    // The first copy adds the index in V(0) to its target, so 5 goes to V(12). V(1) then holds the
    // reference V(12) itself, through which the second copy reads that 5 into S(1 + 2). The fill
    // repeats it in S(4) and S(5) but not in S(6).
    Play({line::FillVariables{V(10), 3, 8}, Set(V(0), 2), line::CopyVariable{V(10), V(0), 5, 0},
          line::SetNumber{V(1), V(12)}, line::CopyVariable{S(1), V(0), 0, V(1)}, line::FillVariables{S(4), 2, S(3)},
          Note("\\v[9]\\v[10]\\v[11]\\v[12]\\v[13] \\s[3]\\s[5]\\s[6]")});
    EXPECT_EQ(Notes(), "08850 55");

    Play(line::FillVariables{V(998), INT32_MAX, 1});
    // Running past the last variable must end the fill after a few errors, not report one for each
    // of two billion steps.
    EXPECT_THAT(TakeErrors().size(), testing::AllOf(testing::Gt(0u), testing::Lt(10u)));
}

TEST_F(VariableCommands, StringsAreCutByCharacters) {
    // The measured number is copied to S(2), so that all cases can be compared through the same
    // string.
    const auto measure = [](int question, std::string search = {}) {
        return Script{line::MeasureString{V(0), question, "\\s[1]", search}, SetText(S(2), "\\v[0]")};
    };
    // A negative start counts from the end, a length of -1 reaches to the end, and a start far
    // below zero means the first character. Codes such as \c[1] count for nothing, while an
    // escaped backslash counts as one character. TakeLine removes the line from its source, and a
    // replacement is not searched again.
    const std::pair<Script, const char*> cases[] = {
        {line::Substring{S(2), 3, 2, "\\s[1]"}, "あい"},
        {line::Substring{S(2), -2, -1, "\\s[1]"}, "あé"},
        {line::Substring{S(2), INT32_MIN, 1, "\\s[1]"}, "-"},
        {line::Substring{S(2), 1, 2, "\\c[1]a\\\\\\f[20]bc"}, "\\b"},
        {{SetText(S(1), "\\f[35]1"), line::StringOperation{S(1), 2, "1", "2"}, line::Substring{S(2), 0, -1, "\\s[1]"},
          IfSame("\\s[1]", "\\f[35]2", Append(S(2), "!"))},
         "2!"},
        {{line::Substring{S(2), 0, -1, "\\\\a\\\\"}, Append(S(2), "\\\\"), line::StringOperation{S(2), 2, "\\\\", "/"}},
         "/a//"},
        {line::Substring{S(2), 999'999, 999'999, "\\s[1]"}, ""},
        {{line::TakeLine{S(2), S(1)}, Append(S(2), "|\\s[1]")}, "-12あい|あé"},
        {{Repeat(2, line::TakeLine{S(2), S(1)}), Append(S(2), "|\\s[1]")}, "あé|"},
        {{line::StringOperation{S(1), 2, "あ", "ああ"}, SetText(S(2), "\\s[1]")}, "-12ああい\nああé"},
        {measure(0), "8"},
        {measure(1), "2"},
        {measure(2), "-12"},
        {measure(3, "い"), "4"},
        {measure(3, "x"), "-1"},
    };
    for (const auto& [script, expected] : cases) {
        Play({SetText(S(1), "-12あい\nあé"), script});
        EXPECT_EQ(ReadStringVariable(S(2)), expected);
    }
}

TEST_F(VariableCommands, AStringCannotGrowWithoutEnd) {
    Play({SetText(S(1), "あ"), Repeat(22, Append(S(1), "\\s[1]")), line::StringOperation{S(1), 2, "あ", "\\s[1]"}});
    // The character takes three bytes, so the limit is rounded down to a multiple of three;
    // cutting at the limit itself could split the last character.
    EXPECT_EQ(ReadStringVariable(S(1)).size(), longestString / 3 * 3);
}

class DatabaseCommands : public ScriptTest {
protected:
    DatabaseCommands() {
        changeableDatabase.types = {{"none"}, {"heroes", {{"name", "nobody"}, {"life", 10}}}};
        // A row is named by its first text cell, which is how the tests can ask for and find
        // "Ann".
        changeableDatabase.types[1].nameMode = DataNameMode::FirstString;
    }
    static Script Ask(int question, int index = 0) {
        return {line::AskDatabase{S(1), 1, question, 1, index}, Note("\\s[1] ")};
    }
    static Script Find(int what, std::string name) {
        return {line::FindInDatabase{V(0), 1, what, 1, name}, Note("\\v[0] ")};
    }
    // Shows the row count and the life of rows 0 to 2. A row that does not exist shows the default
    // of 10.
    static Script Lives() { return {Ask(1), Note("\\cdb[1:0:1],\\cdb[1:1:1],\\cdb[1:2:1]|")}; }
};

TEST_F(DatabaseCommands, ReadWriteAndFindCells) {
    // Writing row 2 of an empty type creates rows 0 to 2, whereas reading row 99 yields the
    // default and creates nothing: the count asked for below is still 3.
    Play({line::WriteDatabaseText{1, 2, 0, "Ann"}, Set(V(1), 33), line::WriteDatabase{1, 2, 1, V(1)},
          line::WriteDatabase{1, 1, 0, 5}, line::ReadDatabase{V(2), 1, 1, 2, 1}, line::ReadDatabase{S(2), 1, 1, 1, 0},
          line::ReadDatabase{S(3), 1, 1, 99, 1}, Note("\\v[2] \\s[2] \\s[3]")});
    EXPECT_EQ(Notes(), "33 5 10");
    Play({Ask(0), Ask(1), Ask(2), Ask(3), Ask(4, 2), Ask(5, 1)});
    EXPECT_EQ(Notes(), "2 3 2 heroes Ann life ");
    Play({Find(0, "heroes"), Find(1, "Ann"), Find(2, "life"), Find(1, "Bob")});
    EXPECT_EQ(Notes(), "1 2 1 -1 ");
}

TEST_F(DatabaseCommands, FindANameWithCodesAsItWasTypedUnlessAnotherEqualsTheExpandedOne) {
    for (const std::string name : {"\\s[1]", "\\c[2]Ann", "Bob"})
        changeableDatabase.types[1].rows.push_back({{name, 0}, ""});
    // \s[1] first finds row 0, which has that very text as its name. Once S(1) is "Bob", the
    // expanded name matches row 2, and that match wins. Plain "Ann" finds nothing, because the
    // code belongs to the stored name.
    Play({Find(1, "\\c[2]Ann"), Find(1, "\\s[1]"), SetText(S(1), "Bob"), Find(1, "\\s[1]"), Find(1, "Ann")});
    EXPECT_EQ(Notes(), "1 0 2 -1 ");
}

TEST_F(DatabaseCommands, ChangeRows) {
    const auto change = [](int operation, int data) {
        return Script{line::ChangeDatabaseRows{operation, 1, data}, Lives()};
    };
    // Operation 1 inserts a row, 2 deletes one, 0 resets one to its defaults and 3 sets the row
    // count. Inserting at 50 appends a row, while deleting row 50 changes nothing.
    Play({Set(Cdb(1, 0, 1), 1), Set(Cdb(1, 1, 1), 2), change(1, 1), change(2, 0), change(0, 1), change(1, 50),
          change(2, 50), change(3, 1)});
    EXPECT_EQ(Notes(), "3 1,10,2|2 10,2,10|2 10,10,10|3 10,10,10|3 10,10,10|1 10,10,10|");
}

TEST_F(DatabaseCommands, ReportWhatIsMissingOrOfTheOtherKind) {
    const Script faults[] = {
        line::ReadDatabase{V(0), 3, 1, 0, 1},  line::ReadDatabase{V(0), 1, 2, 0, 0},
        line::ReadDatabase{V(0), 1, 1, 0, 0},  line::WriteDatabase{1, -1, 1, 0},
        line::WriteDatabase{1, 0, 2, 0},       line::WriteDatabase{1, 0, 1, S(0)},
        line::WriteDatabase{1, 100'000, 1, 0}, line::WriteDatabaseText{-1, 0, 0},
        line::ChangeDatabaseRows{3, 2, 0},     line::ChangeDatabaseRows{3, 1, -1},
    };
    for (const Script& fault : faults) {
        Play(fault);
        // TakeErrors also empties the list, so each fault is counted alone.
        EXPECT_EQ(TakeErrors().size(), 1u) << &fault - faults;
    }
    // A refused write must not leave behind rows that it created on the way.
    EXPECT_EQ(GetDbDataCount(changeableDatabase, 1), 0);
}

}  // namespace
