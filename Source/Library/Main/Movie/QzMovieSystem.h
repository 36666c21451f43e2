#pragma once

// Movies, as the start and the end of the library and its window call them. Each gives 0, and -1 when the movies
// haven't been started, or are started twice.
namespace qz {

int InitializeMovieHandles();
int TerminateMovieHandles();  // with all movies
int PauseAllMovies();
int ResumeSuspendedMovies();  // those that the system has paused

}  // namespace qz
