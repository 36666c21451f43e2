#include "ImagesAhead.h"

#include "GameFolder.h"
#include "GraphicCache.h"
#include "QzGraphAhead.h"

namespace {

bool MayBeImage(const std::string& name) {
    return !name.empty() && !name.starts_with('<') && !IsMovieFileName(name) && StaysInGameFolder(name);
}

}  // namespace

ImagesAhead::ImagesAhead(const std::vector<std::string>& names) {
    for (const std::string& name : names) {
        if (name == names.front() || !MayBeImage(name) || !begun_.insert(name).second) continue;
        qz::LoadGraphAhead((DataPath() + name).c_str());
    }
}

ImagesAhead::~ImagesAhead() {
    for (const std::string& name : begun_) qz::GiveUpGraphAhead((DataPath() + name).c_str());
}

int TakeImageAhead(const std::string& name) { return qz::TakeGraphAhead((DataPath() + name).c_str()); }
