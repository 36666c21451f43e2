/*
 * Keeps the state of a text on the screen while it is prepared, measured and revealed, and picks
 * its font sizes and colours. PrepareTextObject copies the source into preparedText and clears the
 * layout and the progress; from then on Reveal raises shownCount once a frame. Measuring runs a
 * layout pass of RenderText and reads the lines that it filled.
 */
#include "Game_TextObject.h"

#include <algorithm>
#include <span>

#include "DataVersions.h"
#include "Escapes.h"
#include "Game_Database.h"
#include "Game_System.h"
#include "Numbers.h"
#include "QzColor.h"
#include "ScreenMetrics.h"

namespace {

constexpr double framesOfSpeed = 30;  // the time in which `speed` units are revealed
constexpr double shownAtOnce = 1'000'000, mostShown = 50'000'000;

constexpr int smallestFontSize = 2, largestFontPixels = 128;

struct SizeSubstitute {
    int asked, used;
};
constexpr SizeSubstitute substitutes[] = {{8, 7}, {10, 9}, {11, 9}, {13, 12}, {18, 17}, {22, 21}, {26, 25}};
constexpr SizeSubstitute substitutesWhenDoubled[] = {{4, 3}, {5, 6}, {9, 8}, {11, 10}, {13, 12}};

int Substitute(int size, std::span<const SizeSubstitute> table) {
    const auto row = std::ranges::find(table, size, &SizeSubstitute::asked);
    return row == table.end() ? size : row->used;
}

// A fast text must not rush past the code that slows it down before that is first drawn.
void SlowDownForSpeedCode(Game_TextObject& text) {
    // Only the header of the escape is searched for, so a speed code is found whatever its value.
    const std::string header = MakeEscape(EscapeCode::Speed).substr(0, escapeHeaderSize);
    const size_t position = text.preparedText.find(header);
    if (position == std::string::npos) return;
    // At this speed one RevealStep is position + 1. With FrameUnit() at 1 and the code at byte 19,
    // the limit is 600, which reveals 20 units in a frame.
    const double reachesItInOneFrame = static_cast<double>(position + 1) * framesOfSpeed / FrameUnit();
    text.speed = std::max(1.0, std::min(text.speed, reachesItInOneFrame));
}

}  // namespace

void Game_TextObject::SetText(std::string text) {
    sourceText = std::move(text);
    preparedText.clear();
    // An empty source equals the cleared preparedText, so no difference between the two would show
    // that the text is new.
    if (sourceText.empty()) PrepareTextObject(*this);
}

bool Game_TextObject::HasOldLayout() const { return laidOutFontSize != gameSystem.fontSize; }

void Game_TextObject::ForgetLayout() {
    lines.clear();
    runHeights.clear();
    widestLine = widestLinePixels = 0;
}

void Game_TextObject::Reveal() {
    previousShownCount = shownCount;
    if (!keyWait && pauseFrames <= 0) shownCount = std::min(mostShown, shownCount + RevealStep());
    // Counted down after the check above: from 2, with a frame unit of 1, two frames reveal
    // nothing and the third goes on. A key wait doesn't stop the countdown.
    if (pauseFrames > 0) pauseFrames -= FrameUnit();
}

double Game_TextObject::RevealStep() const { return FrameUnit() * speed / framesOfSpeed; }

bool Game_TextObject::IsFullyShown() const {
    // Display units and the remaining bytes together are compared with the size in bytes: of 10
    // bytes with 4 in an escape, 6 units have to be revealed.
    return int64_t{TruncateToInt(shownCount)} + escapeByteCount >= std::ssize(preparedText);
}

void PrepareTextObject(Game_TextObject& text) {
    text.preparedText = text.sourceText;
    text.ForgetLayout();
    text.missingImages.clear();
    text.drawFailureReported = false;
    text.rubySize = std::clamp(gameSystem.rubySize, smallestFontSize, largestFontPixels);

    if (!text.instant) text.previousShownCount = 0;
    text.shownCount = text.instant ? shownAtOnce : 0;
    text.escapeByteCount = text.pauseFrames = text.pausePosition = text.keyWaitPosition = 0;
    text.keyWait = text.readToEnd = text.autoClose = false;
    // This searches the preparedText that was set above, and may change the speed.
    SlowDownForSpeedCode(text);
}

TextSize MeasureText(Game_TextObject& text) {
    RenderText(text, TextPass::Layout);
    TextSize size{.width = text.widestLine};
    for (const Game_TextObject::Line& line : text.lines) {
        // A blank line has no top, so it adds no height, not even at the end of the text.
        if (!line.blank) size.height = std::max(size.height, line.top + line.height);
    }
    return size;
}

int ClampFontSize(int size) {
    const int largest = largestFontPixels / ScreenScale();
    // The size is clamped before the table is asked: at a scale of 2, 200 becomes 64, while 5 is
    // in range and becomes 6 by its row.
    if (ScreenScale() == 2) return Substitute(std::clamp(size, smallestFontSize, largest), substitutesWhenDoubled);
    const int smallest = GameDataHas(dataVersion::smallFonts) ? 4 : 7;
    return Substitute(std::clamp(size, smallest, largest), substitutes);
}

void LoadPalette(Game_TextObject& text) {
    text.paletteDirty = false;
    text.palette.assign(std::max(GetDbDataCount(systemDatabase, systemType::textColors), 0), {});
    // A channel for which the database has no item stays 0.
    const int channels = std::min(GetDbItemCount(systemDatabase, systemType::textColors), 3);
    for (int row = 0; row < std::ssize(text.palette); ++row) {
        for (int channel = 0; channel < channels; ++channel) {
            const int value = GetDbNumber(systemDatabase, systemType::textColors, row, channel);
            text.palette[row][channel] = static_cast<uint8_t>(std::clamp(value, 0, 255));
        }
    }
}

uint32_t GetPaletteColor(const Game_TextObject& text, int index) {
    const auto [red, green, blue] = HasIndex(text.palette, index) ? text.palette[index] : Game_TextObject::Color{};
    return qz::PackScreenColor(red, green, blue);
}
