#include "Icons.h"

#include <map>
#include <string>
#include <vector>

#include "GameFolder.h"
#include "GlyphCache.h"
#include "QzGraphics.h"
#include "Strings.h"

namespace {

const std::string iconFolder = "BasicData\\";
constexpr std::string_view namePrefix = "icon", nameSuffix = ".png";
constexpr size_t mostDigits = 4;
constexpr int firstNumberWithFourDigits = 1000;

struct IconEntry {
    std::vector<std::string> untriedFiles;  // the last that loads is the icon
    Icon icon;
};
std::map<int, IconEntry> icons;

int NumberOf(std::string_view file) { return LeadingNumber(file.substr(namePrefix.size(), mostDigits)); }

void AddIcon(std::string_view file) {
    if (const int number = NumberOf(file); number >= 0) icons[number].untriedFiles.emplace_back(file);
}

void AddListedIcons(const FileBytes& list) {
    const std::string text(list.begin(), list.end());
    for (const std::string_view line : SplitLines(text.c_str())) {
        if (line.size() >= namePrefix.size()) AddIcon(line);
    }
}

// "icon7.png" and "icon007.png" are icon 7; "icon0007.png" is none.
void AddIconsOfFolder() {
    for (const std::string& file : ListGameFiles(DataFolder() + iconFolder + "icon*.png")) {
        const size_t digits = file.size() - namePrefix.size() - nameSuffix.size();
        if (digits < mostDigits || (digits == mostDigits && NumberOf(file) >= firstNumberWithFourDigits)) AddIcon(file);
    }
}

}  // namespace

void LoadIcons(GraphicsReload reason) {
    FlushGlyphCache();
    for (const auto& [number, entry] : icons) {
        if (reason != GraphicsReload::ModeChanged && entry.icon.graph != -1) qz::DeleteGraphHandle(entry.icon.graph);
    }
    icons.clear();
    // A plain text, in spite of its name, which names the files where the folder is not to be searched.
    if (const auto list = ReadDataFile(iconFolder + "EncodedIconList.xxxxx")) {
        AddListedIcons(*list);
    } else {
        AddIconsOfFolder();
    }
}

std::optional<Icon> FindIcon(int number) {
    // An error box may load the icons anew, so no entry is held while a file is read.
    while (icons.contains(number)) {
        IconEntry& entry = icons[number];
        if (entry.icon.graph != -1) return entry.icon;
        if (entry.untriedFiles.empty()) break;
        const std::string file = iconFolder + entry.untriedFiles.back();
        entry.untriedFiles.pop_back();

        Icon icon{.graph = LoadDividedGraphic(file, {}, nullptr, true)};
        if (icon.graph != -1) qz::QueryGraphSize(icon.graph, &icon.width, &icon.height);
        icons[number].icon = icon;
    }
    return std::nullopt;
}
