#include "ChoiceLayout.h"

#include <algorithm>

#include "DataVersions.h"
#include "Game_System.h"
#include "ScreenMetrics.h"

namespace {

constexpr int defaultCenterInTiles = 10, defaultMiddle = 170;
constexpr int cursorOverhangX = 4, cursorOverhangY = 3;  // in pixels of the screen

// Older data have no margins to set: their content is padded, and both boxes are moved by the tile size.
constexpr int oldPadding = 26;
struct OldOffsets {
    int tileSize;
    WindowBox frame;
    int frameBottomOfOldest;
    WindowBox cursor;
};
constexpr OldOffsets oldOffsets[] = {
    {16, {-1, 0, -8, -10}, -10, {6, 7, -15, 9}},
    {32, {0, 0, 3, 2}, 2, {10, 12, -9, 15}},
    {40, {0, 0, 13, 8}, 2, {16, 16, -3, 19}},
    {48, {0, 0, 16, 12}, 12, {15, 19, 2, 22}},
};

// The boxes and the text's top left, each as an offset from the edges of the content.
struct Offsets {
    ChoiceLayout boxes;
    int64_t textX = 0, textY = 0;
    int padding = 0;
};

Offsets OffsetsOfMargins() {
    const int64_t x = gameSystem.choices.marginX, y = gameSystem.choices.marginY;
    const int64_t overX = std::min<int64_t>(x, cursorOverhangX) / ScreenScale(),
                  overY = cursorOverhangY / ScreenScale();
    return {.boxes = {.frame = {-x, 0, x, 2 * y}, .cursor = {-overX, y - overY, overX, y + overY}}, .textY = y};
}

Offsets OffsetsOfOldData() {
    const auto found = std::ranges::find(oldOffsets, TileSize(), &OldOffsets::tileSize);
    OldOffsets row = found == std::end(oldOffsets) ? oldOffsets[1] : *found;
    if (!GameDataHas(dataVersion::tallerChoiceFrame)) row.frame.bottom = row.frameBottomOfOldest;
    const int inset = 4 * TileSize() / 10 + 2;
    return {.boxes = {row.frame, row.cursor}, .textX = inset, .textY = inset, .padding = oldPadding};
}

// Down to the last line, which isn't the lowest when the text moves its pen.
int HeightOf(const Game_TextObject& text) {
    const auto last = std::find_if(text.lines.rbegin(), text.lines.rend(), [](auto& line) { return !line.blank; });
    return last == text.lines.rend() ? 0 : last->top + last->height;
}

}  // namespace

ChoiceLayout LayOutChoices(Game_TextObject& text) {
    RenderText(text, TextPass::Layout);
    const Offsets offsets = GameDataHas(dataVersion::choiceMargins) ? OffsetsOfMargins() : OffsetsOfOldData();
    const int width = text.widestLine + offsets.padding, height = HeightOf(text) + offsets.padding;

    const auto orDefault = [](int setting, int value) -> int64_t {
        return setting == automaticPosition ? value : setting;
    };
    const int64_t x = orDefault(gameSystem.choices.x, defaultCenterInTiles * TileSize()) - width / 2;
    const int64_t y = orDefault(gameSystem.choices.y, defaultMiddle / ScreenScale() - height / 2);
    text.originX = static_cast<float>((x + offsets.textX) * ScreenScale());
    text.originY = static_cast<float>((y + offsets.textY) * ScreenScale());

    const auto around = [&](const WindowBox& offset, int boxHeight) {
        return WindowBox{x + offset.left, y + offset.top, x + width + offset.right, y + boxHeight + offset.bottom};
    };
    return {.frame = around(offsets.boxes.frame, height), .cursor = around(offsets.boxes.cursor, 0)};
}
