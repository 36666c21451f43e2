#pragma once

#include <optional>
#include <string_view>

#include "Escapes.h"
#include "Game_TextObject.h"
#include "GlyphCache.h"
#include "InlineImage.h"
#include "TextCanvas.h"

// Sets a text's characters, icons and images one after another, for one pass: in the layout pass it fills the text's
// lines, in the draw pass it draws. It knows nothing of how much of the text is revealed.
//
// Sizes and line heights are in the game's pixels, the pen's position is in those of the fonts.
class TextPen {
public:
    TextPen(Game_TextObject& text, TextPass pass, const TextCanvas& canvas);

    // A code that changes the style or moves the pen; others are ignored.
    void Apply(const Escape& escape);

    void PutCharacter(std::string_view character);
    void PutImage(const InlineImage& image, bool sharp);
    void BreakLine();

    // A ruby group is begun, gets its base characters, and ends with its ruby text, or none while it is half revealed.
    struct RubyGroup {
        int64_t startX = 0;
        int lineHeight = 0, fontSize = 0, color = 0;
    };
    RubyGroup BeginRuby();
    void PutBaseCharacter(std::string_view character);
    void EndRuby(const RubyGroup& group, std::string_view ruby);

private:
    struct Style {
        int color = 0, edgeColor = -1, shadowColor = -1;
        int fontSlot = 0, fontSize = 0, edgeSize = 0;
        FontSmoothing smoothing = FontSmoothing::GameSetting;
        int shadowOffset = 0;
        int narrowing = 0;
        int alignment = 0;  // halves of the line's spare room that go in front of it
        int iconSize = 100;
        int lineStart = 0;
        std::optional<int> lineSpacing;
    };

    void SetFontSize(int size);
    void Move(const Escape& escape);
    void BeginRun(int height);
    void RecordLine();
    int Pixels(int size) const { return unit_ * size / 2; }
    int Bottom() const;
    int LineSpacing() const;

    const TextCanvas::Ink& Ink();
    const TextCanvas& Canvas();
    int WidthOf(std::string_view string);
    int Advance(std::string_view character);
    bool DrawCharacter(std::string_view character);
    void DrawString(TextCanvas::Point at, std::string_view string);
    void DrawRuby(const RubyGroup& group, std::string_view ruby);
    void DrawImage(const InlineImage& image, int width, int height, bool sharp);

    Game_TextObject& text_;
    const bool laysOut_, draws_;
    const int unit_;  // half pixels of the fonts to a game pixel
    TextCanvas canvas_;
    Style style_;
    std::optional<TextCanvas::Ink> ink_;  // of the style, once it was needed

    int64_t x_ = 0, y_ = 0;
    size_t line_ = 0, run_ = 0;
    int height_ = 0;  // of the run so far
    bool hasElements_ = false;
};
