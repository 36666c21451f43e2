#include "PictureDraw.h"

#include "BasicGameData.h"
#include "DataVersions.h"
#include "Game_System.h"
#include "MaskScreens.h"
#include "PictureGeometry.h"
#include "PictureShapes.h"
#include "QzGraphics.h"
#include "ScreenMetrics.h"

namespace {

using Form = PicturePlacement::Form;

qz::BlendMode BlendModeOf(int blend) {
    using enum qz::BlendMode;
    static constexpr std::array modes{Alpha, Add, Subtract, MultiplyByParameter, InvertedAlpha};
    return HasIndex(modes, blend) ? modes[blend] : Alpha;
}

void KeepWithinSoftwareRange(PictureBox<int>& box) {
    constexpr int farX = 20'000, farY = 16'000;
    box = {std::clamp(box.left, -farX, farX), std::clamp(box.top, -farY, farY), std::clamp(box.right, -farX, farX),
           std::clamp(box.bottom, -farY, farY)};
}

bool IsOffScreen(const PictureBox<int>& box) {
    constexpr int marginAbove = 10;
    const int scale = ScreenScale();
    return std::min(box.left, box.right) * scale > ScreenWidth() || std::max(box.left, box.right) < 0 ||
           std::min(box.top, box.bottom) * scale > ScreenHeight() || std::max(box.top, box.bottom) < -marginAbove;
}

// The graph of the cell, or -1. For a cut picture it is a new one.
int GraphToDraw(const Game_Picture& picture, const PicturePlacement& placement) {
    const PictureImage* image = picture.Image();
    if (!image || !HasIndex(image->cellGraphs, int64_t{placement.cell} - 1)) return -1;
    if (placement.form == Form::Box && IsOffScreen(placement.box)) return -1;

    const int cell = image->cellGraphs[placement.cell - 1];
    if (!picture.cutEnabled) return cell;
    if (picture.cutWidth < 1 || picture.cutHeight < 1) return -1;
    return qz::CreateDerivedGraph(picture.cutX, picture.cutY, picture.cutWidth, picture.cutHeight, cell);
}

void DrawTurnedImage(const Game_Picture& picture, const PicturePlacement& placement, int graph) {
    const int scale = ScreenScale();
    float x = placement.box.left * scale, y = placement.box.top * scale;
    const double angle = ToRadians(placement.angle);
    if (!GameDataHas(dataVersion::twoScales)) {
        qz::DrawGraphRotatedF(x, y, placement.singleScale * scale, angle, graph, true);
        return;
    }
    const double scaleX = placement.scaleX * scale, scaleY = placement.scaleY * scale;
    if (IsMidEdge(picture.anchor)) {
        x -= TruncateToInt(picture.cellWidth * scaleX / 2);
        y += TruncateToInt(picture.cellHeight * scaleY / 2);
    }
    qz::DrawGraphRotatedFastEx(x, y, picture.cellWidth / 2, picture.cellHeight / 2, scaleX, scaleY, angle, graph, true);
}

void DrawPass(Game_Picture& picture, const PicturePlacement& placement, int graph) {
    const int scale = ScreenScale();
    const PictureBox<int>& box = placement.box;
    if (picture.isShape) {
        if (picture.shapeKind == PictureShape::WindowFrame) return DrawWindowFrame(picture, box, placement.angle);
        return DrawPictureShape(picture, box);
    }
    switch (placement.form) {
        case Form::Box:
            qz::DrawGraphStretched(box.left * scale, box.top * scale, box.right * scale, box.bottom * scale, graph,
                                   true);
            break;
        case Form::Turned:
            DrawTurnedImage(picture, placement, graph);
            break;
        case Form::Corners: {
            const auto& [a, b, d, c] = picture.drawnCorners;
            qz::DrawGraphQuadF(a.x * scale, a.y * scale, b.x * scale, b.y * scale, c.x * scale, c.y * scale,
                               d.x * scale, d.y * scale, graph, true);
            break;
        }
        case Form::Text:
            RenderText(*picture.textObject, TextPass::Draw, ToRadians(placement.angle), placement.scaleX,
                       placement.scaleY);
            break;
    }
}

// Brightness can only darken. What a colour has above neutral is added in a second pass.
void DrawInColor(Game_Picture& picture, const PicturePlacement& placement, int graph) {
    const bool toned = picture.pictureNumber < 0 && GameDataHas(dataVersion::tonedPictures);
    PictureColor darker, lighter;
    for (size_t i = 0; i < darker.size(); ++i) {
        const double from = picture.start.color[i], to = picture.target.color[i];
        const int offset = static_cast<int>(picture.move.Between(from, to)) + placement.effectColor[i];
        darker[i] = 255 + std::min(offset, 0);
        if (toned) darker[i] = darker[i] * (255 + std::min<int>(gameSystem.tone.current[i], 0)) / 255;
        lighter[i] = std::max(offset, 0);
    }

    qz::ChangeDrawBlendMode(BlendModeOf(picture.blend), placement.alpha);
    qz::SetBrightColor(darker[0], darker[1], darker[2]);
    DrawPass(picture, placement, graph);
    if ((lighter[0] | lighter[1] | lighter[2]) == 0) return;
    qz::ChangeDrawBlendMode(qz::BlendMode::Add, placement.alpha);
    qz::SetBrightColor(lighter[0], lighter[1], lighter[2]);
    DrawPass(picture, placement, graph);
}

}  // namespace

bool DrawPicture(Game_Picture& picture) {
    if (picture.erased || picture.notShown) return false;
    PicturePlacement placement = PlacePicture(picture);
    picture.lastAlpha = placement.alpha;
    if (placement.alpha < 1) return false;
    if (!qz::IsHardwareDrawing()) KeepWithinSoftwareRange(placement.box);
    const int graph = picture.IsImage() ? GraphToDraw(picture, placement) : -1;
    if (picture.IsImage() && graph == -1) return false;

    SetMaskedDrawing(picture.maskMode == -1 ? 0 : picture.maskMode);
    if (picture.nearestFilter) qz::SetSamplingFilter(qz::SamplingFilter::Nearest);
    DrawInColor(picture, placement, graph);
    if (picture.nearestFilter) qz::SetSamplingFilter(static_cast<qz::SamplingFilter>(basicGameData.pictureSampling));
    if (picture.cutEnabled && graph != -1) qz::DeleteGraphHandle(graph);
    return true;
}
