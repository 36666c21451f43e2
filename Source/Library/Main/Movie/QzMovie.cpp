#include "QzGraphicsClients.h"

// Movies, as graphs use them. Their decoders are still to come, so none can be opened yet.
namespace qz {

int OpenMovie(const ImageSource&, int*, int*) { return -1; }

int PlayMovie(int, MoviePlayType) { return -1; }
int PauseMovie(int) { return -1; }
int SeekMovie(int, int) { return -1; }
int64_t TellMovie(int) { return -1; }
int GetMovieState(int) { return -1; }
int GetMovieTotalFrames(int) { return -1; }
int64_t GetMovieFrameTime(int) { return -1; }
int SetMovieVolume(int, int) { return -1; }
int SetMovieSpeed(int, double) { return -1; }
int UpdateMovieFrame(int) { return -1; }

}  // namespace qz
