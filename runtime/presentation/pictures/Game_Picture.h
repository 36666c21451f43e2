#pragma once

#include <memory>
#include <string>
#include <vector>

#include "Game_TextObject.h"
#include "OnDemand.h"
#include "PictureEffects.h"
#include "PictureImage.h"
#include "PictureSettings.h"

// A picture at one end of a move. Positions are the game's pixels, on the map when the picture is linked to it.
struct PicturePose {
    double posX = 0, posY = 0;
    double zoomX = 100, zoomY = 100;  // in percent
    int angle = 0;
    int opacity = 0;
    PictureColor color{};  // -255 to 255; 0 changes nothing
};

enum class PictureShape : int { WindowFrame = -1, Square, Line, Circle, Triangle, GradientX, GradientY };
enum TriangleDirection : int { triangleDown = 1, triangleLeft, triangleRight, triangleUp };

// Where a command ran.
struct PictureLocation {
    int mapId = -1, eventId = -1, commonEventId = -1, line = -1;
};

struct DelayedPictureCommand {
    PictureSettings settings;
    std::string watchText;  // for the debug window, when the command takes effect
};

// One numbered picture: an image, a movie, a text, a window frame or a shape.
//
// Copies of a record share its graphs, and destroying one deletes none. What every frame reads of every picture stands
// first: thousands of them don't fit a processor's caches.
struct Game_Picture {
    int pictureNumber = -1;
    bool notShown = true;  // nothing was shown yet, or not any more
    bool erasing = false;  // it fades out over its move
    bool erased = false;   // it leaves the list once no command waits
    bool isString = false;
    bool isShape = false;        // or a window frame
    bool freeTransform = false;  // it is drawn on its corners
    bool mapLinked = false;
    bool nearestFilter = false;
    bool isMovie = false;
    bool movieSeekPending = false;  // the next update puts the movie where `movie` says
    bool cutEnabled = false;
    bool tileFrame = false;
    PictureAnchor anchor = PictureAnchor::TopLeft;
    int cellWidth = 0, cellHeight = 0;  // of a text: its size
    int patternNo = 1;                  // the cell, from 1
    int blend = 0;
    int maskMode = 0;  // 1: it is drawn through the mask screen

    Countdown move;  // counts down by the frame unit, to -1
    PicturePose target, start;

    std::shared_ptr<const PictureImageEntry> source;  // none for a text
    std::vector<DelayedPictureCommand> delayedCommands;

    // What the last drawing found.
    PictureBox<double> drawn{-100, -100, -100, -100};
    PicturePoint<int> wrapShift;  // how far a looping map has moved it
    int lastAlpha = -1;

    OnDemand<PictureEffects> effects;
    PictureImage filterCopy;  // its own image, in place of the source's, while it has filters
    std::vector<PictureEffect> filterSteps;

    PictureCorners corners{}, startCorners{}, drawnCorners{};

    std::string sourceName;  // empty for a text
    int sourceKind = 0;      // screenshotSource, overImage, or another number below 1
    int divX = 1, divY = 1;  // of a window frame or a shape: its size
    int cutX = 0, cutWidth = 0, cutY = 0, cutHeight = 0;

    PictureShape shapeKind = PictureShape::WindowFrame;
    int shapeParam = -1;  // a triangle's direction, or the six digits of a gradient
    int shapeFill = 1;    // 0: an outline

    struct Movie {
        int seek = -1;  // in milliseconds
        int playing = -1;
        int loop = 0;
        int volume = 100, speed = 100;  // in percent
    } movie;

    PictureLocation showLocation, moveLocation;
    OnDemand<Game_TextObject> textObject;  // every text has one

    static constexpr int screenshotSource = 2;
    static constexpr int overImage = -2;  // a shape whose number showed an image before: the next show isn't its first

    bool IsImage() const { return !isString && !isShape; }
    bool IsOver() const { return erased && delayedCommands.empty(); }
    // What it draws; null without a source.
    const PictureImage* Image() const {
        return !filterCopy.cellGraphs.empty() ? &filterCopy : source ? &source->image : nullptr;
    }
    int SourceGraph() const { return Image() ? Image()->wholeGraph : -1; }
    int CellCount() const { return source ? source->image.columns * source->image.rows : 0; }
    // Before the zoom.
    PicturePoint<int> Size() const { return {isShape ? divX : cellWidth, isShape ? divY : cellHeight}; }
    PictureCorners CurrentCorners() const;
};

// Carries the command out, or keeps it until its delay is over. Faults are reported in the error box; a picture that
// can't be shown is erased.
void GivePictureCommand(Game_Picture& picture, const PictureSettings& settings);

// Starts an effect, whose length is in sixtieths of a second. Copying and moving are left to ApplyPictureEffect.
void SetPictureEffect(Game_Picture& picture, PictureEffect effect);

// One frame: delayed commands, the text, the effects, the movie, the move and the end of an erase.
void UpdatePicture(Game_Picture& picture);
