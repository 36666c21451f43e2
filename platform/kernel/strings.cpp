/*
 * Measures, compares and copies zero-terminated UTF-16 strings, with a null source read as an
 * empty string.
 */
#include <climits>
#include <string_view>

#include "modules.h"
#include "text.h"

// The plain string functions of text.h.
namespace win {

static std::u16string_view View(const char16_t* text) { return text ? text : u""; }

int lstrlenW(const char16_t* text) { return static_cast<int>(View(text).size()); }

// Compares unit by unit, not by a language's rules: u"B" (0x42) comes before u"a" (0x61).
int lstrcmpW(const char16_t* one, const char16_t* other) {
    const int order = View(one).compare(View(other));
    return (order > 0) - (order < 0);
}

char16_t* lstrcpynW(char16_t* destination, const char16_t* source, int room) {
    // The closing zero has its place within `room`: with 4, u"abcdef" becomes u"abc" and a zero.
    // With 0 or less nothing is written.
    if (room > 0) destination[View(source).copy(destination, room - 1)] = 0;
    return destination;
}

// The destination must have room for the whole source, as INT_MAX sets no practical limit.
char16_t* lstrcpyW(char16_t* destination, const char16_t* source) { return lstrcpynW(destination, source, INT_MAX); }

static const Export exports[] = {
    {"lstrcmpW", lstrcmpW},
    {"lstrcpyW", lstrcpyW},
    {"lstrcpynW", lstrcpynW},
    {"lstrlenW", lstrlenW},
};
extern const ExportTable stringExports{"kernel32.dll", exports};

}  // namespace win
