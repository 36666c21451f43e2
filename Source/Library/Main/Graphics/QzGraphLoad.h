#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "QzGraphicsTypes.h"

// Pictures on their way into graphs.
namespace qz {

struct GraphPicture {
    BaseImage image;
    BaseImage alphaImage;  // of the same size, or empty; its red part is the alpha of the picture

    const BaseImage* Alpha() const { return alphaImage.pixels ? &alphaImage : nullptr; }
};

// From where the picture of an image can be had again when the device was lost: a file, the bytes of one, or the
// picture itself.
struct GraphReloadData {
    std::u16string fileName{};
    std::vector<uint8_t> bytes{}, alphaBytes{};
    GraphPicture picture{};

    bool loadAlphaFile = false;
    bool colorKeyTransparency = false;
    int x = 0, y = 0;  // of the picture in the image
};

// `alphaSource` may be null. 0 or -1.
int LoadGraphPicture(const ImageSource& source, const ImageSource* alphaSource, bool loadAlphaFile,
                     GraphPicture& picture);

// The new graph, or -1.
int MakeGraphFromPicture(const GraphCreateSettings& settings, const BaseImage& image, const BaseImage* alphaImage);

// A graph that shows the frames of a movie, or -1.
int MakeGraphFromMovie(const ImageSource& source);

// Puts a rectangle of a picture at (x, y) of an image; it must lie within both. 0 or -1.
int TransferToImage(GraphSource& destination, const RECT& area, int x, int y, const BaseImage& image,
                    const BaseImage* alphaImage, bool colorKeyTransparency);

// Software never loses its images, so it keeps nothing.
void KeepReloadData(int graph, GraphReloadData data);

}  // namespace qz
