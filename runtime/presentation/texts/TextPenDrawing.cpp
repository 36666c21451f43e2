// The half of the pen that draws.

#include <cmath>
#include <set>

#include "BasicGameData.h"
#include "BuiltinText.h"
#include "ErrorReport.h"
#include "Numbers.h"
#include "QzFont.h"
#include "QzGraphics.h"
#include "ScreenMetrics.h"
#include "TextPen.h"

namespace {

constexpr int rubyColor = 13;

// Only once, or the player would never get past the box.
void ReportUncachedCharacter(std::string character, int size) {
    static std::set<std::pair<std::string, int>> reported;
    if (!reported.emplace(character, size).second) return;
    ShowErrorBox(FormatBuiltinText(text::characterNotCached, character, size));
}

std::vector<std::string_view> CharactersOf(std::string_view text) {
    std::vector<std::string_view> characters;
    for (; !text.empty(); text.remove_prefix(characters.back().size())) {
        characters.push_back(text.substr(0, SizeOfFirstElement(text)));
    }
    return characters;
}

}  // namespace

const TextCanvas::Ink& TextPen::Ink() {
    if (!ink_) {
        const bool inPalette = HasIndex(text_.palette, style_.color);
        ink_ = TextCanvas::Ink{
            .font = GetCachedFont(style_.fontSlot, Pixels(style_.fontSize), GetTextThickness(), style_.edgeSize,
                                  style_.smoothing),
            .color = inPalette ? GetPaletteColor(text_, style_.color) : qz::PackScreenColor(255, 255, 255),
            .edgeColor = GetPaletteColor(text_, style_.edgeColor),
            .shadowColor = GetPaletteColor(text_, style_.shadowColor),
            .shadowOffset = style_.shadowOffset,
        };
    }
    return *ink_;
}

int TextPen::WidthOf(std::string_view string) {
    return std::max(qz::MeasureTextByFont(string.data(), static_cast<int>(string.size()), Ink().font), 0);
}

const TextCanvas& TextPen::Canvas() {
    const int lineWidth = line_ < text_.lines.size() ? text_.lines[line_].pixelWidth : 0;
    const int halves = (text_.widestLinePixels - lineWidth) * style_.alignment;
    canvas_.lineShift = halves == 0 ? 0 : std::trunc(halves * canvas_.scaleX / 2);
    return canvas_;
}

// False when the character can't be drawn, and so takes no room.
bool TextPen::DrawCharacter(std::string_view character) {
    const TextCanvas::Point at{x_, y_ + Pixels(Bottom() - style_.fontSize)};
    if (!Canvas().MayShow(at, style_.fontSize, style_.fontSize)) return true;
    if (!CanDrawWith(Ink().font)) {
        ReportUncachedCharacter(std::string(character), style_.fontSize);
        ink_.reset();
        return false;
    }
    DrawString(at, character);
    return true;
}

void TextPen::DrawString(TextCanvas::Point at, std::string_view string) {
    if (Canvas().DrawString(at, std::string(string), Ink()) || text_.drawFailureReported) return;
    text_.drawFailureReported = true;
    ShowErrorBox("Can't Draw Message.", text_.sourceText, std::string(string));
    ink_.reset();
}

void TextPen::DrawRuby(const RubyGroup& group, std::string_view ruby) {
    style_.fontSize = text_.rubySize;
    style_.color = rubyColor;
    ink_.reset();
    const int64_t top = y_ + Pixels(Bottom() - group.fontSize) - Pixels(text_.rubySize);
    const int64_t baseWidth = x_ - group.startX;

    const int rubyWidth = WidthOf(ruby);
    if (rubyWidth > baseWidth) return DrawString({(group.startX + x_) / 2 - rubyWidth / 2, top}, ruby);

    const auto characters = CharactersOf(ruby);
    const int64_t count = std::ssize(characters);
    for (int64_t i = 0; i < count; ++i) {
        const int64_t spare = baseWidth / count - WidthOf(characters[i]);
        DrawString({group.startX + i * baseWidth / count + spare / 2, top}, characters[i]);
    }
}

void TextPen::DrawImage(const InlineImage& image, int width, int height, bool sharp) {
    TextCanvas::Point topLeft, bottomRight;
    if (glyphCache.renderScale == 100) {
        topLeft = {x_, y_ + text_.imageYOffset + Bottom() - height};
        bottomRight = {x_ + Pixels(width), topLeft.y + Pixels(height)};
    } else {
        topLeft = {x_, y_ + Pixels(Bottom() - 2 * height / unit_)};
        bottomRight = {x_ + width * unit_ / ScreenScale(), y_ + Pixels(Bottom())};
    }
    if (!Canvas().MayShow(topLeft, width, height)) return;

    if (sharp) qz::SetSamplingFilter(qz::SamplingFilter::Nearest);
    const int part = qz::CreateDerivedGraph(image.x, image.y, image.width, image.height, image.graph);
    const int zoom = glyphCache.renderScale == 100 ? ScreenScale() : 1;  // the canvas doubles the others
    canvas_.DrawGraph(topLeft, bottomRight, zoom * style_.iconSize / 100.0, part);
    qz::DeleteGraphHandle(part);
    if (sharp && !text_.sharp) qz::SetSamplingFilter(static_cast<qz::SamplingFilter>(basicGameData.pictureSampling));
}
