#pragma once

#include <map>
#include <memory>
#include <set>
#include <string>
#include <string_view>

#include "GraphicCache.h"
#include "PictureImage.h"

// The images of pictures: each is loaded and cut once, however many pictures show it.
struct Game_PictureImageCache {
    // By source name, whose letter case counts. The cache owns the graphs: an entry that has left it has none.
    std::multimap<std::string, std::shared_ptr<PictureImageEntry>, std::less<>> entries;
    // The names that pictures have given up since the last sweep.
    std::set<std::string, std::less<>> releasedSources;
};

extern Game_PictureImageCache pictureImageCache;

// The sources that are no files.
inline constexpr std::string_view screenshotKeyword = "<SCREENSHOT>", mapScreenshotKeyword = "<MAP_SCREENSHOT>";

// The entry, which is made when there is none. Null after a report in the error box.
std::shared_ptr<const PictureImageEntry> AcquirePictureImage(const std::string& name, int divX, int divY);

// A new graph of a picture file, outside the cache; -1 after a report in the error box.
int LoadPictureSourceUncached(const std::string& name);

// Deletes the entries of released names that no picture has any more, and with them the movies that none shows.
void SweepPictureImages();
// Images of pictures that were erased at once stay, since games show them again and again. This deletes them.
void DropUnusedPictureImages();
void ClearPictureImages();

// Loads the entries of that name anew, whatever its letter case, and runs the filters of their pictures again.
void RefreshPictureSource(std::string_view name);

// For the frame, once the map is drawn: captures it when a picture shows it, and hands the capture to the pictures.
void RefreshMapScreenshot();

// Makes the images of all pictures again, and also the captures and the mask screen.
void ReloadPictureImages(GraphicsReload reason);
