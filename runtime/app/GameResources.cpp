#include "GameResources.h"

#include <algorithm>
#include <utility>

#include "GameFolder.h"
#include "Memory.h"
#include "QzFile.h"
#include "SystemWin.h"

namespace {

constexpr int64_t megabyte = 1 << 20;
constexpr int64_t largestPreloadedArchive = 128 * megabyte, largestPreloadBudget = 3000 * megabyte;
constexpr int preloadPercent = 60;  // of the free memory

std::vector<std::string> preloadedArchives, registeredFonts;

// The data folder's path without its last separator.
std::string DataStem() {
    const std::string path = DataPath();
    return path.substr(0, path.size() - 1);
}

// Calls `use` with the path and the size of each file of the folder that the pattern finds.
void ForEachFile(const std::string& folder, const std::string& pattern, const auto& use) {
    for (const qz::FileInfo& file : qz::FindFileInfo((folder + pattern).c_str())) {
        if (!file.isDirectory) use(folder + file.name, file.size);
    }
}

void RegisterFonts() {
    for (const std::string& folder : {gameFolders.game, DataPath()}) {
        for (const char* pattern : {"*.ttf", "*.ttc"}) {
            ForEachFile(folder, pattern, [](const std::string& path, int64_t) {
                if (AddFontFile(path)) registeredFonts.push_back(path);
            });
        }
    }
}

void PreloadArchives() {
    int64_t budget = std::min(FreeMegabytes() * megabyte / 100 * preloadPercent, largestPreloadBudget);
    const auto preload = [&](const std::string& path, int64_t size) {
        if (size < 0 || size >= largestPreloadedArchive || size > budget || qz::PreloadArchive(path.c_str()) != 0)
            return;
        budget -= size;
        preloadedArchives.push_back(path);
    };
    const std::string whole = DataStem() + ".vorn";
    preload(whole, qz::GetFileSizeByPath(whole.c_str()));
    ForEachFile(DataPath(), "*.vorn", preload);
}

}  // namespace

bool FindGameData() {
    qz::SetUseArchive(true);
    qz::SetArchiveExtension("vorn");
    qz::SetArchiveKeyString(nullptr);
    qz::SetArchivePriority(qz::ArchivePriority::ArchiveFirst);
    return qz::GetFileSizeByPath((DataStem() + ".vorn").c_str()) >= 0 || !qz::FindFileInfo(DataStem().c_str()).empty();
}

void OpenGameResources() {
    RegisterFonts();
    PreloadArchives();
}

void CloseGameResources() {
    for (const std::string& path : std::exchange(preloadedArchives, {})) qz::ReleasePreloadedArchive(path.c_str());
    for (const std::string& path : std::exchange(registeredFonts, {})) RemoveFontFile(path);
}
