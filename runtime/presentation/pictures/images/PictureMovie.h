#pragma once

#include "Game_Picture.h"

// Movies as pictures. Pictures that show the same file share one playback, and each notes all that is set for it.

// For a movie that was just loaded: plays it, as loud as the music.
void StartPictureMovie(int graph);
void RewindPictureMovie(int graph);

// What a picture notes when it begins to show this movie, which others may show already.
Game_Picture::Movie NoteNewMovie(const PictureImageEntry& source);

void RefreshMovieVolumes();  // after that of the music has changed

// Speed, position or volume.
void SetPictureMovieEffect(Game_Picture& picture, const PictureEffect& effect);

// Takes the movie back to where it was after a load, notes where it is, and lets it loop.
void UpdatePictureMovie(Game_Picture& picture);

// In milliseconds. A movie that has stopped within its last frame is at its end.
int GetPictureMoviePosition(const Game_Picture& picture);
int GetPictureMovieLength(const Game_Picture& picture);
