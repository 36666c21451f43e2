#pragma once

#include <cstdint>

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

// Movies.
int OpenMovie(const ImageSource& source, int* width, int* height);  // the new handle, or -1

int PlayMovie(int movie, MoviePlayType playType);
int PauseMovie(int movie);
int SeekMovie(int movie, int milliseconds);
int64_t TellMovie(int movie);  // in milliseconds
int GetMovieState(int movie);  // 1 while it plays
int GetMovieTotalFrames(int movie);
int64_t GetMovieFrameTime(int movie);  // in microseconds
int SetMovieVolume(int volume, int movie);
int SetMovieSpeed(int movie, double rate);

int UpdateMovieFrame(int movie);  // brings its graph up to date, before a draw

// Models.
int DeleteAllLive2DModels();  // -1 when their support isn't started

}  // namespace qz
