#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "PictureValues.h"

// In place of a pattern, an opacity, a zoom or an angle: the picture keeps its own.
inline constexpr int keepPictureValue = -1'000'000;
inline constexpr int keepPictureBlend = 15;

// The point of a picture that lies at its position.
enum class PictureAnchor : int16_t { TopLeft, Center, BottomLeft, TopRight, BottomRight, TopCenter, BottomCenter };

inline bool IsMidEdge(PictureAnchor anchor) {
    return anchor == PictureAnchor::TopCenter || anchor == PictureAnchor::BottomCenter;
}

// Where the anchor lies, as shares of the picture's width and height. An unknown one counts as the top left.
inline PicturePoint<double> AnchorShare(PictureAnchor anchor) {
    static constexpr std::array<PicturePoint<double>, 7> shares{
        {{0, 0}, {0.5, 0.5}, {0, 1}, {1, 0}, {1, 1}, {0.5, 0}, {0.5, 1}}};
    const int index = static_cast<int>(anchor);
    return shares[HasIndex(shares, index) ? index : 0];
}

enum class PictureOperation {
    Show,         // an image, a movie or a screenshot
    ShowShape,    // a window frame or a shape
    ShowString,   // a text
    ShowCorners,  // an image on four free corners
    Move,
    MoveCorners,
    Erase,
};

// What a picture command says. Each operation reads what concerns it.
struct PictureSettings {
    PictureOperation operation = PictureOperation::Show;

    // Showing.
    std::string source;      // a file name, a keyword, a shape or an expanded text
    int divX = 1, divY = 1;  // of a window frame or a shape: its size
    PictureAnchor anchor = PictureAnchor::TopLeft;
    bool mapLinked = false;
    bool tileFrame = false;

    // Showing and moving.
    int x = 0, y = 0;
    PictureCorners corners{};
    bool relative = false;
    int pattern = 1;
    int opacity = 255;
    int blend = 0;
    int zoomX = 100, zoomY = 100;
    int angle = 0;

    // All of them.
    std::optional<PictureColor> color = PictureColor{neutralChannel, neutralChannel, neutralChannel};  // none: kept
    int frames = 0;
    int delay = 0;
};
