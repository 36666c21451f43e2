#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

// A text on the screen: a message, the choices or a string picture. Its owner sets the text and the origin, lays it
// out once, and then reveals and draws it frame by frame.
//
// It is revealed in display units: an ASCII character is one, any other two, an escape none.
struct Game_TextObject {
    // In the game's pixels, from the origin.
    struct Line {
        int width = 0, top = 0, height = 0;
        int pixelWidth = 0;  // in the pixels of the fonts
        bool blank = true;   // nothing stands on it, so it has no width and no top
    };

    using Color = std::array<uint8_t, 3>;  // red, green, blue

    // What the owner sets.
    std::string sourceText;          // expanded; a change starts the text anew
    float originX = 0, originY = 0;  // the top left, in pixels of the screen
    double speed = 240;              // display units in half a second; the text's own codes change it
    bool instant = false;            // a text that starts is revealed at once
    bool sharp = false;              // the owner draws without smoothing
    bool paletteDirty = true;        // the text colours are to be read again
    int imageYOffset = 0;            // moves icons and images down

    // How far it is revealed. The codes that wait take effect when they are first drawn.
    double shownCount = 0, previousShownCount = 0;
    int escapeByteCount = 0;  // the bytes of the last pass that were no display units
    bool keyWait = false;     // nothing more is revealed until the owner clears this
    bool readToEnd = false;   // the last pass that obeyed the codes that wait came to the end of the text
    bool autoClose = false;
    int pauseFrames = 0;
    int pausePosition = 0, keyWaitPosition = 0;  // behind the last such code that took effect

    // What the layout found.
    std::string preparedText;
    std::vector<Line> lines;
    int widestLine = 0, widestLinePixels = 0;
    int laidOutFontSize = 0;  // what gameSystem.fontSize was
    int rubySize = 0;
    std::vector<Color> palette;

    // A run stands on one bottom line. It ends with its line, or at a code that sets the height or the pen's y.
    std::vector<int> runHeights;

    // A text is drawn in every frame, but what is wrong with it is reported once.
    std::vector<std::string> missingImages;
    bool drawFailureReported = false;

    // Starts anew, also with the same text as before.
    void SetText(std::string text);

    // A text follows the game's size of texts at once. RenderText lays it out anew; the owner has to measure it anew.
    bool HasOldLayout() const;
    void ForgetLayout();

    // One frame of the typewriter.
    void Reveal();
    double RevealStep() const;  // the display units of one frame
    // Whether all of its display units are revealed. A fast text may still have pauses and key waits ahead of it.
    bool IsFullyShown() const;
    // Whether it is fully shown, and no code that waits is left.
    bool IsFinished() const { return IsFullyShown() && (readToEnd || preparedText.empty()); }
};

enum class TextPass {
    Layout,  // fills the lines
    Draw,    // draws what is revealed, aligned by the last layout, with the blend mode and the brightness of the moment
    Skip,    // for a frame that isn't drawn: the codes that wait or set the speed take effect as if it were
};

// The angle, in radians, and the scales work about the origin.
void RenderText(Game_TextObject& text, TextPass pass, double angle = 0, double scaleX = 1, double scaleY = 1);

// Lays the text out and gives its size in the game's pixels.
struct TextSize {
    int width = 0, height = 0;

    bool operator==(const TextSize&) const = default;
};
TextSize MeasureText(Game_TextObject& text);

// Forgets the layout and what was revealed. RenderText does this for a text that has changed.
void PrepareTextObject(Game_TextObject& text);

// The size that is used when this one is asked for: some sizes draw badly.
int ClampFontSize(int size);

// Reads the text colours from the system database. RenderText does this for a dirty palette.
void LoadPalette(Game_TextObject& text);

// A colour for drawing; black for an index that the palette lacks.
uint32_t GetPaletteColor(const Game_TextObject& text, int index);
