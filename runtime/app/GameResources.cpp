#include "GameResources.h"

#include <algorithm>
#include <utility>

#include "BuiltinText.h"
#include "ErrorReport.h"
#include "GameFolder.h"
#include "LongWork.h"
#include "Memory.h"
#include "QzFile.h"
#include "QzLog.h"
#include "SystemWin.h"

namespace {

constexpr std::string_view archiveEnding = ".vorn";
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

// Gives how many bytes it keeps in memory, which must not be more than there is room for.
int64_t RegisterFont(const std::string& name, int64_t room) {
    if (qz::GetFileSizeByPath((gameFolders.game + name).c_str()) > room) {
        qz::AddLogText("The game's fonts are too large together. Left out: " + name + "\n");
        return 0;
    }
    const auto file = ReadGameFile(name);
    void* const fonts = file ? AddFontFile(*file) : nullptr;
    if (!fonts) return 0;
    registeredFonts.push_back(fonts);
    return std::ssize(*file);
}

void RegisterFonts() {
    int64_t room = 256 * megabyte;
    for (const std::string& folder : {std::string(), DataFolder()}) {
        for (const char* pattern : {"*.ttf", "*.ttc"}) {
            for (const std::string& name : ListGameFiles(folder + pattern)) {
                if (StaysInGameFolder(name)) room -= RegisterFont(folder + name, room);
            }
        }
    }
}

// The archive of the whole data folder and those of its folders, each with its size.
void ForEachArchive(const auto& use) {
    const std::string whole = DataStem() + std::string(archiveEnding);
    if (const int64_t size = qz::GetFileSizeByPath(whole.c_str()); size >= 0) use(whole, size);
    for (const qz::FileInfo& file : qz::FindFileInfo((DataPath() + "*" + std::string(archiveEnding)).c_str())) {
        if (!file.isDirectory) use(DataPath() + file.name, file.size);
    }
}

int64_t PreloadArchives() {
    const int64_t budget = std::min(FreeMegabytes() * megabyte / 100 * preloadPercent, largestPreloadBudget);
    int64_t taken = 0;
    ForEachArchive([&](const std::string& path, int64_t size) {
        const bool fits = size < largestPreloadedArchive && size <= budget - taken;
        if (!fits || qz::PreloadArchive(path.c_str(), true) != 0) return;
        taken += size;
        preloadedArchives.push_back(path);
    });
    return taken;
}

}  // namespace

bool FindGameData() {
    qz::SetUseArchive(true);
    qz::SetArchiveExtension("vorn");
    qz::SetArchiveKeyString(nullptr);
    qz::SetArchivePriority(qz::ArchivePriority::ArchiveFirst);
    return qz::GetFileSizeByPath((DataStem() + ".vorn").c_str()) >= 0 || !qz::FindFileInfo(DataStem().c_str()).empty();
}

bool CheckArchives() {
    bool readable = true;
    ForEachArchive([&](const std::string& path, int64_t) {
        // The library lists the files of an archive that opens as those of its folder. A damaged one does no harm where
        // the folder itself has files.
        watchMemory();
        const std::string folder = path.substr(0, path.size() - archiveEnding.size());
        if (!readable || !qz::FindFileInfo((folder + "/*").c_str()).empty()) return;
        ShowSystemMessage(GetBuiltinText(text::readFailedTitle),
                          FormatBuiltinText(text::archiveIsUnreadable, path.substr(gameFolders.game.size())));
        readable = false;
    });
    return readable;
}

int OpenGameResources() {
    RegisterFonts();
    return static_cast<int>(PreloadArchives() / megabyte);
}

void CloseGameResources() {
    for (const std::string& path : std::exchange(preloadedArchives, {})) qz::ReleasePreloadedArchive(path.c_str());
    for (void* fonts : std::exchange(registeredFonts, {})) RemoveFontFile(fonts);
}
