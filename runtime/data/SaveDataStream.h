#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <type_traits>
#include <vector>

#include "BuiltinText.h"
#include "LongWork.h"
#include "Numbers.h"
#include "SaveVersions.h"

// The cursor of saves and data files. A stored record lists its fields once, in a function
//
//     void Fields(SaveDataStream& stream, Record& record);
//
// which serves writing, measuring and reading: each call below stores its field, counts it, or fills it. Numbers are
// little-endian. A read past the end fails the stream, and from then on every field keeps its value.
class SaveDataStream {
public:
    static SaveDataStream Writer() { return SaveDataStream(Mode::Write, {}); }
    static SaveDataStream Measurer() { return SaveDataStream(Mode::Measure, {}); }
    static SaveDataStream Reader(std::span<const uint8_t> bytes) { return SaveDataStream(Mode::Read, bytes); }

    int version = saveVersion::current;  // of the save; older ones lack fields
    bool utf8 = true;                    // else the texts that are read are in the game's locale

    bool IsReading() const { return mode_ == Mode::Read; }
    bool Good() const { return good_; }
    void Fail() { good_ = false; }

    // Each of these fails a stream that is read when its values break a rule, and gives Good().
    bool Require(bool sensible) { return Require(sensible, text::ruleSensible, static_cast<int64_t>(position_)); }
    template <class... Arguments>
    bool Require(bool kept, BuiltinFormat<std::type_identity_t<Arguments>...> rule, const Arguments&... arguments) {
        if (!kept && good_ && IsReading()) Refuse(FormatBuiltinText<Arguments...>(rule, arguments...));
        return good_;
    }
    bool RequireRange(const char16_t* field, auto value, auto lowest, auto highest) {
        return RequireBetween(field, static_cast<int64_t>(value), static_cast<int>(lowest), static_cast<int>(highest));
    }
    bool RequireBytes(size_t count) {
        return Require(count <= Remaining(), text::ruleEndsEarly, static_cast<int64_t>(source_.size()));
    }

    // The first rule that was broken, behind the places that hold it: "event 3, page 0: ...".
    std::string Fault() const { return places_.empty() ? rule_ : places_ + ": " + rule_; }
    void Refuse(std::string rule);
    // For the end of a record: if the stream has failed in it, its name goes before those of the places inside it.
    using PlaceName = BuiltinFormat<int>;
    void NamePlace(PlaceName place, int number);

    size_t Position() const { return position_; }
    size_t Remaining() const { return source_.size() - position_; }  // of a stream that is read
    std::vector<uint8_t> TakeBytes() { return std::move(written_); }

    // The field is an integer, a bool, an enum, or a floating-point number, which loses its fraction.
    void Byte(auto& field) { Number<uint8_t>(field); }
    void SignedByte(auto& field) { Number<int8_t>(field); }
    void Int16(auto& field) { Number<int16_t>(field); }
    void Int32(auto& field) { Number<int32_t>(field); }
    void Int64(auto& field) { Number<int64_t>(field); }
    void Int32s(auto&... fields) { (Int32(fields), ...); }

    // The length + 1, in 16 or 32 bits, then the bytes and a 0. A text is cut to what its length can tell.
    void Text16(std::string& text);
    void UnsignedText16(std::string& text);
    void Text32(std::string& text);
    void UnconvertedText16(std::string& text);  // whatever `utf8` says

    void Skip(size_t bytes);                    // writes zeros
    void Int32Array(std::span<int32_t> cells);  // without a count

    // The count, in 16 or 32 bits, then `fields(element)` for each. Reading keeps the elements that are there and adds
    // others one by one, so that a false count costs no memory. Each element must take at least a byte.
    void List16(auto& list, const auto& fields) { List<int16_t>(list, fields); }
    void List32(auto& list, const auto& fields) { List<int32_t>(list, fields); }
    // The same, and a fault names the element by its index.
    void List32(auto& list, PlaceName place, const auto& fields) {
        int index = 0;
        List32(list, [&](auto& element) {
            fields(element);
            NamePlace(place, index++);
        });
    }
    // Elements that have a `Fields` of their own, numbers, and texts.
    void Records(auto& list) {
        List32(list, [this](auto& element) { Fields(*this, element); });
    }
    void Records(auto& list, PlaceName place) {
        List32(list, place, [this](auto& element) { Fields(*this, element); });
    }
    void Int32List(std::vector<int32_t>& list);
    void Text32List(std::vector<std::string>& list);

    // Passes a count on its own. 0, with the stream failed, when the rest can't hold so many elements of that size.
    template <class Stored = int32_t>
    size_t Count(size_t count, size_t smallestElement = 1) {
        if (count > static_cast<size_t>(std::numeric_limits<Stored>::max())) Fail();
        Stored stored = IsReading() ? 0 : static_cast<Stored>(count);
        Number<Stored>(stored);
        const bool fits = stored >= 0 && (!IsReading() || static_cast<size_t>(stored) <= Remaining() / smallestElement);
        const bool good = Require(fits, text::ruleCount, int64_t{stored}, static_cast<int64_t>(position_));
        return good ? static_cast<size_t>(stored) : 0;
    }

private:
    enum class Mode { Write, Measure, Read };
    SaveDataStream(Mode mode, std::span<const uint8_t> source) : mode_(mode), source_(source) {}

    bool RequireBetween(const char16_t* field, int64_t value, int lowest, int highest);
    bool Pass(uint64_t& bits, size_t size);  // true when it has read them
    template <class Length>
    void Text(std::string& text, bool convert);

    template <class Stored, class Field>
    void Number(Field& field) {
        uint64_t bits;
        if constexpr (std::is_floating_point_v<Field>) {
            bits = static_cast<uint64_t>(TruncateToInt(field));
        } else {
            bits = static_cast<uint64_t>(field);
        }
        if (Pass(bits, sizeof(Stored))) field = static_cast<Field>(static_cast<Stored>(bits));
    }

    template <class Stored>
    void List(auto& list, const auto& fields) {
        constexpr size_t elementsBetweenLooks = 64;
        const size_t count = Count<Stored>(list.size());
        if (good_ && count < list.size()) list.erase(list.begin() + count, list.end());
        for (size_t index = 0; index < count && good_; ++index) {
            if (index == list.size()) list.emplace_back();
            fields(list[index]);
            if (IsReading() && index % elementsBetweenLooks == elementsBetweenLooks - 1) watchMemory();
        }
    }

    Mode mode_;
    std::span<const uint8_t> source_;
    std::vector<uint8_t> written_;
    size_t position_ = 0;
    bool good_ = true;
    std::string places_, rule_;
};

// The game's data files are made of the same fields.
using DataFileStream = SaveDataStream;
