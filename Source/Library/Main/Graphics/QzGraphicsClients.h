#pragma once

#include <cstdint>
#include <functional>

#include "QzBaseImage.h"
#include "QzGraphics.h"

// Calls upward: what Graphics asks of fonts, input and movies, which stand above it and define these.
namespace qz {

// Fonts.
int InitializeFontSystem();
int EndFontSystem();
int RebuildAllFontHandles();  // after the graphics device was lost

// Input, which starts anew with a restored device.
int StopInputSystem();
int StartInputSystem();

// Movies. Each function that takes one gives -1 for a bad handle, and else 0 or the value that it names.
struct MovieLoadParams {
    bool alphaOnRight = false;         // the right half of a frame is the alpha of its left half
    bool alphaOf32Bits = false;        // the fourth byte of frames that come as 32-bit colours is alpha
    bool convertsOnProcessor = false;  // also where the device could turn planes into colours
};
MovieLoadParams FillMovieLoadParams();  // from the settings

struct MovieFormat {
    int width = 0, height = 0;  // of a whole frame
    bool hasAlpha = false;
    bool hasPlanes = false;  // frames come as graphs on the device
};
// The new handle, or -1. The movie stands at its first frame, and doesn't need the source afterwards.
int OpenMovie(const MovieLoadParams& params, const ImageSource& source, MovieFormat& format);

struct MovieFrame {
    const BaseImage* image = nullptr;  // null when the frame is in the planes
    int yPlaneGraph = -1, uvPlaneGraph = -1;
};
// UpdateMovieFrame calls this once for each new frame. When it gives false, the next update offers the frame again.
using MovieFrameCallback = std::function<bool(const MovieFrame& frame)>;
int SetMovieFrameCallback(int movie, MovieFrameCallback callback);

// A movie that was paused `bySystem` still counts as playing, and a play `bySystem` resumes only such a movie.
int PlayMovie(int movie, MoviePlayType playType, bool bySystem = false);
int PauseMovie(int movie, bool bySystem = false);
int SeekMovie(int movie, int milliseconds);  // -1 for a time at or beyond its end
int64_t TellMovie(int movie);                // in milliseconds
int GetMovieState(int movie);                // 1 while it plays
int GetMovieTotalFrames(int movie);
int64_t GetMovieFrameTime(int movie);  // in microseconds
int SetMovieVolume(int volume, int movie);
int SetMovieSpeed(int movie, double rate);  // at most 100; one that isn't above 0 changes nothing

int UpdateMovieFrame(int movie);             // brings its graph up to date, before a draw
int InvalidateMovieFrameSurface(int movie);  // its graph has lost the picture, with the device

// Models.
struct Model;
extern Model* PendingModelSlot;  // a model whose draw is put off, until something else is drawn or changed
int FlushPendingModelDraw();     // empties the slot, and then draws; 0 when there is nothing to draw
inline void DrawPendingModel() {
    if (PendingModelSlot) [[unlikely]] {
        FlushPendingModelDraw();
    }
}

int ReleaseAllModelVertexBuffers();  // before a device is given up; 0

// These four give -1 when their support isn't started.
int CreateAllModelVertexBuffers();
int DeleteAllModels();
int DeleteAllModelBases();
int DeleteAllLive2DModels();

}  // namespace qz
