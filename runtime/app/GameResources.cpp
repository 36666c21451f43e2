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

std::vector<std::string> preloadedArchives;
std::vector<void*> registeredFonts;

// The data folder's path without its last separator.
std::string DataStem() {
    const std::string path = DataPath();
    return path.substr(0, path.size() - 1);
}

void RegisterFonts() {
    for (const std::string& folder : {std::string(), DataFolder()}) {
        for (const char* pattern : {"*.ttf", "*.ttc"}) {
            for (const std::string& name : ListGameFiles(folder + pattern)) {
                const auto file = StaysInGameFolder(name) ? ReadGameFile(folder + name) : std::nullopt;
                if (void* fonts = file ? AddFontFile(*file) : nullptr) registeredFonts.push_back(fonts);
            }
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
    for (const qz::FileInfo& file : qz::FindFileInfo((DataPath() + "*.vorn").c_str())) {
        if (!file.isDirectory) preload(DataPath() + file.name, file.size);
    }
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
    for (void* fonts : std::exchange(registeredFonts, {})) RemoveFontFile(fonts);
}
