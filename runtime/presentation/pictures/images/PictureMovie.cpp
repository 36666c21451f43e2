#include "PictureMovie.h"

#include <utility>

#include "Game_System.h"
#include "QzGraphics.h"

namespace {

void SetVolume(int graph, int percent) {
    constexpr int fullVolume = 10'000;
    const int64_t lack = 100 - std::clamp<int64_t>(int64_t{percent} * gameSystem.bgmVolumePercent / 100, 0, 100);
    qz::SetGraphMovieVolume(graph, static_cast<int>(fullVolume - lack * lack * lack / 100));
}

void Resume(int graph, const Game_Picture::Movie& movie) {
    qz::SeekGraphMovie(graph, movie.seek);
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
    RewindPictureMovie(graph);
    SetVolume(graph, 100);
}

void RewindPictureMovie(int graph) {
    qz::SeekGraphMovie(graph, 0);
    qz::PlayGraphMovie(graph);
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
    constexpr int lastFrame = 25;
    const int position = ClampToInt(qz::GetGraphMoviePosition(picture.SourceGraph()));
    const int length = GetPictureMovieLength(picture);
    return picture.movie.playing == 0 && length > 0 && position > length - lastFrame ? length : position;
}

int GetPictureMovieLength(const Game_Picture& picture) {
    const int graph = picture.SourceGraph();
    const int64_t microseconds = std::max(ClampToInt(qz::GetGraphMovieFrameTime(graph)), 1);
    return ClampToInt(microseconds * qz::GetGraphMovieTotalFrames(graph) / 1000);
}
