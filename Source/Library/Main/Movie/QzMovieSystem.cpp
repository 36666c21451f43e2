#include "QzMovieSystem.h"

// No movie can be opened yet, so there is nothing to set up or to pause.
namespace qz {

int InitializeMovieHandles() { return 0; }
int TerminateMovieHandles() { return 0; }
int PauseAllMovies() { return 0; }
int ResumeSuspendedMovies() { return 0; }

}  // namespace qz
