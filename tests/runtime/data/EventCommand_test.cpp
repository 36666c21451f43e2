#include "EventCommand.h"

#include <gtest/gtest.h>

#include <fstream>
#include <set>

#include "SaveDataStream.h"
#include "ScriptFlow.h"

using namespace script;

namespace {

Script Nested(int depth) { return depth == 0 ? Wait(1) : Loop(Nested(depth - 1)); }

TEST(EventCommandList, RefusesWhatCouldNotBeRun) {
    const std::pair<const char*, Script> damaged[] = {
        {"an unknown code", Script(EventCommand{static_cast<EventCommandCode>(-5)})},
        {"too few numbers", Script(EventCommand{EventCommandCode::Calculate, {1, 2, 3}})},
        {"too few texts", Script(EventCommand{EventCommandCode::Jump})},
        {"an indent without a block", Indented(Wait(1))},
        {"a block without an indent", {line::Loop{}, Wait(1), line::EndLoop{}}},
        {"an end at another indent", {line::Loop{}, Indented(line::EndLoop{})}},
        {"a block left open", {line::Loop{}, Indented(Wait(1))}},
        {"an end without a start", line::EndIf{}},
        {"the end of another block", {line::Loop{}, line::EndIf{}}},
        {"a case in a condition", {line::If{}, line::Case{}, line::EndIf{}}},
        {"else twice", {line::If{}, line::Else{}, line::Else{}, line::EndIf{}}},
        {"a break outside a loop", {Loop({}), If(0, Is::Equal, 0, Break())}},
        {"too deep", Nested(indentLevels)},
    };
    for (const auto& [fault, script] : damaged) EXPECT_FALSE(EventCommandList::Decode(script.lines)) << fault;
    EXPECT_TRUE(EventCommandList::Decode(Nested(indentLevels - 1).lines));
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
        EXPECT_EQ(read.size(), reader.Good() ? 1 : 0);
        return reader.Good();
    };
    EXPECT_TRUE(reads(file));
    for (size_t size = 0; size < file.size(); ++size) EXPECT_FALSE(reads(std::span(file).first(size))) << size;
    std::vector<uint8_t> unknown = file;
    unknown[4] = 0;
    EXPECT_FALSE(reads(unknown));
}

std::string HeadingOf(const CommandLayout& layout) {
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
        EXPECT_TRUE(documented.erase(HeadingOf(layout))) << "not documented: " << HeadingOf(layout);
    }
    for (const std::string& heading : documented) ADD_FAILURE() << "no such command: " << heading;
}

}  // namespace
