#include "SaveDataStream.h"

#include "Strings.h"
#include "TextConvert.h"

void SaveDataStream::Refuse(std::string rule) {
    rule_ = std::move(rule);
    good_ = false;
}

void SaveDataStream::NamePlace(PlaceName place, int number) {
    if (!good_) places_.insert(0, FormatBuiltinText(place, number) + (places_.empty() ? "" : ", "));
}

bool SaveDataStream::RequireBetween(const char16_t* field, int64_t value, int lowest, int highest) {
    if (value >= lowest && value <= highest) return good_;
    return Require(false, text::ruleRange, GetBuiltinText(field), lowest, highest, ClampToInt(value));
}

bool SaveDataStream::Pass(uint64_t& bits, size_t size) {
    if (!IsReading()) {
        for (size_t byte = 0; mode_ == Mode::Write && byte < size; ++byte) written_.push_back(bits >> 8 * byte & 0xFF);
        position_ += size;
        return false;
    }
    if (!RequireBytes(size)) return false;
    bits = 0;
    for (size_t byte = 0; byte < size; ++byte) bits |= uint64_t{source_[position_++]} << 8 * byte;
    return true;
}

void SaveDataStream::Skip(size_t bytes) {
    if (IsReading() && !RequireBytes(bytes)) return;
    if (mode_ == Mode::Write) written_.resize(written_.size() + bytes);
    position_ += bytes;
}

template <class Length>
void SaveDataStream::Text(std::string& text, bool convert) {
    if (!IsReading()) {
        const std::string_view kept = CutToBytes(text, std::numeric_limits<Length>::max() - 1);
        Count<Length>(kept.size() + 1);
        if (mode_ == Mode::Write) written_.insert(written_.end(), kept.begin(), kept.end());
        position_ += kept.size();
        return Skip(1);
    }
    const size_t length = Count<Length>(0);
    if (!good_) return;
    std::string_view stored(reinterpret_cast<const char*>(source_.data()) + position_, length);
    stored = stored.substr(0, stored.find('\0'));
    text = convert ? LocaleTextToUtf8KeepCodes(stored, GetGameLocale()) : std::string(stored);
    position_ += length;
}

void SaveDataStream::Text16(std::string& text) { Text<int16_t>(text, !utf8); }
void SaveDataStream::UnsignedText16(std::string& text) { Text<uint16_t>(text, !utf8); }
void SaveDataStream::Text32(std::string& text) { Text<int32_t>(text, !utf8); }
void SaveDataStream::UnconvertedText16(std::string& text) { Text<int16_t>(text, false); }

void SaveDataStream::Int32Array(std::span<int32_t> cells) {
    if (IsReading() && !RequireBytes(cells.size_bytes())) return;
    for (int32_t& cell : cells) Int32(cell);
}

void SaveDataStream::Int32List(std::vector<int32_t>& list) {
    const size_t count = Count(list.size(), sizeof(int32_t));
    if (!good_) return;
    list.resize(count);
    Int32Array(list);
}

void SaveDataStream::Text32List(std::vector<std::string>& list) {
    List32(list, [this](std::string& text) { Text32(text); });
}
