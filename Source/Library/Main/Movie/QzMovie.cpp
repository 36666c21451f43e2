/*
 * Carries out the operations on movies by handle: opens a player, starts and pauses it, and passes
 * its frames to a callback. Two flags in the record hold the state: `stopped` says that the clock
 * stands still, `playing` that the movie is meant to run, and both are set while the system has it
 * paused. Update is the common step, which follows the clock, fetches the frame and delivers it.
 * Pausing and telling the time go through it too, so both work from the present moment.
 */
#include "QzMovie.h"

#include <algorithm>

#include "QzLog.h"
#include "QzMovieSystem.h"

namespace qz {

MovieLoadParams movieLoadSettings;

namespace {

constexpr int maximumMovies = 100;
constexpr double highestSpeed = 100;

// Gives -1 when the handle has no loaded record, so the operations passed in can rely on having
// one.
template <class Operation>
auto WithRecord(int movie, Operation operation) {
    MovieHandle* record = GetMovieRecord(movie);
    return record ? operation(*record) : -1;
}

template <class Visit>
int VisitAllMovies(Visit visit) {
    if (!IsHandleTypeRegistered(HandleType::Movie)) return -1;
    ForEachHandle<MovieHandle>([&](const MovieHandle& movie) { visit(movie.handle); });
    return 0;
}

// Theora is tried first, and the platform's player when that gives null. The latter takes a file
// name, so a movie in memory has no second chance.
std::unique_ptr<MoviePlayer> OpenPlayer(const MovieLoadParams& params, const ImageSource& source) {
    if (auto player = OpenTheoraMovie(params, source)) return player;
    if (source.fromMemory) {
        AddErrorLogTextUtf16(u"ムービーファイルオープン処理時に失敗しました");
        return nullptr;
    }
    auto player = OpenPlatformMovie(params, source.fileName);
    if (!player) AddErrorLogTextUtf16(u"ムービーファイルオープン処理時にエラーが発生しました");
    return player;
}

bool Loops(const MovieHandle& movie) {
    constexpr int loopBit = 2;
    return static_cast<int>(movie.playType) & loopBit;
}

void EndPlay(MovieHandle& movie) {
    movie.playing = false;
    movie.stopped = true;
}

// A stopped movie still fetches and delivers, so the frame of a seek made during a pause reaches
// the callback. The frame is also fetched in the update that ends the play.
int Update(MovieHandle& movie) {
    if (!movie.stopped && !movie.player->FollowClock()) EndPlay(movie);
    movie.player->FetchFrame();
    if (movie.frameCallback) movie.player->picture.Deliver(movie.frameCallback);
    return 0;
}

}  // namespace

int InitializeMovieHandles() { return RegisterHandleType<MovieHandle>(maximumMovies, u"Movie"); }

int TerminateMovieHandles() {
    // The movies go first, since their players may still depend on what the shutdown takes down.
    if (UnregisterHandleType(HandleType::Movie) < 0) return -1;
    return ShutdownMediaFoundation();
}

int PauseAllMovies() {
    return VisitAllMovies([](int movie) { PauseMovie(movie, true); });
}

int ResumeSuspendedMovies() {
    return VisitAllMovies([](int movie) { PlayMovie(movie, MoviePlayType::AsBefore, true); });
}

MovieLoadParams FillMovieLoadParams() { return movieLoadSettings; }

int OpenMovie(const MovieLoadParams& params, const ImageSource& source, MovieFormat& format) {
    MovieHandle* movie = GetMovieRecord(NewHandle(HandleType::Movie));
    if (!movie) return -1;
    movie->player = OpenPlayer(params, source);
    if (!movie->player) {
        ReleaseHandle(movie->handle);
        return -1;
    }
    format = movie->player->picture.Format();
    return movie->handle;
}

int SetMovieFrameCallback(int movie, MovieFrameCallback callback) {
    return WithRecord(movie, [&](MovieHandle& record) {
        record.frameCallback = std::move(callback);
        return 0;
    });
}

int PlayMovie(int movie, MoviePlayType playType, bool bySystem) {
    return WithRecord(movie, [=](MovieHandle& record) {
        // A running movie is left as it is. The system resumes just the movies with `playing` set:
        // one that the program paused, or that ran to its end, has it cleared.
        if (!record.stopped || (bySystem && !record.playing)) return 0;
        if (playType != MoviePlayType::AsBefore) {
            // A type of 0 counts as Once. AsBefore keeps the type of the last play, so a loop that
            // the system paused goes on looping.
            record.playType = playType == MoviePlayType{} ? MoviePlayType::Once : playType;
        }
        record.playing = true;
        record.stopped = false;
        record.player->Play(Loops(record));
        return 0;
    });
}

int PauseMovie(int movie, bool bySystem) {
    return WithRecord(movie, [=](MovieHandle& record) {
        if (!record.stopped) {
            // The movie is brought up to the present before its clock stops. This may find it over
            // and clear `playing`, and then the system won't resume it.
            Update(record);
            record.player->Pause();
            record.stopped = true;
        }
        if (!bySystem) record.playing = false;
        return 0;
    });
}

int SeekMovie(int movie, int milliseconds) {
    return WithRecord(movie, [=](MovieHandle& record) { return record.player->Seek(std::max(milliseconds, 0)); });
}

int64_t TellMovie(int movie) {
    return WithRecord(movie, [](MovieHandle& record) {
        Update(record);
        return record.player->Tell();
    });
}

int GetMovieState(int movie) {
    return WithRecord(movie, [](MovieHandle& record) -> int {
        // A player may reach its end between updates, so the end is also noticed here. A movie
        // paused by the system still counts as playing.
        if (!Loops(record) && record.player->HasStoppedByItself()) EndPlay(record);
        return record.playing;
    });
}

int GetMovieTotalFrames(int movie) {
    return WithRecord(movie, [](MovieHandle& record) { return record.player->TotalFrames(); });
}

int64_t GetMovieFrameTime(int movie) {
    return WithRecord(movie, [](MovieHandle& record) { return record.player->FrameTime(); });
}

int SetMovieVolume(int volume, int movie) {
    return WithRecord(movie, [=](MovieHandle& record) {
        record.player->SetVolume(volume);
        return 0;
    });
}

int SetMovieSpeed(int movie, double rate) {
    return WithRecord(movie, [=](MovieHandle& record) {
        // A rate of 0 or below changes nothing, though the result is still 0. A rate of 250 is cut
        // to 100.
        if (rate > 0) record.player->SetSpeed(std::min(rate, highestSpeed));
        return 0;
    });
}

int UpdateMovieFrame(int movie) { return WithRecord(movie, Update); }

int InvalidateMovieFrameSurface(int movie) {
    return WithRecord(movie, [](MovieHandle& record) {
        record.player->InvalidateFrame();
        return 0;
    });
}

}  // namespace qz
