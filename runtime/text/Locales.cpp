/*
 * Gives a locale number its row in a fixed table, or an empty locale below 0 and above 6.
 */
#include "Locales.h"

#include <iterator>

namespace {

constexpr Locale japanese{"jpn_jpn.932", "日本語", "Japanese", "SJIS"};
// The position is the number, so the order must stay: 0 and 1 are both Japanese.
constexpr Locale localeTable[] = {
    japanese,
    japanese,
    {"KOR_KOR.949", "韓国語/ハングル文字", "Korean (Hangul)", "UHC"},
    {"cht_hkg.950", "中国語/繁体字", "Chinese (Traditional)", "BIG5"},
    {"chs_chn.936", "中国語/簡体字", "Chinese (Simplified)", "GB2312"},
    {"ENU_USA.1252", "英語", "English", "CP1252"},
    {"DEU_DEU.1252", "西欧文字", "European", "ISO8859"},
};

}  // namespace

Locale FindLocale(int index) { return index >= 0 && index < std::ssize(localeTable) ? localeTable[index] : Locale{}; }
