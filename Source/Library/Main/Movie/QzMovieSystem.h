#pragma once

// Movies, as the start and the end of the library and its window call them.
namespace qz {

int InitializeMovieHandles();
int TerminateMovieHandles();
int PauseAllMovies();
int ResumeSuspendedMovies();

}  // namespace qz
