#include "QzFontDefault.h"
#include "QzFontHandle.h"
#include "QzFontImage.h"
#include "QzGraphicsClients.h"
#include "QzGraphicsTypes.h"
#include "QzLog.h"

// The start and the end of the fonts, and what happens to all of them at once.
namespace qz {

namespace {

constexpr int mostFonts = 256;

bool IsRunning() { return IsHandleTypeRegistered(HandleType::Font); }

int ResetFontHandles(bool deleteOnly) {
    AddLogTextUtf16(u"フォントの初期化を行います\n");
    {
        const LogIndent indent;
        ReleaseHandlesOfType(HandleType::Font);
        if (!deleteOnly) RefreshDefaultFont();
    }
    AddLogTextUtf16(u"フォントの初期化は正常に終了しました\n");
    return 0;
}

// Makes the font anew, at the same handle and with the same settings, but without its image glyphs.
void RebuildFont(int handle) {
    FontHandle* old = GetFontHandleRecord(handle);
    if (!old) return;
    const FontDescription description = old->description;
    const int codePage = old->codePage, charCodeOverride = old->charCodeOverride, space = old->space;
    const std::optional<int> lineSpace = old->lineSpace;
    const std::unique_ptr<FontImage> image = std::move(old->image);
    ReleaseHandle(handle);

    const FontCreateParams params = GetFontCreateParams();
    FontHandle* font =
        GetFontHandleRecord(image ? CreateFontFromImage(params, image->bytes, description.edgeSize, handle)
                                  : CreateFontToHandleW(params, description, handle));
    if (!font) return;
    font->codePage = codePage;
    font->charCodeOverride = charCodeOverride;
    font->space = space;
    font->lineSpace = lineSpace;
}

}  // namespace

int InitializeFontSystem() {
    return RegisterHandleType<FontHandle, DumpFontHandleInfo>(mostFonts, u"Font") < 0 ? -1 : ResetFonts();
}

// The settings of the default font outlive a change of the screen mode.
int EndFontSystem() {
    if (!IsRunning()) return -1;
    KeepDefaultFontSpace();
    ResetFontHandles(true);
    UnregisterHandleType(HandleType::Font);
    DeleteBuiltInGlyphs();
    if (!screenSettings.changingMode) ForgetDefaultFontSettings();
    return 0;
}

int ResetFonts() { return ResetFontHandles(false); }

int RebuildAllFontHandles() {
    if (!IsRunning()) return -1;
    const int formerDefault = PrepareDefaultFontRebuild();
    std::vector<int> handles;
    ForEachHandle<FontHandle>([&](const FontHandle& font) { handles.push_back(font.handle); });
    for (const int handle : handles) RebuildFont(handle);
    AdoptDefaultFont(formerDefault);
    return 0;
}

}  // namespace qz
