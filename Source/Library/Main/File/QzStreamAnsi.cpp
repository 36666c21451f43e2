// Stream functions and paths in the narrow char code, on top of the wide ones.
#include "QzChar.h"
#include "QzStream.h"

namespace qz {

namespace {

// The adapters below capture nothing, so they find the program's functions here, at each call.
StreamFunctionsAnsi narrowFunctions;

// Serves both directions: the name goes through convertName and the other fields are copied. The
// braces fill To by position, so its fields must keep this order.
template <class To, class From, class Convert>
std::vector<To> ConvertFindInfo(const std::vector<From>& files, Convert convertName) {
    std::vector<To> converted;
    for (const From& file : files) {
        converted.push_back({convertName(file.name), file.isDirectory, file.size, file.created, file.written});
    }
    return converted;
}

constexpr StreamFunctions adapters = {
    .Open = [](const std::u16string& path, OpenFlags flags) { return narrowFunctions.Open(WideToNarrow(path), flags); },
    .ChangeDir = [](const std::u16string& path) { return narrowFunctions.ChangeDir(WideToNarrow(path)); },
    .GetDir = [] { return NarrowToWide(narrowFunctions.GetDir()); },
    .Find =
        [](const std::u16string& pattern) {
            return ConvertFindInfo<FindInfo>(narrowFunctions.Find(WideToNarrow(pattern)), NarrowToWide);
        },
};

}  // namespace

int SetStreamFunctionsAnsi(const StreamFunctionsAnsi* functions) {
    // Stored before the adapters are installed, since they call through this copy. A null leaves
    // the copy in place but takes the adapters out of use.
    if (functions) narrowFunctions = *functions;
    return SetStreamFunctions(functions ? &adapters : nullptr);
}

std::vector<FileInfo> FindFileInfo(const char* pattern) {
    return ConvertFindInfo<FileInfo>(GetStreamFunctions().Find(NarrowToWide(pattern)), WideToNarrow);
}

std::string MakeFullPathAnsi(std::string_view path, const char* directory) {
    // The base is settled here, so MakeFullPath gets a directory in either case and doesn't ask
    // the table itself. The current directory comes from the wide table, which may be the adapters
    // above.
    const std::u16string base = directory ? NarrowToWide(directory) : StreamGetCurrentDir();
    return WideToNarrow(MakeFullPath(NarrowToWide(path), &base));
}

}  // namespace qz
