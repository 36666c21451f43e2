/*
 * Times the conversion of English and Japanese text between UTF-8 and UTF-16, by the library and
 * by iconv. The texts are made once at the start of the program, the wide ones by the library's
 * own conversion, and both sides get the same bytes. Each round converts a whole text into a
 * buffer made beforehand, and the speed counts the bytes read, not those written.
 */
#include <benchmark/benchmark.h>
#include <iconv.h>

#include <string>

#include "QzChar.h"

namespace {

// Adds whole copies, so no character is cut: the 40 bytes of the English sentence are taken 1639
// times, which makes 65,560 bytes. An empty text would never end the loop.
std::string Repeat(std::string_view text) {
    std::string repeated;
    while (repeated.size() < 64 * 1024) repeated += text;
    return repeated;
}
const std::string english = Repeat("The next character could not be cached. ");
const std::string japanese = Repeat("次の文字がキャッシュできませんでした(32x32)。");

std::string ToUtf16(const std::string& text) {
    // A byte of UTF-8 becomes at most two bytes of UTF-16, and the ending zero takes two more.
    std::string wide(2 * text.size() + 2, '\0');
    const int bytes = qz::ConvertCharCodeString(text.data(), static_cast<ptrdiff_t>(text.size()), qz::charCode::utf8,
                                                wide.data(), wide.size(), qz::charCode::wide);
    // The returned size includes the ending zero, which isn't part of the text.
    wide.resize(bytes - 2);
    return wide;
}

void Convert(benchmark::State& state, const std::string& text, int from, int to) {
    std::string result(3 * text.size(), '\0');
    // The library counts the input in units of its code, not in bytes, so wide text has half as
    // many.
    const auto units = static_cast<ptrdiff_t>(text.size()) / qz::GetCharCodeUnitSize(from);
    for (auto _ : state) {
        benchmark::DoNotOptimize(qz::ConvertCharCodeString(text.data(), units, from, result.data(), result.size(), to));
    }
    state.SetBytesProcessed(static_cast<int64_t>(state.iterations() * text.size()));
}

void ConvertWithIconv(benchmark::State& state, const std::string& text, const char* from, const char* to) {
    std::string result(3 * text.size(), '\0');
    // iconv_open takes the target first, unlike the parameters here.
    const iconv_t converter = iconv_open(to, from);
    for (auto _ : state) {
        // iconv moves the pointers and lowers the counts as it goes, so each round starts them
        // anew. It takes the input without const but doesn't write to it.
        char *in = const_cast<char*>(text.data()), *out = result.data();
        size_t inLeft = text.size(), outLeft = result.size();
        benchmark::DoNotOptimize(iconv(converter, &in, &inLeft, &out, &outLeft));
    }
    iconv_close(converter);
    state.SetBytesProcessed(static_cast<int64_t>(state.iterations() * text.size()));
}

// Has to stay below `english` and `japanese`, as the constants of a file are initialized in their
// order.
const std::string wideEnglish = ToUtf16(english), wideJapanese = ToUtf16(japanese);

BENCHMARK_CAPTURE(Convert, a, english, qz::charCode::utf8, qz::charCode::wide)->Name("Utf8ToUtf16English/ours");
BENCHMARK_CAPTURE(ConvertWithIconv, a, english, "UTF-8", "UTF-16LE")->Name("Utf8ToUtf16English/iconv");
BENCHMARK_CAPTURE(Convert, b, japanese, qz::charCode::utf8, qz::charCode::wide)->Name("Utf8ToUtf16Japanese/ours");
BENCHMARK_CAPTURE(ConvertWithIconv, b, japanese, "UTF-8", "UTF-16LE")->Name("Utf8ToUtf16Japanese/iconv");
BENCHMARK_CAPTURE(Convert, c, wideEnglish, qz::charCode::wide, qz::charCode::utf8)->Name("Utf16ToUtf8English/ours");
BENCHMARK_CAPTURE(ConvertWithIconv, c, wideEnglish, "UTF-16LE", "UTF-8")->Name("Utf16ToUtf8English/iconv");
BENCHMARK_CAPTURE(Convert, d, wideJapanese, qz::charCode::wide, qz::charCode::utf8)->Name("Utf16ToUtf8Japanese/ours");
BENCHMARK_CAPTURE(ConvertWithIconv, d, wideJapanese, "UTF-16LE", "UTF-8")->Name("Utf16ToUtf8Japanese/iconv");

}  // namespace
