#include "Backdrop.h"

#include "BuiltinText.h"
#include "ErrorReport.h"
#include "Escapes.h"
#include "Game_Database.h"
#include "Game_ScreenState.h"
#include "MapDrawing.h"
#include "Numbers.h"
#include "Strings.h"

namespace {

constexpr int eighthsPerPixel = 8;
constexpr int largestParallaxDivisor = 999;

// One of the two pieces into which the wrap cuts the image along an axis.
struct Piece {
    int source, size;  // in the image
    int at;            // on the screen, when it is drawn as it is
    float from, to;    // on the screen, when it is stretched
};

// Where the image begins along an axis, in eighths of a pixel.
int WrapPosition(int travel, int size, int64_t display, int parallaxDivisor, int shake) {
    constexpr int64_t eighthsPerQuarter = eighthsPerPixel / quartersPerPixel;
    const int64_t parallax = parallaxDivisor == 0 ? 0 : -eighthsPerQuarter * display / parallaxDivisor;
    return FloorRemainder(travel + parallax + shake, size * eighthsPerPixel);
}

// The display origin on the lap of a looping map that is nearest to `before`, so that it doesn't leap at the seam.
int64_t Unwound(int display, int64_t before, const MapAxis& axis) {
    if (!axis.loops) return display;
    const int halfLap = axis.Quarters() / 2;
    return before + OnRing(display - before + halfLap, axis.Quarters()) - halfLap;
}

std::array<Piece, 2> CutAt(int position, int size, int64_t zoomCenter, const MapZoom& zoom) {
    const int pixels = position / eighthsPerPixel;
    const auto edge = [&](int pixel, int64_t unzoomed) {
        const int64_t shift = (pixel - zoomCenter) * (zoom.percent - MapZoom::normal) * ScreenScale() / MapZoom::normal;
        return static_cast<float>(WithinReach(unzoomed + shift));
    };
    // A stretched image that has moved by half a pixel shows its last column or row at the screen's edge already.
    const bool roundsUp = pixels == 0 && position >= eighthsPerPixel / 2;
    if (roundsUp && zoom.percent * ScreenScale() != MapZoom::normal)
        return CutAt(eighthsPerPixel, size, zoomCenter, zoom);
    const float begin = edge(0, 0), seam = edge(pixels, position * ScreenScale() / eighthsPerPixel);
    return {Piece{0, size - pixels, pixels, seam, edge(size, size * ScreenScale())},
            Piece{size - pixels, pixels, 0, begin, seam}};
}

// Gives the file of the panorama row that the settings name, and takes its speeds and parallax divisor.
std::string TakeRow(BackdropSettings& settings) {
    const auto item = [row = settings.number](int item) {
        return GetDbNumber(systemDatabase, systemType::panoramas, row, item);
    };
    settings.speedX = item(1);
    settings.speedY = item(2);
    if (GetDbItemCount(systemDatabase, systemType::panoramas) > 3) settings.parallaxDivisor = item(3);
    return GetDbString(systemDatabase, systemType::panoramas, settings.number, 0);
}

// Fog that multiplies has no opacity. The plain Multiply would ignore its alpha too, and draw its holes black.
void SetFogBlend() {
    constexpr std::array modes{qz::BlendMode::Alpha, qz::BlendMode::Add, qz::BlendMode::Subtract};
    if (gameSystem.fogBlend >= std::ssize(modes)) return SetBlend(qz::BlendMode::MultiplyByParameter, 255);
    SetBlend(modes[std::max(gameSystem.fogBlend, 0)], std::clamp(gameSystem.fogOpacity, 0, HighestOpacity()));
}

}  // namespace

bool& Backdrop::TextChanged() const { return IsFog() ? screenState.fogTextChanged : screenState.panoramaTextChanged; }

bool Backdrop::Load(const std::string& fileName) {
    if (fileName != fileName_) loads_.Restart();
    driftsOn_ = loads_.Note();
    fileName_ = fileName;
    if (!driftsOn_) {
        travelX_ = travelY_ = 0;
        displayX_ = gameMap.displayX;
        displayY_ = gameMap.displayY;
    }
    const bool loaded = LoadGraphic(fileName_);
    imageEntry_ = FindCachedGraphic(fileName_);
    return loaded;
}

void Backdrop::LoadImageAgain() {
    if (imageEntry_ == noGraphicEntry) return;
    LoadGraphic(fileName_);
    imageEntry_ = FindCachedGraphic(fileName_);
}

void Backdrop::ApplyNumber() {
    BackdropSettings& settings = Settings();
    number_ = settings.number;
    std::string fileName;
    if (number_ == BackdropSettings::none) {
        settings.text.clear();
    } else if (number_ == BackdropSettings::byText) {
        fileName = RevertArglessEscapes(settings.text);
    } else if (number_ >= 0) {
        fileName = TakeRow(settings);
    }
    if (!Load(fileName)) {
        ShowErrorBox(IsFog() ? FormatBuiltinText(text::fogRowHasNoImage, number_)
                             : FormatBuiltinText(text::panoramaRowHasNoImage, number_),
                     fileName);
        settings.text.clear();
    } else if (!fileName.empty()) {
        settings.text = fileName;
        if (!driftsOn_) Drift();
    }
}

void Backdrop::ApplyText() {
    TextChanged() = false;
    BackdropSettings& settings = Settings();
    const std::string text = settings.text;
    const auto lines = SplitLines(text);
    const std::string fileName = lines.empty() ? "" : RevertArglessEscapes(lines[0]);
    if (text.find('\n') != text.npos) settings.text = fileName;
    if (lines.size() > 1) settings.speedX = LeadingNumber(lines[1]);
    if (lines.size() > 2) settings.speedY = LeadingNumber(lines[2]);
    if (lines.size() > 3) {
        settings.parallaxDivisor = std::clamp(LeadingNumber(lines[3]), -largestParallaxDivisor, largestParallaxDivisor);
    }
    if (!Load(fileName)) {
        ShowErrorBox(GetBuiltinText(IsFog() ? text::fogImageIsMissing : text::panoramaImageIsMissing), fileName);
    } else if (fileName.empty()) {
        settings.number = BackdropSettings::none;
    } else {
        CheckSize();
        settings.number = BackdropSettings::byText;
    }
    number_ = settings.number;
}

void Backdrop::ApplyChanges() {
    // The text comes first: applying a number would replace it, and a new map sets its text under the old map's number.
    if (TextChanged()) ApplyText();
    if (number_ != Settings().number) ApplyNumber();
}

void Backdrop::Foresee(BackdropSettings& settings) const {
    if (TextChanged()) {
        settings.number = settings.text.empty() ? BackdropSettings::none : BackdropSettings::byText;
    } else if (settings.number >= 0 && settings.number != number_) {
        settings.text = TakeRow(settings);
    }
}

void Backdrop::Restore() {
    const BackdropSettings saved = Settings();
    // Applying a text leaves one line of it, so a longer one was written just before the game was saved.
    TextChanged() = saved.text.find('\n') != saved.text.npos;
    if (TextChanged()) return;
    ApplyNumber();
    Settings() = saved;
}

void Backdrop::CheckSize() const {
    const int width = CachedGraphicAt(imageEntry_).width, height = CachedGraphicAt(imageEntry_).height;
    if (width >= GameWidth() && height >= GameHeight()) return;
    using Format = BuiltinFormat<int, int, int, int>;
    constexpr Format fog = text::fogIsTooSmall, panorama = text::panoramaIsTooSmall;
    ShowErrorBox(FormatBuiltinText(IsFog() ? fog : panorama, width, height, GameWidth(), GameHeight()), fileName_,
                 GetBuiltinText(text::enlargeImageToScreen));
}

void Backdrop::FollowDisplay() {
    displayX_ = Unwound(gameMap.displayX, displayX_, gameMap.AxisX());
    displayY_ = Unwound(gameMap.displayY, displayY_, gameMap.AxisY());
}

void Backdrop::UpdateScroll() {
    loads_.Advance();
    Drift();
}

void Backdrop::Drift() {
    FollowDisplay();
    const CachedGraphic& image = CachedGraphicAt(imageEntry_);
    if (!IsShown() || image.Graph() < 0) return;
    // At lower frame rates the panorama keeps its pace, and the fog slows down.
    const auto step = [this](int64_t speed) { return IsFog() ? speed / FrameUnit() : speed * FrameUnit(); };
    travelX_ = FloorRemainder(travelX_ + step(Settings().speedX), image.width * eighthsPerPixel);
    travelY_ = FloorRemainder(travelY_ + step(Settings().speedY), image.height * eighthsPerPixel);
}

void Backdrop::Draw() {
    ApplyChanges();
    FollowDisplay();
    const CachedGraphic& image = CachedGraphicAt(imageEntry_);
    const MapZoom zoom;
    if (!IsShown() || image.Graph() < 0 || zoom.ShowsNothing()) return;

    if (IsFog()) {
        SetFogBlend();
    } else {
        SetBlend(qz::BlendMode::None, 255);  // below full opacity, software would see through the image's alpha
    }
    const int divisor = Settings().parallaxDivisor;
    const int x = WrapPosition(travelX_, image.width, displayX_, divisor, gameMap.shakeOffsetX);
    const int y = WrapPosition(travelY_, image.height, displayY_, divisor, gameMap.shakeOffsetY);
    for (const Piece& row : CutAt(y, image.height, zoom.centerY, zoom)) {
        for (const Piece& column : CutAt(x, image.width, zoom.centerX, zoom)) {
            if (column.size <= 0 || row.size <= 0) continue;
            if (zoom.percent * ScreenScale() == MapZoom::normal) {
                qz::DrawGraphPart(column.at, row.at, column.source, row.source, column.size, row.size, image.Graph(),
                                  IsFog());
            } else {
                qz::DrawGraphPartStretchedF(column.from, row.from, column.to, row.to, column.source, row.source,
                                            column.size, row.size, image.Graph(), IsFog());
            }
        }
    }
}
