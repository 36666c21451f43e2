#include "catalog.h"

#include <fontconfig/fontconfig.h>

#include <algorithm>
#include <list>
#include <map>

#include "failures.h"
#include "modules.h"
#include "paths.h"
#include "unicode.h"

namespace win {

namespace {

using Faces = std::vector<std::shared_ptr<Face>>;
using Pattern = std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)>;

// Games ask for the Japanese faces that every Windows has. Where they are missing, these answer under their names.
constexpr std::u16string_view fixedJapanese = u"BIZ UDGothic", proportionalJapanese = u"BIZ UDPGothic";
constexpr struct {
    std::u16string_view name, family;
} standIns[] = {
    {u"MS Gothic", fixedJapanese},           {u"ＭＳ ゴシック", fixedJapanese},
    {u"MS Mincho", fixedJapanese},           {u"ＭＳ 明朝", fixedJapanese},
    {u"MS PGothic", proportionalJapanese},   {u"ＭＳ Ｐゴシック", proportionalJapanese},
    {u"MS PMincho", proportionalJapanese},   {u"ＭＳ Ｐ明朝", proportionalJapanese},
    {u"MS UI Gothic", proportionalJapanese}, {u"Meiryo UI", proportionalJapanese},
    {u"Meiryo", proportionalJapanese},       {u"メイリオ", proportionalJapanese},
    {u"Yu Gothic", proportionalJapanese},    {u"游ゴシック", proportionalJapanese},
    {u"Yu Mincho", proportionalJapanese},    {u"游明朝", proportionalJapanese},
    {u"Yu Gothic UI", proportionalJapanese},
};

// The usual faces of other languages. Where they are missing, fontconfig is asked for a face of the language.
constexpr struct {
    std::u16string_view name;
    BYTE characterSet;
} facesOfLanguages[] = {
    {u"Malgun Gothic", HANGUL_CHARSET},
    {u"맑은 고딕", HANGUL_CHARSET},
    {u"Batang", HANGUL_CHARSET},
    {u"Gulim", HANGUL_CHARSET},
    {u"Microsoft JhengHei", CHINESEBIG5_CHARSET},
    {u"微軟正黑體", CHINESEBIG5_CHARSET},
    {u"PMingLiu", CHINESEBIG5_CHARSET},
    {u"新細明體", CHINESEBIG5_CHARSET},
    {u"Microsoft YaHei", GB2312_CHARSET},
    {u"微软雅黑", GB2312_CHARSET},
    {u"SimHei", GB2312_CHARSET},
    {u"黑体", GB2312_CHARSET},
    {u"KaiTi", GB2312_CHARSET},
    {u"楷体", GB2312_CHARSET},
    {u"SimSun", GB2312_CHARSET},
    {u"宋体", GB2312_CHARSET},
};

// Names are the same whatever their letter case, and as far as a LOGFONTW holds them.
std::u16string KeyOf(std::u16string_view name) { return FoldCase(std::u16string(name.substr(0, LF_FACESIZE - 1))); }

const char* TextOf(const FcPattern* pattern, const char* property, int number = 0) {
    FcChar8* text = nullptr;
    return FcPatternGetString(pattern, property, number, &text) == FcResultMatch ? reinterpret_cast<char*>(text)
                                                                                 : nullptr;
}

int NumberOf(const FcPattern* pattern, const char* property, int otherwise) {
    FcPatternGetInteger(pattern, property, 0, &otherwise);
    return otherwise;
}

bool HasCharacter(const FcPattern* pattern, char32_t character) {
    FcCharSet* characters = nullptr;
    return FcPatternGetCharSet(pattern, FC_CHARSET, 0, &characters) == FcResultMatch &&
           FcCharSetHasChar(characters, character);
}

// Null for what isn't a plain face with outlines.
std::shared_ptr<Face> DescribeSystemFace(const FcPattern* pattern) {
    FcBool outlines = FcFalse, colored = FcFalse, variable = FcFalse;
    FcPatternGetBool(pattern, FC_OUTLINE, 0, &outlines);
    FcPatternGetBool(pattern, FC_COLOR, 0, &colored);
    FcPatternGetBool(pattern, FC_VARIABLE, 0, &variable);  // each of its weights is listed too
    const char* path = TextOf(pattern, FC_FILE);
    if (!path || !outlines || colored || variable) return nullptr;

    auto face = std::make_shared<Face>(path, NumberOf(pattern, FC_INDEX, 0));
    // A narrow or wide face is first listed under the family of the ordinary ones, which it must not answer for.
    const bool ordinary = NumberOf(pattern, FC_WIDTH, FC_WIDTH_NORMAL) == FC_WIDTH_NORMAL;
    const int firstName = !ordinary && TextOf(pattern, FC_FAMILY, 1) ? 1 : 0;
    for (int i = firstName; const char* family = TextOf(pattern, FC_FAMILY, i); ++i) {
        face->families.push_back(Utf8ToUtf16(family));
    }
    if (const char* fullName = TextOf(pattern, FC_FULLNAME)) face->fullName = Utf8ToUtf16(fullName);
    face->style = {.weight = FcWeightToOpenType(NumberOf(pattern, FC_WEIGHT, FC_WEIGHT_REGULAR)),
                   .italic = NumberOf(pattern, FC_SLANT, FC_SLANT_ROMAN) != FC_SLANT_ROMAN};
    for (const CharacterSet& set : CharacterSets()) {
        if (HasCharacter(pattern, set.sample)) face->characterSets.push_back(set.number);
    }
    return face;
}

// The first that opens, of the right slant and the nearest weight.
std::shared_ptr<Face> Nearest(Faces faces, const FaceStyle& style) {
    const int weight = style.IsBold() ? 700 : 400;
    std::ranges::stable_sort(faces, {}, [&](const auto& face) {
        return std::pair(face->style.italic != style.italic, std::abs(face->style.weight - weight));
    });
    const auto found = std::ranges::find_if(faces, [](const auto& face) { return face->Open() != nullptr; });
    return found == faces.end() ? nullptr : *found;
}

bool HasLetters(const Faces& family) {
    const auto face = Nearest(family, {});
    return face && face->GlyphOf(U'A') != 0;
}

// For a playful face that is missing, such as that of comics, fontconfig knows only these. What they stand for is often
// a tiny script, or signs in place of letters.
bool AsksForAnyPlayfulFace(const FcPattern* pattern) {
    for (int i = 0; const char* family = TextOf(pattern, FC_FAMILY, i); ++i) {
        if (family == std::string_view("cursive") || family == std::string_view("fantasy")) return true;
    }
    return false;
}

class Catalog {
public:
    struct Family {
        std::u16string name;
        Faces faces;
        bool listed = true;  // false under the full name of a single face
    };

    Catalog() {
        const FcFontSet* fonts = config_ ? FcConfigGetFonts(config_.get(), FcSetSystem) : nullptr;
        for (int i = 0; fonts && i < fonts->nfont; ++i) {
            if (auto face = DescribeSystemFace(fonts->fonts[i])) system_.push_back({std::move(face), fonts->fonts[i]});
        }
        std::ranges::sort(system_, {}, [](const SystemFace& s) { return std::tie(s.face->path, s.face->index); });
        SortIntoFamilies();
    }

    Faces* Add(Faces faces) {
        Faces& added = added_.emplace_back(std::move(faces));
        SortIntoFamilies();
        return &added;
    }

    bool Remove(const void* added) {
        if (added_.remove_if([&](const Faces& faces) { return &faces == added; }) == 0) return false;
        SortIntoFamilies();
        return true;
    }

    const std::map<std::u16string, Family>& Families() const { return families_; }

    Faces FacesOf(std::u16string_view name) const {
        const auto found = families_.find(KeyOf(name));
        return found == families_.end() ? Faces{} : found->second.faces;
    }

    Faces AddedFacesWith(char32_t character) const {
        Faces with;
        for (const Faces& faces : added_) {
            // Not by GlyphOf, for which the signs of a symbol face stand for letters.
            std::ranges::copy_if(faces, std::back_inserter(with), [&](const auto& face) {
                return face->hasOutlines && FT_Get_Char_Index(face->Open(), character) != 0;
            });
        }
        return with;
    }

    Faces SystemFacesWith(char32_t character) const {
        Faces faces;
        for (const auto& [face, pattern] : system_) {
            if (HasCharacter(pattern, character)) faces.push_back(face);
        }
        return faces;
    }

    // The family with letters that the system would show in place of a missing one, and a plain one for a playful one.
    const std::u16string& Suggest(std::u16string_view name, BYTE characterSet) {
        const auto [place, isNew] = suggestions_.try_emplace({std::u16string(name), characterSet});
        const Pattern wanted(isNew && config_ ? FcPatternCreate() : nullptr, FcPatternDestroy);
        if (!wanted) return place->second;
        const auto add = [&](const char* property, const char* text) {
            FcPatternAddString(wanted.get(), property, reinterpret_cast<const FcChar8*>(text));
        };
        add(FC_FAMILY, Utf16ToUtf8(name).c_str());
        for (const CharacterSet& set : CharacterSets()) {
            if (set.number != characterSet) continue;
            add(FC_LANG, set.language);
            // Few faces have all that fontconfig asks of a language, so the sample counts too.
            const std::unique_ptr<FcCharSet, decltype(&FcCharSetDestroy)> sample(FcCharSetCreate(), FcCharSetDestroy);
            FcCharSetAddChar(sample.get(), set.sample);
            FcPatternAddCharSet(wanted.get(), FC_CHARSET, sample.get());
        }
        FcConfigSubstitute(config_.get(), wanted.get(), FcMatchPattern);
        if (AsksForAnyPlayfulFace(wanted.get())) return place->second = Suggest(u"sans-serif", characterSet);
        FcDefaultSubstitute(wanted.get());
        FcResult result;
        const std::unique_ptr<FcFontSet, decltype(&FcFontSetDestroy)> suggested(
            FcFontSort(config_.get(), wanted.get(), FcFalse, nullptr, &result), FcFontSetDestroy);
        for (int i = 0; suggested && i < suggested->nfont && place->second.empty(); ++i) {
            const char* family = TextOf(suggested->fonts[i], FC_FAMILY);
            if (family && HasLetters(FacesOf(Utf8ToUtf16(family)))) place->second = Utf8ToUtf16(family);
        }
        return place->second;
    }

private:
    struct SystemFace {
        std::shared_ptr<Face> face;
        const FcPattern* pattern;
    };

    // Added faces come first, so that they win over equal ones of the system.
    void SortIntoFamilies() {
        Faces all;
        for (const Faces& faces : added_) all.insert(all.end(), faces.begin(), faces.end());
        for (const SystemFace& system : system_) all.push_back(system.face);
        families_.clear();
        for (const auto& face : all) {
            for (const std::u16string& name : face->families) {
                families_.try_emplace(KeyOf(name), Family{name}).first->second.faces.push_back(face);
            }
        }
        // A name that is some face's own family belongs to those faces alone.
        std::map<std::u16string, Family> wider;
        for (const auto& face : all) {
            if (face->widerFamily.empty()) continue;
            wider.try_emplace(KeyOf(face->widerFamily), Family{face->widerFamily}).first->second.faces.push_back(face);
        }
        families_.merge(wider);
        for (const auto& face : all) {
            if (face->fullName.empty()) continue;
            families_.try_emplace(KeyOf(face->fullName), Family{face->fullName, {face}, false});
        }
        for (const auto& [name, family] : standIns) {
            const Faces faces = FacesOf(family);
            if (!faces.empty()) families_.try_emplace(KeyOf(name), Family{std::u16string(name), faces});
        }
    }

    std::unique_ptr<FcConfig, decltype(&FcConfigDestroy)> config_{FcInitLoadConfigAndFonts(), FcConfigDestroy};
    std::vector<SystemFace> system_;
    std::list<Faces> added_;  // a file each
    std::map<std::u16string, Family> families_;
    std::map<std::pair<std::u16string, BYTE>, std::u16string> suggestions_;
};

Catalog& TheCatalog() {
    static Catalog catalog;
    return catalog;
}

template <size_t size>
void CopyName(std::u16string_view name, char16_t (&to)[size]) {
    name.copy(to, size - 1);
}

struct ListedFont {
    ENUMLOGFONTEXW font;
    DWORD type;
};

void ListFamily(const Catalog::Family& family, BYTE characterSet, std::vector<ListedFont>& list) {
    const Face& face = *family.faces.front();
    for (const CharacterSet& set : CharacterSets()) {
        // A face of symbols has no sample at all, and counts as one for Latin text.
        const bool has = face.characterSets.empty() ? set.number == ANSI_CHARSET
                                                    : std::ranges::count(face.characterSets, set.number) > 0;
        if (!has || (characterSet != DEFAULT_CHARSET && characterSet != set.number)) continue;
        ListedFont& listed = list.emplace_back();
        listed.type = face.hasOutlines ? TRUETYPE_FONTTYPE : RASTER_FONTTYPE;
        listed.font.elfLogFont.lfCharSet = set.number;
        CopyName(family.name, listed.font.elfLogFont.lfFaceName);
        CopyName(family.name, listed.font.elfFullName);
        CopyName(set.script, listed.font.elfScript);
    }
}

std::vector<ListedFont> ListFonts(const LOGFONTW& filter) {
    const std::lock_guard guard(fontLock);
    const std::u16string wanted = KeyOf(filter.lfFaceName);
    std::vector<ListedFont> list;
    for (const auto& [key, family] : TheCatalog().Families()) {
        if (wanted.empty() ? family.listed : key == wanted) ListFamily(family, filter.lfCharSet, list);
    }
    return list;
}

}  // namespace

std::shared_ptr<Face> ChooseFace(std::u16string_view name, BYTE characterSet, const FaceStyle& style) {
    Catalog& catalog = TheCatalog();
    if (name.starts_with(u'@')) name.remove_prefix(1);  // asks for the face's variant for vertical text
    if (auto face = Nearest(catalog.FacesOf(name), style)) return face;
    const auto usual =
        std::ranges::find(facesOfLanguages, KeyOf(name), [](const auto& row) { return KeyOf(row.name); });
    if (usual != std::end(facesOfLanguages)) characterSet = usual->characterSet;
    // Fontconfig takes a Chinese face that has the characters too for as good.
    const Faces japanese = characterSet == SHIFTJIS_CHARSET ? catalog.FacesOf(fixedJapanese) : Faces{};
    if (auto face = Nearest(japanese, style)) return face;
    if (auto face = Nearest(catalog.FacesOf(catalog.Suggest(name, characterSet)), style)) return face;
    return FindFaceWith(U'A', style);
}

std::shared_ptr<Face> FindFaceWith(char32_t character, const FaceStyle& style) {
    if (auto own = Nearest(TheCatalog().AddedFacesWith(character), style)) return own;
    const auto japanese = Nearest(TheCatalog().FacesOf(fixedJapanese), style);
    if (japanese && japanese->hasOutlines && japanese->GlyphOf(character) != 0) return japanese;
    return Nearest(TheCatalog().SystemFacesWith(character), style);
}

HANDLE AddFontMemResourceEx(const void* file, DWORD size, void*, DWORD* faceCount) {
    const std::lock_guard guard(fontLock);
    Faces faces = Face::ReadFile({static_cast<const FT_Byte*>(file), size});
    *faceCount = static_cast<DWORD>(faces.size());
    if (faces.empty() || MustFail("AddFontMemResourceEx")) return nullptr;
    return TheCatalog().Add(std::move(faces));
}

BOOL RemoveFontMemResourceEx(HANDLE fonts) {
    const std::lock_guard guard(fontLock);
    return TheCatalog().Remove(fonts);
}

int EnumFontFamiliesExW(HDC, const LOGFONTW* filter, FONTENUMPROCW callback, LPARAM parameter, DWORD) {
    const TEXTMETRICW metrics;
    for (const auto& [font, type] : ListFonts(*filter)) {
        if (callback(&font, &metrics, type, parameter) == 0) return 0;
    }
    return 1;
}

static const Export gdi32[] = {
    {"EnumFontFamiliesExW", EnumFontFamiliesExW},
};
extern const ExportTable fontCatalogExports{"gdi32.dll", gdi32};

}  // namespace win
