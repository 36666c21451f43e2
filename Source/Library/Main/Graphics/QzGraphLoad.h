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

// Which part of a picture lies where in an image. It must be within both.
struct PicturePlace {
    RECT area;  // of the picture
    int x = 0, y = 0;
};

// From where a picture can be had again when the device was lost: a file, the bytes of one, or the picture itself.
struct KeptPicture {
    std::u16string fileName{};
    std::vector<uint8_t> bytes{}, alphaBytes{};
    GraphPicture picture{};

    bool loadAlphaFile = false;
    bool colorKeyTransparency = false;
    PicturePlace place{};
};

// `alphaSource` may be null. 0 or -1.
int LoadGraphPicture(const ImageSource& source, const ImageSource* alphaSource, bool loadAlphaFile,
                     GraphPicture& picture);

// The new graph, or -1.
int MakeGraphFromPicture(const GraphCreateSettings& settings, const BaseImage& image, const BaseImage* alphaImage);

// A graph that shows the frames of a movie, or -1.
int MakeGraphFromMovie(const ImageSource& source);

// 0 or -1.
int TransferToImage(GraphSource& destination, const PicturePlace& place, const BaseImage& image,
                    const BaseImage* alphaImage, bool colorKeyTransparency);

// After a transfer. Software never loses its images, so it keeps nothing.
void KeepPictureSource(GraphSource& destination, const PicturePlace& place, const ImageSource& source,
                       const ImageSource* alphaSource, const GraphCreateSettings& settings);
int KeepPicture(GraphSource& destination, const PicturePlace& place, const BaseImage& image,
                bool colorKeyTransparency);  // a copy of it; 0 or -1

}  // namespace qz
