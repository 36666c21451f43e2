// Finds the control codes of an author's text.

#include <algorithm>

#include "ControlCodes.h"

namespace {

using Kind = ControlToken::Kind;

const std::vector<ControlToken>& KnownCodes() {
    static const auto codes = [] {
        std::vector<ControlToken> all = {
            {Kind::Variable, 0, "\\v["},       {Kind::Variable, 1, "\\v1["},    {Kind::Variable, 2, "\\v2["},
            {Kind::Variable, 3, "\\v3["},      {Kind::Variable, 4, "\\v4["},    {Kind::Variable, 5, "\\v5["},
            {Kind::Variable, 6, "\\v6["},      {Kind::Variable, 7, "\\v7["},    {Kind::Variable, 8, "\\v8["},
            {Kind::Variable, 9, "\\v9["},      {Kind::String, 0, "\\s["},       {Kind::Self, 0, "\\self["},
            {Kind::CommonSelf, 0, "\\cself["}, {Kind::System, 0, "\\sys["},     {Kind::SystemString, 0, "\\sysS["},
            {Kind::Database, 0, "\\udb["},     {Kind::Database, 1, "\\cdb["},   {Kind::Database, 2, "\\sdb["},
            {Kind::Picture, 0, "\\pic["},      {Kind::CarriageReturn, 0, "\r"},
        };
        for (int code = 0; code < escapeCodeCount; ++code) {
            const std::string_view source = SourceOfEscape(static_cast<EscapeCode>(code));
            if (!source.empty()) all.push_back({Kind::Display, code, source});
        }
        return all;
    }();
    return codes;
}

std::optional<ControlToken> CodeAtStart(std::string_view text) {
    bool beginsLikeACode = false;
    for (const ControlToken& code : KnownCodes()) {
        const bool endsTooEarly = text == code.name && (code.name == "\\v[" || code.kind == Kind::Picture);
        if (text.starts_with(code.name) && !endsTooEarly) return code;
        beginsLikeACode |= text.starts_with(code.name.substr(0, 2));
    }
    if (text[0] != '\\' || beginsLikeACode) return std::nullopt;
    return ControlToken{Kind::Display, static_cast<int>(EscapeCode::Backslash), "\\"};
}

}  // namespace

std::vector<ControlToken> ScanControlCodes(std::string_view text, bool valuesOnly) {
    std::vector<ControlToken> tokens;
    for (size_t position = 0; position < text.size();) {
        const std::string_view rest = text.substr(position);
        const bool mayBeCode = rest[0] == '\\' || rest[0] == '<' || rest[0] == '\r';
        auto token = mayBeCode ? CodeAtStart(rest) : std::nullopt;
        if (token && (!valuesOnly || token->kind <= Kind::Database)) {
            token->position = position;
            tokens.push_back(*token);
        }
        position += token ? token->name.size() : SizeOfFirstElement(rest);
    }
    return tokens;
}
