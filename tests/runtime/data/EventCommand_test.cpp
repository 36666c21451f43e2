/*
 * Checks what a list of event commands may contain and how it is stored. Decode either accepts a
 * script or names the line and the rule it breaks, and reading from a stream applies such checks
 * again. The last test compares the command layouts with the headings of the documentation in both
 * directions, so neither can change alone.
 */
#include "EventCommand.h"

#include <gtest/gtest.h>

#include <fstream>
#include <set>

#include "SaveDataStream.h"
#include "ScriptFlow.h"

using namespace script;

namespace {

// The innermost Wait has an indent equal to depth, so indentLevels - 1 is the deepest nesting that
// is accepted.
Script Nested(int depth) { return depth == 0 ? Wait(1) : Loop(Nested(depth - 1)); }

TEST(EventCommandList, RefusesWhatCouldNotBeRun) {
    // The expected faults are English texts, so the language has to be fixed before anything is
    // decoded.
    uiLanguage = UiLanguage::English;
    const auto faultOf = [](const Script& script) -> std::string {
        const auto decoded = EventCommandList::Decode(script.lines);
        const auto* fault = std::get_if<EventCommandList::Fault>(&decoded);
        return fault ? std::to_string(fault->line) + ": " + fault->rule : "";
    };
    // Bare line structs stand at indent 0 unless wrapped in Indented, which allows wrong nesting
    // to be written. A block without an end is reported at the line that opens it.
    const std::pair<Script, std::string> cases[] = {
        {Script(EventCommand{static_cast<EventCommandCode>(-5)}), "0: there is no command with the code -5"},
        {Script(EventCommand{EventCommandCode::Calculate, {1, 2, 3}}), "0: Calculate needs 4 numbers, has 3"},
        {Script(EventCommand{EventCommandCode::Jump}), "0: Jump needs 1 texts, has 0"},
        {Indented(Wait(1)), "0: Wait needs the indent 0, has 1"},
        {{line::Loop{}, Wait(1), line::EndLoop{}}, "1: Wait needs the indent 1, has 0"},
        {{line::Loop{}, Indented(line::EndLoop{})}, "1: EndLoop needs the indent 0, has 1"},
        {{line::Loop{}, Indented(Wait(1))}, "0: the block of Loop is never closed"},
        {line::EndIf{}, "0: EndIf stands outside of its block"},
        {{line::Loop{}, line::EndIf{}}, "1: EndIf stands outside of its block"},
        {{line::If{}, line::Case{}, line::EndIf{}}, "1: Case stands outside of its block"},
        {{line::If{}, line::Else{}, line::Else{}, line::EndIf{}}, "2: a condition has a second Else"},
        {{Loop({}), If(0, Is::Equal, 0, Break())}, "3: Break stands outside of its block"},
        {Nested(indentLevels), FormatText("%d: blocks nest more than %d deep", indentLevels, indentLevels - 1)},
        {Nested(indentLevels - 1), ""},
    };
    for (const auto& [script, fault] : cases) EXPECT_EQ(faultOf(script), fault);
}

TEST(EventCommandList, IsStoredAsDocumentedAndCheckedWhenRead) {
    // clang-format off
    const std::vector<uint8_t> file = {
        1, 0, 0, 0,
        41, 0, 0, 0,  0,  2, 0, 0, 0,  0, 0, 0, 0,  7, 1, 0, 0,  1, 0, 0, 0,  2, 0, 0, 0, 'a', 0,  0};
    // clang-format on
    EventCommandList list = Call("a", {263});
    SaveDataStream writer = SaveDataStream::Writer();
    Fields(writer, list);
    EXPECT_EQ(writer.TakeBytes(), file);

    const auto reads = [](std::span<const uint8_t> bytes) {
        SaveDataStream reader = SaveDataStream::Reader(bytes);
        EventCommandList read;
        Fields(reader, read);
        // A failed read must leave the list empty, never partly filled.
        EXPECT_EQ(read.size(), reader.Good() ? 1 : 0);
        return reader.Good();
    };
    EXPECT_TRUE(reads(file));
    // Every shorter beginning of the file, including the empty one, has to be refused.
    for (size_t size = 0; size < file.size(); ++size) EXPECT_FALSE(reads(std::span(file).first(size))) << size;
    std::vector<uint8_t> unknown = file;
    // Byte 4 is the lowest of the command's code, just behind the four bytes of the count, so 41
    // becomes 0, which is no known command.
    unknown[4] = 0;
    EXPECT_FALSE(reads(unknown));
}

std::string HeadingOf(const CommandLayout& layout) {
    // The argument's kind is the index into this table, so its order has to follow that enum. An
    // argument x of the second kind is written $x, and one of the last kind [x].
    constexpr std::pair<const char*, const char*> marks[] = {{"", ""},     {"$", ""},       {"", "..."},
                                                             {"\"", "\""}, {"\"", "\"..."}, {"[", "]"}};
    std::string arguments;
    for (const auto& [kind, name] : layout.arguments) {
        const auto [before, behind] = marks[static_cast<int>(kind)];
        arguments += (arguments.empty() ? "" : ", ") + (before + std::string(name) + behind);
    }
    const std::string code = std::to_string(static_cast<int>(layout.code));
    return "### " + code + " `" + std::string(layout.name) + "(" + arguments + ")`";
}

TEST(CommandLayouts, AreThoseOfTheDocumentation) {
    std::ifstream page(TEST_DOCS "/commands.md");
    std::set<std::string> documented;
    for (std::string text; std::getline(page, text);) {
        if (text.starts_with("### ") && std::isdigit(text[4])) documented.insert(text);
    }
    for (const CommandLayout& layout : CommandLayouts()) {
        // Erasing each match leaves only headings without a command for the loop below. It also
        // makes a second layout with the same heading fail.
        EXPECT_TRUE(documented.erase(HeadingOf(layout))) << "not documented: " << HeadingOf(layout);
    }
    for (const std::string& heading : documented) ADD_FAILURE() << "no such command: " << heading;
}

}  // namespace
