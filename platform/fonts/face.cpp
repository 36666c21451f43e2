#include "face.h"

#include FT_MULTIPLE_MASTERS_H
#include FT_SFNT_NAMES_H
#include FT_TRUETYPE_IDS_H
#include FT_TRUETYPE_TABLES_H
#include FT_TRUETYPE_TAGS_H

#include <algorithm>

#include "unicode.h"

namespace win {

std::mutex fontLock;

namespace {

constexpr int mostFacesInFile = 64;
constexpr char32_t lastPlainCharacter = 0xFFFF;

std::shared_ptr<FT_LibraryRec_> StartFreeType() {
    FT_Library library = nullptr;
    if (FT_Init_FreeType(&library) != 0) return nullptr;
    return {library, FT_Done_FreeType};
}

// Empty for a name in an encoding that nobody asks in.
std::u16string DecodeName(const FT_SfntName& name) {
    const std::string bytes(name.string, name.string + name.string_len);
    if (name.platform_id == TT_PLATFORM_MACINTOSH) {
        return name.encoding_id == TT_MAC_ID_JAPANESE ? DecodeText(bytes, 932) : u"";
    }
    if (name.platform_id == TT_PLATFORM_MICROSOFT && name.encoding_id == TT_MS_ID_SJIS) {
        std::string withoutPadding = bytes;
        std::erase(withoutPadding, '\0');
        return DecodeText(withoutPadding, 932);
    }
    std::u16string text;
    for (size_t i = 0; i + 1 < name.string_len; i += 2) text += char16_t(name.string[i] << 8 | name.string[i + 1]);
    return text;
}

// The numbers of the table of kerning pairs, which are big-endian.
std::vector<uint16_t> ReadKerningTable(FT_Face face) {
    FT_ULong size = 0;
    if (FT_Load_Sfnt_Table(face, TTAG_kern, 0, nullptr, &size) != 0) return {};
    std::vector<FT_Byte> bytes(size);
    if (size == 0 || FT_Load_Sfnt_Table(face, TTAG_kern, 0, bytes.data(), &size) != 0) return {};
    std::vector<uint16_t> words(size / 2);
    for (size_t i = 0; i < words.size(); ++i) words[i] = static_cast<uint16_t>(bytes[2 * i] << 8 | bytes[2 * i + 1]);
    return words;
}

constexpr int plain = 400, bold = 700;

int WeightOf(FT_Face face) {
    constexpr int thinnest = 100, thickest = 1000;
    const auto* windows = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2));
    const int claimed = windows ? windows->usWeightClass : 0;
    const int weight = claimed >= thinnest && claimed <= thickest ? claimed : plain;
    return face->style_flags & FT_STYLE_FLAG_BOLD ? std::max(weight, bold) : weight;
}

// Sets a variable font to a weight. False when it has that weight by itself, or can't have it.
bool SetWeight(FT_Face face, int weight) {
    constexpr FT_ULong weightTag = FT_MAKE_TAG('w', 'g', 'h', 't');
    FT_MM_Var* variations = nullptr;
    if (FT_Get_MM_Var(face, &variations) != 0) return false;
    const std::span axes(variations->axis, variations->num_axis);
    const FT_Fixed wanted = FT_Fixed{weight} << 16;
    bool changes = false;
    std::vector<FT_Fixed> place;
    for (const FT_Var_Axis& axis : axes) {
        const bool fits = axis.tag == weightTag && axis.minimum <= wanted && wanted <= axis.maximum;
        place.push_back(fits ? wanted : axis.def);
        changes |= fits && axis.def != wanted;
    }
    FT_Done_MM_Var(face->glyph->library, variations);
    return changes && FT_Set_Var_Design_Coordinates(face, static_cast<FT_UInt>(place.size()), place.data()) == 0;
}

template <class Visit>
void ForEachPlainCharacter(FT_Face face, Visit visit) {
    FT_UInt glyph = 0;
    for (FT_ULong code = FT_Get_First_Char(face, &glyph); glyph != 0 && code <= lastPlainCharacter;
         code = FT_Get_Next_Char(face, code, &glyph)) {
        visit(static_cast<char16_t>(code), glyph);
    }
}

}  // namespace

std::span<const CharacterSet> CharacterSets() {
    static constexpr CharacterSet sets[] = {
        {ANSI_CHARSET, U'A', "en", u"欧文"},
        {SHIFTJIS_CHARSET, U'あ', "ja", u"日本語"},
        {HANGUL_CHARSET, U'한', "ko", u"ハングル"},
        {GB2312_CHARSET, U'这', "zh-cn", u"CHINESE_GB2312"},
        {CHINESEBIG5_CHARSET, U'嗎', "zh-tw", u"CHINESE_BIG5"},
    };
    return sets;
}

// FreeType unpacks a web font anew for each face, to hundreds of times its size. Windows takes none either.
static bool IsWebFont(std::span<const FT_Byte> file) {
    constexpr std::string_view firstLetters = "wOF";  // then F or 2
    return std::ranges::equal(file.first(std::min(file.size(), firstLetters.size())), firstLetters);
}

std::vector<std::shared_ptr<Face>> Face::ReadFile(std::span<const FT_Byte> file) {
    if (IsWebFont(file)) return {};
    const auto copy = std::make_shared<const std::vector<FT_Byte>>(file.begin(), file.end());
    std::vector<std::shared_ptr<Face>> faces;
    for (FT_Long index = 0, count = 1; index < std::min<FT_Long>(count, mostFacesInFile); ++index) {
        auto face = std::make_shared<Face>("", index);
        face->file_ = copy;
        if (!face->Open()) continue;
        count = face->open_->num_faces;
        face->Describe();
        if (face->families.empty()) continue;
        faces.push_back(face);
        if (!FT_HAS_MULTIPLE_MASTERS(face->open_)) continue;

        // A variable font may be a thin one by itself. Its family has these weights too.
        for (const int weight : {plain, bold}) {
            auto variant = std::make_shared<Face>("", index);
            variant->file_ = copy;
            if (!variant->Open() || !SetWeight(variant->Open(), weight)) continue;
            variant->Describe();
            variant->families = {variant->widerFamily};
            variant->fullName.clear();
            variant->style.weight = weight;
            faces.push_back(std::move(variant));
        }
    }
    return faces;
}

FT_Face Face::Open() {
    if (open_) return open_.get();
    static const auto freeType = StartFreeType();
    FT_Face face = nullptr;
    if (!freeType) return nullptr;
    const FT_Error error = file_ ? FT_New_Memory_Face(freeType.get(), file_->data(), std::ssize(*file_), index, &face)
                                 : FT_New_Face(freeType.get(), path.c_str(), index, &face);
    if (error != 0) return nullptr;
    open_ = {face, [library = freeType](FT_Face done) { FT_Done_Face(done); }};
    if (!face->charmap && face->num_charmaps > 0) FT_Set_Charmap(face, face->charmaps[0]);
    return face;
}

void Face::Describe() {
    const FT_Face face = Open();
    const auto addFamily = [&](std::u16string name) {
        if (!name.empty() && std::ranges::find(families, name) == families.end()) families.push_back(std::move(name));
    };
    for (FT_UInt i = 0; i < FT_Get_Sfnt_Name_Count(face); ++i) {
        FT_SfntName name;
        if (FT_Get_Sfnt_Name(face, i, &name) != 0) continue;
        if (name.name_id == TT_NAME_ID_FONT_FAMILY) addFamily(DecodeName(name));
        if (name.name_id == TT_NAME_ID_FULL_NAME && fullName.empty()) fullName = DecodeName(name);
    }
    if (face->family_name) widerFamily = Utf8ToUtf16(face->family_name);
    if (families.empty()) addFamily(widerFamily);
    style = {.weight = WeightOf(face), .italic = (face->style_flags & FT_STYLE_FLAG_ITALIC) != 0};
    hasOutlines = FT_IS_SCALABLE(face);
    for (const CharacterSet& set : CharacterSets()) {
        if (GlyphOf(set.sample) != 0) characterSets.push_back(set.number);
    }
}

FT_UInt Face::GlyphOf(char32_t character) {
    constexpr char32_t symbolPage = 0xF000;
    const FT_Face face = Open();
    if (!face) return 0;
    const FT_UInt glyph = FT_Get_Char_Index(face, character);
    const bool ofSymbols = face->charmap && face->charmap->encoding == FT_ENCODING_MS_SYMBOL;
    return glyph == 0 && ofSymbols && character <= 0xFF ? FT_Get_Char_Index(face, symbolPage + character) : glyph;
}

// A file may claim anything, so each measure is kept near the em square.
FaceMeasures Face::Measures() {
    const FT_Face face = Open();
    FaceMeasures measures{face->units_per_EM, face->ascender, -face->descender, 0, face->max_advance_width};
    if (!hasOutlines) {
        const FT_Size_Metrics& size = face->size->metrics;
        const auto pixels = [](FT_Pos fixed) { return static_cast<int>(std::clamp<FT_Pos>(fixed >> 6, 0, INT16_MAX)); };
        measures = {size.y_ppem, pixels(size.ascender), pixels(-size.descender), 0, pixels(size.max_advance)};
    }
    const auto* windows = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2));
    if (hasOutlines && windows && windows->usWinAscent > 0) {
        measures.ascent = windows->usWinAscent;
        measures.descent = windows->usWinDescent;
        measures.lineGap = face->height - measures.ascent - measures.descent;
    }
    const int em = measures.em = std::max(measures.em, 1);
    measures.ascent = std::clamp(measures.ascent, (em + 1) / 2, 3 * em);
    measures.descent = std::clamp(measures.descent, 0, 2 * em);
    measures.lineGap = std::clamp(measures.lineGap, 0, em);
    measures.widest = std::clamp(measures.widest, 0, 4 * em);
    return measures;
}

const std::vector<WCRANGE>& Face::Ranges() {
    if (ranges_) return *ranges_;
    auto& ranges = ranges_.emplace();
    ForEachPlainCharacter(Open(), [&](char16_t code, FT_UInt) {
        WCRANGE* last = ranges.empty() ? nullptr : &ranges.back();
        if (last && last->wcLow + last->cGlyphs == code && last->cGlyphs < UINT16_MAX) {
            ++last->cGlyphs;
        } else {
            ranges.push_back({code, 1});
        }
    });
    return ranges;
}

// Only the first part of the table counts, and only as a plain list of pairs along the line.
const std::vector<KERNINGPAIR>& Face::KerningPairs() {
    constexpr size_t coverageAt = 4, countAt = 5, firstPairAt = 9, pairWords = 3;
    constexpr uint16_t plainHorizontal = 0x0001;
    if (kerningPairs_) return *kerningPairs_;
    auto& pairs = kerningPairs_.emplace();
    const std::vector<uint16_t> table = ReadKerningTable(Open());
    if (table.size() < firstPairAt || table[0] != 0 || table[coverageAt] != plainHorizontal) return pairs;

    std::vector<char16_t> characterOf(UINT16_MAX + 1);
    ForEachPlainCharacter(Open(), [&](char16_t code, FT_UInt glyph) {
        if (glyph < characterOf.size() && characterOf[glyph] == 0) characterOf[glyph] = code;
    });
    const size_t end = std::min(table.size(), firstPairAt + table[countAt] * pairWords);
    for (size_t at = firstPairAt; at + pairWords <= end; at += pairWords) {
        const char16_t first = characterOf[table[at]], second = characterOf[table[at + 1]];
        if (first != 0 && second != 0) pairs.push_back({first, second, static_cast<int16_t>(table[at + 2])});
    }
    return pairs;
}

}  // namespace win
