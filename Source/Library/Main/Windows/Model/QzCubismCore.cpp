/*
 * Loads the Cubism Core DLL when first asked, looks up its entry points into the shared
 * `cubismCore`, and releases both again. The pointers lie in the order of cubismEntryPoints, so an
 * index in one serves the other.
 */
#include "QzCubismCore.h"

#include <algorithm>
#include <utility>

#include "QzChar.h"
#include "QzLog.h"
#include "modules.h"

namespace qz {

CubismCore cubismCore;

namespace {

int ReportMissing(const CubismEntryPoint& entry) {
    AddLogTextUtf16(WCharFormat(u"Error : Live2D API _%S@%d", entry.name, entry.argumentBytes) +
                    std::u16string(entry.tabs, u'\t') + u"を取得できませんでした\n");
    return -1;
}

}  // namespace

int LoadCubismCoreLibrary() {
    auto& [path, module, entryPoints] = cubismCore;
    // A module with a missing entry point stays loaded, so later calls skip the loading but report
    // the first missing one again.
    if (!module) {
        module = win::LoadLibraryW(path.empty() ? u"Live2DCubismCore.dll" : path.c_str());
        if (!module)
            return path.empty() ? -1 : AddErrorLogTextUtf16(u"Live2DCubismCore.dll の読み込みに失敗しました\n");
        AddLogTextUtf16(u"Live2DCubismCore.dll の読み込みに成功しました\n");
        std::ranges::transform(cubismEntryPoints, entryPoints.begin(), [](const CubismEntryPoint& entry) {
            return win::GetProcAddress(static_cast<win::HMODULE>(cubismCore.module), entry.name);
        });
    }
    const auto missing = std::ranges::find(entryPoints, nullptr);
    return missing == entryPoints.end() ? 0 : ReportMissing(cubismEntryPoints[missing - entryPoints.begin()]);
}

int UnloadCubismCoreLibrary() {
    if (cubismCore.module) win::FreeLibrary(static_cast<win::HMODULE>(std::exchange(cubismCore.module, nullptr)));
    // Cleared along with the module, as the pointers would lead into unloaded code. A second call
    // does nothing more.
    cubismCore.entryPoints = {};
    return 0;
}

}  // namespace qz
