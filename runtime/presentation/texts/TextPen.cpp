// The half of the pen that decides where things stand. TextPenDrawing.cpp draws them.

#include "TextPen.h"

#include <algorithm>

#include "BasicGameData.h"
#include "DataVersions.h"
#include "Game_System.h"
#include "ScreenMetrics.h"

namespace {

constexpr int spaceAllowanceForEdges = 2;
constexpr int tileSizeOfLineSpacing = 32;  // smaller tiles get less
constexpr int maxIconSize = 999;

// So that sums of a few of them are still ints.
int LineMeasure(int64_t pixels) {
    constexpr int64_t limit = 100'000'000;
    return static_cast<int>(std::clamp(pixels, -limit, limit));
}

int AtRenderScale(int distance) { return distance * 100 / glyphCache.renderScale; }

}  // namespace

TextPen::TextPen(Game_TextObject& text, TextPass pass, const TextCanvas& canvas)
    : text_(text),
      laysOut_(pass == TextPass::Layout),
      draws_(pass == TextPass::Draw),
      unit_(AtRenderScale(2 * ScreenScale())),
      canvas_(canvas) {
    style_.fontSize = ClampFontSize(gameSystem.fontSize);
    style_.shadowOffset = gameSystem.textShadow;
}

void TextPen::Apply(const Escape& escape) {
    using enum EscapeCode;
    const int value = escape.value;
    ink_.reset();
    // clang-format off
    switch (escape.code) {
        case Color:          style_.color = std::min(value, static_cast<int>(text_.palette.size()) - 1); break;
        case EdgeColor:      style_.edgeColor = value; break;
        case ShadowColor:    style_.shadowColor = value; break;
        case FontSlot:       style_.fontSlot = std::clamp(value, 0, textFontSlots - 1); break;
        case FontSize:       SetFontSize(value); break;
        case FontSizeChange: SetFontSize(style_.fontSize + value); break;
        case EdgeOn:         style_.edgeSize = 1; break;
        case EdgeOff:        style_.edgeSize = 0; break;
        case EdgeWidth:      style_.edgeSize = std::clamp(value, 0, maxEdgeSize); break;
        case SmoothOn:       style_.smoothing = FontSmoothing::AntiAliased; break;
        case SmoothOff:      style_.smoothing = FontSmoothing::Plain; break;
        case ShadowOn:       style_.shadowOffset = std::max(gameSystem.textShadow, 1); break;
        case ShadowOff:      style_.shadowOffset = 0; break;
        case Narrowing:      style_.narrowing = value; break;
        case AlignLeft:      style_.alignment = 0; break;
        case AlignCenter:    style_.alignment = 1; break;
        case AlignRight:     style_.alignment = 2; break;
        case IconSize:       style_.iconSize = std::clamp(value, 0, maxIconSize); break;
        case LineStart:      style_.lineStart = AtRenderScale(value); break;
        case LineSpacing:    style_.lineSpacing = value; break;
        case LineHeight:     BeginRun(value); break;
        case Speed:          hasElements_ = true; break;
        case MoveX: case MoveY: case PenX: case PenY: Move(escape); break;
        default: break;
    }
    // clang-format on
}

void TextPen::SetFontSize(int size) {
    style_.fontSize = ClampFontSize(size);
    height_ = std::max(height_, style_.fontSize);
}

void TextPen::Move(const Escape& escape) {
    const int distance = AtRenderScale(escape.value);
    if (escape.code == EscapeCode::MoveX) x_ += distance;
    if (escape.code == EscapeCode::MoveY) y_ += distance;
    if (escape.code == EscapeCode::PenX) x_ = distance;
    if (escape.code == EscapeCode::PenY) {
        y_ = distance;
        BeginRun(GameDataHas(dataVersion::freshHeightAtPenY) ? 0 : height_);
    }
    hasElements_ |= !GameDataHas(dataVersion::emptyFirstLines);
    RecordLine();
}

void TextPen::BeginRun(int height) {
    ++run_;
    height_ = height;
}

// The height of the current run. When drawing, it includes what comes later in the run.
int TextPen::Bottom() const {
    return run_ < text_.runHeights.size() ? std::max(height_, text_.runHeights[run_]) : height_;
}

void TextPen::RecordLine() {
    if (!laysOut_) return;
    if (line_ >= text_.lines.size()) text_.lines.resize(line_ + 1);
    Game_TextObject::Line& line = text_.lines[line_];
    if (const int width = LineMeasure(2 * x_ / unit_); width > line.width) {
        line.width = width;
        line.pixelWidth = LineMeasure(x_);
        text_.widestLine = std::max(text_.widestLine, line.width);
        text_.widestLinePixels = std::max(text_.widestLinePixels, line.pixelWidth);
    }
    line.top = LineMeasure(2 * y_ / unit_);
    line.height = height_;
    line.blank = false;

    if (run_ >= text_.runHeights.size()) text_.runHeights.resize(run_ + 1);
    text_.runHeights[run_] = height_;
}

int TextPen::LineSpacing() const {
    const int tile = std::min(basicGameData.tileSize, tileSizeOfLineSpacing);
    if (style_.lineSpacing) return Pixels(*style_.lineSpacing) * tile / tileSizeOfLineSpacing;
    return Pixels(basicGameData.lineSpacing * tile / tileSizeOfLineSpacing);
}

void TextPen::BreakLine() {
    x_ = style_.lineStart;
    if (GameDataHas(dataVersion::emptyFirstLines)) {
        y_ += Pixels(height_ != 0 ? height_ : style_.fontSize);
    } else if (hasElements_) {
        y_ += Pixels(height_);
    }
    if (line_ < text_.lines.size() && text_.lines[line_].height != 0) y_ += LineSpacing();

    ++line_;
    BeginRun(style_.fontSize);
    if (!laysOut_) return;
    if (line_ >= text_.lines.size()) text_.lines.resize(line_ + 1);
    text_.lines[line_].height = Pixels(style_.fontSize);
}

int TextPen::Advance(std::string_view character) {
    const int displayUnits = character.size() > 1 ? 2 : 1;
    const int spacing = unit_ * displayUnits * basicGameData.characterSpacing / 4;
    return WidthOf(character) - spacing - Pixels(style_.narrowing);
}

void TextPen::PutCharacter(std::string_view character) {
    height_ = std::max(height_, style_.fontSize);
    hasElements_ = true;
    if (draws_ && !DrawCharacter(character)) return;
    x_ += Advance(character);
    if (style_.edgeSize != 0 && character == " ") x_ += spaceAllowanceForEdges;
    RecordLine();
}

void TextPen::PutImage(const InlineImage& image, bool sharp) {
    ink_.reset();  // loading the image may have shown an error, and fonts may be gone since
    int width = image.width * style_.iconSize / 100;
    const int height = image.height * style_.iconSize / 100;
    // Where the fonts' pixels are doubled, so are those of images.
    height_ = std::max(height_, glyphCache.renderScale == 100 ? height : 2 * height / unit_);
    if (draws_) DrawImage(image, width, height, sharp);
    if (glyphCache.renderScale != 100) width *= 2 / ScreenScale();
    x_ += Pixels(width) - Pixels(style_.narrowing);
    hasElements_ = true;
    RecordLine();
}

TextPen::RubyGroup TextPen::BeginRuby() {
    height_ = std::max(height_, style_.fontSize);
    RecordLine();
    return {.startX = x_, .lineHeight = height_, .fontSize = style_.fontSize, .color = style_.color};
}

void TextPen::PutBaseCharacter(std::string_view character) {
    if (!draws_ || DrawCharacter(character)) x_ += std::max(Advance(character), 0);
}

void TextPen::EndRuby(const RubyGroup& group, std::string_view ruby) {
    height_ = group.lineHeight;
    if (draws_ && !ruby.empty()) DrawRuby(group, ruby);
    style_.color = group.color;
    style_.fontSize = group.fontSize;
    ink_.reset();
    hasElements_ = true;
    RecordLine();
}
