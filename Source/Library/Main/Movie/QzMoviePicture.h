#pragma once

#include "QzGraphicsClients.h"
#include "QzYuvFrame.h"

namespace qz {

// Whether frames of this size are played. Every size that a file tells passes through here.
constexpr bool IsMovieSize(int64_t width, int64_t height) {
    constexpr int longestSide = 8192, mostPixels = 1 << 24;
    return width >= 2 && height >= 2 && width <= longestSide && height <= longestSide && width * height <= mostPixels;
}

// Whether the device in use can convert YUV planes of this size to colours.
bool CanShowPlanes(int width, int height);

// A frame kept in one block: a plane of Y and then one of pairs of U and V, without padding.
constexpr size_t PackedPlanesBytes(SIZE size, SIZE chroma) { return size.cx * size.cy + 2 * chroma.cx * chroma.cy; }
void PackPlanes(const YuvPicture& frame, uint8_t* block);
YuvPicture ViewPackedPlanes(const uint8_t* block, SIZE size, SIZE chroma);

// A movie's current frame, in the form that its graph takes: an image of colours, or a plane of Y and one of pairs of U
// and V, which go to the device as graphs.
class MoviePicture {
public:
    // Prepare the picture for YUV frames whose chrominance has the size `chroma`, or for frames of colours. False when
    // memory runs out.
    bool CreateForYuv(SIZE size, SIZE chroma, bool mayUsePlanes);
    bool CreateForColors(SIZE size, const ColorFormat& format);

    const MovieFormat& Format() const { return format_; }

    // Copy in a frame of the kind and the size that the picture was made for. The frame isn't needed afterwards.
    void Take(const YuvPicture& frame);
    void Take(const BaseImage& frame);

    // Hands over the frame, unless that has happened already.
    void Deliver(const MovieFrameCallback& callback);
    void Invalidate() { delivered_ = false; }

private:
    // A plane's graph is lost with the device, and is made again when it is needed.
    class Plane {
    public:
        Plane() = default;
        Plane(const Plane&) = delete;
        Plane& operator=(const Plane&) = delete;
        ~Plane();

        bool Create(SIZE size, int channels);
        bool Upload();

        BaseImage samples;
        int graph = -1;
    };

    MovieFormat format_;
    BaseImage image_;
    Plane yPlane_, uvPlane_;
    bool hasFrame_ = false, delivered_ = false;
};

}  // namespace qz
