#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "QzThread.h"

// The pieces of the Cubism framework that the Live2D support rests on: texts, JSON values and the table of ids.
namespace qz {

template <class Element>
using Q_csmVector = std::vector<Element>;

// A text in UTF-8 that knows its hash, and converts itself to each of the library's char codes only once.
class Q_csmString {
public:
    Q_csmString() = default;
    explicit Q_csmString(std::string_view text) { AssignText(text); }

    Q_csmString& AssignText(std::string_view text);  // which may be a part of its own
    void Clear() { *this = {}; }

    const std::string& GetText() const { return text_; }
    int32_t GetHash() const { return hash_; }  // never -1

    // Both stay valid until the text changes.
    const char* GetTextInCharCode() const;
    const char16_t* GetTextWide() const;

    bool EqualsText(std::string_view text) const { return text_ == text; }
    bool operator==(const Q_csmString& other) const { return hash_ == other.hash_ && text_ == other.text_; }

private:
    std::string text_;
    int32_t hash_ = 0;
    mutable std::optional<std::string> narrow_;
    mutable std::optional<std::u16string> wide_;
};

// A JSON value. Every accessor works on every value: on one of another kind it gives the caller's default or the shared
// error value.
class Q_JsonValue {
public:
    using Vector = Q_csmVector<Q_JsonValue*>;
    using Map = std::map<std::string, Q_JsonValue*>;
    virtual ~Q_JsonValue() = default;

    virtual const Q_csmString& AsText() const = 0;
    const char* AsRawText() const { return AsText().GetText().c_str(); }
    const char* AsTextInCharCode() const { return AsText().GetTextInCharCode(); }
    const char16_t* AsTextWide() const { return AsText().GetTextWide(); }

    virtual int ToInt(int byDefault) const { return byDefault; }
    virtual float ToFloat(float byDefault) const { return byDefault; }
    virtual bool ToBoolean(bool byDefault) const { return byDefault; }

    virtual int GetSize() const { return 0; }
    virtual Vector* GetVector(Vector* byDefault) { return byDefault; }
    virtual Map* GetMap(Map* byDefault) { return byDefault; }
    virtual const Q_csmVector<Q_csmString>& GetKeys() const;

    // The error value is null while the framework isn't started.
    virtual Q_JsonValue* ValueForKey(std::string_view key);
    Q_JsonValue* ValueForKey(const Q_csmString& key) { return ValueForKey(key.GetText()); }
    virtual Q_JsonValue* ValueAt(int index);
    virtual Q_JsonValue* SetErrorMessage(std::string_view message);  // gives an error value; only that one changes

    virtual bool IsError() const { return false; }
    virtual bool IsNull() const { return false; }
    virtual bool IsBool() const { return false; }
    virtual bool IsFloat() const { return false; }
    virtual bool IsString() const { return false; }
    virtual bool IsArray() const { return false; }
    virtual bool IsMap() const { return false; }
    virtual bool IsStatic() const { return false; }  // one of the shared values, which no user may delete

    virtual bool Equals(bool) const { return false; }
    virtual bool Equals(int32_t) const { return false; }
    virtual bool Equals(float) const { return false; }
    virtual bool Equals(const char*) const { return false; }
    virtual bool Equals(const Q_csmString&) const { return false; }
};

class Q_JsonBoolean final : public Q_JsonValue {
public:
    explicit Q_JsonBoolean(bool value) : value_(value), text_(value ? "true" : "false") {}

    const Q_csmString& AsText() const override { return text_; }
    bool ToBoolean(bool) const override { return value_; }
    bool IsBool() const override { return true; }
    bool IsStatic() const override { return true; }
    using Q_JsonValue::Equals;
    bool Equals(bool value) const override { return value == value_; }

private:
    bool value_;
    Q_csmString text_;
};

class Q_JsonString : public Q_JsonValue {
public:
    explicit Q_JsonString(std::string_view text) : text_(text) {}

    const Q_csmString& AsText() const override { return text_; }
    bool IsString() const override { return true; }
    using Q_JsonValue::Equals;
    bool Equals(const char* text) const override { return text_.EqualsText(text); }
    bool Equals(const Q_csmString& text) const override { return text_ == text; }

protected:
    Q_csmString text_;
};

class Q_JsonError final : public Q_JsonString {
public:
    Q_JsonError(std::string_view message, bool isStatic) : Q_JsonString(message), isStatic_(isStatic) {}

    Q_JsonValue* SetErrorMessage(std::string_view message) override;
    bool IsError() const override { return true; }
    bool IsStatic() const override { return isStatic_; }

private:
    bool isStatic_;
};

class Q_JsonNullValue final : public Q_JsonValue {
public:
    const Q_csmString& AsText() const override { return text_; }
    bool IsNull() const override { return true; }
    bool IsStatic() const override { return true; }

private:
    Q_csmString text_{"Q_JsonNullValue"};
};

// The values that all documents share. The error value has the message of the last access that failed.
struct JsonStatics {
    Q_JsonBoolean trueValue{true}, falseValue{false};
    Q_JsonError errorValue{"ERROR", true};
    Q_JsonNullValue nullValue;
};
JsonStatics* GetJsonStatics();  // null except between StartCubismFramework and ReleaseJsonStatics
void StartCubismFramework();
void ReleaseJsonStatics();

// The names that models use as ids, each once.
struct CubismIdTable {
    Q_csmVector<std::unique_ptr<Q_csmString>> ids;
    LibCriticalSection lock;
};

}  // namespace qz
