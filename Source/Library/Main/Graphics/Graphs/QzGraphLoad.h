#pragma once

#include <functional>
#include <memory>
#include <span>

#include "QzGraphicsClients.h"
#include "QzGraphicsTypes.h"
#include "QzPictureOrigin.h"

// Pictures on their way into graphs. Each function that returns an int returns 0 or a handle, and -1 on failure.
namespace qz {

// Which part of a picture lies where in an image. It must be within both.
struct PicturePlace {
    RECT area;  // of the picture
    int x = 0, y = 0;
};

// What was put into an image, to be put there again when the device was lost.
struct KeptPicture {
    PictureOrigin origin;
    PicturePlace place;
    bool colorKeyTransparency = false;
};

PictureOrigin OriginOfFile(const char* path, bool mirror);
PictureOrigin OriginOfBytes(std::span<const uint8_t> bytes, std::span<const uint8_t> alphaBytes, bool mirror);

// The state of a load once its picture has been read.
struct LoadedPicture {
    const PictureOrigin& origin;
    const GraphPicture* picture;  // null when it can't be read
    const GraphCreateSettings& settings;
};

enum class GraphAge { New, Existing };
// Reads the picture and hands it to `fill` on the main thread: at once, or by a job while GetUseAsyncLoadFlag says so.
// New graphs are deleted when it fails; existing ones are refused while a load of them is pending.
int RunGraphLoad(std::span<const int> graphs, GraphAge age, const PictureOrigin& origin,
                 const GraphCreateSettings& settings, std::function<int(const LoadedPicture&)> fill);

// An image that shows the loaded picture, or null.
std::shared_ptr<GraphSource> MakeLoadedSource(const LoadedPicture& loaded);

struct OpenedMovie {
    int handle = -1;
    MovieLoadParams params{};
    MovieFormat format{};
};
OpenedMovie OpenMovieOf(const ImageSource& source);  // on any thread
// An image that shows the frames of a movie, or null with a line in the log. It takes the movie over.
std::shared_ptr<GraphSource> MakeMovieSource(const OpenedMovie& movie, const ImageSource& source);

// Loads with settings of their own, always at once, and with a copy kept to restore them after a lost device. They fill
// `graph`, which must have the picture's size, or a new graph when that is -1, and give its handle.
int MakeGraphFromBaseImageWithSettings(const GraphCreateSettings& settings, const BaseImage& image,
                                       const BaseImage* alphaImage = nullptr, int graph = -1);
int CreateGraphFromMemWithSettings(const GraphCreateSettings& settings, std::span<const uint8_t> bytes,
                                   std::span<const uint8_t> alphaBytes = {}, int graph = -1);

// A graph that keeps nothing for a lost device.
int MakeGraphFromPicture(const GraphCreateSettings& settings, const BaseImage& image, const BaseImage* alphaImage);

// Where a rectangle of a picture ends up that is put at (x, y) of a graph. What lies before the graph's corner or
// beyond its edges stays out, so the area may become empty.
PicturePlace FindPicturePlace(const GraphRecord& graph, const RECT& area, int64_t x, int64_t y, const BaseImage& image);

int TransferToImage(GraphSource& destination, const PicturePlace& place, const BaseImage& image,
                    const BaseImage* alphaImage, bool colorKeyTransparency);
int TransferAndKeep(GraphSource& destination, const PicturePlace& place, const LoadedPicture& loaded);

// Remembers a transferred picture, to restore it after a lost device. Software never loses its images, so it keeps
// nothing.
int KeepPicture(GraphSource& destination, const PicturePlace& place, const PictureOrigin& origin,
                bool colorKeyTransparency);

void RemoveGraphRestoreHandler();  // as before the library's start, which installs one

}  // namespace qz
