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

// The pictures on the screen. Every function below that isn't handed a list works on this one.
extern Game_PictureList pictureList;

// A command that would make more than so many pictures is refused.
inline constexpr int maxPictures = 100'000;

// The position of the first picture whose number is not below this one.
size_t FindPictureIndex(int number);
Game_Picture* FindPicture(int number);  // null when there is none
// The pictures from `first` to `last`; none when the range runs backwards.
std::span<const std::unique_ptr<Game_Picture>> FindPictures(int first, int last);

// The file name or the text of a picture; "<<NotFound>>" when there is none.
std::string GetPictureSourceText(int number);

// Shows a picture under every number of the range. A picture that exists keeps its effects.
void ShowPictures(int first, int last, const PictureSettings& settings);
// As ShowPictures, for an image on four free corners.
void ShowImagePictures(int first, int last, const PictureCorners& corners, PictureSettings settings);
// As ShowPictures, for a text whose control codes are expanded.
void ShowStringPictures(int first, int last, std::string text, PictureSettings settings);
// Moves or erases every picture that the range holds.
void ChangePictures(int first, int last, const PictureSettings& settings);
void ApplyPictureEffect(int first, int last, const PictureEffect& effect);
// Copies picture `source` onto as many numbers as the range spans, from `first` upward, in place of what was there.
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
// Draws the pictures of a layer. If there were any, it leaves blend mode and brightness neutral. Drawing through the
// mask screen is off afterwards.
void DrawPictureRange(PictureLayer layer);
// In place of that in a frame that is skipped: the codes of texts that wait take effect all the same.
void SkipPictureRange(PictureLayer layer);

// Empties the list. `alsoImages` is for the one on the screen: it deletes the filtered copies and the image cache too.
void ClearPictures(Game_PictureList& list, bool alsoImages);
