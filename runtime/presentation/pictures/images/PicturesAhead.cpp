#include "PicturesAhead.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "GameFolder.h"
#include "GraphicCache.h"
#include "PictureImageCache.h"
#include "QzGraphAhead.h"
#include "RunState.h"
#include "Strings.h"

namespace {

std::vector<std::string> begun;

// A name with control codes isn't known before its line runs.
bool CanBeLoadedAhead(const std::string& name) {
    return name.find_first_of("\\<") == name.npos &&
           (IsMovieFileName(name) || AsciiLowerCase(name).ends_with(".png")) &&
           !pictureImageCache.entries.contains(name) && StaysInGameFolder(name);
}

void GiveUp(const std::string& name) { qz::GiveUpGraphAhead((DataPath() + name).c_str()); }

}  // namespace

void LoadPicturesAhead(std::span<const std::string* const> names) {
    constexpr size_t most = 8;
    std::vector<std::string> wanted;
    bool hasMovie = false;
    // In test play the author goes on editing the files.
    for (size_t i = 0; i < names.size() && wanted.size() < most && !TestPlayMode(); ++i) {
        const std::string& name = *names[i];
        if (std::ranges::find(wanted, name) != wanted.end() || !CanBeLoadedAhead(name)) continue;
        // An open movie from an archive takes the room of a copy. A choice of many would fill the disk.
        if (IsMovieFileName(name) && std::exchange(hasMovie, true)) continue;
        wanted.push_back(name);
    }
    for (const std::string& name : begun) {
        if (std::ranges::find(wanted, name) == wanted.end()) GiveUp(name);
    }
    for (const std::string& name : wanted) {
        if (std::ranges::find(begun, name) != begun.end()) continue;
        qz::LoadGraphAhead((DataPath() + name).c_str(), qz::GraphNeed::Later);
    }
    begun = std::move(wanted);
}

void ForgetPicturesAhead() { LoadPicturesAhead({}); }
