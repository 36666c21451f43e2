#pragma once

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "Game_Picture.h"

// All pictures by rising number, each number once. A copy has records of its own, which share the graphs.
struct Game_PictureList {
    using Records = std::vector<std::unique_ptr<Game_Picture>>;
    Records pictureRecords;

    Game_PictureList() = default;
    Game_PictureList(const Game_PictureList& other);
    Game_PictureList(Game_PictureList&&) = default;
    Game_PictureList& operator=(const Game_PictureList& other) { return *this = Game_PictureList(other); }
    Game_PictureList& operator=(Game_PictureList&&) = default;
};

// The pictures on the screen. All that takes no list works on this one.
extern Game_PictureList pictureList;

// A command that would make more than so many pictures is refused.
inline constexpr int maxPictures = 100'000;

// The position of the first picture whose number is not below this one.
size_t FindPictureIndex(int number);
Game_Picture* FindPicture(int number);  // null when there is none
// Those from `first` to `last`; none when the range runs backwards.
std::span<const std::unique_ptr<Game_Picture>> FindPictures(int first, int last);

// The file name or the text of a picture; "<<NotFound>>" when there is none.
std::string GetPictureSourceText(int number);

// Any of the show operations for every number of the range. A picture that exists keeps its effects.
void ShowPictures(int first, int last, const PictureSettings& settings);
// An image on four free corners; an expanded text.
void ShowImagePictures(int first, int last, const PictureCorners& corners, PictureSettings settings);
void ShowStringPictures(int first, int last, std::string text, PictureSettings settings);
// A move or an erase for every picture that the range holds.
void ChangePictures(int first, int last, const PictureSettings& settings);
void ApplyPictureEffect(int first, int last, const PictureEffect& effect);
// Onto as many numbers as the range spans, from `first` upward. The copies replace what was there.
void CopyPicture(int first, int last, int source, bool eraseSource);

// Once a frame. Erased pictures leave the list, and their images the cache.
void UpdatePictures();

// A picture's number says where it is drawn.
enum class PictureLayer {
    BehindMap = -2,         // up to -100,000
    BehindCharacters = -1,  // up to -1
    BehindWindows = 0,      // up to 99,999
    InFront = 1,
};
// Once a picture was drawn, blend mode and brightness are neutral. Drawing through the mask screen is off afterwards.
void DrawPictureRange(PictureLayer layer);

// `alsoImages` is for the list on the screen: its filtered copies and all of the image cache are deleted too.
void ClearPictures(Game_PictureList& list, bool alsoImages);
