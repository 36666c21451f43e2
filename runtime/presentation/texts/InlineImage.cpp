/*
 * Lets a prefix in front of an image's file name select a part of the picture. The constructor
 * splits the name, and PartOf turns the prefix into a rectangle: a fixed cut, or a cell that
 * changes with the game's frame count. The numbers are read from left to right, so their marks
 * have to stand in that order.
 */
#include "InlineImage.h"

#include "Game_System.h"
#include "Numbers.h"
#include "QzGraphics.h"
#include "Strings.h"

namespace {

constexpr std::string_view cutMark = "<CUT/X", animationMark = "<ANIME/X";
constexpr size_t shortestNameWithPrefix = 14;
constexpr size_t animationDigits = 4;

// Moves behind the next `mark` and gives the number that stands there; 0 without one.
int NumberBehind(std::string_view& text, std::string_view mark, size_t digits = std::string_view::npos) {
    const size_t at = text.find(mark);
    text.remove_prefix(at == text.npos ? text.size() : at + mark.size());
    return LeadingNumber(text.substr(0, digits));
}

// "<CUT/X10-50/Y0-20" on 100 by 80 pixels gives x 10, width 40, y 0 and height 20. An end before
// its start gives a size of 0, for which PartOf returns nothing.
void Cut(InlineImage& image, std::string_view prefix) {
    const auto narrow = [&](std::string_view axis, int& start, int& size) {
        start = std::clamp(NumberBehind(prefix, axis), 0, size);
        size = std::clamp(NumberBehind(prefix, "-"), start, size) - start;
    };
    narrow("/X", image.x, image.width);
    narrow("/Y", image.y, image.height);
}

void ChooseCell(InlineImage& image, std::string_view prefix) {
    const auto count = [&](std::string_view mark) { return std::max(NumberBehind(prefix, mark, animationDigits), 1); };
    const int cellWidth = std::max(image.width / count("/X"), 1), cellHeight = std::max(image.height / count("/Y"), 1);
    const int across = image.width / cellWidth, down = image.height / cellHeight;
    // With 4 by 2 cells of 32 pixels and 10 frames for each, frame 57 is step 5, in column 1 and
    // row 1, so x and y are 32.
    const int cell = FloorRemainder(gameSystem.frameCount / count("/"), across * down);
    image = {image.graph, cell % across * cellWidth, cell / across * cellHeight, cellWidth, cellHeight};
}

}  // namespace

InlineImageName::InlineImageName(std::string_view name) : file(name) {
    const bool marked = name.starts_with(cutMark) || name.starts_with(animationMark);
    const size_t end = name.find('>');
    if (!marked || name.size() < shortestNameWithPrefix || end == name.npos) return;
    prefix = name.substr(0, end);
    file = name.substr(end + 1);
}

std::optional<InlineImage> InlineImageName::PartOf(int graph) const {
    InlineImage image{.graph = graph};
    const auto isEmpty = [&] { return image.width <= 0 || image.height <= 0; };
    // An empty picture has to end here, since ChooseCell would divide by a count of 0 cells.
    if (qz::QueryGraphSize(graph, &image.width, &image.height) != 0 || isEmpty()) return std::nullopt;
    if (prefix.starts_with(cutMark)) Cut(image, prefix);
    if (prefix.starts_with(animationMark)) ChooseCell(image, prefix);
    return isEmpty() ? std::nullopt : std::optional(image);
}
