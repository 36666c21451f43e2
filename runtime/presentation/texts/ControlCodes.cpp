/*
 * Expands the codes in a text: value codes become what they name, and display codes become
 * escapes. The text is scanned once for tokens, which are then replaced from the last to the first
 * while the result grows backwards in a Tail. Replacement turns one token and its argument into
 * text; faults are reported on the way and don't end the pass. When database text was inserted,
 * ExpandControlCodes runs one more pass over the result.
 */
#include "ControlCodes.h"

#include <algorithm>
#include <ranges>

#include "BuiltinText.h"
#include "ErrorReport.h"
#include "Game_Database.h"
#include "Game_Variables.h"
#include "GlyphCache.h"
#include "Numbers.h"
#include "PictureList.h"
#include "RunState.h"
#include "ScreenMetrics.h"
#include "Strings.h"

namespace {

using Kind = ControlToken::Kind;

// The highest position of the line feed, so "@" and at most nine characters, whose number fits in
// an int.
constexpr size_t longestAtLine = 10;
constexpr int highestColor = 9999, widestNarrowing = 100;

// Values that would make a text longer than this are left out, or a few codes could fill the memory.
constexpr size_t longestExpansion = 4 * longestString;

// The end of a text, which is put together from behind.
class Tail {
public:
    std::string_view View() const { return std::string_view(buffer_).substr(start_); }
    void Drop(size_t bytes) { start_ += bytes; }

    // Grows the buffer at its front by more than its own size, so that repeated calls seldom move
    // the whole text. With 10 bytes and start_ at 0, 4 new bytes add room for 14, and start_ goes
    // to 14 and back to 10. An earlier View() is void afterwards, and `text` must not point into
    // the buffer.
    void Prepend(std::string_view text) {
        if (text.size() > start_) {
            const size_t room = text.size() + buffer_.size();
            buffer_.insert(0, room, '\0');
            start_ += room;
        }
        start_ -= text.size();
        text.copy(buffer_.data() + start_, text.size());
    }

private:
    std::string buffer_;
    size_t start_ = 0;
};

void ReportFault(const std::string& text) { ShowErrorBox(text, FormatEventLocation()); }

// The messages don't all spell their code in the same way.
void ReportMissingBracket(const ControlToken& token) {
    // These are reported with their bracket. The others lose it first, so the comparison with
    // "\iS" below works on the shortened name.
    constexpr std::string_view spelledWithBracket[] = {"\\v[",  "\\wE[", "\\cE[",    "\\cS[",
                                                       "\\bx[", "\\f+[", "\\isize[", "\\pic["};
    std::string_view name = token.name;
    if (std::ranges::count(spelledWithBracket, name) == 0) name.remove_suffix(1);
    if (token.kind == Kind::Variable && token.detail != 0) name = "\\v?";
    if (token.kind == Kind::Database) name = "\\?db";
    if (name == "\\iS") name = "\\i";
    ReportFault(MissingBracketText(name));
}

std::string EscapeOf(EscapeCode code, int value) {
    if (code == EscapeCode::Color && value > highestColor) {
        ReportEventError(GetBuiltinText(text::textColorTooHigh), FormatBuiltinText(text::givenTextColor, value));
    } else if (code == EscapeCode::FontSlot && (value < 0 || value >= textFontSlots)) {
        ShowErrorBox(GetBuiltinText(text::fontSlotOutOfRange));
    } else if (code == EscapeCode::Narrowing && (value < -widestNarrowing || value > widestNarrowing)) {
        const char* fault = GetBuiltinText(text::narrowingOutOfRange);
        if (TestPlayMode()) ReportEventError(fault, std::to_string(value));
    } else if (code == EscapeCode::LineHeight) {
        value = std::min(value, ScreenWidth());
    }
    return MakeEscape(code, value);
}

// Ids are reckoned in 64 bits and narrowed only here, so that a huge number in a bracket can't
// wrap round to some other variable.
std::string NumberAt(int64_t id) { return std::to_string(ReadVariable(ClampToInt(id))); }
std::string StringAt(int64_t id) { return ReadStringVariable(ClampToInt(id)); }

// One pass over a text. It works from the last code to the first, so the codes inside a bracket come before its own.
class Expansion {
public:
    explicit Expansion(const EventPosition& event) : event_(event) {}

    // With "\v[\v[3]]" and variable 3 holding 7, the inner token is expanded first and leaves "7]"
    // in the tail; then the outer "\v[" is put before it and reads variable 7. Token positions
    // stay valid because `text` is only cut at its end.
    std::string Run(std::string_view text, bool valuesOnly) {
        const std::vector<ControlToken> tokens = ScanControlCodes(text, valuesOnly);
        if (tokens.empty()) return std::string(text);
        for (const ControlToken& token : tokens | std::views::reverse) {
            tail_.Prepend(text.substr(token.position));
            text = text.substr(0, token.position);
            Expand(token);
        }
        tail_.Prepend(text);
        return std::string(tail_.View());
    }

    // Such texts may hold codes of their own.
    bool InsertedDatabaseText() const { return insertedDatabaseText_; }

private:
    void Replace(size_t bytes, const std::string& replacement) {
        tail_.Drop(bytes);
        // A replacement that would be too long is left out, but its code is gone all the same.
        if (tail_.View().size() + replacement.size() <= longestExpansion) tail_.Prepend(replacement);
    }

    // The token stands at the start of the tail.
    void Expand(const ControlToken& token) {
        const auto code = static_cast<EscapeCode>(token.detail);
        if (token.kind == Kind::CarriageReturn) return tail_.Drop(1);
        if (token.kind == Kind::Display && !TakesNumber(code)) return Replace(token.name.size(), MakeEscape(code));

        const std::string_view rest = tail_.View().substr(token.name.size());
        // Bytes known to hold no bracket are left out of the search, or a text with many unclosed
        // codes would be read to its end for each of them.
        const size_t bracket = FindOutsideEscapes(rest.substr(0, rest.size() - withoutBracket_), ']');
        if (bracket != rest.npos) {
            // The replacement is finished as a string of its own before the tail changes, since
            // the argument is a view into that tail.
            Replace(token.name.size() + bracket + 1, Replacement(token, rest.substr(0, bracket)));
            return;
        }
        withoutBracket_ = rest.size();
        ReportMissingBracket(token);
        constexpr size_t backslashAndLetter = 2;
        // Only the backslash and the letter are taken away: "\v[5" with variable 5 holding 12
        // becomes "12[5". A database code stays as it stands.
        if (token.kind != Kind::Database) Replace(backslashAndLetter, Replacement(token, rest));
    }

    std::string Replacement(const ControlToken& token, std::string_view argument) {
        namespace id = variableId;
        const int number = LeadingNumber(argument);
        const int64_t n = number;
        switch (token.kind) {
            case Kind::Variable:
                return NumberAt(id::normal + token.detail * id::rangeSize + n);
            case Kind::String:
                return StringAt(id::string + n);
            case Kind::Self: {
                if (event_.eventId < 0) return NumberAt(id::thisEventSelf + n);  // which is reported
                const int64_t slot = id::eventSelf + int64_t{event_.eventId} * id::selfSlots + n;
                return std::to_string(ReadVariableOnMap(ClampToInt(slot), event_.mapId));
            }
            case Kind::CommonSelf: {
                // The block of slots of a common event holds numbers and strings, so the slot's
                // number decides which kind is read.
                const int64_t slot = id::commonSelf + int64_t{event_.commonEventId} * id::commonSlots + n;
                return id::IsCommonStringSlot(number) ? StringAt(slot) : NumberAt(slot);
            }
            case Kind::System:
                return NumberAt(id::system + n);
            case Kind::SystemString:
                return StringAt(id::systemString + n);
            case Kind::Database:
                return DatabaseText(GetDatabase(static_cast<DatabaseKind>(token.detail)), argument);
            case Kind::Picture:
                return GetPictureSourceText(number);
            default:
                return EscapeOf(static_cast<EscapeCode>(token.detail), number);
        }
    }

    // "type", "type:data" or "type:data:item".
    std::string DatabaseText(const Game_Database& database, std::string_view argument) {
        const auto numberBehindColon = [&]() -> std::optional<int> {
            const size_t colon = FindOutsideEscapes(argument, ':');
            if (colon == argument.npos) return std::nullopt;
            argument.remove_prefix(colon + 1);
            return LeadingNumber(argument);
        };
        const int type = LeadingNumber(argument);
        // Each call moves `argument` behind the next colon, so data has to be read before item:
        // "2:5:1" gives type 2, data 5 and item 1.
        const auto data = numberBehindColon(), item = numberBehindColon();
        if (!data) return GetDbTypeName(database, type);

        const DbType* table = FindDbType(database, type);
        const bool hasItem = item && table && HasIndex(table->items, *item);
        if (hasItem && std::holds_alternative<int32_t>(table->items[*item].initial)) {
            return std::to_string(GetDbNumber(database, type, *data, *item));
        }
        // Numbers and type names have returned by now, so they don't cause a second pass.
        insertedDatabaseText_ = true;
        return item ? GetDbString(database, type, *data, *item) : GetDbDataName(database, type, *data);
    }

    const EventPosition& event_;
    Tail tail_;
    size_t withoutBracket_ = 0;  // so many bytes at the tail's end hold no ']', and needn't be searched again
    bool insertedDatabaseText_ = false;
};

// Without a line feed the whole text is the "@" line: nothing is left of it, and the variable
// keeps its value.
std::string_view TakeOffAtLine(std::string_view text) {
    const size_t lineFeed = text.find('\n');
    if (lineFeed == text.npos) return {};
    const bool isNumber = lineFeed <= longestAtLine;
    if (!isNumber) ShowErrorBox(GetBuiltinText(text::atLineIsNoNumber));
    WriteVariable(variableId::system, isNumber ? LeadingNumber(text.substr(1, lineFeed - 1)) : 0);
    return text.substr(lineFeed + 1);
}

}  // namespace

std::string ExpandControlCodes(const EventPosition& event, std::string_view source, const ExpandOptions& options) {
    const ErrorBoxLimit limit;
    // This comes before the prefix, which would hide the "@", and before the expansion, so that
    // codes in the text see the new value.
    if (options.atLine && source.starts_with('@')) source = TakeOffAtLine(source);
    const std::string wrapped = std::string(options.prefix).append(source).append(options.suffix);
    Expansion first(event);
    std::string expanded = first.Run(wrapped, options.valuesOnly);
    // The second pass scans the whole text, so codes that came from string variables are expanded
    // then too. Codes that it brings in itself stay as they are.
    return first.InsertedDatabaseText() ? Expansion(event).Run(expanded, options.valuesOnly) : expanded;
}
