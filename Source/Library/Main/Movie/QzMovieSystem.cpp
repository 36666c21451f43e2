#include "QzMovieSystem.h"

namespace qz {

int InitializeMovieHandles() { return 0; }
int TerminateMovieHandles() { return 0; }
int PauseAllMovies() { return 0; }
int ResumeSuspendedMovies() { return 0; }

}  // namespace qz
