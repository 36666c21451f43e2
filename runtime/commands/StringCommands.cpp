// Building, cutting and measuring strings.

#include "Commands.h"
#include "Escapes.h"
#include "Numbers.h"
#include "PictureList.h"
#include "Strings.h"

namespace {

enum class StringOperation { Set, Append, Replace, PictureSource };
enum class StringQuestion { Characters, Lines, Number, Position };

bool BeginsCharacter(char byte) { return (static_cast<uint8_t>(byte) & 0xC0) != 0x80; }

int CountCharacters(std::string_view text) { return static_cast<int>(std::ranges::count_if(text, BeginsCharacter)); }

// The bytes that the first `count` characters take.
size_t BytesOf(std::string_view text, int64_t count) {
    size_t bytes = 0;
    while (bytes < text.size() && (!BeginsCharacter(text[bytes]) || count-- > 0)) ++bytes;
    return bytes;
}

// As FindText, but the bytes of a display code are never taken for characters.
size_t FindOutsideCodes(std::string_view text, std::string_view search) {
    for (size_t from = 0, found; (found = FindText(text.substr(from), search)) != text.npos;) {
        found += from;
        while (from < found) from += SizeOfFirstElement(text.substr(from));
        if (from == found) return found;
    }
    return text.npos;
}

// Stops where the result would be cut anyway: a long replacement for every letter of a long text fills no memory.
std::string Replaced(std::string_view text, std::string_view search, std::string_view replacement) {
    std::string result;
    while (!search.empty() && result.size() <= longestString) {
        const size_t found = FindOutsideCodes(text, search);
        if (found == text.npos) break;
        result.append(text.substr(0, found)).append(replacement);
        text.remove_prefix(found + search.size());
    }
    return result.append(text);
}

std::string Operate(const StringOperationArguments& string) {
    // An ID that names no string is reported when the result is written to it, and not here too.
    const auto old = [&] { return IsStringVariable(string.target) ? ReadStringVariable(string.target) : ""; };
    switch (static_cast<StringOperation>(string.operation)) {
        case StringOperation::Set:
            return ExpandText(string.text);
        case StringOperation::Append:
            return old() + ExpandText(string.text);
        case StringOperation::Replace: {
            // The author's backslashes are codes, and those that the player has typed aren't.
            const std::string search = ExpandText(string.text), typed = DecodeEscapedBackslashes(search);
            const std::string text = typed == search ? old() : Replaced(old(), typed, search);
            return Replaced(text, search, ExpandText(string.replacement));
        }
        case StringOperation::PictureSource:
            return GetPictureSourceText(LeadingNumber(ExpandName(string.text)));
    }
    return old();
}

// Cutting and measuring count what the player would read.
std::string CharactersOf(const std::string& text) { return PlainTextOf(ExpandText(text)); }

int Measure(const MeasureStringArguments& measure) {
    const std::string text = CharactersOf(measure.text);
    switch (static_cast<StringQuestion>(measure.question)) {
        case StringQuestion::Characters:
            return CountCharacters(text);
        case StringQuestion::Lines:
            return static_cast<int>(SplitLines(text).size());
        case StringQuestion::Number:
            return LeadingNumber(text);
        case StringQuestion::Position: {
            const size_t found = FindText(text, CharactersOf(measure.search));
            return found == text.npos ? -1 : CountCharacters(std::string_view(text).substr(0, found));
        }
    }
    return 0;
}

}  // namespace

void ExecStringOperationCommand(Game_Interpreter&, const StringOperationArguments& string) {
    WriteStringVariable(string.target, Operate(string));
}

void ExecSubstringCommand(Game_Interpreter&, const SubstringArguments& part) {
    std::string text = CharactersOf(part.text);
    text.erase(0, BytesOf(text, part.start < 0 ? int64_t{CountCharacters(text)} + part.start : part.start));
    if (part.count >= 0) text.resize(BytesOf(text, part.count));
    WriteStringVariable(part.target, std::move(text));
}

void ExecTakeLineCommand(Game_Interpreter&, const TakeLineArguments& take) {
    const std::string text = ReadStringVariable(take.source);
    const size_t end = FindOutsideEscapes(text, '\n');
    WriteStringVariable(take.source, end == text.npos ? "" : text.substr(end + 1));
    WriteStringVariable(take.target, text.substr(0, end));
}

void ExecMeasureStringCommand(Game_Interpreter&, const MeasureStringArguments& measure) {
    WriteVariable(measure.target, Measure(measure));
}
