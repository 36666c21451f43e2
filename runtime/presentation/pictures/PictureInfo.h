#pragma once

struct Game_Picture;

// What a game can ask about a picture; docs/pictures.md has the details.
enum class PictureInfoKind : int {
    X,
    Y,
    Width,
    Height,
    Pattern,
    Opacity,
    Angle,
    Zoom,
    UnderMouse,
    InUse,
    TextShown,
    ZoomX,
    ZoomY,
    FirstCorner = 13,  // x and y of the top left, top right, bottom left and bottom right corner
    LastCorner = 20,
    MoviePosition,
    MovieLength,
};

// -1 for a kind that doesn't exist or doesn't apply.
int GetPictureInfo(Game_Picture& picture, PictureInfoKind kind);

// By number. Where there is no such picture, UnderMouse and InUse give 0, and every other kind -1.
int GetPictureInfo(int number, int kind);
