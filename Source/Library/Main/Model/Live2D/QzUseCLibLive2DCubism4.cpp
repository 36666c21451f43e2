/*
 * Holds the bodies of the Cubism texts and JSON values. A text keeps UTF-8 and its hash, and
 * converts itself on request; assigning a new text drops the converted ones. Lookups on a value of
 * the wrong kind lead to one shared error value, which exists between StartCubismFramework and
 * ReleaseJsonStatics.
 */
#include "QzUseCLibLive2DCubism4.h"

#include <algorithm>

#include "QzChar.h"

namespace qz {

namespace {

std::optional<JsonStatics> jsonStatics;

// The sum of each byte, as a signed number, times 31 to the power of its place.
int32_t HashOf(std::string_view text) {
    uint32_t sum = 0;
    // Runs from the last byte to the first, so "ab" gives 97 + 98 * 31 = 3135. The sum is unsigned
    // because it may wrap.
    for (size_t i = text.size(); i-- > 0;) sum = sum * 31 + static_cast<uint32_t>(static_cast<int8_t>(text[i]));
    const auto hash = static_cast<int32_t>(sum);
    return hash == -1 ? -2 : hash;
}

template <class Text>
Text Convert(const std::string& utf8, int code) {
    constexpr size_t unit = sizeof(typename Text::value_type);
    // Measures in bytes with a null target first; a negative result counts as 0 and gives an empty
    // text.
    const int bytes = ConvertCharCodeString(utf8.c_str(), -1, charCode::utf8, nullptr, 0, code);
    Text converted(std::max(bytes, 0) / unit, 0);
    ConvertCharCodeString(utf8.c_str(), -1, charCode::utf8, converted.data(), converted.size() * unit, code);
    return converted;
}

Q_JsonValue* ReportMismatch() {
    return jsonStatics ? jsonStatics->errorValue.SetErrorMessage("Q_JsonError:type mismatch") : nullptr;
}

}  // namespace

Q_csmString& Q_csmString::AssignText(std::string_view text) {
    // Copied through a temporary, since `text` may point into text_ itself.
    text_ = std::string(text);
    hash_ = HashOf(text_);
    narrow_.reset();
    wide_.reset();
    return *this;
}

const char* Q_csmString::GetTextInCharCode() const {
    if (!narrow_) narrow_ = Convert<std::string>(text_, GetNarrowCharCode());
    return narrow_->c_str();
}

const char16_t* Q_csmString::GetTextWide() const {
    if (!wide_) wide_ = Convert<std::u16string>(text_, charCode::wide);
    return wide_->c_str();
}

const Q_csmVector<Q_csmString>& Q_JsonValue::GetKeys() const {
    static const Q_csmVector<Q_csmString> none;
    return none;
}

Q_JsonValue* Q_JsonValue::ValueForKey(std::string_view) { return ReportMismatch(); }
Q_JsonValue* Q_JsonValue::ValueAt(int) { return ReportMismatch(); }
Q_JsonValue* Q_JsonValue::SetErrorMessage(std::string_view) { return jsonStatics ? &jsonStatics->errorValue : nullptr; }

Q_JsonValue* Q_JsonError::SetErrorMessage(std::string_view message) {
    text_.AssignText(message);
    return this;
}

JsonStatics* GetJsonStatics() { return jsonStatics ? &*jsonStatics : nullptr; }
void StartCubismFramework() { jsonStatics = JsonStatics(); }
void ReleaseJsonStatics() { jsonStatics.reset(); }

}  // namespace qz
