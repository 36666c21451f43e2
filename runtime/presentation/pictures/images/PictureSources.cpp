#include "PictureSources.h"

#include "BuiltinText.h"
#include "EventPosition.h"
#include "PictureFilters.h"
#include "PictureImageCache.h"
#include "PictureMovie.h"
#include "QzGraphics.h"
#include "RunState.h"
#include "ScreenCapture.h"
#include "Strings.h"

namespace {

constexpr int tooManyCells = 10'000, tooManyGraphs = 32'000;

// "<CUT/X" x1 "-" x2 "/Y" y1 "-" y2 ">" name
void ReadCut(Game_Picture& picture, std::string& name) {
    constexpr std::string_view opening = "<CUT/X";
    constexpr size_t shortest = 14;
    if (!name.starts_with(opening) || name.size() < shortest) return;

    std::string_view rest = std::string_view(name).substr(opening.size());
    bool whole = true;
    const auto numberUpTo = [&](std::string_view mark) {
        const size_t end = rest.find(mark);
        const int number = LeadingNumber(rest.substr(0, end));
        whole = whole && end != rest.npos;
        if (whole) rest.remove_prefix(end + mark.size());
        return number;
    };
    picture.cutX = numberUpTo("-");
    picture.cutWidth = ClampToInt(int64_t{numberUpTo("/Y")} - picture.cutX);
    picture.cutY = numberUpTo("-");
    picture.cutHeight = ClampToInt(int64_t{numberUpTo(">")} - picture.cutY);
    picture.cutEnabled = true;
    if (whole) name = std::string(rest);
}

void FitCut(int& from, int& length, int& cellSize) {
    from = std::clamp(from, 0, std::max(cellSize - 1, 0));
    length = std::clamp(length, 0, cellSize - from);
    cellSize = length;
}

// One that is none of the four is reported, and the picture keeps the direction that it had.
void ReadTriangle(Game_Picture& picture, const std::string& name) {
    static constexpr std::pair<std::string_view, TriangleDirection> directions[] = {
        {"<TRI-DOWN>", triangleDown},
        {"<TRI-LEFT>", triangleLeft},
        {"<TRI-RIGHT>", triangleRight},
        {"<TRI-UP>", triangleUp},
    };
    for (const auto& [opening, direction] : directions) {
        if (name.starts_with(opening)) {
            picture.shapeParam = direction;
            return;
        }
    }
    ReportEventError(GetBuiltinText(text::unknownTriangle), name);
}

bool ReadShape(Game_Picture& picture, const std::string& name) {
    static constexpr std::pair<std::string_view, PictureShape> shapes[] = {
        {"<SQUARE>", PictureShape::Square}, {"<LINE>", PictureShape::Line},       {"<CIRCLE>", PictureShape::Circle},
        {"<TRI-", PictureShape::Triangle},  {"<GRADX-", PictureShape::GradientX}, {"<GRADY-", PictureShape::GradientY},
    };
    const auto* found = std::ranges::find_if(shapes, [&](const auto& shape) { return name.starts_with(shape.first); });
    if (found == std::end(shapes)) return false;

    const auto [opening, shape] = *found;
    if (shape == PictureShape::GradientX || shape == PictureShape::GradientY) {
        if (name.size() != std::string_view("<GRADX-999-000>").size()) return false;
        picture.shapeParam = LeadingNumber(name.substr(opening.size(), 3) + name.substr(opening.size() + 4, 3));
    } else if (shape != PictureShape::Line) {
        if (shape == PictureShape::Triangle) ReadTriangle(picture, name);
        if (name.find("FRAME") != name.npos) picture.shapeFill = 0;
    }
    picture.shapeKind = shape;
    return true;
}

void ReleaseName(const Game_Picture& picture) {
    if (!picture.sourceName.empty()) pictureImageCache.releasedSources.insert(picture.sourceName);
}

}  // namespace

bool CheckPictureDivisions(const Game_Picture& picture, int& divX, int& divY) {
    const int number = picture.pictureNumber;
    if ((divX < 1 || divY < 1) && TestPlayMode()) {
        ReportEventError(FormatBuiltinText(text::divisionsBelowOne, number, divX, divY),
                         GetBuiltinText(text::delayMayMoveLocation));
    }
    divX = std::max(divX, 1);
    divY = std::max(divY, 1);

    const int64_t cells = int64_t{divX} * divY;
    if (cells >= tooManyCells) {
        ReportEventError(FormatBuiltinText(text::tooManyDivisions, number, divX, divY),
                         GetBuiltinText(text::useFewerDivisions));
        return false;
    }

    const auto fits = [&] { return qz::GetGraphHandleCount() + cells < tooManyGraphs; };
    if (!fits()) DropUnusedPictureImages();
    if (fits()) return true;
    ReportEventError(GetBuiltinText(text::tooManyGraphs));
    return false;
}

bool LoadPictureSource(Game_Picture& picture, int divX, int divY, const std::string& name) {
    auto entry = AcquirePictureImage(name, divX, divY);
    if (!entry) return false;

    if (picture.isMovie && entry != picture.source) ReleaseName(picture);
    if (entry->isMovie && entry != picture.source) picture.movie = NoteNewMovie(*entry);
    picture.movie.loop = entry->loops;
    picture.isMovie = entry->isMovie;
    picture.shapeKind = PictureShape::WindowFrame;
    picture.shapeFill = 1;
    if (!picture.isShape) {
        picture.divX = entry->image.columns;
        picture.divY = entry->image.rows;
    }
    picture.source = std::move(entry);
    FitPictureToSource(picture);
    return true;
}

bool LoadImageSource(Game_Picture& picture, int divX, int divY, std::string& name) {
    if (!CheckPictureDivisions(picture, divX, divY)) return false;
    ReadCut(picture, name);
    if (name == screenshotKeyword) {
        picture.sourceKind = Game_Picture::screenshotSource;
        RequestCapture(CaptureKind::Screen);
        if (CaptureScreen(CaptureKind::Screen)) RefreshPictureSource(name);
    }
    return LoadPictureSource(picture, divX, divY, name);
}

bool LoadShapeSource(Game_Picture& picture, const std::string& name) {
    if (!name.starts_with('<')) return LoadWindowFrame(picture, name);
    picture.isMovie = false;
    if (picture.source) picture.sourceKind = Game_Picture::overImage;
    if (ReadShape(picture, name)) return true;
    ReportEventError(GetBuiltinText(text::unknownShape) + name, GetBuiltinText(text::listOfShapes));
    return false;
}

bool LoadWindowFrame(Game_Picture& picture, const std::string& name) { return LoadPictureSource(picture, 3, 3, name); }

void FitPictureToSource(Game_Picture& picture) {
    picture.cellWidth = picture.source->image.CellWidth();
    picture.cellHeight = picture.source->image.CellHeight();
    if (!picture.cutEnabled) return;
    FitCut(picture.cutX, picture.cutWidth, picture.cellWidth);
    FitCut(picture.cutY, picture.cutHeight, picture.cellHeight);
}

void RenamePictureSource(Game_Picture& picture, const std::string& name) {
    if (name == picture.sourceName) return;
    ReleaseName(picture);
    picture.sourceName = name;
}

void ReleasePictureImage(Game_Picture& picture) {
    ReleaseName(picture);
    DetachPictureImage(picture);
    picture.notShown = true;
}

void DetachPictureImage(Game_Picture& picture) {
    if (picture.isMovie) ReleaseName(picture);
    ReleasePictureFilterCopy(picture);
    picture.source = nullptr;
    picture.isMovie = false;
    picture.erased = true;
}
