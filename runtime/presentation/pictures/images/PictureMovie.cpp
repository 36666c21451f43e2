#include "PictureMovie.h"

#include <utility>

#include "PictureList.h"
#include "QzGraphics.h"
#include "SoundRows.h"

namespace {

void SetVolume(int graph, int percent) {
    constexpr int fullVolume = 10'000;
    const int volume = IsSoundTypeOn(SoundType::Bgm) ? ScaleBySetting(SoundType::Bgm, percent) : 0;
    const int lack = 100 - std::clamp(volume, 0, 100);
    qz::SetGraphMovieVolume(graph, fullVolume - lack * lack * lack / 100);
}

void Resume(int graph, const Game_Picture::Movie& movie) {
    // A position is the start of a frame, cut off, so that it may lie just before that frame.
    qz::SeekGraphMovie(graph, movie.seek > 0 ? ClampToInt(movie.seek + int64_t{1}) : 0);
    qz::SetGraphMovieSpeed(graph, movie.speed * 0.01);
    SetVolume(graph, movie.volume);
    if (movie.playing == 1) {
        qz::PlayGraphMovie(graph);
    } else {
        qz::PauseGraphMovie(graph);
    }
}

}  // namespace

void StartPictureMovie(int graph) {
    SetVolume(graph, 100);
    RewindPictureMovie(graph);
}

void RefreshMovieVolumes() {
    for (const auto& picture : pictureList.pictureRecords) {
        if (picture->isMovie) SetVolume(picture->SourceGraph(), picture->movie.volume);
    }
}

void RewindPictureMovie(int graph) {
    qz::SeekGraphMovie(graph, 0);
    qz::PlayGraphMovie(graph);
}

Game_Picture::Movie NoteNewMovie(const PictureImageEntry& source) {
    for (const auto& picture : pictureList.pictureRecords) {
        if (picture->source.get() == &source) return picture->movie;
    }
    return {.seek = 0, .playing = 1};
}

void SetPictureMovieEffect(Game_Picture& picture, const PictureEffect& effect) {
    const int graph = picture.SourceGraph();
    auto& movie = picture.movie;
    if (effect.kind == PictureEffectKind::MovieSeek) {
        movie.seek = effect.p1;
        qz::SeekGraphMovie(graph, movie.seek);
    } else if (effect.kind == PictureEffectKind::MovieVolume) {
        movie.volume = effect.p1;
        SetVolume(graph, movie.volume);
    } else if (effect.p1 > 0) {
        movie.speed = effect.p1;
        movie.playing = 1;
        qz::SetGraphMovieSpeed(graph, movie.speed * 0.01);
        qz::PlayGraphMovie(graph);
    } else {
        movie.speed = movie.playing = 0;
        qz::PauseGraphMovie(graph);
    }
    if (!picture.isMovie) return;
    for (const auto& other : pictureList.pictureRecords) {
        if (other->source == picture.source) other->movie = movie;
    }
}

void UpdatePictureMovie(Game_Picture& picture) {
    const int graph = picture.SourceGraph();
    auto& movie = picture.movie;
    if (std::exchange(picture.movieSeekPending, false)) Resume(graph, movie);

    movie.seek = ClampToInt(qz::GetGraphMoviePosition(graph));
    const bool wasPlaying = std::exchange(movie.playing, qz::GetGraphMovieState(graph)) == 1;
    if (movie.loop == 1 && wasPlaying && movie.playing == 0) {
        RewindPictureMovie(graph);
        movie.seek = 0;
        movie.playing = 1;
    }
}

int GetPictureMoviePosition(const Game_Picture& picture) {
    constexpr int64_t leastAllowance = 25, rounding = 2;
    const int64_t lastFrame =
        std::max(qz::GetGraphMovieFrameTime(picture.SourceGraph()) / 1000 + rounding, leastAllowance);
    const int position =
        picture.movieSeekPending ? picture.movie.seek : ClampToInt(qz::GetGraphMoviePosition(picture.SourceGraph()));
    const int length = GetPictureMovieLength(picture);
    return picture.movie.playing == 0 && length > 0 && position > length - lastFrame ? length : position;
}

int GetPictureMovieLength(const Game_Picture& picture) {
    const int graph = picture.SourceGraph();
    const int64_t microseconds = std::max(ClampToInt(qz::GetGraphMovieFrameTime(graph)), 1);
    return ClampToInt(microseconds * qz::GetGraphMovieTotalFrames(graph) / 1000);
}
