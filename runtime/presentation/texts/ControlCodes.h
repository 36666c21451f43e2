#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "Escapes.h"
#include "EventPosition.h"

// The control codes in an author's texts, as docs/texts.md lists them. Value codes are replaced by what they name,
// display codes by escapes, which is what the text renderer reads.

struct ExpandOptions {
    bool valuesOnly = false;  // display codes, backslashes and carriage returns stay as they are
    bool atLine = false;      // a first line of "@" and a number is taken off and stored in system variable 0
    std::string_view prefix = {}, suffix = {};  // put around the text, and expanded with it
};

// Self variables are those of `event`. Faulty codes are reported in the error box, and the rest is still expanded.
std::string ExpandControlCodes(const EventPosition& event, std::string_view source, const ExpandOptions& options = {});

// A code as it stands in a text.
struct ControlToken {
    enum class Kind {
        // Value codes.
        Variable,
        String,
        Self,
        CommonSelf,
        System,
        SystemString,
        Database,
        // The others.
        Picture,
        CarriageReturn,
        Display,
    };
    Kind kind = Kind::Display;
    int detail = 0;         // Variable: the spare set, or 0; Database: the DatabaseKind; Display: the EscapeCode
    std::string_view name;  // the code's text, up to and with its "["
    size_t position = 0;

    bool operator==(const ControlToken&) const = default;
};

// The codes of a text in their order. Escapes that it already holds are stepped over.
std::vector<ControlToken> ScanControlCodes(std::string_view text, bool valuesOnly);
