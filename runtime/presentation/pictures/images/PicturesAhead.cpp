#include "PicturesAhead.h"

#include <algorithm>
#include <vector>

#include "GameFolder.h"
#include "GraphicCache.h"
#include "PictureImageCache.h"
#include "QzGraphAhead.h"
#include "QzSystem.h"
#include "RunState.h"
#include "Strings.h"

namespace {

struct Begun {
    std::string name;
    int lastNamed;  // the time of the last wait with this name in the lines after it
};
std::vector<Begun> begun;

bool IsBegun(const std::string& name) { return std::ranges::find(begun, name, &Begun::name) != begun.end(); }

bool IsCached(const std::string& name) { return pictureImageCache.entries.contains(name); }

// An open movie from an archive takes the room of a copy, and a choice of many would fill the disk.
bool IsOneMovieTooMany(const std::string& name) {
    return IsMovieFileName(name) && std::ranges::any_of(begun, IsMovieFileName, &Begun::name);
}

// A name with control codes isn't known before its line runs.
bool CanBeLoadedAhead(const std::string& name) {
    return name.find_first_of("\\<") == name.npos &&
           (IsMovieFileName(name) || AsciiLowerCase(name).ends_with(".png")) && !IsCached(name) &&
           StaysInGameFolder(name);
}

void GiveUp(const Begun& picture) { qz::GiveUpGraphAhead((DataPath() + picture.name).c_str()); }

}  // namespace

void LoadPicturesAhead(std::span<const std::string* const> names) {
    constexpr size_t most = 8;
    // A loop with several waits may pass by its pictures in every frame, and would load them each time.
    constexpr int patience = 5'000;  // milliseconds
    if (TestPlayMode()) return;      // the author goes on editing the files

    const int now = qz::GetMillisecondCount();
    for (Begun& picture : begun) {
        if (std::ranges::any_of(names, [&](const auto* name) { return *name == picture.name; })) {
            picture.lastNamed = now;
        }
    }
    std::erase_if(begun, [&](const Begun& picture) {
        if (!IsCached(picture.name) && qz::MillisecondsBetween(picture.lastNamed, now) < patience) return false;
        GiveUp(picture);
        return true;
    });
    for (const std::string* name : names) {
        if (begun.size() == most) return;
        if (IsBegun(*name) || !CanBeLoadedAhead(*name) || IsOneMovieTooMany(*name)) continue;
        qz::LoadGraphAhead((DataPath() + *name).c_str(), qz::GraphNeed::Later);
        begun.push_back({*name, now});
    }
}

void ForgetPicturesAhead() {
    std::ranges::for_each(begun, GiveUp);
    begun.clear();
}
