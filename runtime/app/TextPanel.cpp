#include "TextPanel.h"

#include <algorithm>
#include <string>
#include <vector>

#include "QzFont.h"
#include "QzGraphics.h"
#include "ScreenMetrics.h"
#include "Strings.h"
#include "TextConvert.h"

namespace {

constexpr int textSize = 16, lineHeight = 20, margin = 8, thickness = 4;
constexpr size_t longestText = 8'000;  // in bytes: more than any screen holds

// Flushing the game's fonts deletes this one too, and the library then sets `lost`. Where the system has no font, the
// library's own stands in.
int PanelFont() {
    static int font = -1, lost = 1;
    if (lost) {
        font = qz::CreateFontToHandle(nullptr, textSize, thickness, qz::QZ_FONTTYPE_ANTIALIASING, qz::charSet::utf8);
        if (font < 0) font = qz::defaultFont;
        qz::SetFontHandleLostFlag(font, &lost);
    }
    return font;
}

// How many units of the text go on one line: whole words where it has any, and always a character.
size_t FittingLength(std::u16string_view text, int font) {
    const auto isLowSurrogate = [](char16_t unit) { return (unit & 0xFC00) == 0xDC00; };
    size_t length = 1;
    while (length < text.size() &&
           (isLowSurrogate(text[length]) || qz::MeasureTextByFontW(text.data(), static_cast<int>(length) + 1, -1,
                                                                   font) <= ScreenWidth() - 2 * margin)) {
        ++length;
    }
    const size_t blank = text.rfind(u' ', length);
    return length < text.size() && blank != text.npos && blank > length / 2 ? blank + 1 : length;
}

std::vector<std::u16string> BreakIntoLines(std::string_view text, int font) {
    std::vector<std::u16string> lines;
    for (const std::string_view paragraph : SplitLines(CutToBytes(text, longestText))) {
        std::u16string rest = Utf8ToWide(paragraph);
        std::erase_if(rest, [](char16_t unit) { return unit < u' '; });
        do {
            const size_t length = FittingLength(rest, font);
            lines.push_back(rest.substr(0, length));
            rest.erase(0, length);
        } while (!rest.empty());
    }
    return lines;
}

}  // namespace

void DrawTextPanel(std::string_view text, uint32_t color, int opacity) {
    const int font = PanelFont();
    const std::vector<std::u16string> lines = BreakIntoLines(text, font);
    qz::SetBrightColor(255, 255, 255);
    qz::ChangeDrawBlendMode(qz::BlendMode::Alpha, opacity);
    qz::DrawRectangle(0, 0, ScreenWidth(), 2 * margin + lineHeight * static_cast<int>(lines.size()), color, true);
    qz::ChangeDrawBlendMode(qz::BlendMode::None, 0);
    for (int y = margin; const std::u16string& line : lines) {
        qz::DrawTextByFontW(margin, y, line.c_str(), -1, qz::PackScreenColor(255, 255, 255), font);
        y += lineHeight;
    }
}
