/*
 * Keeps one optional picture and presents it through the back screen, whose contents are captured
 * first and drawn back afterwards. PaintInactiveImage wraps this in a saved draw state and a
 * raised `painting` flag, and undoes both on success and failure alike.
 */
#include "QzInactiveImage.h"

#include <utility>

#include "QzGraph.h"
#include "QzGraphicsScreen.h"
#include "QzGraphicsState.h"
#include "QzSystemState.h"
#include "QzWindowSystem.h"

namespace qz {

namespace {

std::optional<BaseImage> inactiveImage;
bool painting = false;

int PresentInPlaceOfScreen(int picture, int keptScreen) {
    const auto [width, height] = GetScreenSizeSetting();
    SelectDrawTarget(backScreen);
    // Nothing has been drawn yet, so a failed capture leaves the back screen untouched.
    if (CaptureDrawTargetToGraph(0, 0, width, height, keptScreen) < 0) return -1;
    ChangeDrawBlendMode(BlendMode::None, 255);
    SetBrightColor(255, 255, 255);
    SetAddColor(0, 0, 0);
    SetSamplingFilter(SamplingFilter::Bilinear);
    DrawGraphStretched(0, 0, width, height, picture, false);
    const VSyncPause pause;
    const int result = PresentBackScreen();
    // Drawn back even when the present has failed; the result was taken before. The settings made
    // above still hold, so the copy goes back without blending or tinting.
    DrawGraphAt(0, 0, keptScreen, false);
    return result;
}

}  // namespace

void SetInactiveImage(std::optional<BaseImage> image) { inactiveImage = std::move(image); }
bool HasInactiveImage() { return inactiveImage.has_value(); }
// False while painting, so the picture's own present isn't taken for a frame of the program.
bool IsInactiveImageInTheWay() { return inactiveImage && !painting && !IsWindowActive(); }

int PaintInactiveImage() {
    if (IsEndRequested()) return 0;
    if (!inactiveImage) return -1;
    const bool ranInBackground = GetRunInBackgroundFlag();
    SetRunInBackgroundFlag(true);  // or each draw would wait for the window
    painting = true;
    const DrawStateSnapshot before = SaveDrawState();

    // Graphs that live no longer than this need no care when the device is lost.
    const int picture = MakeGraphFromBaseImage(*inactiveImage);
    const int keptScreen = MakeGraphWithSettings({}, screenSettings.width, screenSettings.height);
    const int result = picture < 0 || keptScreen < 0 ? -1 : PresentInPlaceOfScreen(picture, keptScreen);
    DeleteGraphHandle(picture);
    DeleteGraphHandle(keptScreen);

    RestoreDrawState(before);
    painting = false;
    SetRunInBackgroundFlag(ranInBackground);
    return result;
}

}  // namespace qz
