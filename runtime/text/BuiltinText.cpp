/*
 * Finds the program's own texts by their Japanese wording in a table compiled from
 * BuiltinTexts.inc, and fills in printf formats. The getters and the helpers that assemble a key
 * all end in Find, which reads uiLanguage at each call, so a change of language shows at the next
 * lookup.
 */
#include "BuiltinText.h"

#include <cstdarg>
#include <unordered_map>

#include "QzChar.h"
#include "TextConvert.h"

namespace {

struct Translation {
    const char* text;
    const char16_t* wideText;
};
constexpr Translation missing{"<ERROR STRING>", u"<ERROR STRING>"};

constexpr size_t languageCount = 2;

struct BuiltinText {
    std::u16string_view key;
    Translation translations[languageCount];  // by language
};

constexpr BuiltinText builtinTexts[] = {
#define TEXT(japanese, english) {u##japanese, {{japanese, u##japanese}, {english, u##english}}},
#include "BuiltinTexts.inc"
};

const Translation& Find(std::u16string_view key) {
    // Built once, at the first lookup; of entries with the same key, emplace keeps the first.
    static const auto index = [] {
        std::unordered_map<std::u16string_view, const Translation*> byKey;
        for (const BuiltinText& text : builtinTexts) byKey.emplace(text.key, text.translations);
        return byKey;
    }();
    const auto language = static_cast<size_t>(uiLanguage.load());
    const auto found = index.find(key);
    return found != index.end() && language < languageCount ? found->second[language] : missing;
}

}  // namespace

const char* GetBuiltinText(std::u16string_view key) { return Find(key).text; }
const char16_t* GetBuiltinTextW(std::u16string_view key) { return Find(key).wideText; }

// The assembled key is a temporary, but the result points at a literal, so it outlives the call.
const char* PadButtonText(int number) { return GetBuiltinText(u"ボタン" + Utf8ToWide(std::to_string(number))); }

const char* MissingBracketText(std::string_view code) {
    return GetBuiltinText(u"エラー：" + Utf8ToWide(code) + u"の「]」が見つかりません");
}

std::string FormatText(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    std::string text = qz::CharVformat(format, arguments, qz::charCode::utf8);
    va_end(arguments);
    return text;
}
